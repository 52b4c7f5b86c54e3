import { shotId, shotPath } from '../../../src/common/shot-names.ts';
import { t } from '../../core/i18n/translate.ts';
import { loadLib } from '../libs/load-lib.ts';
import { uploadFile } from '../uploads/upload.ts';

const PNG = { ext: 'png', mime: 'image/png' };
const JPEG = { ext: 'jpg', mime: 'image/jpeg' };
const FORMATS = new Map(Object.entries({ jpg: JPEG, jpeg: JPEG, webp: { ext: 'webp', mime: 'image/webp' } }));

export interface CaptureOptions {
  /** "jpg", "jpeg" or "webp"; anything else is PNG. */
  format?: string;
  scale?: number;
  quality?: number;
  /** False only returns the image. */
  upload?: boolean;
  /** The first and the last part of the file's name, unless `destPath` names it whole. */
  appId?: string;
  shortId?: string | number;
  destPath?: string;
  /** False shows the upload in the transfers panel. */
  silent?: boolean;
}

export interface Capture {
  /** Absent when the image was not uploaded. */
  path?: string;
  blob: Blob;
  width: number;
  height: number;
  mime: string;
  bytes: number;
}

/** Draws an element into an image in the workspace. It asks for no permission, and cannot see into foreign frames. */
export async function captureDomToWorkspace(el: unknown, options: CaptureOptions = {}): Promise<Capture> {
  if (!(el instanceof Element)) throw new Error(t('appCaptureNoTarget'));
  const { ext, mime } = FORMATS.get(options.format?.toLowerCase() ?? '') ?? PNG;
  const { scale } = options;
  const canvas = await (await loadLib('snapdom')).toCanvas(el, Number.isFinite(scale) ? { scale } : {});
  if (!canvas?.width || !canvas.height) throw new Error('empty capture canvas');

  const blob = await encodeCanvas(canvas, mime, options.quality);
  const image = { blob, width: canvas.width, height: canvas.height, mime, bytes: blob.size };
  if (options.upload === false) return image;

  const dest = options.destPath || shotPath(options.appId, `${shotId(options.shortId)}.${ext}`);
  const file = new File([blob], dest.split('/').at(-1) || `shot.${ext}`, { type: mime });
  const { path } = await uploadFile(file, dest, { silent: options.silent !== false });
  return { ...image, path };
}

export async function encodeCanvas(canvas: HTMLCanvasElement, mime: string, quality?: number): Promise<Blob> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, mime, quality));
  if (!blob) throw new Error('canvas.toBlob failed');
  return blob;
}
