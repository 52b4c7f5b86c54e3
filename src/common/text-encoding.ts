// Text whose encoding nobody declares.
import { guessLegacyEncoding } from './legacy-encoding.ts';

/** Tab, line breaks, form feed and escape. */
const LAYOUT = new Set([9, 10, 12, 13, 27]);

/** UTF-16 by its mark, or by the zeros that it has beside Latin letters; they would pass as UTF-8. */
function utf16Of(bytes: Uint8Array): string | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
  const start = bytes.subarray(0, 1000);
  let [even, odd] = [0, 0];
  for (const [at, byte] of start.entries()) {
    if (byte !== 0) continue;
    if (at % 2 === 0) even++;
    else odd++;
  }
  const isWide =
    start.length >= 4 && Math.max(even, odd) >= start.length / 4 && Math.min(even, odd) <= start.length / 50;
  if (!isWide) return ['utf-16le', 'utf-16be'].find((encoding) => isEastAsian(encoding, start));
  return odd > even ? 'utf-16le' : 'utf-16be';
}

/** Chinese, Japanese or Korean has no zeros, but half of its bytes may be anything, also what no other text has. */
function isEastAsian(encoding: string, start: Uint8Array): boolean {
  if (start.length < 4 || !start.some((byte) => byte < 32 && !LAYOUT.has(byte))) return false;
  const text = new TextDecoder(encoding).decode(start.subarray(0, start.length & ~1));
  return count(text, /[\n\r\t -~\u3000-\u30ff\u4e00-\u9fff\uac00-\ud7a3\uff00-\uffef]/g) > 0.85 * text.length;
}

function isWrittenIn(encoding: string, bytes: Uint8Array): boolean {
  try {
    new TextDecoder(encoding, { fatal: true }).decode(bytes);
    return true;
  } catch {
    return false;
  }
}

const count = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

/** Damaged or cut off, a text in UTF-8 is one all the same. */
function isMostlyUtf8(bytes: Uint8Array): boolean {
  const text = new TextDecoder().decode(bytes);
  return count(text, /[^\0-\x7f\ufffd]/g) > 4 * count(text, /\ufffd+/g);
}

/** How much of a text is looked at to tell its encoding. */
const SAMPLE_BYTES = 64 * 1024;

/** The encoding that the bytes of a text are most likely in. */
export function guessEncoding(bytes: Uint8Array): string {
  const utf16 = utf16Of(bytes);
  if (utf16) return utf16;
  if (isWrittenIn('utf-8', bytes) || isMostlyUtf8(bytes)) return 'utf-8';
  return guessLegacyEncoding(bytes.subarray(0, SAMPLE_BYTES));
}

/** Without the byte order mark. */
export function decodeUnlabelled(bytes: Uint8Array): string {
  return new TextDecoder(guessEncoding(bytes)).decode(bytes);
}
