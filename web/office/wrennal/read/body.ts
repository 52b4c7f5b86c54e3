/*
 * Turns the XML of one part into blocks and inline items. Blocks are read at once and in file
 * order, while a paragraph's properties and runs are read on first use. Elements that wrap others
 * are laid flat: a mark before, the content, a mark after, so the lists need no nesting for them.
 * What surrounds a run, such as a link or a tracked change, travels down the recursion and is
 * copied onto the items. Records are tied to their place in the source, and an element without a
 * record of its own becomes a `kept` one.
 */
import type { DrawingContext, DrawingObject } from '../../suite/drawing/model.ts';
import { at, descAll, kid, kids, present, rid } from '../../suite/drawing/read/elements.ts';
import { readObject } from '../../suite/drawing/read/objects.ts';
import { standing } from '../../suite/drawing/read/parse.ts';
import { placed } from '../../suite/package/source-text.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { edited, editedFrom, type PartPlace, readAt, readFrom } from '../../suite/source/origins.ts';
import {
  type Block,
  type Cell,
  type DrawingItem,
  type FloatPlace,
  type Item,
  newKey,
  type Paragraph,
  type Row,
  type Table,
  type TextBox,
  type WordLink,
} from '../model/blocks.ts';
import type { ParaProps, Revision, RunProps } from '../model/props.ts';
import { readWhenAsked } from './lazy.ts';
import { mathML } from './math.ts';
import { points } from './measures.ts';
import { boxOf, floatOf, styleOf, wordArt } from './old-drawing.ts';
import { type PropertyReader, revision } from './properties.ts';
import { section } from './section.ts';

/**
 * A context belongs to a single part: `from` names the part that records are tied to, and
 * `drawings` looks up the relationship ids of that part. A reader for another part needs a context
 * of its own.
 */
export interface BodyContext {
  reader: PropertyReader;
  drawings: DrawingContext;
  from: PartPlace;
}

/** What the elements around a run say of it. */
interface Around {
  /**
   * A missing field means that no such element is around the run. Nested elements add up: a
   * deleted run within a hyperlink carries both `link` and `del`.
   */
  link?: WordLink;
  ins?: Revision;
  del?: Revision;
}

/**
 * One object shared by the items that stand outside a run. It is frozen because a change made
 * through one item would show in the others.
 */
const PLAIN: RunProps = Object.freeze({});

/** A pair of marks for an element around others, where `inner` holds them. */
function wrapped<T extends object>(element: XmlElement, inner: XmlElement, marks: [T, T], between: readonly T[]): T[] {
  // The start mark covers the text from the wrapper's beginning through the opening tag of
  // `inner`; the end mark covers it from the closing tag of `inner` to the wrapper's end. With
  // opening tags of 5 and 12 characters, content of 4 and closing tags of 13 and 6, the marks span
  // 0 to 17 and 21 to 40.
  const [whole, content] = [placed(element), placed(inner)];
  // Searching backwards from the end of `inner` finds its closing tag. This needs an `inner` with
  // a closing tag, and the callers see to it by keeping elements without children whole; otherwise
  // the search would hit the tag of some earlier element.
  const close = whole.text.lastIndexOf('</', content.end - 1);
  const [begin, end] = marks;
  return [
    readAt(begin, { text: whole.text, start: whole.start, end: content.openEnd }),
    ...between,
    readAt(end, { text: whole.text, start: close, end: whole.end }),
  ];
}

/** Elements around others, by where they hold them. */
const contentOf = (element: XmlElement): XmlElement | null =>
  element.localName === 'sdt' ? kid(element, 'sdtContent') : element;

/**
 * The alias is the name meant for people, so it goes before the tag. With neither there is no
 * title.
 */
const titleOf = (element: XmlElement): string | undefined =>
  at(kid(kid(element, 'sdtPr'), 'alias'), 'val') ?? at(kid(kid(element, 'sdtPr'), 'tag'), 'val') ?? undefined;

