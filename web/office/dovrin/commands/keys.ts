import { isComposing } from '../../../widgets/composing.ts';
import { cmds, enabled, exec } from '../../suite/ui/commands.ts';
import { dialogKey } from '../../suite/ui/dialog.ts';
import { menuKey, type MenuBar } from '../../suite/ui/menu-bar.ts';
import { commandFor } from '../../suite/ui/shortcuts.ts';

/** The clipboard's own events follow these keys, and carry what it holds. */
const OF_CLIPBOARD = new Set(['cut', 'copy', 'paste']);
/** What text fields do by themselves. */
const OF_FIELDS = new Set(['selectAll', 'undo', 'redo', 'delete', 'bold', 'italic', 'underline']);

/** Runs commands by their keys, after dialogs and menus have had theirs. */
export function startKeys(bar: MenuBar): void {
  document.addEventListener('keydown', (event) => {
    if (event.defaultPrevented || isComposing(event) || dialogKey(event) || menuKey(event)) return;
    const opensMenu = event.altKey && !event.ctrlKey && !event.shiftKey && event.key.length === 1;
    if (opensMenu && bar.openByKey(event.key)) {
      event.preventDefault();
      return;
    }
    if (event.key === 'F10' && !event.shiftKey) {
      bar.openIndex(0);
      event.preventDefault();
      return;
    }
    const id = commandFor(event);
    const inField = event.target instanceof Element && event.target.matches('input,textarea,select');
    if (!id || !cmds[id] || OF_CLIPBOARD.has(id) || (inField && OF_FIELDS.has(id))) return;
    const isTyping = event.target instanceof HTMLElement && event.target.isContentEditable;
    if (isTyping && id === 'delete') return;
    event.preventDefault();
    if (enabled(id)) exec(id);
  });
}
