import { panBy, zoomAt } from '../../../../src/common/board/geometry/camera.ts';
import type { BoardSurface } from './surface.ts';

interface Finger {
  x: number;
  y: number;
}

/** Two fingers move the board and zoom it. Each function is true when the event belongs to them. */
export function createPinch({ board, pointAt }: BoardSurface) {
  const fingers = new Map<number, Finger>();
  /** From the second finger down until the last is up. */
  let isOn = false;

  /** The middle between the fingers, and how far they are apart. */
  function grip(): Finger & { span: number } {
    const [a = { x: 0, y: 0 }, b = a] = fingers.values();
    return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, span: Math.hypot(a.x - b.x, a.y - b.y) };
  }

  return {
    down({ pointerId, clientX: x, clientY: y }: PointerEvent): boolean {
      fingers.set(pointerId, { x, y });
      isOn ||= fingers.size > 1;
      return isOn;
    },

    move({ pointerId, clientX: x, clientY: y }: PointerEvent): boolean {
      if (!isOn || !fingers.has(pointerId)) return false;
      const before = grip();
      fingers.set(pointerId, { x, y });
      if (fingers.size !== 2) return true;
      const after = grip();
      const { lx: mx, ly: my } = pointAt({ clientX: after.x, clientY: after.y });
      const moved = panBy(board.camera.value, after.x - before.x, after.y - before.y);
      board.moveCamera(before.span > 0 ? zoomAt(moved, { mx, my, factor: after.span / before.span }) : moved);
      return true;
    },

    up({ pointerId }: PointerEvent): boolean {
      const wasOn = isOn && fingers.has(pointerId);
      fingers.delete(pointerId);
      if (fingers.size === 0) isOn = false;
      return wasOn;
    },
  };
}