/** Reads the content of one part: paragraphs, tables, and what stands between them. */
export class BodyReader {
  private readonly context: BodyContext;
  private readonly drawings: DrawingContext;

  constructor(context: BodyContext) {
    this.context = context;
    // A copy of the drawing context that leads back here: when a shape holds text, the drawing
    // reader calls `content`, and its paragraphs and tables are read by this same reader. The
    // caller's context stays as it was.
    this.drawings = { ...context.drawings, content: (element) => this.textBox(element) };
  }

  /** The blocks that an element holds. */
  blocks(element: XmlElement): Block[] {
    const found: Block[] = [];
    // Section and cell properties are skipped because they are read elsewhere, by `readDocument`
    // and by `cell`. Any other unknown element is kept in its place, so the order of the blocks
    // follows the file.
    for (const child of element.children) {
      const { localName } = child;
      if (localName === 'p') found.push(this.paragraph(child));
      else if (localName === 'tbl') found.push(this.table(child));
      else if (localName === 'sdt' || localName === 'customXml') found.push(...this.around(child));
      else if (localName !== 'sectPr' && localName !== 'tcPr') found.push(this.kept(child));
    }
    return found;
  }

  /**
   * The block says nothing of its content. It has a key and its tie to the source, which is enough
   * to hold its place among the others.
   */
  private kept(element: XmlElement): Block {
    return readFrom({ t: 'kept', key: newKey() }, standing(element), this.context.from);
  }

  /**
   * A content control around two paragraphs gives four blocks: `sdts`, two of `p`, `sdte`. For
   * custom XML the marks are `ws` and `we`. With nothing inside there is nothing to lay flat, and
   * the element is kept as one block.
   */
  private around(element: XmlElement): Block[] {
    const inner = contentOf(element);
    if (!inner || inner.children.length === 0) return [this.kept(element)];
    const isControl = element.localName === 'sdt';
    const mark = { name: element.localName, ...present({ title: titleOf(element) }) };
    // Both marks carry the same name and title, but each has its own key, as any block does.
    const marks: [Block, Block] = [
      { t: isControl ? 'sdts' : 'ws', key: newKey(), ...mark },
      { t: isControl ? 'sdte' : 'we', key: newKey(), ...mark },
    ];
    return wrapped(element, inner, marks, this.blocks(inner));
  }

  /**
   * The box is tied to the content element and not to the one around it. Without such content the
   * result is undefined, and the drawing has no text of its own to edit.
   */
  private textBox(element: XmlElement): TextBox | undefined {
    const content = kid(element, 'txbxContent');
    return content
      ? readFrom<TextBox>({ t: 'box', blocks: this.blocks(content) }, content, this.context.from)
      : undefined;
  }

  /* ------------------------------------------------------------- paragraphs */

  /** It is read when somebody asks for it: the first page of a long document is not to wait for the others. */
  private paragraph(element: XmlElement): Paragraph {
    // The cast covers `pPr` and `runs`, which are not there yet: the two calls below supply them
    // on demand. The key and the tie to the source are given at once, so the paragraph can be
    // found before its text has been read.
    const record = { t: 'p', key: newKey() } as Paragraph;
    readWhenAsked(record, 'pPr', () => this.paragraphProps(kid(element, 'pPr')));
    readWhenAsked(record, 'runs', () => {
      const items: Item[] = [];
      this.inline(element, {}, items);
      return items;
    });
    return readFrom(record, element, this.context.from);
  }

  /**
   * Section properties within a paragraph end a section at that paragraph. Those of the last
   * section stand in the body itself, where `readDocument` reads them.
   */
  private paragraphProps(element: XmlElement | null): ParaProps {
    const props = this.context.reader.paragraph(element);
    const end = kid(element, 'sectPr');
    if (!end) return props;
    return edited(props, { section: section(end, { theme: this.context.reader.theme, from: this.context.from }) });
  }

