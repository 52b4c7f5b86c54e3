/*
 * Writes blocks, items, drawings and tables back as WordprocessingML, reusing the text they were
 * read from where it still holds. The methods blocks and items give whole markup, while blockEdits
 * gives edits to the part's text. A paragraph, table, row or cell is first asked for its old text;
 * if it was changed, its former place and original show which pieces can stay. Changes are mostly
 * found by comparing references, so a changed record must be a new object. Cells and text boxes
 * lead back into blocks. A BodyWriter serves one part's text, since it remembers places within it.
 */
import { equal } from '../../suite/core/data.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { desc, kid } from '../../suite/drawing/read/elements.ts';
import type { WriteContext } from '../../suite/drawing/write/context.ts';
import { changeChild, tag } from '../../suite/drawing/write/markup.ts';
import { inAlternatives, objectXml } from '../../suite/drawing/write/objects.ts';
import { elementAt } from '../../suite/drawing/write/part-context.ts';
import { setBox } from '../../suite/package/drawing-box.ts';
import { parse, patch, placed, type XmlEdit } from '../../suite/package/source-text.ts';
import { raw } from '../../suite/package/standalone.ts';
import { esc, tagEnd, type XmlElement } from '../../suite/package/xml-tree.ts';
import { basisOf, basisPlaceOf, type Origin, originalOf, originOf, textAt } from '../../suite/source/origins.ts';
import { replaceList } from '../../suite/source/replace-list.ts';
import type {
  Block,
  Cell,
  DrawingItem,
  Item,
  Paragraph,
  Row,
  Table,
  TextBox,
  WordLink,
  WrapMark,
} from '../model/blocks.ts';
import type { Revision } from '../model/props.ts';
import { newDrawing, placedDrawing, positionOf } from './drawing-frame.ts';
import { itemXml, propsXml, revisionAttributes, twips } from './properties.ts';
import { type SectionContext, sectionXml } from './section.ts';

export interface BodyContext extends SectionContext {
  drawings: WriteContext;
}

/**
 * The order of nesting: the link stands outermost, then the changes from first to last.
 */
interface Around {
  link?: WordLink;
  changes: readonly { name: string; revision: Revision }[];
}

const FIELD = { fb: 'begin', fs: 'separate', fe: 'end' };
/**
 * An sdt is opened by two tags, its own and that of its content, so it takes two to close it.
 */
const CLOSE: Record<string, string> = { sdt: '</w:sdtContent></w:sdt>' };
const closeOf = (name: string): string => CLOSE[name] ?? `</w:${name}>`;

/** The elements around an item that tracked changes make. Text that was put in and taken out again says both. */
const changesOf = ({ ins, del }: Item): Around['changes'] => [
  ...(ins ? [{ name: ins.moved ? 'moveTo' : 'ins', revision: ins }] : []),
  ...(del ? [{ name: del.moved ? 'moveFrom' : 'del', revision: del }] : []),
];

const aroundOf = (item: Item): Around => ({ ...(item.link && { link: item.link }), changes: changesOf(item) });

/**
 * Revisions are compared by identity and in order, so two with the same content still get elements
 * of their own.
 */
const sameChanges = (a: Around, b: Around): boolean =>
  a.changes.length === b.changes.length &&
  a.changes.every(({ name, revision }, i) => b.changes[i]?.name === name && b.changes[i].revision === revision);

/** Whether all of the element that begins at an item is in one link, and was put in or taken out as a whole. */
function isOne(items: readonly Item[], at: number): boolean {
  const first = items[at];
  if (!first) return false;
  const around = aroundOf(first);
  // Begin marks push their name and matching end marks pop it; the element ends when the stack is
  // empty. If its end mark is missing, the answer is false.
  const open: string[] = [];
  for (const item of items.slice(at)) {
    if (item.link !== around.link || !sameChanges(aroundOf(item), around)) return false;
    if (item.t === 'sdts' || item.t === 'ws') open.push(item.name);
    else if ((item.t === 'sdte' || item.t === 'we') && open.at(-1) === item.name) open.pop();
    if (open.length === 0) return true;
  }
  return false;
}

/** Writes what a story is made of. Blocks that are as they were read keep their text, character by character. */
export class BodyWriter {
  private readonly context: BodyContext;
  /** Start tags that have been written: a paragraph that was divided keeps its own identity once. */
  private readonly identities = new Set<string>();

  constructor(context: BodyContext) {
    this.context = context;
  }

