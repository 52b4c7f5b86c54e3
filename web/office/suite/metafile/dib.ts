/*
 * Decodes a bitmap that stands inside a larger run of bytes into a canvas. `decodeDib` turns any
 * exception into null around `decode`, which reads the header, works out where colours and pixels
 * begin, unpacks run-length data if need be and then writes the rows from the top down. Colours
 * come from the pixel itself above 8 bits and from a table below that.
 */
import { newCanvas } from './canvas.ts';
import type { Rgb } from './objects.ts';

/**
 * Checked before any memory is taken. Both limits are needed: two sides of 20,000 would make 400
 * million pixels.
 */
const MAX_SIDE = 20_000;
const MAX_PIXELS = 100_000_000;

const BI_RGB = 0;
const BI_RLE8 = 1;
const BI_BITFIELDS = 3;

/**
 * `end` is where the colour table would begin, and `colors` is 0 when the table has its full
 * length.
 */
interface Header {
  width: number;
  /** Negative when the first row is the top one. */
  height: number;
  bits: number;
  compression: number;
  colors: number;
  entrySize: number;
  end: number;
}

function readHeader(view: DataView, at: number): Header {
  const size = view.getUint32(at, true);
  // The short, older header has 16-bit sizes, no compression field and colours of three bytes.
  if (size === 12) {
    return {
      width: view.getUint16(at + 4, true),
      height: view.getInt16(at + 6, true),
      bits: view.getUint16(at + 10, true),
      compression: BI_RGB,
      colors: 0,
      entrySize: 3,
      end: at + 12,
    };
  }
  // Also decides `end`: a 40-byte header with bit fields is followed by 12 bytes of masks before
  // anything else.
  const compression = view.getUint32(at + 16, true);
  return {
    width: view.getInt32(at + 4, true),
    height: view.getInt32(at + 8, true),
    bits: view.getUint16(at + 14, true),
    compression,
    colors: view.getUint32(at + 32, true),
    entrySize: 4,
    end: at + size + (compression === BI_BITFIELDS && size === 40 ? 12 : 0),
  };
}

/** Runs of equal indices, as rows without gaps. */
function unpackRle8(bytes: Uint8Array, from: number, width: number, rows: number): Uint8Array {
  const indices = new Uint8Array(width * rows);
  let [x, y, at] = [0, 0, from];
  const put = (index: number) => {
    // Pixels beyond the row are dropped but still counted, so a run that is too long doesn't spill
    // into the next row.
    if (x < width && y < rows) indices[y * width + x] = index;
    x++;
  };
  while (at + 1 < bytes.length && y < rows) {
    const [count = 0, value = 0] = [bytes[at], bytes[at + 1]];
    at += 2;
    // The bytes 3 7 put index 7 three times. After a 0, the second byte is a command: 0 ends the
    // row, 1 the bitmap, 2 moves on, and a higher one counts literal indices.
    if (count > 0) for (let i = 0; i < count; i++) put(value);
    else if (value === 0) [x, y] = [0, y + 1];
    else if (value === 1) break;
    else if (value === 2) {
      x += bytes[at] ?? 0;
      y += bytes[at + 1] ?? 0;
      at += 2;
    } else {
      for (let i = 0; i < value; i++) put(bytes[at + i] ?? 0);
      // Literals are padded to an even length: 3 of them take 4 bytes.
      at += value + (value & 1);
    }
  }
  return indices;
}

export interface DibPlace {
  headerOffset: number;
  /** The bits follow the colours where there is none. */
  bitsOffset?: number;
  /** 1 when the colour table holds indices into `palette`. */
  usage?: number;
  /** Where the record ends that the bitmap stands in. */
  recordEnd?: number;
  palette?: readonly Rgb[];
  /** The fourth byte of a pixel is its opacity, by which the colours are multiplied already. */
  alpha?: boolean;
}

/** A device-independent bitmap as a canvas of its size; null for one that can't be read. */
export function decodeDib(bytes: Uint8Array, view: DataView, place: DibPlace): HTMLCanvasElement | null {
  try {
    // Reading past the end of a DataView throws, so a header cut short ends as null too.
    return decode(bytes, view, place);
  } catch {
    return null;
  }
}

