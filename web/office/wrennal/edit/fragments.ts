/*
 * Lifts a selection out of a document as blocks and works copies of such blocks into the same
 * document or another one. Copying trims the outer paragraphs or cuts a table down to its chosen
 * cells, and leaves the keys as they are. Pasting sends the blocks, and the styles they name,
 * through one `Renewal`, which gives out new keys, ids and list numbers and gathers the notes and
 * lists that the target must gain. These are merged into the document only afterwards, and then
 * the renewed blocks are joined to the text around the caret.
 */
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import {
  type Block,
  type Cell,
  type Item,
  newKey,
  type Paragraph,
  type Row,
  type Table,
  type TextBox,
} from '../model/blocks.ts';
import type { Doc, ListTemplate, ListUse, Style } from '../model/document.ts';
import {
  blockAt,
  blocksAt,
  changeAt,
  paragraphOf,
  paragraphsIn,
  type Path,
  placeOf,
  type Selection,
} from '../model/places.ts';
import type { ParaProps } from '../model/props.ts';
import { plen, sliceRuns } from '../model/text.ts';
import type { Edited } from './deletion.ts';
import { joined, splitAt } from './runs.ts';
import { revisionNow } from './reviewer.ts';
import { type CellRange, cellsIn, cellsOf, isRows, ordered } from './spans.ts';
import { withStyles } from './styles.ts';
import { pasteRows } from './tables.ts';
import { asInserted, changedProps, insertBlocks, insertItems, splitParagraph } from './text-changes.ts';

/** Pieces of documents that are copied, and put in elsewhere. */

/* ------------------------------------------------------------------ copying */

const partOf = (p: Paragraph, from: number, to: number): Paragraph =>
  from === 0 && to === plen(p) ? p : edited(p, { runs: sliceRuns(p.runs, from, to) });

/** The chosen cells as a table of their own. */
function tableOf(range: CellRange): Table {
  const { table, r1, r2, c1, c2 } = range;
  // Whole rows keep the grid and their own properties. Only a narrower range needs the work below.
  if (isRows(range)) return edited(table, { rows: table.rows.slice(r1, r2 + 1) });
  const chosen = new Set(cellsIn(range).map(({ cell }) => cell));
  // Columns to the right of the range. They count towards a row's `after`, as those left of it
  // count towards `before`. Of five columns with `c1` 1 and `c2` 2, two lie beyond, so a row with
  // `before` 2 and `after` 2 keeps 1 and none.
  const beyond = Math.max(0, table.grid.length - 1 - c2);
  const rows = table.rows.slice(r1, r2 + 1).flatMap((row) => {
    const cells = row.cells.filter((cell) => chosen.has(cell));
    const { before = 0, after = 0 } = row.trPr;
    const trPr = changedProps(row.trPr, {
      before: Math.max(0, before - c1) || undefined,
      after: Math.max(0, after - beyond) || undefined,
    });
    // A row in which no chosen cell begins is left out, so the result may have fewer rows than the
    // range.
    return cells.length > 0 ? [edited(row, { trPr, cells })] : [];
  });
  return edited(table, { grid: table.grid.slice(c1, c2 + 1), rows });
}

/** What a selection covers, as blocks of which the first and the last may be parts of paragraphs. */
export function copied(doc: Doc, selection: Selection): Block[] {
  const cells = cellsOf(doc, selection);
  if (cells) return [tableOf(cells)];
  const [from, to] = ordered(doc, selection);
  const [start, end] = [placeOf(doc, from.key), placeOf(doc, to.key)];
  // Either end may have no place in the document. Then nothing is copied.
  if (!start || !end) return [];
  const [first, last]: Path[] = [
    [...start.path, start.i],
    [...end.path, end.i],
  ];
  // The first step at which the paths differ tells which list of blocks holds both ends. Paths [4]
  // and [7] part at 0, so blocks 4 to 7 of the outermost list are taken. Equal paths give -1, and
  // the last step is used, which takes that one paragraph.
  const parted = (first ?? []).findIndex((step, i) => step !== last?.[i]);
  const depth = parted < 0 ? (first ?? []).length - 1 : parted;
  const blocks = blocksAt(doc, (first ?? []).slice(0, depth));
  // Only the paragraphs that hold an end are trimmed. Where an end lies inside a table that the
  // other end is outside of, the table is copied whole. Blocks of other kinds are left out.
  return blocks
    .slice(first?.[depth] as number, (last?.[depth] as number) + 1)
    .filter(({ t }) => t === 'p' || t === 'tbl')
    .map((block) =>
      block.t === 'p'
        ? partOf(block, block.key === from.key ? from.o : 0, block.key === to.key ? to.o : plen(block))
        : block,
    );
}

