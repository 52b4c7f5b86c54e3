import { equal } from '../../suite/core/data.ts';
import { fontIsEA } from '../../suite/core/fonts.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { type Block, type Item, newKey, type Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import {
  blockAt,
  changeParagraph,
  paragraphOf,
  type Place,
  placeOf,
  type Point,
  replaceBlocks,
  type Selection,
} from '../model/places.ts';
import type { ParaProps, Revision, RunProps } from '../model/props.ts';
import { ilen, plen, sliceRuns, splitRuns, textOf } from '../model/text.ts';
import { deleteSelection, type Edited } from './deletion.ts';
import { revisionNow } from './reviewer.ts';
import { splitAt, withItems } from './runs.ts';
import { cellsOf, ordered, type Span, spansOf } from './spans.ts';

/** Settings with others on top. One without a value is taken away. */
export function changedProps<Props extends object>(old: Props, changes: Partial<Props>): Props {
  const props = Object.fromEntries(Object.entries({ ...old, ...changes }).filter(([, value]) => value !== undefined));
  return editedFrom(props as Props, old);
}

/** Settings that are changed in the text. While changes are tracked, the new ones remember the old. */
export function reformatted<Props extends RunProps | ParaProps>(doc: Doc, old: Props, changes: Partial<Props>): Props {
  // No formatting settles what was tracked before.
  const { ins, del, change } = old as Pick<ParaProps, 'ins' | 'del' | 'change'>;
  const next = changedProps(old, { ...changes, ins, del, change });
  const revision = revisionNow(doc);
  if (equal(next, old)) return old;
  return revision && !change ? editedFrom({ ...next, change: { ...revision, before: old } }, old) : next;
}

/* ------------------------------------------------------------------ typing */

/** What typed text takes over from the text around it. */
export type TypedLook = Pick<Item, 'rPr' | 'link' | 'ins'>;

/** The looks of notes' numbers are not for the text behind them. */
const isModel = (item: Item): boolean => ilen(item) > 0 && item.t !== 'note' && item.t !== 'noteNumber' && !item.del;

/** How text looks that is typed at a place: like what stands before it, or else behind it. */
export function typedLook(doc: Doc, { key, o }: Point): TypedLook {
  const p = paragraphOf(doc, key);
  if (!p) return { rPr: {} };
  const [before, after] = splitAt(p.runs, o);
  const [last, next] = [before.findLast((item) => ilen(item) > 0), after.find((item) => ilen(item) > 0)];
  const model = last && isModel(last) ? last : (before.findLast(isModel) ?? after.find(isModel));
  // Nobody goes on writing in a link from its end.
  const link = last?.link === next?.link ? last?.link : undefined;
  // The mark's own element may tell of tracked changes, which no text does.
  const { change, ...own } = model?.rPr ?? { ...p.pPr.rPr };
  return { rPr: model && !change ? model.rPr : own, ...(link && { link }) };
}

export const textItems = (text: string, look: TypedLook): Item[] =>
  text
    .split(/(\t|\u000b)/)
    .flatMap((piece): Item[] =>
      piece === ''
        ? []
        : piece === '\t'
          ? [{ t: 'tab', ...look }]
          : piece === '\u000b'
            ? [{ t: 'br', type: 'line', ...look }]
            : [{ t: 'text', text: piece, ...look }],
    );

export function insertItems(doc: Doc, at: Point, items: readonly Item[]): Edited {
  const length = items.reduce((sum, item) => sum + ilen(item), 0);
  const changed = changeParagraph(doc, at.key, (p) => ({ ...p, runs: withItems(p.runs, at.o, items) }));
  return { doc: changed, at: { key: at.key, o: at.o + length } };
}

/** Where text goes on behind what is marked as deleted and still stands there. */
function behindDeleted(before: Doc, { doc, at }: Edited, selection: Selection): Point {
  if (cellsOf(before, selection)) return at;
  const [, { key, o }] = ordered(before, selection);
  const [old, now] = [paragraphOf(before, key), paragraphOf(doc, key)];
  return old && now ? { key, o: o - (plen(old) - plen(now)) } : at;
}

