import { boundsOf, contentBounds, elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { fitCamera, frameCamera, zoomAt } from '../../../../src/common/board/geometry/camera.ts';
import type { Box, Camera } from '../../../../src/common/board/model/records.ts';
import { clamp } from '../../../../src/common/clamp.ts';
import type { BoardSurface } from './surface.ts';

const ZOOM_STEP = 1.25;
/** What the bars cover of the board on screen, with a little air. */
const BARS = { top: 64, bottom: 56, side: 16 };

/** Zooms about the middle of the view. */
export function zoomBy({ board, size }: BoardSurface, factor: number): void {
  const { width, height } = size.value;
  board.moveCamera(zoomAt(board.camera.value, { mx: width / 2, my: height / 2, factor }));
}

export const zoomIn = (surface: BoardSurface): void => zoomBy(surface, ZOOM_STEP);
export const zoomOut = (surface: BoardSurface): void => zoomBy(surface, 1 / ZOOM_STEP);
export const resetZoom = (surface: BoardSurface): void => zoomBy(surface, 1 / surface.board.camera.value.zoom);

/** Goes where a camera shows something, but doesn't blow a few cards up. */
function goTo({ board, size }: BoardSurface, camera: Camera): void {
  const { width: mx, height: my } = size.value;
  const factor = Math.max(1, board.camera.value.zoom) / camera.zoom;
  board.moveCamera(factor < 1 ? zoomAt(camera, { mx: mx / 2, my: my / 2, factor }) : camera);
}

/** Shows the whole board. */
export function fitAll(surface: BoardSurface): void {
  const { width, height } = surface.size.value;
  const { doc, drawing } = surface.board.state.value;
  goTo(surface, fitCamera(contentBounds(doc, drawing), width, height));
}

/** Brings boxes into view, at the zoom as it is when they fit. */
export function showBoxes(surface: BoardSurface, boxes: readonly Box[]): void {
  const { width, height } = surface.size.value;
  if (boxes.length > 0) goTo(surface, frameCamera(surface.board.camera.value, boundsOf(boxes), width, height));
}

/** Of the selected cards and drawing elements. Connectors don't count. */
const selectedBoxes = (surface: BoardSurface) =>
  surface.board.selection.value.flatMap((id): Box[] => {
    const item = surface.item(id);
    if (item?.kind === 'node') return [item.record];
    return item?.kind === 'draw' ? [elementFrame(item.record)] : [];
  });

export function fitSelection(surface: BoardSurface): boolean {
  const boxes = selectedBoxes(surface);
  showBoxes(surface, boxes);
  return boxes.length > 0;
}

/** What is seen of the board beside its bars. */
export function clearView({ board, view }: BoardSurface): Box {
  const { zoom } = board.camera.value;
  const { x, y, width, height } = view.value;
  return {
    x: x + BARS.side / zoom,
    y: y + BARS.top / zoom,
    width: width - (2 * BARS.side) / zoom,
    height: height - (BARS.top + BARS.bottom) / zoom,
  };
}

/** Moves the board no further than it takes to see all of the selection. */
export function revealSelection(surface: BoardSurface): void {
  const boxes = selectedBoxes(surface);
  const clear = clearView(surface);
  const bounds = boundsOf(boxes);
  if (boxes.length === 0) return;
  if (bounds.width > clear.width || bounds.height > clear.height) {
    showBoxes(surface, boxes);
    return;
  }
  const { zoom } = surface.board.camera.value;
  const shift = (at: number, length: number, from: number, room: number) =>
    zoom * (clamp(at, from, from + room - length) - at);
  surface.board.panBy(
    shift(bounds.x, bounds.width, clear.x, clear.width),
    shift(bounds.y, bounds.height, clear.y, clear.height),
  );
}

/** The views that one key goes through: the whole board, what is selected, and the natural size. */
const VIEWS: readonly ((surface: BoardSurface) => unknown)[] = [fitAll, fitSelection, resetZoom];

export function createViewCycle(surface: BoardSurface) {
  let next = 0;
  return (): void => {
    const show = VIEWS[next % VIEWS.length];
    next++;
    // Nothing is selected, so that the step would not be seen.
    if (show?.(surface) === false) VIEWS[next++ % VIEWS.length]?.(surface);
  };
}