/* ------------------------------------------------------------------ pasting */

/** Marks that may stand in a document only once. */
const ONCE = new Set<Item['t']>(['bms', 'bme', 'cms', 'cme', 'cm']);

/**
 * The kind is part of the mark, so items of different kinds that share an id aren't taken for each
 * other.
 */
const markOf = (item: Item): string => ('id' in item ? `${item.t} ${item.id}` : '');

/** Marks of fields and controls that begin or end beyond what was copied, as one line of a table of contents has them. */
function halvesIn(blocks: readonly Block[]): ReadonlySet<Item> {
  const halves = new Set<Item>();
  // One entry for each field still open, the innermost last. An entry gathers the items that
  // belong to its field, so that they all go together if no end follows. Fields may run over
  // several paragraphs, and so this list outlives the loop below.
  const open: Item[][] = [];
  for (const { runs } of paragraphsIn(blocks)) {
    // Begun anew for each paragraph: a control has to end in the paragraph where it began, or both
    // its marks count as halves.
    const controls: Item[] = [];
    for (const item of runs) {
      if (item.t === 'fb') open.push([item]);
      else if (item.t === 'instr' || item.t === 'fs') open.at(-1)?.push(item);
      else if (item.t === 'fe' && !open.pop()) halves.add(item);
      else if (item.t === 'sdts' || item.t === 'ws') controls.push(item);
      else if ((item.t === 'sdte' || item.t === 'we') && !controls.pop()) halves.add(item);
    }
    for (const begun of controls) halves.add(begun);
  }
  // The set holds the item objects themselves. It must be made from the very blocks that the
  // `Renewal` walks, not from copies of them.
  return halves.union(new Set(open.flat()));
}

/** Gives copies keys and numbers of their own. */
class Renewal {
  /**
   * The last number given to a drawing, or 0 until the first one is needed.
   */
  private next: number;
  private marks: ReadonlySet<string> | undefined;
  /** Stories of notes that were copied along, by their new ids. */
  readonly stories: Record<string, Doc['stories'][string]> = {};
  /** Lists that the other document lacks or has another one for. */
  readonly lists: { nums: Record<string, ListUse>; templates: Record<string, ListTemplate> } = {
    nums: {},
    templates: {},
  };
  /**
   * New list ids by the old ones, so that items of one list stay in one list.
   */
  private readonly listIds = new Map<string, string>();
  private readonly from: Doc;
  private readonly to: Doc;
  private readonly halves: ReadonlySet<Item>;

  constructor(from: Doc, to: Doc, halves: ReadonlySet<Item> = new Set()) {
    this.from = from;
    this.to = to;
    this.halves = halves;
    this.next = 0;
  }

  private objectId(): string {
    // Counting begins above the highest id in the target, and at 1001 at the least. With 1500 as
    // the highest, the first copy gets 1501. The document is searched on the first call alone, and
    // an id that isn't a number counts as 0.
    this.next ||= Math.max(1000, ...Array.from(objectsIn(this.to), ({ id }) => Number(id) || 0));
    return String(++this.next);
  }

  /** What was cut out comes back with its bookmarks and comments; a copy has none. */
  private isThere(item: Item): boolean {
    // True means that the mark is left out. Between documents of different sources this holds for
    // every mark asked about, as equal ids there needn't mean the same thing.
    if (this.from.source !== this.to.source) return true;
    this.marks ??= new Set(
      Array.from(paragraphsIn(this.to.main.blocks, { boxes: true })).flatMap(({ runs }) => runs.map(markOf)),
    );
    return this.marks.has(markOf(item));
  }

  private object(object: DrawingObject): DrawingObject {
    const id = this.objectId();
    if (object.kind === 'group') return edited(object, { id, items: object.items.map((item) => this.object(item)) });
    if (object.kind !== 'shape' || !object.content) return edited(object, { id });
    const box = object.content as TextBox;
    // Text in a shape goes through `blocks` again, so its paragraphs, notes and lists are renewed
    // like those outside.
    return edited(object, { id, content: edited(box, { blocks: this.blocks(box.blocks) }) });
  }

