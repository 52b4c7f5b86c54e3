import type { ComposeFile } from '../../../src/common/compose-refs.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';

export const CHAT_GUIDE_IMG_RE = /\.(?:png|jpe?g|gif|webp|avif|bmp|svg)$/i;

/** An image of this size or more is not shown inline. */
export const COMPOSE_IMG_MAX = 5 * 1024 * 1024;

/** `mimeImage` says that the file's media type has already settled it. A size of 0 is an unknown one. */
export function isComposeImage(path: string, size = 0, mimeImage = false): boolean {
  return mimeImage || (CHAT_GUIDE_IMG_RE.test(path) && size < COMPOSE_IMG_MAX);
}

export function makeComposeFile(
  path: string,
  name?: string | null,
  size?: number | null,
  kind?: ComposeFile['kind'] | null,
  isImage?: boolean | null,
): ComposeFile {
  return {
    path,
    name: name || fileNameOf(path),
    size: size || 0,
    kind: kind || 'upload',
    isImage: isImage ?? isComposeImage(path, size || 0),
    imgErr: false,
  };
}

export function dirChipPath(name: string): string {
  return `mounts/${name}`;
}

/** The attachment that stands for a mounted folder. */
export function mountedFolderFile(name: string): ComposeFile {
  return { ...makeComposeFile(dirChipPath(name), name, 0, 'upload', false), dir: true, mount: name };
}
