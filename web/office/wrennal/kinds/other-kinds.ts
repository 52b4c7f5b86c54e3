/*
 * Reads and writes the file formats listed in `OTHER_KINDS` by their endings, and tells what a
 * document would lose in each. A reader gets a new document and returns it with the file's blocks
 * in place of its own; Markdown is first turned into HTML, so both share `ofHtml`. Writers that
 * carry pictures first gather their bytes from the registry with `picturesOf`. `lossesIn` compares
 * what `featuresOf` finds in a document with what the kind holds.
 */
import { Marked } from 'marked';
import { toBase64 } from '../../../widgets/base64.ts';
import { cjkBold } from '../../../widgets/markdown/cjk-bold.ts';
import { exportCSP } from '../../suite/core/html-export.ts';
import { esc } from '../../suite/core/text.ts';
import { media } from '../../suite/files/media.ts';
import { extToMime, mimeToExt } from '../../suite/files/media-types.ts';
import type { LossEntry } from '../../suite/package/losses.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { read as readZip, write as writeZip } from '../../suite/package/zip.ts';
import { i18n, N, t } from '../../suite/page/i18n.ts';
import { blocksOfHtml } from '../html/from-html.ts';
import { htmlOf } from '../html/to-html.ts';
import { type Block, type DrawingItem, newKey } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { paragraphsIn } from '../model/places.ts';
import { markdownOf } from './markdown.ts';
import { blocksOfText, decodeText, textOfBlocks } from './plain-text.ts';
import { readRtf } from './rtf-reader.ts';
import { rtfOf, type RtfPicture } from './rtf-writer.ts';

/** Files beside those of word processors: each is read into a new document, and written as far as it goes. */

type Feature =
  | 'password'
  | 'formatting'
  | 'tables'
  | 'pictures'
  | 'drawings'
  | 'charts'
  | 'notes'
  | 'headers'
  | 'review';

interface Kind {
  mime: string;
  /**
   * What survives writing. `lossesIn` reports every other feature that the document has, so this
   * must change along with `write`.
   */
  holds: readonly Feature[];
  /**
   * `doc` is a new document that supplies what the file does not say.
   */
  read: (bytes: Uint8Array<ArrayBuffer>, doc: Doc) => Doc | Promise<Doc>;
  write: (doc: Doc, title: string) => string | Promise<string | Blob>;
}

/** A new document with other text, which can be saved in its own format as well. */
const withBlocks = (doc: Doc, blocks: readonly Block[]): Doc => ({
  ...doc,
  main: edited(doc.main, { blocks }),
});

function ofHtml(doc: Doc, html: string): Doc {
  const read = blocksOfHtml(doc, html);
  // HTML that yields no blocks leaves those of the given document in place.
  return withBlocks(read.doc, read.blocks.length > 0 ? read.blocks : doc.main.blocks);
}

/** The pictures that a document shows, by their ids in the page's registry. */
async function picturesOf(doc: Doc): Promise<Map<string, RtfPicture>> {
  const texts = [doc.main, ...Object.values(doc.stories)];
  const items = texts
    .flatMap(({ blocks }) => Array.from(paragraphsIn(blocks, { boxes: true })))
    .flatMap(({ runs }) => runs);
  const ids = items.flatMap((item) =>
    item.t === 'drawing' && item.object.kind === 'picture' ? [item.object.media] : [],
  );
  // The set makes each picture load once, however often it is shown. An id that the registry
  // doesn't know gives an empty list, which `flat` drops, so callers find nothing under it.
  const found = await Promise.all(
    Array.from(new Set(ids), async (id) => {
      const view = media.get(id)?.view;
      return view ? [[id, { bytes: new Uint8Array(await view.arrayBuffer()), type: view.type }] as const] : [];
    }),
  );
  return new Map(found.flat());
}

const dataUrl = ({ bytes, type }: RtfPicture): string => `data:${type};base64,${toBase64(bytes)}`;

/**
 * The pictures are written into the page as data URLs, so that it needs no files beside it.
 */
async function htmlPage(doc: Doc, title: string): Promise<string> {
  const pictures = await picturesOf(doc);
  const address = (id: string) => {
    const found = pictures.get(id);
    return found && dataUrl(found);
  };
  const body = htmlOf(doc, doc.main.blocks, { picture: address });
  return `<!doctype html>\n<html lang="${esc(i18n.lang)}">\n<head>\n<meta charset="utf-8">\n${exportCSP(null)}\n<title>${esc(title)}</title>\n</head>\n<body>\n${body}\n</body>\n</html>\n`;
}

