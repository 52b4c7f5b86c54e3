import type { ImageItem } from '../blocks/blocks.ts';
import { redrawn } from './canvas.ts';
import type { Picture, PictureType } from './pictures.ts';

const SIGNATURES: readonly [PictureType, readonly number[]][] = [
  ['png', [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]],
  ['jpg', [0xff, 0xd8, 0xff]],
  ['gif', [0x47, 0x49, 0x46, 0x38]],
  ['bmp', [0x42, 0x4d]],
];

/** The type of a file that Word can show, by its first bytes. */
export function sniffImageType(bytes: Uint8Array): PictureType | undefined {
  return SIGNATURES.find(([, start]) => start.every((byte, at) => bytes[at] === byte))?.[0];
}

/** Whether an image may be fetched for its bytes. Others are only drawn as they were loaded. */
export function sameOriginImage(src: string, page: string): boolean {
  if (/^(?:data|blob):/i.test(src)) return true;
  return src !== '' && URL.parse(src, page)?.origin === new URL(page).origin;
}

/** The image's own file where Word can show it, else a drawing of it. Null for one that isn't there. */
export async function imagePicture({ node, src, width, height }: ImageItem): Promise<Picture | null> {
  const image = node as HTMLImageElement;
  const shown = { width: width || image.naturalWidth, height: height || image.naturalHeight };
  if (sameOriginImage(src, location.href)) {
    const bytes = await fetchBytes(src);
    const type = bytes && sniffImageType(bytes);
    if (type) return { bytes, type, ...shown };
  }
  return image.complete && image.naturalWidth > 0 ? redrawn(image, shown.width, shown.height) : null;
}

/** Null where that can't be had, though the image may have been loaded all the same. */
async function fetchBytes(src: string): Promise<Uint8Array | null> {
  const answer = await fetch(src).catch(() => null);
  return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : null;
}
