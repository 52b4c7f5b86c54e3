import { boundsOf, holdsBox, contentBounds, elementFrame } from '../../../../src/common/board/geometry/boxes.ts';
import { fitCamera, frameCamera, zoomAt } from '../../../../src/common/board/geometry/camera.ts';
import type { Box, Camera } from '../../../../src/common/board/model/records.ts';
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

/** Shows the selection unless all of it is in view. */
export function revealSelection(surface: BoardSurface): void {
  const boxes = selectedBoxes(surface);
  if (!boxes.every((box) => holdsBox(surface.view.value, box))) showBoxes(surface, boxes);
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