  /**
   * Goes down through the wrapping elements and appends to one flat list. `around` is copied when
   * something is added to it, so a link or revision does not leak to the elements that follow.
   */
  private inline(parent: XmlElement, around: Around, runs: Item[]): void {
    for (const element of parent.children) {
      const item = { rPr: PLAIN, ...around };
      switch (element.localName) {
        case 'pPr':
        case 'proofErr':
          break;
        case 'r':
          this.run(element, around, runs);
          break;
        // The target of a move is read as an insertion and its origin as a deletion; `revision`
        // adds what sets them apart from ordinary ones.
        case 'ins':
        case 'moveTo':
          this.inline(element, { ...around, ins: this.revision(element) }, runs);
          break;
        case 'del':
        case 'moveFrom':
          this.inline(element, { ...around, del: this.revision(element) }, runs);
          break;
        case 'hyperlink':
          this.inline(element, { ...around, link: this.link(element) }, runs);
          break;
        // A simple field is unfolded into the sequence that a field made of separate characters
        // has. One with the instruction PAGE and the result 3 becomes `fb`, `instr`, `fs`, the
        // text 3, `fe`, so both forms look alike to whoever goes through the items.
        case 'fldSimple':
          runs.push(
            { t: 'fb', ...item },
            { t: 'instr', text: at(element, 'instr') ?? '', ...item },
            { t: 'fs', ...item },
          );
          this.inline(element, around, runs);
          runs.push({ t: 'fe', ...item });
          break;
        case 'bookmarkStart':
          runs.push(
            this.read({ t: 'bms', id: at(element, 'id') ?? '', name: at(element, 'name') ?? '', ...item }, element),
          );
          break;
        case 'bookmarkEnd':
        case 'commentRangeStart':
        case 'commentRangeEnd': {
          const t = { bookmarkEnd: 'bme', commentRangeStart: 'cms', commentRangeEnd: 'cme' } as const;
          runs.push(this.read({ t: t[element.localName], id: at(element, 'id') ?? '', ...item }, element));
          break;
        }
        case 'oMath':
        case 'oMathPara': {
          const display = element.localName === 'oMathPara';
          runs.push(this.read({ t: 'math', math: mathML(element), ...(display && { display }), ...item }, element));
          break;
        }
        case 'sdt':
        case 'smartTag':
        case 'customXml':
        case 'dir':
        case 'bdo':
          this.inlineAround(element, around, runs);
          break;
        // `inRun: false` records that the element stood beside the runs; `run` sets it to true for
        // those found inside one.
        default:
          runs.push(this.read({ t: 'kept', inRun: false, ...item }, element));
      }
    }
  }

  /**
   * The bare name inside calls the imported function, not this method. It is called once per
   * element, so the runs within one insertion or deletion share the same object, and `addText`
   * relies on that when it compares them.
   */
  private revision(element: XmlElement): Revision | undefined {
    const found = revision(element);
    return found && element.localName.startsWith('move') ? { ...found, moved: true } : found;
  }

  private read<T extends object>(record: T, element: XmlElement): T {
    return readFrom(record, standing(element), this.context.from);
  }

  private inlineAround(element: XmlElement, around: Around, runs: Item[]): void {
    const inner = contentOf(element);
    const item = { rPr: PLAIN, ...around };
    if (!inner || inner.children.length === 0) {
      runs.push(this.read({ t: 'kept', inRun: false, ...item }, element));
      return;
    }
    const isControl = element.localName === 'sdt';
    const mark = { name: element.localName, ...present({ title: titleOf(element) }), ...item };
    // The content goes into a list of its own first. If it were appended to `runs`, `addText`
    // could join its first text to the text before the control, and the start mark would then
    // stand in the wrong place.
    const between: Item[] = [];
    this.inline(inner, around, between);
    const marks: [Item, Item] = [
      { t: isControl ? 'sdts' : 'ws', ...mark },
      { t: isControl ? 'sdte' : 'we', ...mark },
    ];
    runs.push(...wrapped(element, inner, marks, between));
  }