/** One text with the pictures that it names. Their paths count from where the text lies. */
async function readArchive(bytes: Uint8Array<ArrayBuffer>, doc: Doc): Promise<Doc> {
  const entries = await readZip(bytes);
  // Hidden files and the folder that macOS adds are passed over. Otherwise `__MACOSX/._a.md` would
  // count as a second text beside `a.md`, and the archive would be refused.
  const names = Array.from(entries.keys()).filter((name) => !/(?:^|\/)(?:\.|__MACOSX)/.test(name));
  const [main, ...others] = names.filter((name) => /\.(?:md|markdown|html?)$/i.test(name));
  const text = main && (await entries.get(main)?.text());
  if (!main || text === undefined || others.length > 0) {
    throw new Error(t('Unsupported archive: it must hold one Markdown or HTML file with its pictures.'));
  }
  const page = new DOMParser().parseFromString(/\.html?$/i.test(main) ? text : markdownHtml(text), 'text/html');
  for (const image of page.querySelectorAll('img[src]')) {
    const source = decodeURIComponent(image.getAttribute('src') ?? '');
    // Resolved against the text's own place: `../img/b.png` named in `notes/a.md` gives
    // `img/b.png`. `URL` encodes spaces and the like, so the path is decoded again before it is
    // looked up among the entries.
    const path = new URL(source, `file:///${main}`).pathname.slice(1);
    const entry = entries.get(decodeURIComponent(path));
    // A picture that isn't in the archive keeps its address.
    if (!entry) continue;
    const type = extToMime(path.slice(path.lastIndexOf('.') + 1));
    image.setAttribute('src', dataUrl({ bytes: await entry.bytes(), type }));
  }
  return ofHtml(doc, page.body.outerHTML);
}

async function writeArchive(doc: Doc, title: string): Promise<Blob> {
  // One list serves both the text and the archive, so the addresses in the Markdown match the
  // names of the entries, `pictures/picture1.png` and so on.
  const pictures = Array.from(await picturesOf(doc), ([id, { bytes, type }], i) => ({
    id,
    name: `pictures/picture${i + 1}.${mimeToExt(type)}`,
    data: bytes,
  }));
  const text = markdownOf(doc, (id) => pictures.find((picture) => picture.id === id)?.name);
  return writeZip([{ name: `${title}.md`, data: text }, ...pictures]);
}

/**
 * An instance of its own, so that the changed rule for emphasis doesn't reach other users of the
 * `marked` library.
 */
const markdown = new Marked({ tokenizer: { emStrong: cjkBold } });
const markdownHtml = (text: string): string => markdown.parse(text, { async: false });

function readRichText(bytes: Uint8Array<ArrayBuffer>, doc: Doc): Doc {
  let made = 0;
  const picture = (data: Uint8Array<ArrayBuffer>, type: string, size: { w: number; h: number }): DrawingItem => {
    const id = String(++made);
    // A file that gives no size for a picture leaves zeros here, which fall back to 200 by 150.
    const place = { x: 0, y: 0, w: size.w || 200, h: size.h || 150 };
    const object = { kind: 'picture' as const, id, name: `Picture ${id}`, geom: 'rect', ...place };
    return { t: 'drawing', rPr: {}, object: { ...object, media: media.add(new Blob([data], { type })) } };
  };
  // This encoding gives one character for each byte, which keeps the control words readable.
  // Letters written as codes are decoded later by the reader, in the encoding that the file or the
  // font names.
  const read = readRtf(new TextDecoder('windows-1252').decode(bytes), picture, doc.section);
  const { blocks, section, stories, evenAndOdd, font = 'Times New Roman' } = read;
  const end: Block = { t: 'p', key: newKey(), pPr: {}, runs: [] };
  // The main text has to end with a paragraph, so one is added after a table or when nothing was
  // read.
  const text = blocks.at(-1)?.t === 'p' ? blocks : [...blocks, end];
  const settings = evenAndOdd ? edited(doc.settings, { evenAndOdd }) : doc.settings;
  // Its paragraphs name every distance that they keep.
  const { sp: _, ...pPr } = doc.styles.defaults.pPr;
  // 12 is also what the reader takes for `\fs` without a number. Runs that name no font or size
  // get these defaults.
  const rPr = edited(doc.styles.defaults.rPr, { font, fontEA: font, sz: 12 });
  const defaults = { pPr: editedFrom(pPr, doc.styles.defaults.pPr), rPr };
  const styles = edited(doc.styles, { defaults });
  return {
    ...withBlocks(doc, text),
    section: editedFrom(section, doc.section),
    settings,
    styles,
    stories: { ...doc.stories, ...stories },
  };
}

