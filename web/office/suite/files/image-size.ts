export interface ImageSize {
  /** Pixels. */
  w: number;
  h: number;
  dpiX: number;
  dpiY: number;
}

const INCH_IN_METRES = 0.0254;
const perMetre = (pixels: number) => Math.round(pixels * INCH_IN_METRES) || 96;

/** Size and resolution of a PNG, JPEG, GIF or BMP, from its header alone. Null for anything else. */
export function imageSize(bytes: Uint8Array): ImageSize | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (bytes[0] === 137 && bytes[1] === 80) return pngSize(view);
    if (bytes[0] === 255 && bytes[1] === 216) return jpegSize(view);
    if (bytes[0] === 71 && bytes[1] === 73)
      return { w: view.getUint16(6, true), h: view.getUint16(8, true), dpiX: 96, dpiY: 96 };
    if (bytes[0] === 66 && bytes[1] === 77) return bmpSize(view);
  } catch {
    // The header ends before its size: not a picture that can be shown.
  }
  return null;
}

function pngSize(view: DataView): ImageSize {
  const size = { w: view.getUint32(16), h: view.getUint32(20), dpiX: 96, dpiY: 96 };
  for (let at = 8; at + 12 <= view.byteLength && at < 4096;) {
    const length = view.getUint32(at);
    const type = view.getUint32(at + 4);
    if (type === IDAT) break;
    if (type === PHYS && view.getUint8(at + 16) === 1) {
      size.dpiX = perMetre(view.getUint32(at + 8));
      size.dpiY = perMetre(view.getUint32(at + 12));
    }
    at += 12 + length;
  }
  return size;
}

const IDAT = 0x49444154;
const PHYS = 0x70485973;
/** Markers in the range of frames that announce something else. */
const NO_FRAMES = new Set([196, 200, 204]);

function jpegSize(view: DataView): ImageSize | null {
  let [dpiX, dpiY] = [96, 96];
  let at = 2;
  while (at + 10 <= view.byteLength) {
    if (view.getUint8(at) !== 255) {
      at += 1;
      continue;
    }
    const marker = view.getUint8(at + 1);
    // Padding, and markers that stand alone.
    if (marker === 255 || marker === 1 || (marker >= 208 && marker <= 217)) {
      at += marker === 255 ? 1 : 2;
      continue;
    }
    if (marker === 224 && view.getUint8(at + 4) === 0x4a && view.getUint8(at + 11) >= 1) {
      const scale = view.getUint8(at + 11) === 2 ? 2.54 : 1;
      dpiX = Math.round(view.getUint16(at + 12) * scale) || 96;
      dpiY = Math.round(view.getUint16(at + 14) * scale) || 96;
    }
    if (marker >= 192 && marker <= 207 && !NO_FRAMES.has(marker)) {
      return { w: view.getUint16(at + 7), h: view.getUint16(at + 5), dpiX, dpiY };
    }
    at += 2 + view.getUint16(at + 2);
  }
  return null;
}

function bmpSize(view: DataView): ImageSize {
  return {
    w: view.getInt32(18, true),
    // Stored from the top down when negative.
    h: Math.abs(view.getInt32(22, true)),
    dpiX: perMetre(view.getInt32(38, true)),
    dpiY: perMetre(view.getInt32(42, true)),
  };
}

/** Whether a photo is to be turned or flipped before it is shown. Browsers do that, and other office programs don't. */
export function isTurnedPhoto(bytes: Uint8Array): boolean {
  const header = bytes.subarray(0, 65_536);
  if (header[0] !== 255 || header[1] !== 216) return false;
  const start = EXIF.length + header.findIndex((_, at) => EXIF.every((byte, offset) => header[at + offset] === byte));
  const view = new DataView(header.buffer, header.byteOffset, header.byteLength);
  if (start < EXIF.length || start + 8 > header.length) return false;
  const isLittle = view.getUint8(start) === 0x49;
  const directory = start + view.getUint32(start + 4, isLittle);
  for (let at = directory + 2; at + 12 <= header.length; at += 12) {
    const tag = view.getUint16(at, isLittle);
    if (tag === ORIENTATION) return view.getUint16(at + 8, isLittle) > 1;
    // The entries are in the order of their tags.
    if (tag > ORIENTATION) break;
  }
  return false;
}

/** "Exif", which begins the block, and two zeros. */
const EXIF = [0x45, 0x78, 0x69, 0x66, 0, 0];
const ORIENTATION = 0x0112;
