import type katex from 'katex';
import type { ExportMediaItem } from '../blocks/blocks.ts';
import { diagramPicture } from './diagrams.ts';
import { formulaPicture, texOf } from './formulas.ts';
import { imagePicture } from './images.ts';
import type { ExportedMedia, Picture, PictureText } from './pictures.ts';

interface Options {
  /** Asked between the items; the rest is left out once nobody wants them. */
  alive: () => boolean;
  /** The typesetter of formulas. */
  loadKatex: () => Promise<typeof katex>;
  /** For an image that isn't there and has no description. */
  placeholder: string;
  /** What to tell of a formula that can't be drawn. Its source would mean nothing to a reader, so the export ends. */
  formulaFailure: (tex: string) => string;
}

/** Turns all that is no text into pictures, one after another. Null when nobody wants them any more. */
export async function collectExportMedia(
  media: readonly ExportMediaItem[],
  options: Options,
): Promise<ExportedMedia | null> {
  const collected = new Map<string, Picture | PictureText>();
  for (const item of media) {
    if (!options.alive()) return null;
    collected.set(item.id, await pictureOf(item, options));
    // Lets the window draw.
    await new Promise((resolve) => setTimeout(resolve));
  }
  return collected;
}

async function pictureOf(item: ExportMediaItem, options: Options): Promise<Picture | PictureText> {
  const attempt = async <Result>(work: Promise<Result>): Promise<Result | null> =>
    work.catch((error: unknown) => {
      console.warn(`[export] ${item.kind} ${item.id}:`, error);
      return null;
    });
  switch (item.kind) {
    case 'math': {
      const typesetter = await options.loadKatex();
      const picture = await attempt(formulaPicture(item.node, typesetter));
      if (!picture) throw new Error(options.formulaFailure(texOf(item.node)));
      return picture;
    }
    case 'image':
      return (await attempt(imagePicture(item))) ?? { text: item.alt || options.placeholder, code: false };
    case 'diagram':
      return (await attempt(diagramPicture(item))) ?? { text: item.text.replace(/\n$/, ''), code: true };
  }
}