function decode(
  bytes: Uint8Array,
  view: DataView,
  { headerOffset, bitsOffset, usage = 0, recordEnd, palette = [], alpha = false }: DibPlace,
): HTMLCanvasElement | null {
  const { width, height, bits, compression, colors, entrySize, end } = readHeader(view, headerOffset);
  const rows = Math.abs(height);
  if (width <= 0 || width > MAX_SIDE || rows === 0 || rows > MAX_SIDE || width * rows > MAX_PIXELS) return null;
  const packed = compression === BI_RLE8 && bits === 8;
  if (compression !== BI_RGB && compression !== BI_BITFIELDS && !packed) return null;

  const count = bits <= 8 ? colors || 2 ** bits : 0;
  // Rows are padded to four bytes: 5 pixels of 24 bits need 15 and take 16.
  const stride = Math.floor((width * bits + 31) / 32) * 4;
  const tableSize = count * (usage === 1 ? 2 : entrySize);
  const room = recordEnd === undefined ? Infinity : recordEnd - end;
  // True when the record has room for the pixels but not for a table before them. The pixels then
  // follow the header and the colours come from `palette`.
  const omitted = bitsOffset === undefined && !packed && room < tableSize + stride * rows && room >= stride * rows;
  const start = bitsOffset ?? end + (omitted ? 0 : tableSize);
  // Up to one row may be missing at the end; its bytes read as 0.
  if (!packed && start + stride * rows > bytes.length + stride) return null;

  const table = Array.from({ length: count }, (_, i): Rgb => {
    if (omitted || usage === 1) return palette[i] ?? [i, i, i];
    const entry = end + i * entrySize;
    // Stored as blue, green, red.
    return [bytes[entry + 2] ?? 0, bytes[entry + 1] ?? 0, bytes[entry] ?? 0];
  });

  const { canvas, context } = newCanvas(width, rows);
  const image = context.createImageData(width, rows);
  const indices = packed ? unpackRle8(bytes, start, width, rows) : null;
  const black: Rgb = [0, 0, 0];
  for (let y = 0; y < rows; y++) {
    // With a positive height the bottom row is stored first: of 10 rows, the top one is number 9.
    const stored = height > 0 ? rows - 1 - y : y;
    const row = start + stored * stride;
    for (let x = 0; x < width; x++) {
      const to = (y * width + x) * 4;
      if (bits >= 24) {
        const from = row + x * (bits / 8);
        const opacity = alpha && bits === 32 ? (bytes[from + 3] ?? 0) : 255;
        // ImageData wants colours that aren't multiplied: 64 at opacity 128 becomes 128. Skipping
        // 0 avoids a division by zero.
        const plain = (value = 0) => (opacity === 255 || opacity === 0 ? value : Math.round((value * 255) / opacity));
        image.data[to] = plain(bytes[from + 2]);
        image.data[to + 1] = plain(bytes[from + 1]);
        image.data[to + 2] = plain(bytes[from]);
        image.data[to + 3] = opacity;
        continue;
      }
      const [red, green, blue] =
        bits === 16
          ? rgb555((bytes[row + 2 * x] ?? 0) | ((bytes[row + 2 * x + 1] ?? 0) << 8))
          : (table[indices ? (indices[stored * width + x] ?? 0) : indexAt(bytes, row, x, bits)] ?? black);
      image.data.set([red, green, blue, 255], to);
    }
  }
  context.putImageData(image, 0, 0);
  return canvas;
}

/**
 * Five bits a colour, moved up to eight, so the brightest value is 248.
 */
const rgb555 = (pixel: number): Rgb => [((pixel >> 10) & 31) << 3, ((pixel >> 5) & 31) << 3, (pixel & 31) << 3];

function indexAt(bytes: Uint8Array, row: number, x: number, bits: number): number {
  if (bits === 8) return bytes[row + x] ?? 0;
  // The left pixel is in the high half: byte 0xA3 gives 10, then 3.
  if (bits === 4) return ((bytes[row + (x >> 1)] ?? 0) >> (x & 1 ? 0 : 4)) & 15;
  // Other depths give -1, which no table holds, so the pixel turns black.
  return bits === 1 ? ((bytes[row + (x >> 3)] ?? 0) >> (7 - (x & 7))) & 1 : -1;
}