  /**
   * A link to the outside has a relationship id that leads to the address; one within the document
   * has an anchor. Each hyperlink element gives a new object, so the texts of two neighbouring
   * links stay apart even if both lead to the same address.
   */
  private link(element: XmlElement): WordLink {
    const id = rid(element);
    const url = id ? this.drawings.target?.(id)?.url : undefined;
    const anchor = at(element, 'anchor') ?? undefined;
    return this.read(present({ url, anchor, tip: at(element, 'tooltip') ?? undefined }) as WordLink, element);
  }

  /* ------------------------------------------------------------------- runs */

  private run(element: XmlElement, around: Around, runs: Item[]): void {
    // Read once per run, so the pieces of the run share one properties object and can join. The
    // text "co", a soft hyphen and the text "op" end up as a single item of five characters.
    const rPr = this.context.reader.run(kid(element, 'rPr'));
    const item = { rPr, ...around };
    for (const child of element.children) {
      switch (child.localName) {
        case 'rPr':
        // Where pages broke when the file was last laid out elsewhere is left out of the items.
        case 'lastRenderedPageBreak':
          break;
        // Deleted text is read like any other; that it is deleted is known from `del`, which comes
        // in with `around`.
        case 't':
        case 'delText':
          addText(runs, item, textIn(child));
          break;
        case 'noBreakHyphen':
          addText(runs, item, '\u2011');
          break;
        case 'softHyphen':
          addText(runs, item, '\u00ad');
          break;
        case 'tab':
          runs.push({ t: 'tab', ...item });
          break;
        case 'ptab':
          runs.push(this.read({ t: 'tab', to: at(child, 'alignment') as 'left', ...item }, child));
          break;
        case 'cr':
          runs.push({ t: 'br', type: 'line', ...item });
          break;
        case 'br': {
          // Anything but a page or column break, a missing type included, counts as a line break.
          const type = at(child, 'type');
          const own = { t: 'br', type: type === 'page' || type === 'column' ? type : 'line', ...item } as const;
          // One may say where the text goes on beside a drawing.
          runs.push(at(child, 'clear') === null ? own : this.read(own, child));
          break;
        }
        case 'sym':
          runs.push({ t: 'sym', font: at(child, 'font') ?? '', char: charOf(at(child, 'char')), ...item });
          break;
        case 'footnoteReference':
        case 'endnoteReference': {
          // This makes the id under which `readDocument` stores the note: a footnote reference
          // with the id 2 gives "footnote/2". The two places must build it in the same way.
          const story = `${child.localName.replace('Reference', '')}/${at(child, 'id') ?? ''}`;
          const custom = /^(1|true|on)$/.test(at(child, 'customMarkFollows') ?? '');
          runs.push(this.read({ t: 'note', story, ...(custom && { custom }), ...item }, child));
          break;
        }
        case 'footnoteRef':
        case 'endnoteRef':
          runs.push(this.read({ t: 'noteNumber', ...item }, child));
          break;
        case 'commentReference':
          runs.push(this.read({ t: 'cm', id: at(child, 'id') ?? '', ...item }, child));
          break;
        case 'fldChar': {
          const t = { begin: 'fb', separate: 'fs', end: 'fe' } as const;
          // A missing or unknown type is taken for the end of a field.
          const type = t[at(child, 'fldCharType') as keyof typeof t] ?? 'fe';
          runs.push(this.read({ t: type, ...item }, child));
          break;
        }
        case 'instrText':
        case 'delInstrText':
          // Field instructions are taken as they stand; unlike text, they do not go through
          // `textIn`, so spaces at their ends remain.
          runs.push({ t: 'instr', text: child.textContent, ...item });
          break;
        case 'drawing':
          runs.push(...child.children.map((place) => this.read(this.drawing(place, item), child)));
          break;
        case 'pict':
        case 'object':
          runs.push(this.read(this.oldDrawing(child, item), child));
          break;
        // The item shows the base text alone. The reading above it is not in the record, just in
        // the source that the item is tied to.
        case 'ruby':
          runs.push(
            this.read(
              { t: 'kept', inRun: true, text: descAll(kid(child, 'rubyBase'), 't').map(textIn).join(''), ...item },
              child,
            ),
          );
          break;
        default:
          runs.push(this.read({ t: 'kept', inRun: true, ...item }, child));
      }
    }
  }

