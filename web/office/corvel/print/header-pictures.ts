import { descAll } from '../../suite/drawing/read/elements.ts';
import { mediaOf } from '../../suite/drawing/read/context.ts';
import { parse } from '../../suite/drawing/read/parse.ts';
import { media } from '../../suite/files/media.ts';
import { loadImage } from '../../suite/files/read.ts';
import type { Sheet } from '../model/workbook.ts';

export interface HeaderPicture {
  image: HTMLImageElement;
  /** Points. */
  w: number;
  h: number;
}

const usesPictures = ({ page: { header, footer } }: Sheet): boolean => /&G/i.test(JSON.stringify([header, footer]));

/**
 * The pictures in a sheet's headers and footers, which its file has in a drawing of their own. They are named by their
 * places there: "LH" is the left one of the header, "CFFIRST" the middle one at the foot of the first page.
 */
export async function headerPictures(sheet: Sheet): Promise<ReadonlyMap<string, HeaderPicture>> {
  const found = new Map<string, HeaderPicture>();
  const { pkg } = sheet.wb;
  if (!pkg || !sheet.part || !usesPictures(sheet)) return found;
  const text = pkg.text(sheet.part) ?? '';
  const at = text.lastIndexOf('legacyDrawingHF');
  const id = at < 0 ? undefined : /:id="([^"]+)"/.exec(text.slice(at, text.indexOf('>', at)))?.[1];
  const drawing = pkg.rels(sheet.part).find((relationship) => relationship.id === id)?.part;
  if (drawing === undefined) return found;
  const pictures = new Map(pkg.rels(drawing).map((relationship) => [relationship.id, relationship.part]));
  for (const shape of descAll(parse(pkg.text(drawing) ?? ''), 'shape')) {
    const [data] = descAll(shape, 'imagedata');
    const part = pictures.get(data?.attributes.find(({ localName }) => localName === 'relid')?.value ?? '');
    const entry = part === undefined ? null : mediaOf(pkg, part);
    // What the browser can't show is left out.
    const image = entry && (await loadImage(media.url(entry)).catch(() => null));
    if (!image) continue;
    const length = (name: string) =>
      Number(new RegExp(`(?:^|;)\\s*${name}:\\s*([\\d.]+)pt`).exec(shape.getAttribute('style') ?? '')?.[1]);
    found.set(shape.getAttribute('id') ?? '', {
      image,
      w: length('width') || image.naturalWidth * 0.75,
      h: length('height') || image.naturalHeight * 0.75,
    });
  }
  return found;
}
