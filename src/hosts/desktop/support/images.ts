import { asRecord } from '../../../common/json.ts';
import { DesktopSupportError } from './error.ts';

export interface FeedbackImage {
  mime: 'image/jpeg';
  data: string;
}

/** Decodes a picture and encodes it again as a JPEG. */
export type NormalizeImage = (bytes: Buffer) => Promise<Uint8Array>;

const MAX_IMAGES = 6;
const MAX_BYTES = 10_000_000;
const MAX_BASE64_LENGTH = 13_333_336;
const MAX_SIDE = 2048;
/** Baseline, extended sequential and progressive. */
const FRAME_MARKERS = [0xc0, 0xc1, 0xc2];

/** The screenshots of a report, encoded afresh so that nothing but their pixels is sent. */
export async function feedbackImages(images: unknown, normalizeImage?: NormalizeImage): Promise<FeedbackImage[]> {
  const list = images ?? [];
  if (!Array.isArray(list) || list.length > MAX_IMAGES) throw new DesktopSupportError('invalidImages');
  const encoded: FeedbackImage[] = [];
  for (const image of list) encoded.push(await feedbackImage(image, normalizeImage));
  return encoded;
}

async function feedbackImage(image: unknown, normalizeImage?: NormalizeImage): Promise<FeedbackImage> {
  const { mime, data } = asRecord(image);
  const isBase64 = typeof data === 'string' && data.length <= MAX_BASE64_LENGTH && /^[A-Za-z0-9+/]+={0,2}$/.test(data);
  const bytes = Buffer.from(isBase64 ? data : '', 'base64');
  // Judged before it is decoded: a small file can claim to be a picture that fills the memory.
  if (mime !== 'image/jpeg' || bytes.length > MAX_BYTES || !isModestJpeg(bytes) || !normalizeImage) {
    throw new DesktopSupportError('invalidImages');
  }
  const normalized = await normalizeImage(bytes);
  if (normalized.length === 0 || normalized.length > MAX_BYTES) throw new DesktopSupportError('invalidImages');
  return { mime, data: Buffer.from(normalized).toString('base64') };
}

/** Whether the first frame header names a size that is fit to be decoded. */
function isModestJpeg(bytes: Buffer): boolean {
  if (bytes.length < 2 || bytes.readUInt16BE(0) !== 0xffd8) return false;
  for (let offset = 2; offset + 9 < bytes.length && bytes[offset] === 0xff;) {
    const length = bytes.readUInt16BE(offset + 2);
    if (length < 2 || offset + 2 + length > bytes.length) return false;
    if (FRAME_MARKERS.includes(bytes.readUInt8(offset + 1))) {
      const sides = [bytes.readUInt16BE(offset + 5), bytes.readUInt16BE(offset + 7)];
      return sides.every((side) => side >= 1 && side <= MAX_SIDE);
    }
    offset += 2 + length;
  }
  return false;
}
