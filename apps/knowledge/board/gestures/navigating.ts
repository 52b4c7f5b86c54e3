import { boundsOf, contentBounds, elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { fitCamera, frameCamera, zoomAt } from '../../../../src/common/board/geometry/camera.ts';
import type { Box } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from './surface.ts';

const ZOOM_STEP = 1.25;

/** Zooms about the middle of the view. */
export function zoomBy({ board, size }: BoardSurface, factor: number): void {
  const { width, height } = size.value;
  board.moveCamera(zoomAt(board.camera.value, { mx: width / 2, my: height / 2, factor }));
}

export const zoomIn = (surface: BoardSurface): void => zoomBy(surface, ZOOM_STEP);
export const zoomOut = (surface: BoardSurface): void => zoomBy(surface, 1 / ZOOM_STEP);
export const resetZoom = (surface: BoardSurface): void => zoomBy(surface, 1 / surface.board.camera.value.zoom);

/** Shows the whole board. */
export function fitAll({ board, size }: BoardSurface): void {
  const { width, height } = size.value;
  const bounds = contentBounds(board.doc.value, board.drawing.value);
  const camera = fitCamera(bounds, width, height);
  // A few cards are not blown up.
  board.moveCamera(
    camera.zoom > 1 ? zoomAt(camera, { mx: width / 2, my: height / 2, factor: 1 / camera.zoom }) : camera,
  );
}

/** Brings boxes into view, at the zoom as it is when they fit. */
export function showBoxes({ board, size }: BoardSurface, boxes: readonly Box[]): void {
  const { width, height } = size.value;
  if (boxes.length > 0) board.moveCamera(frameCamera(board.camera.value, boundsOf(boxes), width, height));
}

/** Shows the selected cards and drawing elements. Connectors don't count. */
export function fitSelection(surface: BoardSurface): boolean {
  const boxes = surface.board.selection.value.flatMap((id): Box[] => {
    const item = surface.item(id);
    if (item?.kind === 'node') return [item.record];
    return item?.kind === 'draw' ? [elementFrame(item.record)] : [];
  });
  showBoxes(surface, boxes);
  return boxes.length > 0;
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
