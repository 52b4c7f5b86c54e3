import utif from 'utif2';
import { newCanvas, toBlob } from '../metafile/canvas.ts';

export interface DecodedImage {
  w: number;
  h: number;
  /** Row by row from the top; not multiplied by the opacity. */
  rgba: Uint8ClampedArray<ArrayBuffer>;
}

const MAX_PIXELS = 100_000_000;

/** A tag's single number. */
function tag(page: Record<string, unknown>, number: number): number | undefined {
  const value = page[`t${number}`];
  const first: unknown = Array.isArray(value) || ArrayBuffer.isView(value) ? (value as ArrayLike<unknown>)[0] : value;
  return typeof first === 'number' ? first : undefined;
}

/** The first page of a TIFF picture; null for what can't be read. */
function decode(data?: Uint8Array | ArrayBuffer | readonly number[]): DecodedImage | null {
  const bytes = new Uint8Array(data ?? []);
  try {
    const [page] = utif.decode(bytes.buffer);
    if (!page) return null;
    const own = page as unknown as Record<string, unknown>;
    const [w, h] = [tag(own, 256) ?? 0, tag(own, 257) ?? 0];
    // Separate planes come out with wrong colours.
    if (w <= 0 || h <= 0 || w * h > MAX_PIXELS || (tag(own, 284) ?? 1) > 1) return null;
    utif.decodeImage(bytes.buffer, page);
    const pixels = utif.toRGBA8(page);
    return pixels.length === w * h * 4 ? { w, h, rgba: new Uint8ClampedArray(pixels) } : null;
  } catch {
    return null;
  }
}

export const tiff = {
  decode,
  async toPNG(data: Uint8Array | ArrayBuffer): Promise<Blob | null> {
    const image = decode(data);
    if (!image || typeof document === 'undefined') return null;
    const { canvas, context } = newCanvas(image.w, image.h);
    context.putImageData(new ImageData(image.rgba, image.w, image.h), 0, 0);
    return toBlob(canvas);
  },
};
