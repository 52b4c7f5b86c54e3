import { isComposing } from '../../../widgets/composing.ts';
import { cmds, enabled, exec } from './commands.ts';
import { dialogKey } from './dialog.ts';
import { menuKey, type MenuBar } from './menu-bar.ts';
import { commandFor } from './shortcuts.ts';

/** The clipboard's own events follow these keys, and carry what it holds. */
const OF_CLIPBOARD = new Set(['cut', 'copy', 'paste']);
/** What text fields do by themselves. */
const OF_FIELDS = new Set(['selectAll', 'undo', 'redo', 'delete', 'bold', 'italic', 'underline']);

/** Goes round the parts of the window that take the keyboard. */
function nextArea(areas: readonly HTMLElement[], backwards: boolean): void {
  const shown = areas.filter((area) => area.getClientRects().length > 0);
  const at = shown.findIndex((area) => area.contains(document.activeElement));
  shown.at((at + (backwards ? -1 : 1)) % shown.length)?.focus();
}

/** Runs commands by their keys, after dialogs and menus have had theirs. F6 goes from one area to the next. */
export function startKeys(bar: MenuBar, areas: readonly HTMLElement[]): void {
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
    if (event.key === 'F6') {
      nextArea(areas, event.shiftKey);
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