  private drawing(place: XmlElement, item: { rPr: RunProps }): DrawingItem {
    const [extent, names] = [kid(place, 'extent'), kid(place, 'docPr')];
    // The size comes from the place in the text and not from the graphic. Position 0, 0 is right
    // for both kinds, since a floating drawing has its place in `float`.
    const frame = { x: 0, y: 0, w: emu(at(extent, 'cx')), h: emu(at(extent, 'cy')) };
    const graphic = kid(place, 'graphic');
    const read = graphic && readObject(graphic, this.drawings, frame);
    // A graphic that is missing or cannot be read still takes up its room, as a kept object of the
    // same size.
    const shown: DrawingObject = read ?? { kind: 'kept', what: 'other', id: '0', name: '', ...frame };
    // An empty description counts as none: the graphic's own is tried next, and if that is empty
    // too the field is left out.
    const alt = at(names, 'descr') || shown.alt;
    const object = {
      ...shown,
      ...frame,
      id: at(names, 'id') ?? shown.id,
      name: at(names, 'name') ?? shown.name,
      ...(alt && { alt }),
    };
    // An anchored drawing floats. Without `float` it stands in the line like a character.
    const float = place.localName === 'anchor' ? { float: floatPlace(place) } : {};
    return { t: 'drawing', object: editedFrom(object, shown), ...float, ...item };
  }

  /** A drawing in the markup of older files, which is shown by its picture or its text, and kept. */
  private oldDrawing(element: XmlElement, item: { rPr: RunProps }): DrawingItem {
    const id = rid(descAll(element, 'imagedata')[0]);
    const picture = id ? this.drawings.media?.(id) : undefined;
    const style = styleOf(element);
    const float = floatOf(element, style);
    const box = boxOf(style);
    const base = { id: '0', name: '', ...box };
    const words = descAll(element, 'textbox')[0];
    const content = words && this.textBox(words);
    const art = wordArt(element, box);
    // Word art, or a text box without a picture, becomes a shape. In the other cases the object is
    // kept and shown by its picture, if it has one: with both a picture and a text box but no word
    // art, the picture wins. The fields of `art` come after the base ones and replace them.
    const object: DrawingObject =
      art || (content && !picture)
        ? { kind: 'shape', ...base, geom: 'rect', text: { paragraphs: [] }, ...art, ...(content && { content }) }
        : { kind: 'kept', what: 'object', ...base, ...(picture && { media: picture }) };
    return { t: 'drawing', object, ...(float && { float }), ...item };
  }

  /* ----------------------------------------------------------------- tables */

  private table(element: XmlElement): Table {
    const { reader, from } = this.context;
    // A grid column that gives no width counts as 0, so that later columns keep their index.
    const record: Table = {
      t: 'tbl',
      key: newKey(),
      tblPr: reader.table(kid(element, 'tblPr')),
      grid: kids(kid(element, 'tblGrid'), 'gridCol').map((column) => points(column, 'w') ?? 0),
      rows: within(element, 'tr').map((row) => this.row(row)),
    };
    return readFrom(record, element, from);
  }

  private row(element: XmlElement): Row {
    const { reader, from } = this.context;
    const cells = within(element, 'tc').map((cell) => this.cell(cell));
    return readFrom({ t: 'tr', trPr: reader.row(kid(element, 'trPr')), cells }, element, from);
  }

