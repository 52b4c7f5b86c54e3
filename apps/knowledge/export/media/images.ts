import { fromBase64 } from '../../../../web/widgets/base64.ts';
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
function sniffImageType(bytes: Uint8Array): PictureType | undefined {
  return SIGNATURES.find(([, start]) => start.every((byte, at) => bytes[at] === byte))?.[0];
}

/** The image's own file where Word can show it, else a drawing of it. Null for one that isn't there. */
export async function imagePicture({ node, src, width, height }: ImageItem): Promise<Picture | null> {
  const image = node as HTMLImageElement;
  const shown = { width: width || image.naturalWidth, height: height || image.naturalHeight };
  const bytes = await bytesOf(src);
  const type = bytes && sniffImageType(bytes);
  if (type) return { bytes, type, ...shown };
  return image.complete && image.naturalWidth > 0 ? redrawn(image, shown.width, shown.height) : null;
}

/** Null where they can't be had, though the page may have loaded the image. Other sites are not asked again. */
async function bytesOf(src: string): Promise<Uint8Array | null> {
  const embedded = /^data:[^,]*;base64,/i.exec(src)?.[0];
  if (embedded) return fromBase64(src.slice(embedded.length));
  if (URL.parse(src, document.baseURI)?.origin !== location.origin || src.startsWith('blob:')) return null;
  const answer = await fetch(src).catch(() => null);
  return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : null;
}
