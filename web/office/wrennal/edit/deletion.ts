import { edited, editedFrom } from '../../suite/source/origins.ts';
import { type Block, type Cell, type Item, newKey, type Paragraph, type Table } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import {
  blockAt,
  blocksAt,
  changeAt,
  changeParagraph,
  paragraphsIn,
  type Path,
  type Place,
  placeOf,
  type Point,
  replaceBlocks,
  type Selection,
} from '../model/places.ts';
import type { Revision } from '../model/props.ts';
import { mayHold } from '../model/unread.ts';
import { ilen, plen, splitRuns } from '../model/text.ts';
import { joined, takenAlong, withoutText } from './runs.ts';
import { type CellRange, cellsIn, cellsOf, ordered, spansBetween } from './spans.ts';

export interface Edited {
  doc: Doc;
  /** Where the caret is afterwards. */
  at: Point;
}

/** An empty paragraph with the settings of one that goes. */
export const emptied = (p: Paragraph): Paragraph => edited(p, { runs: [] });

const newParagraph = (): Paragraph => ({ t: 'p', key: newKey(), pPr: {}, runs: [] });

/** A cell's content without its text. */
function emptiedBlocks(blocks: readonly Block[]): readonly Block[] {
  const first = blocks.find(({ t }) => t === 'p') as Paragraph | undefined;
  return [first ? emptied(first) : newParagraph()];
}

/** Takes the text between two places out, and joins what is left of their paragraphs. */
export function deleteBetween(doc: Doc, from: Point, to: Point): Edited {
  const [start, end] = [placeOf(doc, from.key), placeOf(doc, to.key)];
  if (!start || !end) return { doc, at: from };
  if (from.key === to.key) {
    const cut = (p: Paragraph): Paragraph => ({ ...p, runs: cutOut(p.runs, from.o, to.o) });
    return { doc: from.o === to.o ? doc : changeParagraph(doc, from.key, cut), at: from };
  }
  const { first, last, parted, path } = partingOf(start, end);
  if (path.at(-1) !== 'blocks') return clearCells(doc, { a: from, f: to }, from);
  const [i, j] = [first[parted] as number, last[parted] as number];
  const blocks = blocksAt(doc, path);
  const [head, tail] = [blocks[i], blocks[j]];
  if (!head || !tail) return { doc, at: from };
  const removed = blocks.slice(i + 1, j);
  const between = unpaired(removed);
  const [isDirect, endsDirect] = [parted === first.length - 1, parted === last.length - 1];
  if (isDirect && endsDirect && head.t === 'p' && tail.t === 'p') {
    const whole = merged(head, from.o, removed, tail, to.o);
    const at = { key: whole.key, o: from.o };
    const [mark] = between;
    if (!mark) return { doc: replaceBlocks(doc, { path, i }, j - i + 1, [whole]), at };
    // What goes on in the first paragraph stays within the element that ends behind it.
    const staysWithin = whole.key === head.key && BEGINS[mark.t] !== undefined;
    const put = staysWithin ? [whole, ...between] : [...between, whole];
    return { doc: changeAt(doc, path, () => withoutEmpty(blocks.toSpliced(i, j - i + 1, ...put))), at };
  }
  const left = isDirect && head.t === 'p' ? cutAfter(head, from.o) : clearedTable(head, from, null);
  const right = endsDirect && tail.t === 'p' ? cutBefore(tail, to.o) : clearedTable(tail, null, to);
  const ends = left || right ? [left, right] : [null, newParagraph()];
  const put = [ends[0], ...between, ends[1]].filter((block) => block != null);
  const [p] = left ? [] : paragraphsIn(put);
  const at = p ? { key: p.key, o: 0 } : from;
  return { doc: changeAt(doc, path, () => withoutEmpty(blocks.toSpliced(i, j - i + 1, ...put))), at };
}

/** Where the ways to two places part, and what they have in common. */
function partingOf(start: Place, end: Place): { first: Path; last: Path; parted: number; path: Path } {
  const [first, last] = [
    [...start.path, start.i],
    [...end.path, end.i],
  ];
  const parted = first.findIndex((step, i) => step !== last[i]);
  return { first, last, parted, path: first.slice(0, parted) };
}

function cutOut(runs: readonly Item[], from: number, to: number): Item[] {
  const { before, after } = withoutText(runs, from, to);
  return joined(before, after);
}
const cutAfter = (p: Paragraph, o: number): Paragraph => edited(p, { runs: cutOut(p.runs, o, plen(p)) });
const cutBefore = (p: Paragraph, o: number): Paragraph => edited(p, { runs: cutOut(p.runs, 0, o) });

