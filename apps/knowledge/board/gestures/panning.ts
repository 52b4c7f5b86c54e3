/*
 * Moves the board by the pointer's travel in window pixels since the previous move, and clears
 * `spacePan` on release or cancel.
 */
import type { BoardPointer, Gesture } from './gesture.ts';
import type { BoardSurface } from './surface.ts';

export function panBoard({ board, spacePan }: BoardSurface, start: BoardPointer): Gesture {
  let last = start;
  const end = () => (spacePan.value = false);
  return {
    cursor: 'cursor-grabbing',
    move(point) {
      board.panBy(point.cx - last.cx, point.cy - last.cy);
      last = point;
    },
    release: end,
    cancel: end,
  };
}
