/*
 * Turns HTML into blocks of the document model. The browser parses the text into a page of its
 * own, and a reader walks that tree, handing each element's formatting down to its children as a
 * fresh `Around`, so that siblings do not affect each other. Text gathers in one open paragraph,
 * which block elements, rules and tables close and add to the list of blocks. Lists and heading
 * styles are added to the document on the way, and each addition puts a new document in its place,
 * so callers must go on with the returned document, not the one they passed in.
 */
import { fromBase64 } from '../../../widgets/base64.ts';
import { fontIsEA } from '../../suite/core/fonts.ts';
import { media } from '../../suite/files/media.ts';
import { imageSize } from '../../suite/files/image-size.ts';
import { addList, bulletsOf, numbersOf } from '../edit/lists.ts';
import { ensureStyles, findStyle } from '../edit/styles.ts';
import { GRID } from '../edit/tables.ts';
import { type Block, type Cell, type Item, newKey, type Row, type WordLink } from '../model/blocks.ts';
import type { Doc, ListTemplate } from '../model/document.ts';
import type { Align, ParaProps, RunProps } from '../model/props.ts';
import { HIGHLIGHTS } from './to-html.ts';

/** What the elements around a text say of it. */
interface Around {
  /**
   * Merged field by field on the way down: an inner element overrides just the properties it sets.
   */
  rPr: RunProps;
  pPr: ParaProps;
  link?: WordLink;
  /** White space is as it is written. */
  pre?: boolean;
  /**
   * The innermost list around the text. `kind` is the tag name, `ul` or `ol`, and decides whether
   * a list nested in it shares its id.
   */
  list?: { id: string; level: number; kind: string };
}

/**
 * Elements that are skipped together with everything in them, so their text never reaches a
 * paragraph.
 */
const IGNORED = new Set([
  'script',
  'style',
  'head',
  'title',
  'meta',
  'link',
  'template',
  'noscript',
  'svg',
  'iframe',
  'object',
  'input',
  'button',
  'select',
  'textarea',
]);
/**
 * These end the paragraph before them and their own at their end. Other elements go on within the
 * open paragraph. Cells are not listed, because `table` reads them itself.
 */
const BLOCKS =
  /^(?:address|article|aside|blockquote|body|center|dd|div|dl|dt|fieldset|figcaption|figure|footer|form|h[1-6]|header|hr|html|li|main|nav|ol|p|pre|section|table|ul)$/;
const ALIGNS: Record<string, Align> = {
  left: 'left',
  start: 'left',
  center: 'center',
  right: 'right',
  end: 'right',
  justify: 'justify',
};
/**
 * Points to each unit. A pixel is 0.75 points, at 96 pixels to the inch.
 */
const UNITS: Record<string, number> = { pt: 1, px: 0.75, in: 72, cm: 28.35, mm: 2.835, pc: 12 };

/**
 * Rounds to half points: `13px` is 9.75 points and becomes 10. `em` is the size that relative
 * units multiply, so `1.5em` with 12 gives 18. Percentages, unknown units and numbers without a
 * unit give undefined, which callers take as not set.
 */
function points(value: string, em = 12): number | undefined {
  const [, number = '', unit = ''] = /^(-?[\d.]+)\s*([a-z%]*)$/i.exec(value.trim()) ?? [];
  if (number === '') return undefined;
  const factor = unit === 'em' || unit === 'rem' ? em : UNITS[unit.toLowerCase()];
  return factor === undefined ? undefined : Math.round(Number(number) * factor * 2) / 2;
}

/** Six digits of a colour as a page's style gives it. */
function hex(value: string): string | undefined {
  // The alpha part is optional and counts as 1 when absent. A colour with alpha 0 falls through to
  // the last line, which does not match it either, so it counts as no colour. `rgb(255, 0, 128)`
  // gives `FF0080`.
  const [, r, g, b, a = '1'] = /^rgba?\((\d+)[, ]+(\d+)[, ]+(\d+)(?:[, /]+([\d.]+))?\)$/.exec(value.trim()) ?? [];
  if (r !== undefined && Number(a) > 0)
    return [r, g, b]
      .map((part) => Number(part).toString(16).padStart(2, '0'))
      .join('')
      .toUpperCase();
  return /^#([\da-f]{6})$/i.exec(value.trim())?.[1]?.toUpperCase();
}