/** Paragraphs in which a field, a bookmark or a comment may begin or end that does not end or begin there. */
const halvesIn = (blocks: readonly Block[]): Item[] =>
  blocks.flatMap((block) => (block.t === 'p' && mayHold(block, 'fldChar|bookmark|commentRange') ? block.runs : []));

/** One paragraph of the beginning of one and the end of another. One that goes from its first letter leaves no settings. */
function merged(head: Paragraph, from: number, removed: readonly Block[], tail: Paragraph, to: number): Paragraph {
  const inner = halvesIn(removed);
  const before = plen(head) + inner.reduce((sum, item) => sum + ilen(item), 0);
  const runs = cutOut([...head.runs, ...inner, ...tail.runs], from, before + to);
  if (from === 0 && (to < plen(tail) || plen(head) === 0)) return edited(tail, { runs });
  const { section: _, ins: _ins, del: _del, ...own } = head.pPr;
  // The end that is left is the last one's, with the section that it ends and whoever has put it in or taken it out.
  const { section, ins, del } = tail.pPr;
  const isSame = section === head.pPr.section && ins === head.pPr.ins && del === head.pPr.del;
  const end = { ...(section && { section }), ...(ins && { ins }), ...(del && { del }) };
  const pPr = isSame ? head.pPr : editedFrom({ ...own, ...end }, head.pPr);
  return edited(head, { pPr, runs });
}

/** How the elements around blocks begin, by their ends. */
const BEGINS: Partial<Record<Block['t'], Block['t']>> = { sdte: 'sdts', we: 'ws' };

/** Elements around blocks go when nothing stands in them. */
function withoutEmpty(blocks: readonly Block[]): Block[] {
  const left: Block[] = [];
  for (const block of blocks) {
    const begin = BEGINS[block.t];
    if (begin && left.at(-1)?.t === begin) left.pop();
    else left.push(block);
  }
  return left;
}

/** Of the elements around blocks, those whose other half stays. */
const unpaired = (blocks: readonly Block[]): Block[] =>
  withoutEmpty(blocks.filter(({ t }) => t === 'sdts' || t === 'ws' || BEGINS[t]));

/** Whether a table's text lies as a whole after one place or before another. */
function isWhole(block: Block, after: Point | null, before: Point | null): boolean {
  const all = Array.from(paragraphsIn([block]));
  const [first, last] = [all[0], all.at(-1)];
  if (!first || !last) return false;
  return after ? after.key === first.key && after.o === 0 : before?.key === last.key && before.o === plen(last);
}

/** A table without its text after one place or before another. Null when that is all of it. */
function clearedTable(block: Block, after: Point | null, before: Point | null): Block | null {
  if (block.t !== 'tbl') return block;
  if (isWhole(block, after, before)) return null;
  const all = Array.from(paragraphsIn([block]));
  const at = all.findIndex(({ key }) => key === (after ?? before)?.key);
  const change = (p: Paragraph): Paragraph => {
    const i = all.indexOf(p);
    if (i === at) return after ? cutAfter(p, after.o) : cutBefore(p, before?.o ?? 0);
    return after ? (i > at ? emptied(p) : p) : i < at ? emptied(p) : p;
  };
  return mapParagraphs(block, change);
}

/** The table with other paragraphs; everything around them stays. */
function mapParagraphs(table: Table, change: (p: Paragraph) => Paragraph): Table {
  const inBlock = (block: Block): Block =>
    block.t === 'p' ? change(block) : block.t === 'tbl' ? mapParagraphs(block, change) : block;
  const inCell = (cell: Cell): Cell => {
    const blocks = cell.blocks.map(inBlock);
    return blocks.every((block, i) => block === cell.blocks[i]) ? cell : edited(cell, { blocks });
  };
  const rows = table.rows.map((row) => {
    const cells = row.cells.map(inCell);
    return cells.every((cell, i) => cell === row.cells[i]) ? row : edited(row, { cells });
  });
  return edited(table, { rows });
}

/** Empties the chosen cells, which stay. */
function clearCells(doc: Doc, selection: Selection, at: Point): Edited {
  const range = cellsOf(doc, selection);
  if (!range) return { doc, at };
  const cells = cellsIn(range);
  const first = cells[0]?.cell.blocks.find(({ t }) => t === 'p');
  const cleared = cells.reduce(
    (now, { path }) => changeAt(now, [...path, 'blocks'], (old) => emptiedBlocks(old as readonly Block[])),
    doc,
  );
  return { doc: cleared, at: { key: first?.key ?? at.key, o: 0 } };
}

/** What a selection covers is taken out: text, or the content of cells. With a revision it is marked as deleted. */
export function deleteSelection(doc: Doc, selection: Selection, revision?: Revision): Edited {
  const [from, to] = ordered(doc, selection);
  if (!revision) return deleteBetween(doc, from, to);
  const cells = cellsOf(doc, selection);
  return cells ? markCellsDeleted(doc, cells, revision) : markDeleted(doc, from, to, revision);
}

