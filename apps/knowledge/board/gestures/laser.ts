/*
 * Draws a fading trail behind the pointer, one animation frame after another, for as long as the
 * trails are active.
 */
import { onScopeDispose, shallowRef } from 'vue';
import { createLaserTrails, type LaserFrame } from '../../../../web/widgets/board/laser-trails.ts';
import type { BoardPointer, Gesture } from './gesture.ts';

/** The laser pointer, whose trail fades. It writes nothing on the board. */
export function createLaser(zoom: () => number) {
  const trails = createLaserTrails();
  const frame = shallowRef<LaserFrame | null>(null);
  let request = 0;

  // Asks for the next frame only while a trail is left, and otherwise sets the request to 0, which
  // lets a later press start again.
  function draw(): void {
    frame.value = trails.frame(zoom());
    request = trails.active ? requestAnimationFrame(draw) : 0;
  }

  function clear(): void {
    cancelAnimationFrame(request);
    request = 0;
    trails.clear();
    frame.value = null;
  }
  onScopeDispose(clear);

  return {
    frame,
    point({ x, y }: BoardPointer): Gesture {
      trails.startPath(x, y);
      // A loop that still runs for an earlier trail is kept, so two never run side by side.
      request ||= requestAnimationFrame(draw);
      return {
        move: (point) => point.trail().forEach((passed) => trails.addPointToPath(passed.x, passed.y)),
        release: trails.endPath,
        cancel: trails.endPath,
      };
    },
  };
}