/** Puts text in the place of a selection. Line feeds end paragraphs. */
export function replaceText(
  doc: Doc,
  selection: Selection,
  text: string,
  { look, revision }: { look?: TypedLook; revision?: Revision } = {},
): Edited {
  const covered = spansOf(doc, selection);
  const model = covered
    .flatMap(({ p, start, end }) =>
      start < end ? splitRuns(splitRuns(p.runs, start, { marks: 'after' })[1], 1)[0] : [],
    )
    .find(({ t }) => t === 'text');
  const cleared = deleteSelection(doc, selection, revision);
  const removed = revision ? { doc: cleared.doc, at: behindDeleted(doc, cleared, selection) } : cleared;
  const own = look ?? (model ? { rPr: model.rPr } : typedLook(removed.doc, removed.at));
  const typed: TypedLook = { ...own, ...(revision && { ins: revision }) };
  const [first = '', ...others] = text.replaceAll('\r\n', '\n').split('\n');
  let edited = first ? insertItems(removed.doc, removed.at, textItems(first, typed)) : removed;
  for (const line of others) {
    edited = splitParagraph(edited.doc, edited.at, { revision, keepsStyle: true });
    if (line) edited = insertItems(edited.doc, edited.at, textItems(line, typed));
  }
  return edited;
}

/** A stretch's pieces of written text, between what no text can say: pictures, notes, formulas and breaks of the page. */
function writtenIn({ p, start, end }: Span): Selection[] {
  const pieces: { from: number; to: number; text: string }[] = [];
  let o = start;
  let isOpen = false;
  for (const item of sliceRuns(p.runs, start, end)) {
    const length = ilen(item);
    if (length === 0) continue;
    const isWritten = item.t === 'text' || textOf([item]) !== '';
    if (isWritten && !isOpen) pieces.push({ from: o, to: o, text: '' });
    isOpen = isWritten;
    o += length;
    const piece = pieces.at(-1);
    if (isWritten && piece) Object.assign(piece, { to: o, text: piece.text + (item.del ? '' : textOf([item])) });
  }
  return pieces
    .filter(({ text }) => text.trim())
    .map(({ from, to }) => ({ a: { key: p.key, o: from }, f: { key: p.key, o: to } }));
}

/**
 * Puts another wording in the place of the selected one. Where each paragraph has its line in it, headings, list items and
 * cells stay what they are.
 */
export function rewordText(
  doc: Doc,
  selection: Selection,
  text: string,
  options: { revision?: Revision } = {},
): Edited {
  const paragraphs = spansOf(doc, selection)
    .map(writtenIn)
    .filter((pieces) => pieces.length > 0);
  const lines = paragraphs.length === 1 ? [text] : text.split(/\r?\n/).filter((line) => line.trim());
  if (paragraphs.length !== lines.length) return replaceText(doc, selection, text, options);
  let edited: Edited = { doc, at: selection.f };
  for (const [i, [first, ...others]] of paragraphs.entries()) {
    for (const other of others.toReversed()) edited = deleteSelection(edited.doc, other, options.revision);
    if (first) edited = replaceText(edited.doc, first, lines[i] ?? '', options);
  }
  return edited;
}

/* -------------------------------------------------------------- paragraphs */

/** Settings without those that belong to one end of a paragraph only. */
function forNext(old: ParaProps): ParaProps {
  const { pageBreakBefore: _break, frame: _frame, change: _change, ...pPr } = withoutEnd(old);
  return pPr;
}