  /**
   * Places are offsets, which mean something just in the text they were taken from.
   */
  private isHere(origin: Origin): boolean {
    return origin.text === this.context.text;
  }

  /** The old text of a record that is as it was read. */
  private kept(record: object): string | undefined {
    // Undefined tells the caller to write the record anew. Text from another source goes through
    // carry rather than being copied as it is.
    const origin = originOf(record);
    if (!origin) return undefined;
    return this.isHere(origin) ? textAt(origin) : this.context.carry(origin);
  }

  /** The old text of an item. What was changed of it, as its look or its link, stands around that. */
  private keptItem(item: Item): string | undefined {
    const place = basisPlaceOf(item);
    return place && (this.isHere(place) ? textAt(place) : this.context.carry(place));
  }

  /**
   * The edits that bring a container's blocks up to date, in the text of the part. `start` is where a first block goes.
   */
  blockEdits(before: readonly Block[], after: readonly Block[], start: number): XmlEdit[] {
    // The same array means that nothing changed. Blocks without an origin have no place in the old
    // text and drop out of the list that is compared.
    if (before === after) return [];
    const items = before.flatMap((block) => originOf(block) ?? []);
    return replaceList({ text: this.context.text, items, start }, after, (block) => this.block(block));
  }

  blocks(blocks: readonly Block[]): string {
    return blocks.map((block) => this.block(block)).join('');
  }

  private block(block: Block): string {
    switch (block.t) {
      case 'p':
        return this.kept(block) ?? this.paragraph(block);
      case 'tbl':
        return this.kept(block) ?? this.table(block);
      case 'sdte':
      case 'we':
        return this.closing(block);
      case 'sdts':
      case 'ws':
        return this.opening(block);
      case 'kept':
        return this.kept(block) ?? '';
    }
  }

  /** An element's beginning is no element, so one from elsewhere becomes a plain control. */
  private opening(mark: Pick<WrapMark, 'name' | 'title'>): string {
    const origin = basisPlaceOf(mark);
    if (origin && this.isHere(origin)) return textAt(origin);
    // A new control takes over the title alone, as its alias. Elements of another name are opened
    // again by that name, without attributes.
    if (mark.name !== 'sdt') return `<w:${mark.name}>`;
    const title = mark.title ? tag('w:alias', { 'w:val': mark.title }) : '';
    return `<w:sdt>${tag('w:sdtPr', {}, title)}<w:sdtContent>`;
  }

  private closing(mark: Pick<WrapMark, 'name'>): string {
    const origin = originOf(mark);
    return origin && this.isHere(origin) ? textAt(origin) : closeOf(mark.name);
  }

  /* ------------------------------------------------------------- paragraphs */

  /** The start tag of the paragraph that this one was, with what identifies it. */
  private startTag(p: Paragraph): string {
    const place = basisPlaceOf(p);
    // The second piece of a divided paragraph finds the place already used and gets a plain start
    // tag. Places are noted by offset, and tables, rows and cells can share the set, as no two
    // elements begin at the same offset.
    if (!place || !this.isHere(place) || this.identities.has(String(place.start))) return '<w:p>';
    this.identities.add(String(place.start));
    // A paragraph that was empty may have been a single self-closing tag, which has to be opened,
    // as content and an end tag follow.
    return place.text.slice(place.start, tagEnd(place.text, place.start) + 1).replace(/\/>$/, '>');
  }

  private paragraph(p: Paragraph): string {
    return `${this.startTag(p)}${this.paragraphProps(p)}${this.items(p.runs)}</w:p>`;
  }

  private paragraphProps({ pPr }: Paragraph): string {
    const before = originalOf(pPr);
    // Holds children that propsXml is not to take from its old text; an empty string takes the
    // child away.
    const extra: Record<string, string> = {};
    // Tracked changes of the paragraph mark stand in the mark's own run properties, so a change of
    // ins or del makes rPr be written again as well.
    const changesMark = pPr.rPr !== before?.rPr || pPr.ins !== before?.ins || pPr.del !== before?.del;
    if (changesMark) {
      const changes = { ins: pPr.ins, del: pPr.del };
      const marks = Object.entries(changes).map(([name, revision]) =>
        revision ? tag(`w:${name}`, revisionAttributes(revision)) : '',
      );
      const own = propsXml('rPr', pPr.rPr ?? {}, this.context);
      extra.rPr = own || marks.some(Boolean) ? withMarks(own, marks.join('')) : '';
    }
    // In the text of another document, the list's number means another one.
    const place = basisPlaceOf(pPr);
    if (pPr.num && place && !this.isHere(place)) extra.numPr = itemXml(pPr.num);
    if (pPr.section) extra.sectPr = sectionXml(pPr.section, this.context);
    // The old text still ends a section where the paragraph is a copy, for one.
    else if (basisOf(pPr)?.includes('sectPr')) extra.sectPr = '';
    return propsXml('pPr', pPr, this.context, extra);
  }