const HTML: Kind = {
  mime: 'text/html',
  holds: ['formatting', 'tables', 'pictures'],
  // The encoding is found from the bytes and the page's language; a charset named inside the HTML
  // is not looked at.
  read: (bytes, doc) => ofHtml(doc, decodeText(bytes, i18n.lang)),
  write: htmlPage,
};
const MARKDOWN: Kind = {
  mime: 'text/markdown',
  holds: ['tables'],
  read: (bytes, doc) => ofHtml(doc, markdownHtml(decodeText(bytes, i18n.lang))),
  // No picture gets an address here, so all are left out, as `holds` says.
  write: (doc) => markdownOf(doc, () => undefined),
};

export const OTHER_KINDS: Readonly<Record<string, Kind>> = {
  txt: {
    mime: 'text/plain',
    holds: [],
    read: (bytes, doc) => withBlocks(doc, blocksOfText(decodeText(bytes, i18n.lang))),
    write: (doc) => textOfBlocks(doc, doc.main.blocks),
  },
  htm: HTML,
  html: HTML,
  md: MARKDOWN,
  markdown: MARKDOWN,
  zip: { mime: 'application/zip', holds: ['tables', 'pictures'], read: readArchive, write: writeArchive },
  rtf: {
    mime: 'application/rtf',
    holds: ['formatting', 'tables', 'pictures', 'drawings', 'notes', 'headers'],
    read: readRichText,
    write: async (doc) => rtfOf(doc, await picturesOf(doc)),
  },
};

/**
 * The type demands a sentence for each feature, so a new one can't be forgotten here.
 */
const WORDS: Readonly<Record<Feature, string>> = {
  password: N('The file has no password: anybody can read it.'),
  formatting: N('Fonts, colors, alignment and other formatting are left out.'),
  tables: N('Tables become lines of text.'),
  pictures: N('Pictures are left out.'),
  drawings: N('Shapes and text boxes are left out.'),
  charts: N('Charts and grouped drawings are left out.'),
  notes: N('Footnotes and endnotes are left out.'),
  headers: N('Headers and footers are left out.'),
  review: N('Tracked changes are saved as if accepted, and comments are left out.'),
};

/**
 * Kinds of drawing that are missing here count as `charts` in `featuresOf`.
 */
const DRAWN: Record<string, Feature> = { picture: 'pictures', shape: 'drawings' };

function featuresOf(doc: Doc): Set<Feature> {
  const found = new Set<Feature>();
  for (const { pPr, runs } of paragraphsIn(doc.main.blocks)) {
    if (pPr.align || pPr.shade || pPr.borders) found.add('formatting');
    for (const item of runs) {
      if (item.t === 'drawing') found.add(DRAWN[item.object.kind] ?? 'charts');
      if (item.t === 'note') found.add('notes');
      if (item.ins || item.del || item.t === 'cm') found.add('review');
      // Only what is set on the item itself counts. Formatting that comes from a style isn't seen
      // here.
      if (item.rPr.font || item.rPr.sz || item.rPr.color || item.rPr.u || item.rPr.hl) found.add('formatting');
    }
  }
  // The top level is enough for tables within cells, as those always lie in one of these.
  if (doc.main.blocks.some((block) => block.t === 'tbl')) found.add('tables');
  const headers = Object.values(doc.stories).filter(({ kind }) => kind === 'header' || kind === 'footer');
  // A header or footer whose paragraphs are all empty is no loss.
  if (headers.some(({ blocks }) => Array.from(paragraphsIn(blocks)).some(({ runs }) => runs.length > 0)))
    found.add('headers');
  return found;
}

/** What a document has that a file of this kind can't hold. */
export function lossesIn(doc: Doc, type: string, isLocked: boolean): LossEntry[] {
  // A type that isn't in the table holds nothing, so everything found is reported.
  const holds = new Set(OTHER_KINDS[type]?.holds);
  // A document with colors and a table, saved as `md`, has `formatting` and `tables`; taking away
  // `tables` leaves one entry, `md:formatting`. `difference` makes a new set, which may be added
  // to.
  const lost = featuresOf(doc).difference(holds);
  if (isLocked) lost.add('password');
  return Array.from(lost, (feature) => ({
    id: `${type}:${feature}`,
    what: t(WORDS[feature]),
    action: 'drop',
    notify: true,
  }));
}