/** Ends the paragraph at a place. What follows it goes on in a new one, in the style that follows its own. */
export function splitParagraph(
  doc: Doc,
  { key, o }: Point,
  { revision, keepsStyle = false }: { revision?: Revision; keepsStyle?: boolean } = {},
): Edited {
  const place = placeOf(doc, key);
  const p = paragraphOf(doc, key);
  if (!place || !p) return { doc, at: { key, o } };
  const [before, after] = splitAt(p.runs, o);
  const { pPr } = p;
  const made = newKey();
  const marked = (props: ParaProps) => (revision ? { ...props, ins: revision } : props);
  if (o === 0 && plen(p) > 0) {
    // The text keeps its paragraph, and an empty one comes before it.
    const empty: Paragraph = { t: 'p', key: made, pPr: marked(forNext(pPr)), runs: [] };
    return { doc: replaceBlocks(doc, place, 1, [empty, p]), at: { key, o: 0 } };
  }
  const style = doc.styles.byId[pPr.style ?? cascadeOf(doc).normal];
  const following = !keepsStyle && o === plen(p) && style?.next !== style?.id ? style?.next : undefined;
  const look = p.runs.findLast(isModel)?.rPr;
  const mark = pPr.rPr ?? (look && Object.keys(look).length > 0 ? look : undefined);
  // The old end is now the next one's, and whoever has put it in or taken it out is known there.
  // A tracked change of its settings holds for both.
  const { section, ins, del, change } = pPr;
  const end = { ...(section && { section }), ...(ins && { ins }), ...(del && { del }) };
  const nextProps: ParaProps = following
    ? { style: following, ...end }
    : editedFrom({ ...forNext(pPr), ...(change && { change }), ...(mark && { rPr: { ...mark } }), ...end }, pPr);
  const next: Paragraph = { t: 'p', key: made, pPr: nextProps, runs: after };
  const rest = Object.keys(end).length > 0 || revision ? editedFrom(marked(withoutEnd(pPr)), pPr) : pPr;
  const first = edited<Paragraph>(p, { pPr: rest, runs: before });
  return { doc: replaceBlocks(doc, place, 1, [first, next]), at: { key: made, o: 0 } };
}

const withoutEnd = ({ section: _, ins: _ins, del: _del, ...pPr }: ParaProps): ParaProps => pPr;

/** Blocks as a reviewer puts them in: all of their text, the ends of their paragraphs and their rows are new. */
export function asInserted(blocks: readonly Block[], revision: Revision): Block[] {
  return blocks.map((block): Block => {
    if (block.t === 'p') {
      const { del: _, change: _change, ...pPr } = block.pPr;
      const runs = block.runs.flatMap((item): Item[] => (item.del ? [] : [edited(item, { ins: revision })]));
      return edited(block, { pPr: editedFrom({ ...pPr, ins: revision }, block.pPr), runs });
    }
    if (block.t !== 'tbl') return block;
    const rows = block.rows.map((row) => {
      const cells = row.cells.map((cell) => edited(cell, { blocks: asInserted(cell.blocks, revision) }));
      return edited(row, { trPr: edited(row.trPr, { ins: revision }), cells });
    });
    return edited(block, { rows });
  });
}

/** Puts whole blocks at a place: between paragraphs, or in the middle of one that is divided for them. */
export function insertBlocks(doc: Doc, at: Point, added: readonly Block[]): Edited {
  const p = paragraphOf(doc, at.key);
  if (!p) return { doc, at };
  const revision = revisionNow(doc);
  const blocks = revision ? asInserted(added, revision) : added;
  const isEmpty = plen(p) === 0 && !p.pPr.section;
  const divided = isEmpty || at.o === 0 ? { doc, at } : splitParagraph(doc, at, { keepsStyle: true, revision });
  const place = placeOf(divided.doc, divided.at.key);
  if (!place) return { doc, at };
  // A table is always followed by a paragraph.
  const last = blocks.at(-1);
  const takesPlace = isEmpty && last?.t === 'p';
  const { ins, change } = p.pPr;
  // The end of the paragraph whose place is taken was there before, and gets its settings back when this is refused.
  const asBefore = (pPr: ParaProps): ParaProps =>
    revision && !equal(pPr, p.pPr)
      ? changedProps(pPr, { change: change?.before ? change : { ...revision, before: p.pPr } })
      : pPr;
  const end = takesPlace && revision ? [edited(last, { pPr: asBefore(changedProps(last.pPr, { ins })) })] : [];
  const ended = end.length > 0 ? [...blocks.slice(0, -1), ...end] : blocks;
  // So were its pictures beside the text, and the marks of fields and bookmarks.
  const heir = takesPlace && p.runs.length > 0 ? ended.findIndex(({ t }) => t === 'p') : -1;
  const put = replaceBlocks(
    divided.doc,
    place,
    takesPlace ? 1 : 0,
    ended.map((block, i) =>
      i === heir && block.t === 'p' ? edited(block, { runs: [...p.runs, ...block.runs] }) : block,
    ),
  );
  return { doc: put, at: takesPlace && last?.t === 'p' ? { key: last.key, o: plen(last) } : divided.at };
}