  /* ------------------------------------------------------------------ items */

  items(items: readonly Item[]): string {
    // Three things are pending while the items pass by: open holds the link and change elements
    // whose end tags are still owed, outermost first; wraps holds the begun controls and other
    // wrappers; run gathers text until something ends it. The run must reach xml before a start or
    // end tag of what stands around runs, so the paths that write such a tag call endRun first.
    const open: { text: string; name: string }[] = [];
    const wraps: { name: string; isOne: boolean }[] = [];
    let around: Around = { changes: [] };
    let run: { rPr: Item['rPr']; text: string } | null = null;
    let xml = '';

    const endRun = () => {
      if (run) xml += `<w:r>${propsXml('rPr', run.rPr, this.context)}${run.text}</w:r>`;
      run = null;
    };
    // Closes and opens elements until xml stands within next. A link that stays the same is kept
    // open, and the changes in it are closed and opened again. Going from inserted text to plain
    // text in one link, keep is 1, so w:ins is closed and w:hyperlink stays.
    const enter = (next: Around) => {
      const sameLink = next.link === around.link;
      if (sameLink && sameChanges(next, around)) return;
      endRun();
      const keep = sameLink && next.link ? 1 : 0;
      while (open.length > keep) xml += `</${open.pop()?.name}>`;
      if (next.link && keep === 0) open.push({ name: 'w:hyperlink', text: this.linkTag(next.link) });
      for (const { name, revision } of next.changes) {
        open.push({ name: `w:${name}`, text: tag(`w:${name}`, revisionAttributes(revision)).replace('/>', '>') });
      }
      xml += open
        .slice(keep)
        .map(({ text }) => text)
        .join('');
      around = next;
    };

    for (const [i, item] of items.entries()) {
      if (item.t === 'sdts' || item.t === 'ws') {
        // Whether the element is in one piece is settled at its beginning and remembered for its
        // end, so both tags stand at the same depth. Otherwise links and changes are closed before
        // each of the two tags, which keeps the nesting right.
        const wrap = { name: item.name, isOne: isOne(items, i) };
        // Links and changes that begin or end in the element stand within it.
        enter(wrap.isOne ? aroundOf(item) : { changes: [] });
        endRun();
        wraps.push(wrap);
        xml += this.opening(item);
        continue;
      }
      if (item.t === 'sdte' || item.t === 'we') {
        const wrap = wraps.at(-1);
        // The other half of the element may have been deleted.
        if (wrap?.name !== item.name) continue;
        enter(wrap.isOne ? aroundOf(item) : { changes: [] });
        endRun();
        wraps.pop();
        xml += this.closing(item);
        continue;
      }
      enter(aroundOf(item));
      const inRun = this.inRun(item);
      // An empty string still belongs in the run; undefined sends the item beside runs.
      if (inRun !== undefined) {
        // Neighbours share a run just when they share the same rPr object; equal looks in two
        // objects make two runs.
        if (run && (run as { rPr: object }).rPr !== item.rPr) endRun();
        run ??= { rPr: item.rPr, text: '' };
        (run as { text: string }).text += inRun;
        continue;
      }
      endRun();
      xml += this.besideRuns(item);
    }
    // Closes the links and changes still open. When there are none, enter returns early and leaves
    // the last run unwritten, so endRun follows.
    enter({ changes: [] });
    endRun();
    // Wrappers whose end mark is gone are closed here, innermost first.
    return (
      xml +
      wraps
        .toReversed()
        .map(({ name }) => closeOf(name))
        .join('')
    );
  }

  private linkTag(link: WordLink): string {
    const place = originOf(link);
    // An unchanged link keeps its start tag with its attributes. One from elsewhere needs a
    // relationship of this part, since its old r:id counts in its own part alone; a link that has
    // just an anchor gets none.
    if (place && this.isHere(place)) return place.text.slice(place.start, tagEnd(place.text, place.start) + 1);
    const id = link.url ? this.context.relate('hyperlink', link.url, true) : undefined;
    const attributes = { 'r:id': id, 'w:anchor': link.anchor, 'w:tooltip': link.tip, 'w:history': 1 };
    return tag('w:hyperlink', attributes).replace(/\/>$/, '>');
  }

