import { inflateRawOwn } from '../../../suite/package/inflate.ts';
import { u16, u32, u8 } from './records.ts';

/** Kinds of pictures, by the numbers of their records. */
const TYPES: Record<number, string> = {
  0xf01a: 'image/x-emf',
  0xf01b: 'image/x-wmf',
  0xf01d: 'image/jpeg',
  0xf01e: 'image/png',
  0xf01f: 'image/bmp',
  0xf029: 'image/tiff',
  0xf02a: 'image/jpeg',
};

const isMetafile = (type: number) => type === 0xf01a || type === 0xf01b;

/** The head that a WMF file has, which says how large it is. */
function sizedWmf(picture: Uint8Array, { data, at }: { data: DataView; at: number }): Uint8Array {
  const head = new DataView(new ArrayBuffer(22));
  const [left, top, right, bottom] = [0, 4, 8, 12].map((i) => u32(data, at + 4 + i) | 0);
  const inches = u32(data, at + 20) / 914_400;
  head.setUint32(0, 0x9ac6cdd7, true);
  [left, top, right, bottom].forEach((side = 0, i) => head.setInt16(6 + i * 2, side, true));
  head.setUint16(14, inches > 0 ? Math.round(((right ?? 0) - (left ?? 0)) / inches) : 96, true);
  let sum = 0;
  for (let i = 0; i < 20; i += 2) sum ^= head.getUint16(i, true);
  head.setUint16(20, sum, true);
  return joined(new Uint8Array(head.buffer), picture);
}

function joined(first: Uint8Array, second: Uint8Array): Uint8Array {
  const both = new Uint8Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
}

/** The head that a BMP file has before what is stored here. */
function bmpFile(picture: Uint8Array): Uint8Array {
  const info = new DataView(picture.buffer, picture.byteOffset, picture.byteLength);
  const bits = u16(info, 14);
  const colors = u32(info, 32) || (bits <= 8 ? 2 ** bits : 0);
  const head = new DataView(new ArrayBuffer(14));
  head.setUint16(0, 0x4d42, true);
  head.setUint32(2, 14 + picture.length, true);
  head.setUint32(10, 14 + u32(info, 0) + colors * 4, true);
  return joined(new Uint8Array(head.buffer), picture);
}

function pictureAt(data: DataView, type: number, instance: number, start: number, end: number): Blob | null {
  const mime = TYPES[type];
  if (!mime) return null;
  // Those with an odd number have a second name.
  const at = start + (instance & 1 ? 32 : 16);
  const bytesFrom = (first: number) =>
    new Uint8Array(data.buffer, data.byteOffset + first, Math.max(0, Math.min(end, data.byteLength) - first));
  if (!isMetafile(type)) {
    const bytes = bytesFrom(at + 1);
    return new Blob([Uint8Array.from(type === 0xf01f ? bmpFile(bytes) : bytes)], { type: mime });
  }
  const bytes = bytesFrom(at + 34);
  const isPacked = u8(data, at + 32) === 0;
  // Behind the two bytes of its own head, the packed data are like any other.
  const picture = isPacked ? inflateRawOwn(bytes.subarray(2), u32(data, at)) : bytes;
  return new Blob([Uint8Array.from(type === 0xf01b ? sizedWmf(picture, { data, at }) : picture)], { type: mime });
}

/** All pictures of a workbook, in the order in which its shapes count them. */
export function picturesIn(data: DataView): (Blob | null)[] {
  const found: (Blob | null)[] = [];
  for (let at = 0; at + 8 <= data.byteLength;) {
    const [version, type, length] = [u16(data, at), u16(data, at + 2), u32(data, at + 4)];
    const [start, end] = [at + 8, at + 8 + length];
    if (type === 0xf007) {
      // A picture's entry, with the picture itself behind its name.
      const inner = start + 36 + u8(data, start + 33);
      const isHere = inner + 8 <= Math.min(end, data.byteLength);
      found.push(
        isHere
          ? pictureAt(data, u16(data, inner + 2), u16(data, inner) >> 4, inner + 8, inner + 8 + u32(data, inner + 4))
          : null,
      );
    }
    at = (version & 15) === 15 ? start : end;
  }
  return found;
}