/** Any colour of a style as the browser understands it. */
function colorOf(value: string): string | undefined {
  // These words name no colour of their own, so the text keeps what surrounds it.
  if (!value || /^(?:inherit|initial|transparent|currentcolor|windowtext|auto)$/i.test(value)) return undefined;
  // The browser drops a value that it cannot parse, which leaves `own` empty. It keeps a named
  // colour such as `red` as a word, which `hex` cannot read. The canvas then gives it back as
  // `#ff0000`.
  const probe = document.createElement('i');
  probe.style.color = value;
  const own = probe.style.color;
  if (hex(own)) return hex(own);
  const context = document.createElement('canvas').getContext('2d');
  if (!context || !own) return undefined;
  context.fillStyle = own;
  return hex(context.fillStyle);
}

/**
 * Finds the name for an exact match only: `FFFF00` gives `yellow`, while a slightly different
 * yellow gives undefined. `color` must be in upper case, as `hex` returns it.
 */
const highlightOf = (color: string): string | undefined =>
  Object.entries(HIGHLIGHTS).find(([, own]) => own.toUpperCase() === color)?.[0];

/** A list that counts in figures from its outermost level on, which may stand in another list. */
function numbersFrom(level: number, start: number): ListTemplate {
  // Shifts the formats so that the list's own level looks like an outermost one. With `level` 2,
  // levels 0 to 2 take the format of level 0 and level 3 that of level 1. The start number goes to
  // the list's own level alone.
  const { levels } = numbersOf();
  return {
    levels: levels.map(
      (own, i) =>
        own && { ...own, format: levels[Math.max(0, i - level)]?.format ?? own.format, ...(i === level && { start }) },
    ),
  };
}

/** Numbers of pictures, beyond those that documents begin with. */
let pictures = 500_000;

/** Takes over what a page says of text, as far as documents can say it. Scripts, forms and outside pictures stay away. */
class HtmlReader {
  /**
   * Replaced whenever a list or style is added, and read by the caller after `read`.
   */
  doc: Doc;
  private blocks: Block[] = [];
  /**
   * The paragraph being filled, or null between paragraphs. It is opened by the first item that
   * needs it.
   */
  private open: { pPr: ParaProps; runs: Item[] } | null = null;

  constructor(doc: Doc) {
    this.doc = doc;
  }

  /**
   * The last `end` is needed for text that no block element closes, such as bare text at the end
   * of the body.
   */
  read(root: Element): Block[] {
    this.children(root, { rPr: {}, pPr: {} });
    this.end();
    return this.blocks;
  }

  /* -------------------------------------------------------------- paragraphs */

  private end(): void {
    // With no paragraph open this does nothing, so it can be called before and after every block
    // without making empty paragraphs.
    if (!this.open) return;
    const { pPr, runs } = this.open;
    this.open = null;
    // White space at a line's ends does not show.
    const last = runs.at(-1);
    // The run is replaced by a copy. In `<p><b>a</b> </p>` the last run is a single space, which
    // becomes empty here and is filtered out below.
    if (last?.t === 'text' && last.text.endsWith(' ')) runs[runs.length - 1] = { ...last, text: last.text.trimEnd() };
    this.blocks.push({
      t: 'p',
      key: newKey(),
      pPr,
      runs: runs.filter((item) => item.t !== 'text' || item.text !== ''),
    });
  }

  private add(item: Item, { pPr }: Around): void {
    // The first item decides the properties of the paragraph. Those that come with later items are
    // not looked at.
    this.open ??= { pPr, runs: [] };
    this.open.runs.push(item);
  }

  private text(text: string, around: Around): void {
    const look = { rPr: around.rPr, ...(around.link && { link: around.link }) };
    if (around.pre) {
      // The group in the pattern keeps the separators among the pieces, so `a\nb` gives `a`, the
      // line break and `b`.
      for (const piece of text.split(/(\n|\t)/)) {
        if (piece === '\n') this.add({ t: 'br', type: 'line', ...look }, around);
        else if (piece === '\t') this.add({ t: 'tab', ...look }, around);
        else if (piece) this.add({ t: 'text', text: piece, ...look }, around);
      }
      return;
    }
    // Non-breaking spaces are not in this set and therefore stay.
    const plain = text.replaceAll(/[ \t\r\n\f]+/g, ' ');
    const last = this.open?.runs.at(-1);
    // A space is dropped where one already stands or a line begins, even across elements: `one `
    // followed by ` two` gives `one two`. White space between two block elements becomes empty in
    // this way and opens no paragraph.
    const isStart = !last || (last.t === 'text' && last.text.endsWith(' ')) || last.t === 'br';
    const own = isStart ? plain.replace(/^ /, '') : plain;
    if (own) this.add({ t: 'text', text: own, ...look }, around);
  }

