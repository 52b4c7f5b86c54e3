import { h } from '../../core/dom.ts';
import { PX_PER_PT } from '../../core/units.ts';
import { media, type MediaEntry } from '../../files/media.ts';
import { blobToDataURL } from '../../files/read.ts';
import { type ExportedPackage, exportParts, importParts } from '../../package/transfer.ts';
import { OtherWindows } from '../../page/other-windows.ts';
import { pagePicture } from '../../picture/page-picture.ts';
import type { DrawingObject } from '../model.ts';
import { paintObject } from '../paint/object.ts';
import type { Surroundings } from '../paint/surroundings.ts';
import { boundsOf, onPage } from '../placement.ts';
import { portable, type PortableParts } from './portable.ts';

/** Only pages of this origin see it. */
const TYPE = 'application/x-mellori-objects';
/** The page's own mark on the picture that other programs get. */
const MARK = /<img[^>]*\sdata-objects="([\w-]+)"/;
/** Points around a picture, for lines that are drawn over their objects' edges. */
const EDGE = 2;

interface Shared {
  objects: readonly DrawingObject[];
  media: readonly (readonly [id: string, entry: Pick<MediaEntry, 'blob' | 'name' | 'size'>])[];
  /** What charts rely on: their parts, with the workbooks inside. */
  packages: readonly ExportedPackage[];
}

interface Copied {
  token: string;
  objects: readonly DrawingObject[];
}

/** The token of the objects that a clipboard's data stand for; empty where there are none. */
export const tokenIn = (data: { getData: (type: string) => string }): string =>
  data.getData(TYPE) || tokenInHtml(data.getData('text/html'));

export const tokenInHtml = (html: string): string => MARK.exec(html)?.[1] ?? '';

/** What the clipboard holds, where a page may read it. Some browsers ask the user each time, so it is read once. */
export async function readClipboard(): Promise<{ item: ClipboardItem | undefined; text: string; html: string }> {
  const [item] = (await navigator.clipboard?.read().catch(() => null)) ?? [];
  const read = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : '');
  return { item, text: await read('text/plain'), html: await read('text/html') };
}

/** Every value that a record has under a name, however deep. */
function valuesOf(record: unknown, name: string): Set<string> {
  const found = new Set<string>();
  JSON.stringify(record, (key, value: unknown) => {
    if (key === name && typeof value === 'string') found.add(value);
    return value;
  });
  return found;
}

function pack(objects: readonly DrawingObject[]): Shared {
  const charts = Array.from(onPage(objects), ({ object }) => object).flatMap((object) =>
    object.kind === 'chart' && object.source && object.part ? [{ source: object.source, part: object.part }] : [],
  );
  const entries = [...valuesOf(objects, 'media')].flatMap((id) => {
    const entry = media.get(id);
    if (!entry) return [];
    const { blob, name, size } = entry;
    return [[id, { blob, name, ...(size && { size }) }] as const];
  });
  return { objects, media: entries, packages: exportParts(charts) };
}

function unpack({ objects, media: entries, packages }: Shared): DrawingObject[] {
  const names = new Map<string, string>(Array.from(importParts(packages), ([old, { id }]) => [old, id]));
  for (const [old, { blob, name, size }] of entries) {
    const id = media.add(blob, name);
    const entry = media.get(id);
    if (size && entry) entry.size = size;
    names.set(old, id);
  }
  return JSON.parse(JSON.stringify(objects), (key, value: unknown) =>
    (key === 'media' || key === 'source') && typeof value === 'string' ? (names.get(value) ?? value) : value,
  ) as DrawingObject[];
}

async function pictureOf(objects: readonly DrawingObject[], around: Surroundings): Promise<Blob | null> {
  const { x, y, w, h: height } = boundsOf(objects);
  const size = { width: (w + 2 * EDGE) * PX_PER_PT, height: (height + 2 * EDGE) * PX_PER_PT };
  const layer = h('div', { class: 'drawn-layer' });
  const page = h('div', null, layer);
  Object.assign(page.style, {
    position: 'fixed',
    left: '-30000px',
    width: `${size.width}px`,
    height: `${size.height}px`,
  });
  for (const object of objects)
    layer.append(
      paintObject({ ...object, x: object.x - x + EDGE, y: object.y - y + EDGE }, { ...around, still: true }),
    );
  document.body.append(page);
  try {
    const canvas = await pagePicture(page, { ...size, background: 'transparent' });
    return await new Promise((resolve) => canvas.toBlob(resolve, 'image/png'));
  } finally {
    page.remove();
  }
}

/** Drawing objects on their way between the windows of the suite, and as a picture to other programs. */
export class SharedObjects {
  private copied: Copied | null = null;
  private readonly windows = new OtherWindows<Shared>('mellori-objects', (name) =>
    this.copied?.token === name ? Promise.resolve(pack(this.copied.objects)) : null,
  );

  constructor() {
    // A picture that is drawn late doesn't take the place of what the user has copied since.
    for (const type of ['copy', 'cut']) document.addEventListener(type, () => this.forget(), { capture: true });
  }

  /** Something else was copied. */
  forget(): void {
    this.copied = null;
  }

  /**
   * Offers objects under a token. `data` is that of the event by which the user copies, where there is one. Other programs
   * get `text`, and a picture as soon as it is drawn, unless `html` says it better.
   */
  copy(
    objects: readonly DrawingObject[],
    parts: PortableParts,
    { text = '', html, data }: { text?: string; html?: string | undefined; data?: DataTransfer | undefined } = {},
  ): string {
    const token = crypto.randomUUID();
    const free = objects.flatMap((object) => portable(object, parts) ?? []);
    const copied = { token, objects: free };
    this.copied = copied;
    data?.setData(TYPE, token);
    if (html === undefined) void this.publish(copied, parts.around, text);
    else data?.setData('text/html', html);
    return token;
  }

  private async publish(copied: Copied, around: Surroundings, text: string): Promise<void> {
    try {
      const picture = await pictureOf(copied.objects, around);
      if (!picture) return;
      const image = h('img', { src: await blobToDataURL(picture), 'data-objects': copied.token });
      // By now something else may have been copied.
      if (this.copied !== copied || !document.hasFocus()) return;
      const item = {
        'image/png': picture,
        'text/html': new Blob([image.outerHTML], { type: 'text/html' }),
        ...(text && { 'text/plain': new Blob([text], { type: 'text/plain' }) }),
      };
      await navigator.clipboard.write([new ClipboardItem(item)]);
    } catch {
      // Where a page may not write there, the suite's own windows still have the objects.
    }
  }

  /** What this window or another one has copied under that token, as new objects of this page. */
  async ask(token: string): Promise<DrawingObject[] | null> {
    if (!token) return null;
    const shared = this.copied?.token === token ? pack(this.copied.objects) : await this.windows.ask(token);
    return shared && unpack(shared);
  }
}
