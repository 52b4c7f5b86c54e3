import { packBody, type Sidecars, unpackBody } from '../../../../src/common/board/body/body.ts';
import { emptyCamera } from '../../../../src/common/board/geometry/camera.ts';
import { emptyCanvas } from '../../../../src/common/board/model/canvas.ts';
import { emptyDrawing } from '../../../../src/common/board/model/drawing.ts';
import { normalizeLayers } from '../../../../src/common/board/model/layers.ts';
import type { Camera, Canvas, Drawing } from '../../../../src/common/board/model/records.ts';

/** All that is drawn and written on a board. Its records are replaced, never changed. */
export interface BoardState {
  readonly doc: Canvas;
  readonly drawing: Drawing;
  /** Texts that belong to the board, by file name. */
  readonly sidecars: Sidecars;
}

/** A board whose records are those that the model keeps as they are from one change to the next. */
export const boardState = ({ doc, drawing, sidecars }: BoardState): BoardState => ({
  ...normalizeLayers(doc, drawing),
  sidecars,
});

export const emptyState = (): BoardState => ({ doc: emptyCanvas(), drawing: emptyDrawing(), sidecars: {} });

export const sameState = (a: BoardState, b: BoardState): boolean =>
  a === b || (a.doc === b.doc && a.drawing === b.drawing && a.sidecars === b.sidecars);

/** Null for a text that holds no readable board. An empty text is an empty board. */
export function readBoard(body: string): { state: BoardState; camera: Camera } | null {
  const payload = unpackBody(body);
  if (!payload) return body.trim() === '' ? { state: emptyState(), camera: emptyCamera() } : null;
  const { canvas: doc, drawing, camera, sidecars } = payload;
  return { state: boardState({ doc, drawing, sidecars }), camera };
}

/** `camera` is where others begin, and not where the user looks now. */
export function writeBoard({ doc, drawing, sidecars }: BoardState, title: string, camera: Camera): string {
  // The address of a stored picture holds the page's access token, and is made anew wherever it shows.
  const files = Object.entries(drawing.files).map(([id, { dataURL, ...file }]) => [
    id,
    { ...file, ...(dataURL && !file.asset && { dataURL }) },
  ]);
  return packBody({ doc, drawing: { ...drawing, files: Object.fromEntries(files) }, sidecars, title, camera });
}