  /** What stands in a run of text; undefined for what stands beside runs. */
  private inRun(item: Item): string | undefined {
    switch (item.t) {
      case 'text':
        return textXml(item.text, item.del !== undefined);
      case 'tab':
        return item.to ? (this.keptItem(item) ?? ptab(item.to)) : '<w:tab/>';
      case 'br':
        return this.keptItem(item) ?? tag('w:br', { 'w:type': item.type === 'line' ? undefined : item.type });
      case 'sym': {
        const code = (item.char.codePointAt(0) ?? 0).toString(16).toUpperCase().padStart(4, '0');
        return tag('w:sym', { 'w:font': item.font, 'w:char': code });
      }
      case 'note': {
        // The story footnote/3 gives w:footnoteReference with the id 3.
        const [kind, id] = item.story.split('/');
        const attributes = { 'w:customMarkFollows': item.custom ? 1 : undefined, 'w:id': id };
        return tag(`w:${kind}Reference`, attributes);
      }
      case 'noteNumber':
        return this.keptItem(item) ?? `<w:${item.of ?? 'footnote'}Ref/>`;
      case 'cm':
        return this.keptItem(item) ?? tag('w:commentReference', { 'w:id': item.id });
      case 'fb':
      case 'fs':
      case 'fe':
        return this.keptItem(item) ?? tag('w:fldChar', { 'w:fldCharType': FIELD[item.t] });
      case 'instr': {
        const name = item.del ? 'w:delInstrText' : 'w:instrText';
        return `<${name} xml:space="preserve">${esc(item.text)}</${name}>`;
      }
      case 'drawing':
        // Other items ask keptItem, since their changed look or link stands around them. In a
        // drawing the change may be in the object itself, so the old text serves as it is just
        // when the record is unchanged.
        return this.kept(item) ?? this.drawing(item);
      case 'kept':
        return item.inRun ? (this.keptItem(item) ?? '') : undefined;
      default:
        return undefined;
    }
  }

  private besideRuns(item: Item): string {
    const kept = this.keptItem(item);
    if (kept !== undefined) return kept;
    switch (item.t) {
      case 'bms':
        return tag('w:bookmarkStart', { 'w:id': item.id, 'w:name': item.name });
      case 'bme':
        return tag('w:bookmarkEnd', { 'w:id': item.id });
      case 'cms':
        return tag('w:commentRangeStart', { 'w:id': item.id });
      case 'cme':
        return tag('w:commentRangeEnd', { 'w:id': item.id });
      default:
        return '';
    }
  }

  /* --------------------------------------------------------------- drawings */

  private drawing(item: DrawingItem): string {
    const place = basisPlaceOf(item);
    const before = originalOf(item);
    const { object, float } = item;
    if (!place || !before) return newDrawing(item, this.object(object));
    // True when place and size are all that differ; the old markup then stays and setBox below
    // writes the new box.
    const isMoved = equal(still(before), still(item));
    // A copy has a new id, so where the object lives in parts of its own, as a chart does, the
    // copy needs its own parts too.
    const needsParts = isWhole(before.object, object) && before.object.id !== object.id;
    // What is written anew brings its own parts.
    const cut = isSame(before.object, object)
      ? undefined
      : (xml: string) => inAlternatives(xml, false, (drawing) => withObject(drawing, () => '<new/>'));
    // The old text is carried over first and then, unless the drawing was just moved, brought up
    // to date. The box is set last, so that it holds for both ways.
    const text = inAlternatives(this.context.drawings.carry(place, needsParts, cut), isMoved, (xml) =>
      isMoved ? xml : this.changedDrawing(xml, before, item),
    );
    return setBox(text, { ...(float && positionOf(float)), w: object.w, h: object.h });
  }

  /** What `a:graphicData` holds. Of a chart that was read, the element around that is known. */
  private object(object: DrawingObject, isCopy = false): string {
    const xml = objectXml(object, this.context.drawings, false, isCopy);
    const inner = kid(parse(xml), 'graphicData')?.children[0];
    return inner ? raw(inner) : xml;
  }

