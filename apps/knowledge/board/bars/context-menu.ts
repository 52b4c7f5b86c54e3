import { useShell } from '../../../../web/app-kit/shell.ts';
import { itemAt } from '../scene/picking.ts';
import { boardMenu } from '../commands/menus.ts';
import { useMenuContext } from './menu-context.ts';

/** The menu of what lies under the pointer, which is selected. */
export function useContextMenu(): (event: MouseEvent) => void {
  const context = useMenuContext();
  const { surface } = context;
  const { board } = surface;
  const { os } = useShell();

  /** Pastes at the caret that the edited text has now. The menu takes the focus, which ends the edit. */
  function pasteIntoText(event: MouseEvent): (() => Promise<void>) | null {
    const { value: edit } = board.editing;
    const [field] = event.composedPath();
    if (!edit || !(field instanceof HTMLTextAreaElement)) return null;
    const { value: before, selectionStart: from, selectionEnd: to } = field;
    return async () => {
      const text = await navigator.clipboard.readText().catch(() => '');
      if (!text) return;
      const { id, field: part } = edit;
      board.editing.value = {
        id,
        field: part,
        text: before.slice(0, from) + text + before.slice(to),
        caret: from + text.length,
      };
    };
  }

  return (event) => {
    const at = surface.pointAt(event);
    const pasteInto = pasteIntoText(event);
    const hit = pasteInto
      ? (board.editing.value?.id ?? '')
      : (itemAt(surface.scene.value.index, at, board.camera.value.zoom)?.id ?? '');
    if (hit && !board.selection.value.includes(hit)) board.selection.value = [hit];
    os.contextMenu(event, boardMenu(context, at, hit, pasteInto));
  };
}
