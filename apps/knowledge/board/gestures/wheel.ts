import { zoomAt } from '../../../../src/common/board/geometry/camera.ts';
import type { BoardSurface } from './surface.ts';

const ZOOM_FACTOR = 1.08;
type Axis = 'Left' | 'Top';

const extentOf = (element: Element, axis: Axis) =>
  axis === 'Left' ? element.scrollWidth - element.clientWidth : element.scrollHeight - element.clientHeight;

export function scrolls(element: Element, axis: Axis): boolean {
  const style = getComputedStyle(element);
  return /auto|scroll/.test(axis === 'Left' ? style.overflowX : style.overflowY) && extentOf(element, axis) > 1;
}

/** Lets an element scroll, and gives what it could not use. */
export function consumeScroll(element: Element, delta: number, axis: Axis): number {
  if (delta === 0 || !scrolls(element, axis)) return delta;
  const before = element[`scroll${axis}`];
  element[`scroll${axis}`] = Math.min(Math.max(before + delta, 0), extentOf(element, axis));
  return delta - (element[`scroll${axis}`] - before);
}

/** Lets the innermost element that can still scroll do so, and gives what it has left. */
function leftoverScroll(path: readonly Element[], delta: number, axis: Axis): number {
  for (const element of path) {
    const left = consumeScroll(element, delta, axis);
    if (left !== delta) return left;
  }
  return delta;
}

/** The wheel zooms with Ctrl, scrolls what lies in a card, and else moves the board. */
export function turnWheel({ board, stageEl, pointer, pointAt }: BoardSurface, event: WheelEvent): void {
  const { deltaX, deltaY } = event;
  const point = pointAt(event);
  pointer.value = point;
  if (event.ctrlKey || event.metaKey) {
    const factor = deltaY < 0 ? ZOOM_FACTOR : 1 / ZOOM_FACTOR;
    board.moveCamera(zoomAt(board.camera.value, { mx: point.lx, my: point.ly, factor }));
    return;
  }
  const path = event.composedPath();
  const inner = path.slice(0, path.indexOf(stageEl.value as EventTarget)).filter((each) => each instanceof Element);
  const [x, y] = [leftoverScroll(inner, deltaX, 'Left'), leftoverScroll(inner, deltaY, 'Top')];
  if (x !== 0 || y !== 0) board.panBy(-x, -y);
}