  private changedDrawing(xml: string, before: DrawingItem, item: DrawingItem): string {
    const { object, float } = item;
    if (parse(xml).localName !== 'drawing') {
      // Of a shape in the markup of older files, only the text is written.
      const content = object.kind === 'shape' ? (object.content as TextBox | undefined) : undefined;
      return content ? replaceText(xml, this.blocks(content.blocks)) : xml;
    }
    const drawn = isSame(before.object, object)
      ? xml
      : withObject(xml, () => this.object(object, before.object.id !== object.id));
    // If inline stays inline or floating stays floating, the old frame can be adjusted. From one
    // to the other the frame is of another kind, so a new one is put around the object that was
    // drawn.
    if (Boolean(before.float) === Boolean(float)) return placedDrawing(drawn, before, item);
    return newDrawing(item, raw(kid(desc(parse(drawn), 'graphic'), 'graphicData')?.children[0] ?? parse(drawn)));
  }

  /** The text of a text box, within the text that its shape had. */
  textBox(content: TextBox, old: string | null): string {
    const blocks = `<w:txbxContent>${this.blocks(content.blocks)}</w:txbxContent>`;
    return old?.startsWith('<wps:txbx')
      ? replaceText(old, this.blocks(content.blocks))
      : `<wps:txbx>${blocks}</wps:txbx>`;
  }

  /* ----------------------------------------------------------------- tables */

  /** Edits within the text that a record was read from, cut out of the part. */
  private within(place: Origin, edits: readonly XmlEdit[]): string {
    // Edits count from the beginning of the part, but the text here begins at place.start. For an
    // element at 500, an edit from 520 to 530 becomes 20 to 30.
    const inside = edits.map(({ start, end, value }) => ({
      start: start - place.start,
      end: end - place.start,
      value,
    }));
    return patch(textAt(place), inside);
  }

  private propsEdit(element: XmlElement, name: 'tblPr' | 'trPr' | 'tcPr', xml: string): XmlEdit {
    const old = kid(element, name);
    const exceptions = name === 'trPr' ? kid(element, 'tblPrEx') : null;
    // New properties go to the front, where the schema wants them; in a row they follow the table
    // exceptions.
    const at = exceptions ? placed(exceptions).end : placed(element).openEnd;
    return old ? { ...placed(old), value: xml } : { start: at, end: at, value: xml };
  }

  private table(table: Table): string {
    const place = basisPlaceOf(table);
    const before = originalOf(table);
    const props = () => propsXml('tblPr', table.tblPr, this.context);
    const grid = () => tag('w:tblGrid', {}, ...table.grid.map((width) => tag('w:gridCol', { 'w:w': twips(width) })));
    // Without a usable former place the table is written whole. That also holds for the second
    // half of a divided table, as the first half has used the place. Rows and cells follow the
    // same rule.
    if (!place || !before || !this.isHere(place) || this.identities.has(String(place.start))) {
      return `<w:tbl>${props()}${grid()}${table.rows.map((row) => this.row(row)).join('')}</w:tbl>`;
    }
    this.identities.add(String(place.start));
    const element = elementAt(place);
    const edits: XmlEdit[] = [];
    if (before.tblPr !== table.tblPr) edits.push(this.propsEdit(element, 'tblPr', props()));
    const oldGrid = kid(element, 'tblGrid');
    if (before.grid !== table.grid && oldGrid) edits.push({ ...placed(oldGrid), value: grid() });
    const items = before.rows.flatMap((row) => originOf(row) ?? []);
    // Where rows go if there were none before: behind the grid, or else right behind the table's
    // start tag.
    const start = placed(oldGrid ?? element)[oldGrid ? 'end' : 'openEnd'];
    edits.push(...replaceList({ text: place.text, items, start }, table.rows, (row) => this.row(row)));
    return this.within(place, edits);
  }

  private row(row: Row): string {
    const kept = this.kept(row);
    if (kept !== undefined) return kept;
    const place = basisPlaceOf(row);
    const before = originalOf(row);
    const props = () => propsXml('trPr', row.trPr, this.context);
    if (!place || !before || !this.isHere(place) || this.identities.has(String(place.start))) {
      return `<w:tr>${props()}${row.cells.map((cell) => this.cell(cell)).join('')}</w:tr>`;
    }
    this.identities.add(String(place.start));
    const element = elementAt(place);
    const edits = before.trPr === row.trPr ? [] : [this.propsEdit(element, 'trPr', props())];
    const items = before.cells.flatMap((cell) => originOf(cell) ?? []);
    const [first] = items;
    // The first old cell marks the place, as row properties stand before it.
    const start = first?.start ?? placed(element).openEnd;
    edits.push(...replaceList({ text: place.text, items, start }, row.cells, (cell) => this.cell(cell)));
    return this.within(place, edits);
  }

