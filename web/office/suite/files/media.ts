import { hexToRgb } from '../core/color.ts';
import { uid } from '../core/data.ts';
import { metafile } from '../metafile/metafile.ts';
import { tiff } from '../picture/tiff.ts';
import { loadImage } from './read.ts';

/** A picture, sound or film of the open document. */
export interface MediaEntry {
  /** As the document has it. */
  blob: Blob;
  /** As it shows: a converted picture where the browser can't draw the stored one. */
  view: Blob;
  url: string;
  type: string;
  name: string;
  /** Pixels, and how many of them make an inch where the file says so. */
  size?: { w: number; h: number; dpiX?: number; dpiY?: number };
}

const entries = new Map<string, MediaEntry>();
const transparent = new Map<string, Promise<string | null>>();
const views = new Map<string, Promise<string>>();

/** Kinds of pictures that documents hold and browsers can't draw. */
const CONVERTERS: Record<string, (data: ArrayBuffer) => Promise<Blob | null>> = {
  emf: (data) => metafile.toPNG(data, 'emf'),
  wmf: (data) => metafile.toPNG(data, 'wmf'),
  tif: (data) => tiff.toPNG(data),
};

const converterFor = (type: string) => CONVERTERS[/emf|wmf|tif/.exec(type)?.[0] ?? ''];

/** A picture in a kind that browsers draw: itself, or a copy of it. Null for one that can't be read. */
export async function drawable(picture: Blob): Promise<Blob | null> {
  const convert = converterFor(picture.type);
  return convert ? convert(await picture.arrayBuffer()) : picture;
}

/** The media of this page by id, each with an address for the page. */
export const media = {
  add(blob: Blob, name?: string, view: Blob = blob): string {
    const id = uid('m');
    const url = URL.createObjectURL(view);
    entries.set(id, { blob, view, url, type: blob.type || 'image/png', name: name ?? id });
    return id;
  },

  get: (id: string): MediaEntry | undefined => entries.get(id),
  url: (id: string): string => entries.get(id)?.url ?? '',
  has: (id: string): boolean => entries.has(id),
  all: (): ReadonlyMap<string, MediaEntry> => entries,

  /** Null for a picture that shows as it is. For others, the address of a converted one, made when somebody first asks. */
  converted(id: string): Promise<string> | null {
    const entry = entries.get(id);
    const convert = entry && entry.view === entry.blob ? converterFor(entry.type) : undefined;
    const known = views.get(id);
    if (known || !entry || !convert) return known ?? null;
    const making = entry.blob.arrayBuffer().then(async (data) => {
      const view = await convert(data);
      if (view) {
        entry.view = view;
        URL.revokeObjectURL(entry.url);
        entry.url = URL.createObjectURL(view);
      }
      return entry.url;
    });
    views.set(id, making);
    return making;
  },

  /** Once all pictures that were asked for can be drawn. */
  async settled(): Promise<void> {
    await Promise.allSettled(views.values());
  },

  clear(): void {
    for (const { url } of entries.values()) URL.revokeObjectURL(url);
    entries.clear();
    views.clear();
    transparent.clear();
  },

  /** A copy in which one colour is transparent. */
  withTransparent(id: string, color: string, tolerance = 0): Promise<string | null> {
    const key = [id, color, tolerance].join('|');
    let copy = transparent.get(key);
    if (!copy) {
      // A picture that can't be drawn has no such copy; it is shown as it is.
      copy = clearColor(id, color, tolerance).catch(() => null);
      transparent.set(key, copy);
    }
    return copy;
  },
};

async function clearColor(id: string, color: string, tolerance: number): Promise<string | null> {
  const image = await loadImage(media.url(id));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, image.naturalWidth);
  canvas.height = Math.max(1, image.naturalHeight);
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.drawImage(image, 0, 0);
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
  const [r, g, b] = hexToRgb(color);
  const { data } = pixels;
  for (let at = 0; at < data.length; at += 4) {
    const distance = Math.max(
      Math.abs((data[at] ?? 0) - r),
      Math.abs((data[at + 1] ?? 0) - g),
      Math.abs((data[at + 2] ?? 0) - b),
    );
    if (distance <= tolerance) data[at + 3] = 0;
  }
  context.putImageData(pixels, 0, 0);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));
  if (!blob) return null;
  const copy = media.add(blob, 'transparent.png');
  const size = entries.get(id)?.size;
  const made = entries.get(copy);
  if (made && size) made.size = size;
  return copy;
}