  /* ---------------------------------------------------------------- elements */

  private children(element: Element, around: Around): void {
    for (const node of element.childNodes) {
      if (node.nodeType === Node.TEXT_NODE) this.text(node.textContent ?? '', around);
      else if (node.nodeType === Node.ELEMENT_NODE) this.element(node as HTMLElement, around);
    }
  }

  private element(element: HTMLElement, around: Around): void {
    const name = element.localName;
    if (
      IGNORED.has(name) ||
      element.style?.display === 'none' ||
      element.style?.getPropertyValue('mso-list') === 'Ignore'
    )
      return;
    if (name === 'br') {
      // The writer in `to-html.ts` marks a page break with the same style, so page breaks survive
      // being copied out and read back.
      const isBreak = /always/.test(element.style.pageBreakBefore || element.style.breakBefore);
      this.add({ t: 'br', type: isBreak ? 'page' : 'line', rPr: around.rPr }, around);
      return;
    }
    if (name === 'hr') {
      this.end();
      // A rule becomes an empty paragraph with a line below it.
      const borders = { bottom: { type: 'single', width: 0.75, color: 'auto', space: 1 } };
      this.blocks.push({ t: 'p', key: newKey(), pPr: { borders }, runs: [] });
      return;
    }
    if (name === 'img') {
      this.picture(element as HTMLImageElement, around);
      return;
    }
    const inner = this.within(element, around);
    if (name === 'table') {
      // Text before the table has to be closed first, or it would land behind the table.
      this.end();
      this.table(element as HTMLTableElement, inner);
      return;
    }
    if (!BLOCKS.test(name)) {
      this.children(element, inner);
      return;
    }
    this.end();
    const isParagraph = /^(?:p|h[1-6]|li|pre|dt|dd)$/.test(name);
    // Counted after the paragraph before has been closed, so that only blocks from within this
    // element count as its content.
    const before = this.blocks.length;
    this.children(element, inner);
    // An empty paragraph is a line of its own, an empty frame is nothing.
    if (isParagraph && !this.open && this.blocks.length === before) this.open = { pPr: inner.pPr, runs: [] };
    this.end();
  }

  /**
   * Works out what the children inherit. Inline elements return early with run properties and
   * perhaps a link; blocks and cells also get a copy of the paragraph properties, which can be
   * changed without touching the parent's.
   */
  private within(element: HTMLElement, around: Around): Around {
    const inner: Around = { ...around, rPr: { ...around.rPr, ...this.runProps(element, around) } };
    const { localName: name, style } = element;
    if (name === 'a') {
      const url = element.getAttribute('href') ?? '';
      // Other schemes make no link and leave the text as it is. `#note` becomes a link to the
      // anchor `note` within the document.
      if (/^(?:https?|mailto|tel):/i.test(url)) inner.link = { url };
      else if (url.startsWith('#') && url.length > 1) inner.link = { anchor: url.slice(1) };
    }
    if (name === 'pre' || style.whiteSpace.startsWith('pre')) inner.pre = true;
    if (!BLOCKS.test(name) && name !== 'td' && name !== 'th') return inner;
    const heading = /^h([1-6])$/.exec(name)?.[1];
    const pPr: ParaProps = { ...around.pPr };
    if (heading) {
      const id = `Heading${heading}`;
      // The style has to exist before it is looked up. The lookup goes by name because a document
      // may have the heading style under another id.
      this.doc = ensureStyles(this.doc, [id]);
      pPr.style = findStyle(this.doc, `heading ${heading}`)?.id ?? id;
    }
    // The style wins over the attribute, and that over the `center` element. An unknown value
    // finds nothing, and the inherited alignment stays.
    const align = ALIGNS[style.textAlign || element.getAttribute('align') || (name === 'center' ? 'center' : '')];
    if (align) pPr.align = align;
    if (name === 'ul' || name === 'ol') {
      // The outermost list has level 0 and deeper ones stop at 8. A nested list of the same kind
      // shares the id of its parent. An `ol` within a `ul` gets a new list at level 1, whose
      // template is shifted to that level. Two lists side by side get separate ids, so the second
      // counts anew.
      const level = around.list ? Math.min(8, around.list.level + 1) : 0;
      let id = around.list?.kind === name ? around.list.id : undefined;
      const start = (element as HTMLOListElement).start || 1;
      if (id === undefined)
        ({ doc: this.doc, id } = addList(this.doc, name === 'ul' ? bulletsOf() : numbersFrom(level, start)));
      inner.list = { id, level, kind: name };
    }
    if (name === 'li' && around.list) pPr.num = { id: around.list.id, level: around.list.level };
    else if (name !== 'ul' && name !== 'ol') {
      const left = points(style.marginLeft);
      const first = points(style.textIndent);
      const own = { ...(left && { left }), ...(first && { first }) };
      // Paragraphs in a list take their indent from the list's level, so margins are left out for
      // them. A margin of zero is not recorded either.
      if (!pPr.num && Object.keys(own).length > 0) pPr.ind = own;
    }
    // Adds to the indent around it: 28 points for the first quotation, 56 for one within it.
    if (name === 'blockquote') pPr.ind = { left: (around.pPr.ind?.left ?? 0) + 28 };
    return { ...inner, pPr };
  }

