import { drawable, media } from '../files/media.ts';
import { imageSize, isTurnedPhoto } from '../files/image-size.ts';
import { loadImage } from '../files/read.ts';
import { t } from '../page/i18n.ts';
import type { Picture } from '../drawing/model.ts';
import type { Rect } from '../core/geometry.ts';

/** What every program that reads presentations can show. Other pictures are stored as PNG. */
const COMMON = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/bmp']);
const SCREEN_DPI = 96;
/** Vector pictures are drawn this much larger than they show. */
const SHARP = 2;

interface Loaded {
  blob: Blob;
  /** Points. */
  w: number;
  h: number;
}

async function load(file: Blob): Promise<Loaded> {
  const url = URL.createObjectURL(file);
  try {
    const image = await loadImage(url);
    const { naturalWidth: width, naturalHeight: height } = image;
    const bytes = new Uint8Array(await file.arrayBuffer());
    const size = imageSize(bytes);
    const [w, h] = [(width * 72) / (size?.dpiX ?? SCREEN_DPI), (height * 72) / (size?.dpiY ?? SCREEN_DPI)];
    if (COMMON.has(file.type) && !isTurnedPhoto(bytes)) return { blob: file, w, h };
    if (file.type === 'image/jpeg') {
      const canvas = new OffscreenCanvas(width, height);
      canvas.getContext('2d')?.drawImage(image, 0, 0);
      return { blob: await canvas.convertToBlob({ type: file.type, quality: 0.95 }), w, h };
    }
    const canvas = new OffscreenCanvas(Math.max(1, width * SHARP), Math.max(1, height * SHARP));
    canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
    return { blob: await canvas.convertToBlob({ type: 'image/png' }), w, h };
  } finally {
    URL.revokeObjectURL(url);
  }
}

async function read(file: File): Promise<Loaded> {
  try {
    const picture = await drawable(file);
    if (picture) return await load(picture);
  } catch (error) {
    console.warn(file.name, error);
  }
  throw new Error(t('“{0}” can’t be read as a picture.', file.name));
}

/** The largest place in a frame for something of that size, which is never made larger than it is. */
function within(frame: Rect, { w, h }: Loaded): Rect {
  const scale = Math.min(1, frame.w / w, frame.h / h);
  const [width, height] = [w * scale, h * scale];
  return { x: frame.x + (frame.w - width) / 2, y: frame.y + (frame.h - height) / 2, w: width, h: height };
}

/**
 * A picture of each file, in the middle of its frame. They take their ids when all of them are read, as other objects may
 * have come meanwhile.
 */
export async function picturesFrom(
  files: readonly File[],
  frameOf: (i: number) => Rect,
  nextId: () => number,
): Promise<Picture[]> {
  const loaded: Loaded[] = [];
  for (const file of files) loaded.push(await read(file));
  const first = nextId();
  return loaded.map((picture, i) => {
    const name = files[i]?.name ?? '';
    const alt = name.replace(/\.[^.]*$/, '');
    return {
      kind: 'picture',
      id: String(first + i),
      name: `Picture ${first + i}`,
      ...(alt && { alt }),
      ...within(frameOf(i), picture),
      media: media.add(picture.blob, name),
      geom: 'rect',
    };
  });
}