  private note(story: string): string {
    const known = this.from.stories[story];
    const kind = known?.kind ?? 'footnote';
    // Notes made earlier in this paste count too, as the target doesn't have them yet. If its
    // highest is `footnote/3`, the first copy becomes `footnote/4` and the second `footnote/5`.
    const all = [...Object.keys(this.to.stories), ...Object.keys(this.stories)];
    const numbers = all.flatMap((id) => (id.startsWith(`${kind}/`) ? [Number(id.slice(kind.length + 1)) || 0] : []));
    const id = `${kind}/${Math.max(0, ...numbers) + 1}`;
    const blocks = this.blocks(known?.blocks ?? []);
    this.stories[id] = { t: 'story', id, kind, blocks };
    return id;
  }

  private list(id: string): string {
    const [use, own] = [this.from.lists.nums[id], this.to.lists.nums[id]];
    // Compared as objects, not by content: a list that both documents share goes on with its old
    // number, while an equal id for another list gets a new one.
    if (!use || use === own) return id;
    const known = this.listIds.get(id);
    if (known !== undefined) return known;
    // One above the highest number in use, among the target's records and those made so far.
    const free = (records: object, taken: object) =>
      String(Math.max(0, ...Object.keys({ ...records, ...taken }).map((each) => Number(each) || 0)) + 1);
    const made = free(this.to.lists.nums, this.lists.nums);
    const template = free(this.to.lists.templates, this.lists.templates);
    this.lists.nums[made] = { ...use, template };
    // A template that the source lacks becomes one without levels, so the new list never points to
    // nothing.
    this.lists.templates[template] = { ...(this.from.lists.templates[use.template] ?? { levels: [] }) };
    this.listIds.set(id, made);
    return made;
  }

  /** A copy ends no section, and is an item of a list that the other document has. */
  props(pPr: ParaProps): ParaProps {
    const { section, num, ...others } = pPr;
    const id = num && this.list(num.id);
    // Properties that need no change are handed back as the same object.
    if (!section && id === num?.id) return pPr;
    return editedFrom({ ...others, ...(num && { num: { ...num, id: id ?? num.id } }) }, pPr);
  }

  items(items: readonly Item[]): Item[] {
    return items.flatMap((item): Item[] => {
      // Dropped items vanish through the empty array. This check comes first, so nothing is
      // numbered or gathered for an item that isn't kept.
      if (this.halves.has(item) || (ONCE.has(item.t) && this.isThere(item))) return [];
      if (item.t === 'drawing') return [edited(item, { object: this.object(item.object) })];
      if (item.t === 'note') return [{ ...item, story: this.note(item.story) }];
      // Marks are told apart by their records.
      return [edited(item, {})];
    });
  }

  /** The document with all that the copies bring along. */
  added(doc: Doc): Doc {
    // `doc` may already have gained styles, which is why it is passed in and `this.to` isn't used.
    // Looking at `nums` is enough for both records, because a template is only made together with
    // a number.
    const { stories, lists } = this;
    const nums = { ...doc.lists.nums, ...lists.nums };
    const templates = { ...doc.lists.templates, ...lists.templates };
    return {
      ...doc,
      ...(Object.keys(stories).length > 0 && { stories: { ...doc.stories, ...stories } }),
      ...(Object.keys(lists.nums).length > 0 && { lists: editedFrom({ nums, templates }, doc.lists) }),
    };
  }

  blocks(blocks: readonly Block[]): Block[] {
    return blocks.map((block): Block => {
      // Each block gets a key of its own, also those within cells, which are reached by calling
      // this method again.
      const key = newKey();
      if (block.t === 'p') return edited(block, { key, runs: this.items(block.runs), pPr: this.props(block.pPr) });
      if (block.t !== 'tbl') return edited(block, { key });
      const cell = (old: Cell): Cell => edited(old, { blocks: this.blocks(old.blocks) });
      const row = (old: Row): Row => edited(old, { cells: old.cells.map(cell) });
      return edited(block, { key, rows: block.rows.map(row) });
    });
  }
}

/** Blocks once more, under keys of their own. */
export const copyOf = (doc: Doc, blocks: readonly Block[]): Block[] => new Renewal(doc, doc).blocks(blocks);

/** All drawings of the main text, with those in groups. */
export function* objectsIn(doc: Doc): Generator<DrawingObject> {
  function* all(object: DrawingObject): Generator<DrawingObject> {
    yield object;
    if (object.kind === 'group') for (const item of object.items) yield* all(item);
  }
  for (const p of paragraphsIn(doc.main.blocks, { boxes: true }))
    for (const item of p.runs) if (item.t === 'drawing') yield* all(item.object);
}

