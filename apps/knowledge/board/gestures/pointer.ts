import { itemAt } from '../scene/picking.ts';
import type { BoardPointer, Gesture } from './gesture.ts';
import type { BoardSurface } from './surface.ts';
import { panBoard, TOOLS } from './tools.ts';

export type StagePointer = ReturnType<typeof createStagePointer>;

/** Turns what the pointer does on the stage into gestures. */
export function createStagePointer(surface: BoardSurface) {
  const { board, stageEl, gesture, pointer, hover, draft, snap, guides, sizeTip, spacePan } = surface;
  let pointerId = 0;

  function pointOf(event: PointerEvent): BoardPointer {
    const { clientX: cx, clientY: cy, shiftKey: shift, ctrlKey, metaKey } = event;
    return { ...surface.pointAt(event), cx, cy, shift, additive: shift || ctrlKey || metaKey };
  }

  function start(event: PointerEvent, next: Gesture | null): void {
    gesture.value = next;
    pointerId = event.pointerId;
    if (next) stageEl.value?.setPointerCapture(pointerId);
  }

  function end(): Gesture | null {
    const { value: ended } = gesture;
    gesture.value = null;
    draft.value = snap.value = sizeTip.value = null;
    guides.value = [];
    if (stageEl.value?.hasPointerCapture(pointerId)) stageEl.value.releasePointerCapture(pointerId);
    return ended;
  }

  function cancel(): boolean {
    const ended = end();
    ended?.cancel?.();
    return ended !== null;
  }

  return {
    start,
    cancel,
    pointOf,

    press(event: PointerEvent): void {
      if (event.button === 2) return;
      const point = pointOf(event);
      pointer.value = point;
      const { value: tool } = surface.tool;
      if (event.button === 1 || spacePan.value || tool === 'hand') return start(event, panBoard(surface, point));
      const hit = itemAt(surface.scene.value.index, point, board.camera.value.zoom);
      start(event, TOOLS[tool]?.press(surface, point, hit?.id ?? '') ?? null);
    },

    move(event: PointerEvent): void {
      const point = pointOf(event);
      pointer.value = point;
      if (gesture.value) gesture.value.move?.(point);
      else hover.value = itemAt(surface.scene.value.index, point, board.camera.value.zoom)?.id ?? '';
    },

    release(event: PointerEvent): void {
      const point = pointOf(event);
      pointer.value = point;
      end()?.release?.(point);
    },
  };
}
