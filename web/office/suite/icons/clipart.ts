import { loadImage } from '../files/read.ts';
import { PICTURES } from './clipart-pictures.ts';

export interface ClipArt {
  id: string;
  /** English; translated where it shows. */
  name: string;
  keys: string;
  /** A complete SVG file. */
  svg: string;
}

const items: ClipArt[] = PICTURES.map(([name, keys, drawing], i) => ({
  id: `clip${i}`,
  name,
  keys,
  svg: `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" viewBox="0 0 64 64">${drawing}</svg>`,
}));

/** Pictures that come with the suite. */
export const clipart = {
  items,

  /** Finds those whose name or keywords hold every word of the query. */
  search(query?: string | null): ClipArt[] {
    const terms = (query ?? '').toLowerCase().trim().split(/\s+/).filter(Boolean);
    if (terms.length === 0) return items;
    return items.filter(({ name, keys }) => terms.every((term) => `${name} ${keys}`.toLowerCase().includes(term)));
  },

  url: ({ svg }: Pick<ClipArt, 'svg'>): string => `data:image/svg+xml;utf8,${encodeURIComponent(svg)}`,

  async toPNG(item: Pick<ClipArt, 'svg'>, size = 512): Promise<Blob | null> {
    const side = size || 512;
    const image = await loadImage(clipart.url(item));
    const canvas = document.createElement('canvas');
    canvas.width = side;
    canvas.height = side;
    canvas.getContext('2d')?.drawImage(image, 0, 0, side, side);
    return new Promise((resolve) => canvas.toBlob(resolve, 'image/png'));
  },
};