  /**
   * Returns only what this element itself says; `within` lays it over what surrounds it. Styles
   * come after tag names and so override them.
   */
  private runProps({ localName: name, style }: HTMLElement, { rPr }: Around): RunProps {
    const props: RunProps = {};
    if (/^(?:b|strong|th)$/.test(name)) props.b = true;
    if (/^(?:i|em|cite|dfn|var)$/.test(name)) props.i = true;
    if (/^(?:u|ins)$/.test(name)) props.u = 'single';
    if (/^(?:s|strike|del)$/.test(name)) props.strike = true;
    if (name === 'sup') props.va = 'super';
    if (name === 'sub') props.va = 'sub';
    if (name === 'mark') props.hl = 'yellow';
    if (/^(?:code|kbd|samp|tt|pre)$/.test(name)) props.font = 'Courier New';
    if (!style) return props;
    const { fontWeight, fontStyle, textDecoration, textDecorationLine, verticalAlign } = style;
    if (fontWeight) props.b = /bold/.test(fontWeight) || Number(fontWeight) >= 600;
    // False is kept only where the surroundings are bold and it has to switch that off. `<b
    // style="font-weight:normal">` in plain text thus leaves no property at all. Italics work the
    // same way.
    if (props.b === false && !rPr.b) delete props.b;
    if (fontStyle) props.i = /italic|oblique/.test(fontStyle);
    if (props.i === false && !rPr.i) delete props.i;
    const lines = `${textDecoration} ${textDecorationLine}`;
    if (/underline/.test(lines)) props.u = 'single';
    if (/line-through/.test(lines)) props.strike = true;
    if (verticalAlign === 'super') props.va = 'super';
    if (verticalAlign === 'sub') props.va = 'sub';
    const color = colorOf(style.color);
    if (color) props.color = color;
    const background = colorOf(style.backgroundColor || style.background);
    // Only inline elements colour their text; `table` reads the colour of cells. An exact
    // highlight colour becomes a highlight and any other a shade, except white, which is taken as
    // no background.
    if (background && background !== 'FFFFFF' && !BLOCKS.test(name) && name !== 'td' && name !== 'th') {
      const hl = highlightOf(background);
      if (hl) props.hl = hl;
      else props.shade = background;
    }
    // Relative sizes refer to the text around: `1.5em` within 10 points gives 15.
    const sz = points(style.fontSize, rPr.sz);
    if (sz) props.sz = sz;
    // Only the first family counts, without its quotes. Generic families and variables name no
    // font and are passed over.
    const font = style.fontFamily.split(',')[0]?.replaceAll(/["']/g, '').trim();
    if (font && !/^(?:inherit|initial|serif|sans-serif|monospace|system-ui|-apple-system|var\()/i.test(font)) {
      props.font = font;
      if (fontIsEA(font)) props.fontEA = font;
    }
    return props;
  }

  /** Only pictures that come with the text: nothing is fetched. */
  private picture(element: HTMLImageElement, around: Around): void {
    const [, type = '', data = ''] =
      /^data:(image\/(?:png|jpeg|gif|bmp));base64,(.*)$/s.exec(element.getAttribute('src') ?? '') ?? [];
    const alt = element.getAttribute('alt') ?? '';
    if (!data) return;
    const bytes = fromBase64(data);
    const size = imageSize(bytes);
    if (!size) return;
    const ratio = size.h / size.w;
    // A missing or unreadable width gives NaN, and the picture's natural width at its own
    // resolution is used instead.
    const given = Number.parseFloat(element.getAttribute('width') ?? element.style.width);
    // Pixels become points, up to 450. A picture 800 pixels wide and 400 high at 96 dots per inch
    // would be 600 points wide, so it becomes 450 by 225.
    const w = Math.min(450, (given || (size.w * 96) / size.dpiX) * 0.75);
    const id = String(++pictures);
    const object = {
      kind: 'picture' as const,
      id,
      name: `Picture ${id}`,
      ...(alt && { alt }),
      x: 0,
      y: 0,
      w,
      h: w * ratio,
      media: media.add(new Blob([bytes as BlobPart], { type })),
      geom: 'rect',
    };
    this.add({ t: 'drawing', object, rPr: {} }, around);
  }

  /* ------------------------------------------------------------------ tables */

  private inner(element: Element, around: Around): Block[] {
    // Sets the outer state aside, so that the cell's blocks gather in a list of their own, and
    // puts it back afterwards. This also lets tables stand within tables.
    const [blocks, open] = [this.blocks, this.open];
    this.blocks = [];
    this.open = null;
    this.children(element, around);
    this.end();
    const found = this.blocks;
    this.blocks = blocks;
    this.open = open;
    const last = found.at(-1);
    // A cell has to end with a paragraph, so an empty one is added when it is empty or ends with a
    // table.
    return last?.t === 'p' ? found : [...found, { t: 'p', key: newKey(), pPr: {}, runs: [] }];
  }

  private table(element: HTMLTableElement, around: Around): void {
    /** Cells that reach down from rows above, by column. */
    const above = new Map<number, { left: number; span: number }>();
    // Cells start without the list and paragraph properties around the table, so a list in a cell
    // begins at level 0. Run properties still reach in.
    const { list: _, ...outside } = around;
    const plain = { ...outside, pPr: {} };
    let columns = 1;
    const rows = Array.from(element.rows, (tr): Row => {
      const cells: Cell[] = [];
      let column = 0;
      // Fills the columns that cells from above cover, up to the first free one. A cell with
      // `rowSpan` 3 leaves 2 in the map: the next row writes a continuing cell and lowers it to 1,
      // and the row after writes another and removes the entry.
      const goOn = () => {
        for (let over = above.get(column); over; over = above.get(column)) {
          const { left, span } = over;
          cells.push({
            t: 'tc',
            tcPr: { span, merge: 'continue' },
            blocks: [{ t: 'p', key: newKey(), pPr: {}, runs: [] }],
          });
          if (left > 1) above.set(column, { left: left - 1, span });
          else above.delete(column);
          column += span;
        }
      };
      for (const td of tr.cells) {
        goOn();
        const span = Math.min(60, td.colSpan || 1);
        const shade = colorOf(td.style.backgroundColor || td.getAttribute('bgcolor') || '');
        const tall = td.rowSpan > 1;
        // Set after `goOn` has passed this column, so it takes effect from the next row.
        if (tall) above.set(column, { left: td.rowSpan - 1, span });
        const tcPr = { span, ...(tall && { merge: 'start' as const }), ...(shade && shade !== 'FFFFFF' && { shade }) };
        cells.push({ t: 'tc', tcPr, blocks: this.inner(td, this.within(td, plain)) });
        column += span;
      }
      // Cells from above may also cover columns to the right of the row's last own cell.
      goOn();
      columns = Math.max(columns, column);
      return { t: 'tr', trPr: {}, cells };
    }).filter(({ cells }) => cells.length > 0);
    if (rows.length === 0) return;
    // All columns are equally wide and share 450 points. Widths given in the page are not used.
    const width = 450 / columns;
    this.blocks.push({
      t: 'tbl',
      key: newKey(),
      tblPr: { borders: GRID, width: 'auto' },
      grid: Array.from({ length: columns }, () => width),
      rows,
    });
  }
}

/** The blocks that an HTML text amounts to, and the document with the lists and styles that they name. */
export function blocksOfHtml(doc: Doc, html: string): { doc: Doc; blocks: Block[] } {
  // A document that is only parsed runs nothing and loads nothing.
  const page = new DOMParser().parseFromString(html, 'text/html');
  const reader = new HtmlReader(doc);
  const blocks = reader.read(page.body);
  return { doc: reader.doc, blocks };
}
