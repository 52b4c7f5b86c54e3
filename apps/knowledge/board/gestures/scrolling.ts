import { type BoardPointer, type Gesture, hasLeft } from './gesture.ts';
import { selectPressed } from './selecting.ts';
import type { BoardSurface } from './surface.ts';
import { consumeScroll, scrolls } from './wheel.ts';

/**
 * What a drag inside a card scrolls: a list that is marked with `data-scrolls` and, for a finger, which has no wheel,
 * anything that can be scrolled.
 */
export function scrollerIn(path: readonly Element[], isFinger: boolean): Element | undefined {
  return path.find((element) => {
    const isOffered = isFinger || element.matches('[data-scrolls]');
    return isOffered && (scrolls(element, 'Top') || scrolls(element, 'Left'));
  });
}

/** Scrolls the inside of a card along with the pointer. At its end the board goes on moving. */
export function scrollCard(surface: BoardSurface, start: BoardPointer, scroller: Element, hit: string): Gesture {
  const { board } = surface;
  let [last, isMoved] = [start, false];
  return {
    move(point) {
      isMoved ||= hasLeft(start, point);
      if (!isMoved) return;
      const x = consumeScroll(scroller, last.cx - point.cx, 'Left');
      const y = consumeScroll(scroller, last.cy - point.cy, 'Top');
      board.panBy(-x, -y);
      last = point;
    },
    release(point) {
      if (!isMoved && hit) selectPressed(surface, hit, point.additive);
    },
  };
}
