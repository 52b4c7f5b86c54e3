/**
 * Recognises file formats by their leading bytes and reads the pixel size of images from the same
 * bytes. A table of signatures is searched in order and the first match wins; data that matches
 * none is binary if it holds a NUL and text otherwise. JPEG and WebP need functions of their own,
 * because their size has no single fixed position.
 */
interface Dimensions {
  width: number;
  height: number;
}

/** What a file that is not text turned out to be. */
export interface FileMeta extends Partial<Dimensions> {
  /** Empty for binary data of no known format. */
  format: string;
  mime: string;
  kind: 'image' | 'binary';
}

export const GENERIC_BINARY: FileMeta = { format: '', mime: 'application/octet-stream', kind: 'binary' };

interface Signature {
  format: string;
  mime: string;
  /**
   * Checked before the two functions below run, so their reads at fixed offsets stay inside the
   * buffer: PNG reads 4 bytes at 20 and so needs 24.
   */
  minBytes: number;
  matches(head: Buffer): boolean;
  /** Only images have one. */
  dimensions?(head: Buffer): Dimensions | undefined;
}

/**
 * Latin-1 maps each byte to one character, so bytes above 0x7f compare exactly; a head that is too
 * short gives a shorter string and no match.
 */
const holds = (head: Buffer, text: string, at = 0) => head.toString('latin1', at, at + text.length) === text;

// Prose can begin with "BM" or "ID3", so those two count only beside a NUL, which their real headers always have.
const SIGNATURES: readonly Signature[] = [
  {
    format: 'PNG',
    mime: 'image/png',
    minBytes: 24,
    matches: (head) => holds(head, '\x89PNG'),
    dimensions: (head) => ({ width: head.readUInt32BE(16), height: head.readUInt32BE(20) }),
  },
  {
    format: 'JPEG',
    mime: 'image/jpeg',
    minBytes: 3,
    matches: (head) => holds(head, '\xff\xd8\xff'),
    dimensions: jpegDimensions,
  },
  {
    format: 'GIF',
    mime: 'image/gif',
    minBytes: 10,
    matches: (head) => holds(head, 'GIF87a') || holds(head, 'GIF89a'),
    dimensions: (head) => ({ width: head.readUInt16LE(6), height: head.readUInt16LE(8) }),
  },
  {
    format: 'WebP',
    mime: 'image/webp',
    minBytes: 16,
    matches: (head) => holds(head, 'RIFF') && holds(head, 'WEBP', 8),
    dimensions: webpDimensions,
  },
  {
    format: 'BMP',
    mime: 'image/bmp',
    minBytes: 26,
    matches: (head) => holds(head, 'BM') && head.includes(0),
    // The height is signed, and negative for rows stored from the top down.
    dimensions: (head) => ({ width: head.readUInt32LE(18), height: Math.abs(head.readInt32LE(22)) }),
  },
  { format: 'PDF', mime: 'application/pdf', minBytes: 5, matches: (head) => holds(head, '%PDF-') },
  {
    format: 'ZIP',
    mime: 'application/zip',
    minBytes: 4,
    matches: (head) => holds(head, 'PK') && [3, 5, 7].includes(head.readUInt8(2)),
  },
  { format: 'GZIP', mime: 'application/gzip', minBytes: 2, matches: (head) => holds(head, '\x1f\x8b') },
  { format: 'MP4', mime: 'video/mp4', minBytes: 12, matches: (head) => holds(head, 'ftyp', 4) },
  { format: 'MP3', mime: 'audio/mpeg', minBytes: 3, matches: (head) => holds(head, 'ID3') && head.includes(0) },
];

/** Tells a file's type from its first bytes; null means text. */
export function sniffFileMeta(head: Buffer): FileMeta | null {
  const found = SIGNATURES.find((signature) => head.length >= signature.minBytes && signature.matches(head));
  if (!found) return head.includes(0) ? GENERIC_BINARY : null;
  const kind = found.dimensions ? 'image' : 'binary';
  // When no size is found, the spread adds nothing and width and height stay absent.
  return { format: found.format, mime: found.mime, kind, ...found.dimensions?.(head) };
}

/** Whether decoded text is binary data after all. */
export function isBinaryText(text: string): boolean {
  return text.slice(0, 8192).includes('\0');
}

const isBareMarker = (marker: number) => marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8);
/**
 * The three exceptions lie in the same range but mark tables or extensions, which hold no size.
 */
const isFrameHeader = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
const END_OF_IMAGE = 0xd9;
const START_OF_SCAN = 0xda;

function jpegDimensions(head: Buffer): Dimensions | undefined {
  let at = 2;
  // Starts behind the two-byte start marker; the bound keeps the furthest read, two bytes at
  // offset 7, inside the head.
  while (at + 9 < head.length) {
    const marker = head.readUInt8(at + 1);
    if (head[at] !== 0xff || marker === 0xff) {
      // Moves one byte at a time over fill bytes and stray data until a marker lines up.
      at += 1;
    } else if (isBareMarker(marker)) {
      at += 2;
    } else {
      const length = head.readUInt16BE(at + 2);
      // A length counts its own two bytes, so less than 2 is malformed. After the start of scan
      // comes compressed data, which has no segments to step over.
      if (marker === START_OF_SCAN || marker === END_OF_IMAGE || length < 2) break;
      if (isFrameHeader(marker)) return { width: head.readUInt16BE(at + 7), height: head.readUInt16BE(at + 5) };
      at += 2 + length;
    }
  }
  return undefined;
}

function webpDimensions(head: Buffer): Dimensions | undefined {
  if (holds(head, 'VP8 ', 12) && head.length >= 30) {
    // The low 14 bits are the size; the upper two hold a scale.
    return { width: head.readUInt16LE(26) & 0x3fff, height: head.readUInt16LE(28) & 0x3fff };
  }
  if (holds(head, 'VP8L', 12) && head.length >= 25 && head[20] === 0x2f) {
    const bits = head.readUInt32LE(21);
    // Both sizes are stored less one in 14 bits each: 0x4002 gives 2 + 1 = 3 wide and 1 + 1 = 2
    // high.
    return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 };
  }
  if (holds(head, 'VP8X', 12) && head.length >= 30) {
    return { width: head.readUIntLE(24, 3) + 1, height: head.readUIntLE(27, 3) + 1 };
  }
  return undefined;
}
