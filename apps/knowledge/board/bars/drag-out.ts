import type { Box } from '../../../../src/common/board/model/records.ts';
import { followPointer } from '../../../../web/widgets/follow-pointer.ts';
import { dropStamp, stampBox, stampDraft } from '../commands/stamps.ts';
import { DRAG_SLOP } from '../gestures/gesture.ts';
import type { BoardSurface } from '../gestures/surface.ts';

/**
 * Lets the items of the toolbar be dragged onto the board, where they are placed with their top left corner at the
 * pointer. A press that does not move stays a click.
 */
export function createDragOut(surface: BoardSurface) {
  const { board, stageEl, draft } = surface;
  let isDragged = false;

  function isOverStage({ clientX, clientY }: PointerEvent): boolean {
    const box = stageEl.value?.getBoundingClientRect();
    const root = stageEl.value?.getRootNode();
    if (!box || !(root instanceof ShadowRoot || root instanceof Document)) return false;
    // A bar lies over the stage, and is not the board.
    return stageEl.value?.contains(root.elementFromPoint(clientX, clientY)) ?? false;
  }

  return {
    press(press: PointerEvent): void {
      isDragged = false;
      const button = press.target instanceof Element ? press.target.closest<HTMLElement>('[data-bar]') : null;
      const kind = button?.dataset.bar ?? '';
      if (press.button !== 0 || board.readonly.value || !stampBox(kind, { x: 0, y: 0 })) return;

      let box: Box | null = null;
      followPointer(
        (event) => {
          if (event.pointerId !== press.pointerId) return;
          isDragged ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) >= DRAG_SLOP;
          if (!isDragged) return;
          event.preventDefault();
          box = isOverStage(event) ? stampBox(kind, surface.pointAt(event)) : null;
          draft.value = box && stampDraft(surface, kind, box);
        },
        () => {
          draft.value = null;
          if (box) dropStamp(surface, kind, box, surface.tr);
        },
      );
    },

    /** The click that ends a drag isn't meant for the button. */
    click(event: MouseEvent): void {
      if (!isDragged) return;
      isDragged = false;
      event.stopPropagation();
      event.preventDefault();
    },
  };
}