/** An empty paragraph before the block at a place. */
export function addParagraph(doc: Doc, place: Place): Edited {
  const made: Paragraph = { t: 'p', key: newKey(), pPr: {}, runs: [] };
  return { doc: replaceBlocks(doc, place, 0, [made]), at: { key: made.key, o: 0 } };
}

/** Takes a block out, unless two tables would touch without it. */
export function withoutBlock(doc: Doc, key: number): Doc {
  const place = placeOf(doc, key);
  if (!place) return doc;
  const [before, after] = [-1, 1].map((step) => blockAt(doc, { ...place, i: place.i + step }));
  return before?.t === 'tbl' && after?.t === 'tbl' ? doc : replaceBlocks(doc, place, 1, []);
}

/* -------------------------------------------------------------- formatting */

/** The document with other settings for some stretches of text. `change` is asked once for each look. */
export function formatSpans(
  doc: Doc,
  spans: readonly Span[],
  change: (rPr: RunProps, item: Pick<Item, 'rPr'>, p: Paragraph) => Partial<RunProps>,
): Doc {
  const made = new Map<RunProps, Map<string | undefined, RunProps>>();
  const changed = (item: Pick<Item, 'rPr'>, p: Paragraph): RunProps => {
    const byStyle = made.get(item.rPr) ?? new Map<string | undefined, RunProps>();
    made.set(item.rPr, byStyle);
    const rPr = byStyle.get(p.pPr.style) ?? reformatted(doc, item.rPr, change(item.rPr, item, p));
    byStyle.set(p.pPr.style, rPr);
    return rPr;
  };
  return spans.reduce(
    (now, { p, start, end }, i) =>
      changeParagraph(now, p.key, (old) => {
        const [before, rest] = splitRuns(old.runs, start, { marks: 'after' });
        const [inside, after] = splitRuns(rest, end - start);
        const runs = [...before, ...inside.map((item) => edited(item, { rPr: changed(item, old) })), ...after];
        // The end of a paragraph is selected with what follows it.
        const hasEnd = plen(old) === 0 || (i < spans.length - 1 && end === plen(old));
        if (!hasEnd) return { ...old, runs };
        const rPr = changed({ rPr: old.pPr.rPr ?? {} }, old);
        return { ...old, pPr: changedProps(old.pPr, { rPr }), runs };
      }),
    doc,
  );
}

/** Changes the settings of the paragraphs that a selection touches. */
export function formatParagraphs(
  doc: Doc,
  selection: Selection,
  change: (pPr: ParaProps, p: Paragraph) => Partial<ParaProps>,
): Doc {
  return spansOf(doc, selection).reduce(
    (now, { p }) =>
      changeParagraph(now, p.key, (old) => ({ ...old, pPr: reformatted(doc, old.pPr, change(old.pPr, old)) })),
    doc,
  );
}

/** From the first to the last letter of some paragraphs. */
export function wholeOf(blocks: readonly Paragraph[]): Selection | null {
  const [first, last] = [blocks[0], blocks.at(-1)];
  return first && last ? { a: { key: first.key, o: 0 }, f: { key: last.key, o: plen(last) } } : null;
}

export const caretAt = (at: Point): Selection => ({ a: at, f: at });

/** Chinese fonts are for Chinese letters as well; others leave these to their own font. */
export const fontChange = (name: string): Partial<RunProps> =>
  fontIsEA(name) ? { font: name, fontEA: name } : { font: name };
