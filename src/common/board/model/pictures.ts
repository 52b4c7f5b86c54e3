import { clamp } from '../../clamp.ts';
import { asText } from '../../json.ts';
import { numberOf } from './fields.ts';
import type { Crop } from './records.ts';

export const MIN_CROP = 0.05;

/** The picture types of a board, with the extensions of their attachments. */
export const DRAW_EXT: Readonly<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/svg+xml': 'svg',
  'image/bmp': 'bmp',
};

export function imagePasteMime(mime: string): boolean {
  return Object.hasOwn(DRAW_EXT, mime.toLowerCase());
}

/** The media type, which may be empty, and the content of a base64 data address; null for any other text. */
export function parseDataUrl(address: string): { mime: string; base64: string } | null {
  const head = /^data:([^;,]*);base64,/.exec(address);
  return head && { mime: head[1] ?? '', base64: address.slice(head[0].length) };
}

/**
 * A picture that is no attachment must be embedded, so that opening a board contacts nobody. Anything else gives the
 * empty text.
 */
export function nodeImageUrl(value: unknown): string {
  const address = asText(value).trim();
  return imagePasteMime(parseDataUrl(address)?.mime ?? '') ? address : '';
}

export function clampUnit(value: unknown, low = 0, high = 1): number {
  return clamp(numberOf(value, low), low, high);
}

/** A crop that lies within its picture and keeps a sliver of it, in thousandths. */
export function normalizeCrop(raw: { [Key in keyof Crop]?: unknown }): Crop {
  const thousandths = (value: number) => Math.round(value * 1000) / 1000;
  const x = thousandths(clampUnit(raw.x, 0, 1 - MIN_CROP));
  const y = thousandths(clampUnit(raw.y, 0, 1 - MIN_CROP));
  return { x, y, w: thousandths(clampUnit(raw.w, MIN_CROP, 1 - x)), h: thousandths(clampUnit(raw.h, MIN_CROP, 1 - y)) };
}