  private cell(element: XmlElement): Cell {
    const { reader, from } = this.context;
    const record: Cell = { t: 'tc', tcPr: reader.cell(kid(element, 'tcPr')), blocks: this.blocks(element) };
    return readFrom(record, element, from);
  }
}

/** Rows of a table or cells of a row, which content controls may hold. */
function within(element: XmlElement, name: string): XmlElement[] {
  // Rows or cells inside a control or a tracked change are lifted into the list, and no marks are
  // made for the wrapper as `blocks` does. The search does not enter a row or cell, so the rows of
  // a table nested in a cell stay with that cell.
  return element.children.flatMap((child) => {
    if (child.localName === name) return [child];
    return /^(sdt|sdtContent|customXml|ins|del)$/.test(child.localName) ? within(child, name) : [];
  });
}

/**
 * Joins text to the item before it when properties, link and revisions are the very same objects;
 * equal content is not enough. The earlier item is changed in place. Empty text adds no item.
 */
function addText(runs: Item[], item: { rPr: RunProps } & Around, text: string): void {
  const last = runs.at(-1);
  const joins =
    last?.t === 'text' &&
    last.rPr === item.rPr &&
    last.link === item.link &&
    last.ins === item.ins &&
    last.del === item.del;
  if (joins) last.text += text;
  else if (text !== '') runs.push({ t: 'text', text, ...item });
}

/** White space at the ends counts only where the file says so. */
function textIn(element: XmlElement): string {
  // Without the attribute " a b " becomes "a b": just the ends are trimmed, and spaces inside
  // stay.
  const text = element.textContent;
  return /^\s|\s$/.test(text) && element.getAttribute('xml:space') !== 'preserve' ? text.trim() : text;
}

/**
 * The code is hexadecimal: "F0B7" gives the character 61623. A missing or unreadable code gives an
 * empty string.
 */
function charOf(code: string | null): string {
  const value = Number.parseInt(code ?? '', 16);
  return Number.isNaN(value) ? '' : String.fromCodePoint(value);
}

/**
 * Drawing measures are in units of 12700 to the point, so 914400 becomes 72. A missing value or
 * one that is no number becomes 0.
 */
const emu = (value: string | null): number => (Number(value) || 0) / 12700;

const WRAPS: Record<string, FloatPlace['wrap']> = {
  wrapSquare: 'square',
  wrapTight: 'tight',
  wrapThrough: 'through',
  wrapTopAndBottom: 'topBottom',
  wrapNone: 'none',
};

/**
 * An alignment goes before an offset. With neither the position is 0, counted from the column
 * unless the element says otherwise; this holds for both directions.
 */
function axis(element: XmlElement | null): FloatPlace['x'] {
  const [offset, align] = [kid(element, 'posOffset'), kid(element, 'align')];
  const from = at(element, 'relativeFrom') ?? 'column';
  return { from, ...(align ? { align: align.textContent.trim() } : { at: emu(offset?.textContent ?? null) }) };
}

function floatPlace(anchor: XmlElement): FloatPlace {
  // The table above serves twice: its keys pick out the wrapping element among the children, and
  // its values give the name used in the model. An anchor without such an element wraps as `none`.
  const wrap = anchor.children.find(({ localName }) => WRAPS[localName]);
  const side = at(wrap, 'wrapText');
  const gap = (name: string) => emu(at(anchor, name));
  return {
    wrap: WRAPS[wrap?.localName ?? ''] ?? 'none',
    ...(side && { side: side.replace('bothSides', 'both') as 'both' }),
    ...(/^(1|true)$/.test(at(anchor, 'behindDoc') ?? '') && { behind: true }),
    x: axis(kid(anchor, 'positionH')),
    y: axis(kid(anchor, 'positionV')),
    gap: { top: gap('distT'), right: gap('distR'), bottom: gap('distB'), left: gap('distL') },
  };
}
