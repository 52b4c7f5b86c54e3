/*
 * Draws pictures on white canvases and encodes them as PNG. An SVG is first loaded as an image,
 * then drawn at SCALE times its size, while the Picture keeps the size it is shown at.
 */
import type { Picture } from './pictures.ts';

/** Pictures that are drawn here have twice the pixels, so that they are sharp on paper. */
export const SCALE = 2;

interface Canvas {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
}

/** In device pixels. */
export function whiteCanvas(width: number, height: number): Canvas {
  const canvas = document.createElement('canvas');
  // A side is rounded up and is at least one pixel, as an empty canvas gives no blob: 0 becomes 1,
  // 10.2 becomes 11.
  canvas.width = Math.max(1, Math.ceil(width));
  canvas.height = Math.max(1, Math.ceil(height));
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser draws no pictures');
  // Unpainted pixels are transparent black, which inkBounds would take for ink.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  return { canvas, context };
}

export async function canvasBytes(canvas: HTMLCanvasElement): Promise<Uint8Array> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  if (!blob) throw new Error('The picture is too large');
  return new Uint8Array(await blob.arrayBuffer());
}

/** Draws a loaded picture in this size, on white. */
export async function redrawn(source: CanvasImageSource, width: number, height: number): Promise<Picture> {
  const { canvas, context } = whiteCanvas(width * SCALE, height * SCALE);
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  // A width of 100 gives 200 pixels but is reported as 100.
  return { bytes: await canvasBytes(canvas), type: 'png', width: Math.round(width), height: Math.round(height) };
}

export async function loadSvg(xml: string): Promise<HTMLImageElement> {
  const image = new Image();
  // Unescaped, a "#" in a colour would end the data URL.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(xml)}`;
  await image.decode();
  return image;
}
