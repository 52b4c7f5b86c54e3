// Reads just enough of a JPEG or PNG to embed its compressed data as it is. Bytes are characters of a string.
import { parseDataUrl } from '../model/pictures.ts';

export interface PdfImage {
  w: number;
  h: number;
  filter: '/DCTDecode' | '/FlateDecode';
  cs: '/DeviceRGB' | '/DeviceGray' | 'rgba';
  data: string;
  /** The entry with the filter's parameters, if it has any. */
  decode: string;
}

const PNG_COLOR_TYPES: Partial<Record<number, { cs: PdfImage['cs']; colors: number }>> = {
  0: { cs: '/DeviceGray', colors: 1 },
  2: { cs: '/DeviceRGB', colors: 3 },
  6: { cs: 'rgba', colors: 4 },
};

const JPEG_COLOR_SPACES: Partial<Record<number, PdfImage['cs']>> = { 1: '/DeviceGray', 3: '/DeviceRGB' };

const u16be = (bytes: string, at: number) => bytes.charCodeAt(at) * 0x100 + bytes.charCodeAt(at + 1);
const u32be = (bytes: string, at: number) => u16be(bytes, at) * 0x10000 + u16be(bytes, at + 2);

/** Null for whatever is not a data address of a picture that can be embedded. */
export function pdfImage(href: string): PdfImage | null {
  let bytes: string;
  try {
    bytes = atob(parseDataUrl(href)?.base64 ?? '');
  } catch {
    // A damaged picture is drawn as an empty frame.
    return null;
  }
  return jpegImage(bytes) ?? pngImage(bytes);
}

function jpegImage(data: string): PdfImage | null {
  if (!data.startsWith('\xff\xd8')) return null;
  for (let at = 2; at + 9 < data.length && data[at] === '\xff';) {
    const marker = data.charCodeAt(at + 1);
    if (marker === 0xd9) break;
    if (marker === 0xc0 || marker === 0xc2) {
      const cs = JPEG_COLOR_SPACES[data.charCodeAt(at + 9)];
      return cs ? { h: u16be(data, at + 5), w: u16be(data, at + 7), filter: '/DCTDecode', cs, data, decode: '' } : null;
    }
    at += marker === 0xff ? 1 : 2 + u16be(data, at + 2);
  }
  return null;
}

function pngImage(bytes: string): PdfImage | null {
  if (!bytes.startsWith('\x89PNG')) return null;
  const chunks = { IHDR: '', IDAT: '' };
  for (let at = 8; at + 8 <= bytes.length; at += 12 + u32be(bytes, at)) {
    const type = bytes.slice(at + 4, at + 8);
    if (type === 'IEND') break;
    if (type === 'IHDR' || type === 'IDAT') chunks[type] += bytes.slice(at + 8, at + 8 + u32be(bytes, at));
  }

  const { IHDR: header, IDAT: data } = chunks;
  const [w, h, depth, interlaced] = [u32be(header, 0), u32be(header, 4), header.charCodeAt(8), header.charCodeAt(12)];
  const color = PNG_COLOR_TYPES[header.charCodeAt(9)];
  if (!w || !h || depth !== 8 || interlaced || !color) return null;
  const decode = `/DecodeParms << /Predictor 15 /Colors ${color.colors} /BitsPerComponent 8 /Columns ${w} >>`;
  return { w, h, filter: '/FlateDecode', cs: color.cs, data, decode };
}