  private cell(cell: Cell): string {
    const kept = this.kept(cell);
    if (kept !== undefined) return kept;
    const place = basisPlaceOf(cell);
    const before = originalOf(cell);
    const props = () => propsXml('tcPr', cell.tcPr, this.context);
    if (!place || !before || !this.isHere(place) || this.identities.has(String(place.start))) {
      return `<w:tc>${props()}${this.blocks(cell.blocks)}</w:tc>`;
    }
    this.identities.add(String(place.start));
    const element = elementAt(place);
    const edits = before.tcPr === cell.tcPr ? [] : [this.propsEdit(element, 'tcPr', props())];
    const old = kid(element, 'tcPr');
    const start = old ? placed(old).end : placed(element).openEnd;
    edits.push(...this.blockEdits(before.blocks, cell.blocks, start));
    return this.within(place, edits);
  }
}

const withMarks = (rPr: string, marks: string): string => {
  if (!rPr) return tag('w:rPr', {}, marks);
  // Old marks are taken out before the new ones go in, so none is doubled. The new ones go first
  // in w:rPr, where the schema wants ins and del. A self-closing w:rPr is opened for them.
  const bare = rPr.replace(/<w:(ins|del)\b[^>]*\/>/g, '');
  const end = tagEnd(bare, 0);
  return bare[end - 1] === '/'
    ? `${bare.slice(0, end - 1)}>${marks}</w:rPr>`
    : bare.slice(0, end + 1) + marks + bare.slice(end + 1);
};

const ptab = (to: string): string => tag('w:ptab', { 'w:relativeTo': 'margin', 'w:alignment': to, 'w:leader': 'none' });

/** Characters that have elements of their own. */
const SIGNS: Record<string, string> = {
  '\u00ad': '<w:softHyphen/>',
  '\u2011': '<w:noBreakHyphen/>',
  '\t': '<w:tab/>',
  '\n': '<w:br/>',
};

function textXml(text: string, isDeleted: boolean): string {
  const name = isDeleted ? 'w:delText' : 'w:t';
  // The group in the pattern makes split keep the signs as pieces of their own: a, tab, b gives a
  // text element, w:tab and another text element. A sign at the start or end leaves an empty
  // piece, which writes nothing.
  return text
    .split(/([\u00ad\u2011\t\n])/)
    .map((piece) => {
      if (piece === '') return '';
      const space = /^\s|\s$/.test(piece) ? ' xml:space="preserve"' : '';
      return SIGNS[piece] ?? `<${name}${space}>${esc(piece)}</${name}>`;
    })
    .join('');
}

const replaceText = (xml: string, blocks: string): string =>
  changeChild(
    xml,
    (root) => desc(root, 'txbxContent'),
    (old) => old.slice(0, tagEnd(old, 0) + 1).replace(/\/>$/, '>') + blocks + '</w:txbxContent>',
  );

/** What stays the same when something is only moved or made larger. */
const withoutPlace = ({ x: _x, y: _y, w: _w, h: _h, ...object }: DrawingItem['object']) => object;

/** Whether all that the object is stands in parts of its own, as they were read. */
const isWhole = (before: DrawingObject, object: DrawingObject): boolean =>
  object.kind === 'kept' || (object.kind === 'chart' && before.kind === 'chart' && before.chart === object.chart);

const isSame = (before: DrawingObject, object: DrawingObject): boolean =>
  isWhole(before, object) || equal(withoutPlace(before), withoutPlace(object));

/** Puts another object into a drawing. */
const withObject = (xml: string, write: () => string): string =>
  changeChild(xml, (root) => kid(desc(root, 'graphic'), 'graphicData')?.children[0] ?? null, write);

/**
 * Of a position, it counts whether a distance is given, not how large it is: going from 10 to 40
 * compares equal, going from none to 40 does not.
 */
const still = ({ object, float }: DrawingItem) => [
  withoutPlace(object),
  float && {
    ...float,
    x: { ...float.x, at: float.x.at !== undefined },
    y: { ...float.y, at: float.y.at !== undefined },
  },
];