/** The styles that pasted blocks name, taken over where the document lacks them. */
function withNamed(doc: Doc, from: Doc, blocks: readonly Block[], renewal: Renewal): Doc {
  const missing = new Map<string, Style>();
  const add = (id: string | undefined) => {
    const style = from.styles.byId[id ?? ''];
    if (!style || doc.styles.byId[style.id] || missing.has(style.id)) return;
    // The style is entered before its base is followed, so styles based on each other in a circle
    // come to an end. Its list goes through the same `Renewal` as the paragraphs' lists, and both
    // get the same new number.
    missing.set(style.id, { ...style, pPr: { ...renewal.props(style.pPr) }, rPr: { ...style.rPr } });
    add(style.basedOn);
  };
  for (const p of paragraphsIn(blocks)) {
    add(p.pPr.style);
    for (const { rPr } of p.runs) add(rPr.style);
  }
  // Tables name styles too, and may stand in cells of other tables, so they are walked separately.
  const addTables = (among: readonly Block[]) => {
    for (const block of among) {
      if (block.t !== 'tbl') continue;
      add(block.tblPr.style);
      for (const { cells } of block.rows) for (const cell of cells) addTables(cell.blocks);
    }
  };
  addTables(blocks);
  return missing.size > 0 ? withStyles(doc, Array.from(missing.values())) : doc;
}

/** The table of which only some rows were copied. */
export function tableOfRows(from: Doc, [block, ...others]: readonly Block[]): Table | undefined {
  if (block?.t !== 'tbl' || others.length > 0) return undefined;
  // Found by its key, so this needs the blocks as they were copied. Renewed ones have keys that
  // `from` doesn't know.
  const place = placeOf(from, block.key);
  const whole = place && blockAt(from, place);
  return whole?.t === 'tbl' && whole.rows.length > block.rows.length ? whole : undefined;
}

/** Puts copied blocks at a place. The first and the last join the text around when they are paragraphs. */
export function pasteAt({ doc: into, at }: Edited, from: Doc, blocks: readonly Block[]): Edited {
  const renewal = new Renewal(from, into, halvesIn(blocks));
  const revision = revisionNow(into);
  const renewed = renewal.blocks(blocks);
  const made = revision ? asInserted(renewed, revision) : renewed;
  // Styles must come before `added`, since they can bring further lists into the renewal.
  const named = withNamed(into, from, blocks, renewal);
  const doc = renewal.added(named);
  const [first, last] = [made[0], made.at(-1)];
  const target = paragraphOf(doc, at.key);
  if (!first || !last || !target) return { doc, at };
  // When `pasteRows` gives nothing, the table is put in like any other block.
  const pasted = first.t === 'tbl' && tableOfRows(from, blocks) ? pasteRows(doc, at, first) : undefined;
  if (pasted) return pasted;
  const isEmpty = plen(target) === 0;
  // A single paragraph gives only its items, and the text around keeps its paragraph's properties.
  if (made.length === 1 && first.t === 'p' && !isEmpty) return insertItems(doc, at, first.runs);
  if (made.length === 1 || isEmpty) return insertBlocks(doc, at, made);
  const split = splitParagraph(doc, at, { keepsStyle: true, revision });
  // At a paragraph's start, its text has stayed where it was, behind an empty one.
  const isStart = at.o === 0;
  const place = placeOf(split.doc, split.at.key);
  if (!place) return { doc, at };
  const [head, tail] = [blocksAt(split.doc, place.path)[place.i - 1], blocksAt(split.doc, place.path)[place.i]];
  if (head?.t !== 'p' || tail?.t !== 'p') return { doc, at };
  // At a paragraph's start the empty head is dropped instead of being filled, so the first pasted
  // paragraph keeps its own properties.
  const begins = first.t === 'p' && !isStart;
  const ends = last.t === 'p';
  // What is joined to neither side. A paragraph, a table and a paragraph put between "ab" and "cd"
  // give "ab" with the first, the table, and the last with "cd".
  const inner = made.slice(begins ? 1 : 0, ends ? -1 : undefined);
  const joinedHead = begins ? [edited(head, { runs: joined(head.runs, first.runs) })] : isStart ? [] : [head];
  const [before, after] = splitAt(tail.runs, 0);
  const joinedTail = ends ? edited(tail, { runs: joined([...before, ...last.runs], after) }) : tail;
  const whole = blocksAt(split.doc, place.path).toSpliced(place.i - 1, 2, ...joinedHead, ...inner, joinedTail);
  // The tail has kept its key, so the caret can be placed in it, right behind the pasted text, or
  // at its start after a table.
  return { doc: changeAt(split.doc, place.path, () => whole), at: { key: tail.key, o: ends ? plen(last) : 0 } };
}
