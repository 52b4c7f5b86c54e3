/**
 * Makes the canvases that metafiles and their bitmaps are drawn on and turns a canvas into a PNG;
 * sizes are settled before any drawing, since setting a canvas's size clears it.
 */
export type Context = CanvasRenderingContext2D;

export function newCanvas(width: number, height: number): { canvas: HTMLCanvasElement; context: Context } {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('The page can draw no pictures');
  return { canvas, context };
}

/** The canvas of a picture: its natural size, enlarged to `maxSize` but no more than `most` times. */
export function canvasFor(width: number, height: number, maxSize: number, most: number) {
  // For 200 by 100 with `maxSize` 1000 and `most` 4 this is min(5, 4) = 4, so 800 by 400. A larger
  // picture shrinks.
  const scale = Math.min(maxSize / Math.max(width, height), most);
  const factor = Number.isFinite(scale) && scale > 0 ? scale : 1;
  return newCanvas(Math.max(1, Math.round(width * factor)), Math.max(1, Math.round(height * factor)));
}

export function toBlob(canvas: HTMLCanvasElement): Promise<Blob | null> {
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/png'));
}