/* --------------------------------------------------------- tracked deletions */

const isOwn = (made: Revision | undefined, { author }: Revision): boolean => made?.author === author;

/** Text of which a reviewer takes out what there was, and what they have put in goes at once. */
function markedItems(runs: readonly Item[], start: number, end: number, revision: Revision): Item[] {
  const along = takenAlong(runs, start, end);
  const [before, rest] = splitRuns(runs, start, { marks: 'after' });
  const [inside, after] = splitRuns(rest, end - start);
  const marked = inside.flatMap((item): Item[] => {
    if ((ilen(item) === 0 && !along.has(item)) || item.del) return [item];
    return isOwn(item.ins, revision) ? [] : [edited(item, { del: revision })];
  });
  return [...before, ...marked, ...after];
}

/** Rows of a table as a reviewer deletes them. Null when none is left, as all were their own. */
export function markRowsDeleted(table: Table, from: number, to: number, revision: Revision): Table | null {
  const rows = table.rows.flatMap((row, i) => {
    if (i < from || i > to || row.trPr.del) return [row];
    return isOwn(row.trPr.ins, revision) ? [] : [edited(row, { trPr: edited(row.trPr, { del: revision }) })];
  });
  if (rows.length === 0) return null;
  const gone = new Set(paragraphsIn([{ ...table, rows: table.rows.slice(from, to + 1) }]));
  return mapParagraphs(edited(table, { rows }), (p) =>
    gone.has(p) ? edited(p, { runs: markedItems(p.runs, 0, plen(p), revision) }) : p,
  );
}

/** Marks what stands in the chosen cells, each of which is a text of its own. */
function markCellsDeleted(doc: Doc, range: CellRange, revision: Revision): Edited {
  let now = doc;
  let at: Point | undefined;
  for (const { cell } of cellsIn(range)) {
    const paragraphs = Array.from(paragraphsIn(cell.blocks));
    const [first, last] = [paragraphs[0], paragraphs.at(-1)];
    if (!first || !last) continue;
    const marked = markDeleted(now, { key: first.key, o: 0 }, { key: last.key, o: plen(last) }, revision);
    now = marked.doc;
    at ??= marked.at;
  }
  return { doc: now, at: at ?? { key: 0, o: 0 } };
}

/** Marks the rows of the tables that lie as a whole between two places. */
function markTablesDeleted(doc: Doc, from: Point, to: Point, revision: Revision): Doc {
  const [start, end] = [placeOf(doc, from.key), placeOf(doc, to.key)];
  if (!start || !end || from.key === to.key) return doc;
  const { first, last, parted, path } = partingOf(start, end);
  if (path.at(-1) !== 'blocks') return doc;
  const between = blocksAt(doc, path).slice((first[parted] as number) + 1, last[parted] as number);
  return between.reduce((now, block) => {
    const place = block.t === 'tbl' && placeOf(now, block.key);
    const marked = block.t === 'tbl' && markRowsDeleted(block, 0, block.rows.length - 1, revision);
    return place ? replaceBlocks(now, place, 1, marked ? [marked] : []) : now;
  }, doc);
}

/** Marks text as deleted. What the same reviewer has put in goes at once. */
function markDeleted(doc: Doc, from: Point, to: Point, revision: Revision): Edited {
  let at = from;
  const spans = spansBetween(doc, from, to);
  let now = markTablesDeleted(doc, from, to, revision);
  for (const [i, { p, start, end }] of spans.entries()) {
    const isLast = i === spans.length - 1;
    now = changeParagraph(now, p.key, (old) => {
      const marksEnd = !isLast && !old.pPr.del && !isOwn(old.pPr.ins, revision);
      const pPr = marksEnd ? edited(old.pPr, { del: revision }) : old.pPr;
      return { ...old, pPr, runs: markedItems(old.runs, start, end, revision) };
    });
  }
  // Paragraph ends that the reviewer has made are no longer there.
  for (const { p } of spans.slice(0, -1).toReversed()) {
    const place = placeOf(now, p.key);
    const [own, next] = place ? [blockAt(now, place), blockAt(now, { ...place, i: place.i + 1 })] : [];
    if (own?.t !== 'p' || next?.t !== 'p' || !isOwn(own.pPr.ins, revision)) continue;
    const whole = deleteBetween(now, { key: own.key, o: plen(own) }, { key: next.key, o: 0 });
    now = whole.doc;
    if (own.key === from.key) at = { key: whole.at.key, o: from.o };
  }
  return { doc: now, at };
}
