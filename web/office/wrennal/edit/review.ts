/*
 * Makes documents in which tracked changes are accepted or rejected, and finds the stretches of
 * text that such changes cover. Text is settled span by span: items and settings first, then
 * paragraphs whose ends go are joined to what follows. Table rows are settled in a walk of their
 * own, which comes after the text for a selection but before it for the whole document. Helpers
 * for items, settings and rows hand back the object they were given if nothing changed, and their
 * callers compare by identity. The search covers the main text with its boxes, while settling
 * everything reaches the other stories too.
 */
import { kid } from '../../suite/drawing/read/elements.ts';
import { elementAt } from '../../suite/drawing/write/part-context.ts';
import { basisPlaceOf, edited, editedFrom } from '../../suite/source/origins.ts';
import { type Block, type Item, newKey, type Paragraph, type Row } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import {
  blockAt,
  changeAt,
  changeParagraph,
  containersIn,
  paragraphsIn,
  placeOf,
  type Point,
  type Selection,
} from '../model/places.ts';
import type { ParaProps, Revision, RunProps } from '../model/props.ts';
import { ilen, plen, splitRuns } from '../model/text.ts';
import { PropertyReader } from '../read/properties.ts';
import { deleteBetween } from './deletion.ts';
import { type Span, spansOf, wholeSpan } from './spans.ts';
import { changedProps } from './text-changes.ts';

/** Tracked changes: found, accepted, and taken back. */

export type Verdict = 'accept' | 'reject';

/** The settings that a tracked change of them has replaced, as the file remembers them. */
function before<Props extends RunProps | ParaProps>(doc: Doc, props: Props, name: 'rPr' | 'pPr'): Props {
  const { change, ...now } = props;
  // Marks and sections are no part of what was changed.
  const kept =
    name === 'pPr' ? (({ rPr, section, ins, del }: ParaProps) => ({ rPr, section, ins, del }))(props as ParaProps) : {};
  // Old settings held in the record itself come first. Otherwise they are looked up in the element
  // behind these props: for rPr, its child rPrChange and the rPr inside that.
  if (change?.before) return changedProps(change.before as Props, kept as Partial<Props>);
  const place = basisPlaceOf(props);
  const old = place && kid(kid(elementAt(place), `${name}Change`), name);
  // Without old settings to go back to, rejecting keeps the present ones and drops just the change
  // record.
  if (!old) return editedFrom(now as Props, props);
  const reader = new PropertyReader(doc.theme);
  const own = name === 'rPr' ? reader.run(old) : reader.paragraph(old);
  // Kept values are spread last, even undefined ones, so a paragraph that has no ins now gets none
  // from its old settings. The filter then removes the undefined keys.
  const known = Object.entries({ ...own, ...kept }).filter(([, value]) => value !== undefined);
  return editedFrom(Object.fromEntries(known) as Props, props);
}

const without = <T extends object>(record: T, key: string): T => {
  const { [key]: _, ...others } = record as Record<string, unknown>;
  return editedFrom(others as T, record);
};

function settled<Props extends RunProps | ParaProps>(
  doc: Doc,
  props: Props,
  name: 'rPr' | 'pPr',
  verdict: Verdict,
): Props {
  // Handing back the same object tells settledItem and settleSpans that there was nothing to
  // settle.
  if (!props.change) return props;
  return verdict === 'accept' ? without(props, 'change') : before(doc, props, name);
}

/** Null for what goes. */
function settledItem(doc: Doc, item: Item, verdict: Verdict): Item | null {
  // An item with both marks, put in by one change and taken out by another, goes either way:
  // accepting finds its del, rejecting its ins. With ins alone, accepting keeps the item and frees
  // it of the mark.
  const [goes, stays] = verdict === 'accept' ? (['del', 'ins'] as const) : (['ins', 'del'] as const);
  if (item[goes]) return null;
  const free = item[stays] ? without(item, stays) : item;
  const rPr = settled(doc, free.rPr, 'rPr', verdict);
  return rPr === free.rPr ? free : edited(free, { rPr });
}

/** The look of a paragraph's end has changed along with its text. */
function settledEnd(doc: Doc, pPr: ParaProps, verdict: Verdict): ParaProps {
  if (!pPr.rPr?.change) return pPr;
  const rPr = settled(doc, pPr.rPr, 'rPr', verdict);
  return changedProps(pPr, { rPr: Object.keys(rPr).length > 0 ? rPr : undefined });
}

/** Accepts or rejects all that was changed in some stretches of text. */
function settleSpans(doc: Doc, spans: readonly Span[], verdict: Verdict): Doc {
  const joins: number[] = [];
  const goes = verdict === 'accept' ? 'del' : 'ins';
  const stays = verdict === 'accept' ? 'ins' : 'del';
  let now = doc;
  for (const [i, { p, start, end }] of spans.entries()) {
    // A paragraph's end and settings are settled if the span runs on into another paragraph or
    // covers the whole text. In spans over three paragraphs the first two have their ends, the
    // third only if it is taken from 0 to its full length.
    const hasEnd = i < spans.length - 1 || (start === 0 && end === plen(p));
    now = changeParagraph(now, p.key, (old) => {
      const [head, rest] = splitRuns(old.runs, start, { marks: 'after' });
      // Offsets in the rest count from the start of the span: for 3 to 8, the second split is at
      // 5.
      const [inside, tail] = splitRuns(rest, end - start);
      const changed = inside.map((item) => settledItem(doc, item, verdict));
      const isSame = changed.every((item, at) => item === inside[at]);
      const kept = changed.filter((item) => item !== null);
      // Settling the settings leaves ins and del in place under both verdicts, so the two checks
      // below still see the mark of the paragraph's end.
      let pPr = hasEnd ? settledEnd(doc, settled(doc, old.pPr, 'pPr', verdict), verdict) : old.pPr;
      if (hasEnd && pPr[goes]) joins.push(p.key);
      if (hasEnd && pPr[stays]) pPr = without(pPr, stays);
      if (isSame && pPr === old.pPr) return old;
      return { ...old, pPr, ...(!isSame && { runs: [...head, ...kept, ...tail] }) };
    });
  }
  // Ends of paragraphs that are gone: what follows joins on.
  for (const key of joins.toReversed()) {
    // Joins run from the last to the first, so a paragraph takes in a follower that has already
    // had its own join. A key that is no longer found is passed over.
    const place = placeOf(now, key);
    const [own, next] = place ? [blockAt(now, place), blockAt(now, { ...place, i: place.i + 1 })] : [];
    if (own?.t !== 'p') continue;
    // With no paragraph directly behind, as before a table or at the end of a cell, there is
    // nothing to join. The paragraph then stays and only loses its mark.
    if (next?.t === 'p') now = deleteBetween(now, { key, o: plen(own) }, { key: next.key, o: 0 }).doc;
    else now = changeParagraph(now, key, (p) => ({ ...p, pPr: without(p.pPr, goes) }));
  }
  return now;
}

const hasRevisions = (p: Paragraph): boolean =>
  Boolean(p.pPr.ins ?? p.pPr.del ?? p.pPr.change ?? p.pPr.rPr?.change) ||
  p.runs.some((item) => item.ins ?? item.del ?? item.rPr.change);

/** Rows that were put in or taken out as a whole, as far as they are due. */
function settledRows(blocks: readonly Block[], verdict: Verdict, isDue: (row: Row) => boolean): readonly Block[] {
  const goes = verdict === 'accept' ? 'del' : 'ins';
  const stays = verdict === 'accept' ? 'ins' : 'del';
  const inRow = (row: Row): Row[] => {
    const isSettled = isDue(row);
    // A row that goes takes its cells along, so nothing inside it is looked at.
    if (isSettled && row.trPr[goes]) return [];
    const cells = row.cells.map((cell) => {
      const inner = settledRows(cell.blocks, verdict, isDue);
      return inner === cell.blocks ? cell : edited(cell, { blocks: inner });
    });
    const trPr = isSettled && row.trPr[stays] ? without(row.trPr, stays) : row.trPr;
    const isSame = trPr === row.trPr && cells.every((cell, i) => cell === row.cells[i]);
    return [isSame ? row : edited(row, { trPr, cells })];
  };
  const inBoxes = (block: Block): Block =>
    containersIn(block).reduce(
      (now, { path }) =>
        changeAt(now, [...path, 'blocks'], (old) => settledRows(old as readonly Block[], verdict, isDue)),
      block,
    );
  const changed = blocks.flatMap((block): Block[] => {
    if (block.t !== 'tbl') return [inBoxes(block)];
    const rows = block.rows.flatMap(inRow);
    // A table that has lost its last row goes as a whole.
    if (rows.length === 0) return [];
    const isSame = rows.length === block.rows.length && rows.every((row, i) => row === block.rows[i]);
    return [isSame ? block : edited(block, { rows })];
  });
  if (changed.length === blocks.length && changed.every((block, i) => block === blocks[i])) return blocks;
  // There is always a paragraph to write in.
  const hasText = changed.some(({ t }) => t === 'p' || t === 'tbl');
  // A cell whose only block was a table that went gets an empty paragraph with a new key.
  return hasText ? changed : [...changed, { t: 'p', key: newKey(), pPr: {}, runs: [] }];
}

function settleRows(doc: Doc, verdict: Verdict, isDue: (row: Row) => boolean = () => true): Doc {
  const texts = [['main'], ...Object.keys(doc.stories).map((id) => ['stories', id])];
  return texts.reduce(
    (now, path) => changeAt(now, [...path, 'blocks'], (old) => settledRows(old as readonly Block[], verdict, isDue)),
    doc,
  );
}

/** A row is settled with the last change in its text. */
export function settleSelection(doc: Doc, selection: Selection, verdict: Verdict): Doc {
  const spans = spansOf(doc, selection);
  const keys = new Set(spans.map(({ p }) => p.key));
  // Text is settled before rows, because a row is due only when none of its paragraphs has a
  // change left. If an inserted row has changes in two cells, settling the first leaves the row
  // tracked until the second is done.
  return settleRows(settleSpans(doc, spans, verdict), verdict, ({ trPr, cells }) => {
    if (!trPr.ins && !trPr.del) return false;
    const own = cells.flatMap(({ blocks }) => Array.from(paragraphsIn(blocks)));
    return own.some(({ key }) => keys.has(key)) && !own.some(hasRevisions);
  });
}

/** Settles every change in all texts of the document. */
export function settleAll(doc: Doc, verdict: Verdict): Doc {
  // Paragraphs on both sides of a table that goes may join.
  const settled = settleRows(doc, verdict);
  const stories = [settled.main, ...Object.values(settled.stories)];
  const changed = stories.flatMap(({ blocks }) =>
    Array.from(paragraphsIn(blocks, { boxes: true })).filter(hasRevisions),
  );
  // Each by itself, since they belong to different texts.
  return changed.toReversed().reduce((now, p) => settleSpans(now, [wholeSpan(p)], verdict), settled);
}

/** A stretch that one reviewer has changed, after a place or before it. The search goes round. */
export function nextRevision(doc: Doc, from: Point | null, direction: 1 | -1): Selection | null {
  const all = Array.from(paragraphsIn(doc.main.blocks, { boxes: true }));
  const at = Math.max(
    0,
    all.findIndex(({ key }) => key === from?.key),
  );
  // One step more than there are paragraphs, so the search ends where it began and can find
  // changes on the other side of the place. From index 1 of 3 going back, it visits 1, 0, 2 and 1
  // again.
  for (let step = 0; step <= all.length; step++) {
    const i = (at + direction * step + all.length) % all.length;
    const p = all[i];
    const found = p ? revisionsIn(p, all[i + 1]) : [];
    // The offset matters only in the first paragraph visited. For a stretch from 3 to 7, going
    // forward finds it from offset 3 but not from 5, and going back finds it from 7.
    const isBeyond = ({ a, f }: Selection) =>
      step > 0 || !from || (direction > 0 ? a.o >= from.o : f.key === from.key && f.o <= from.o);
    const next = direction > 0 ? found.find(isBeyond) : found.findLast(isBeyond);
    if (next) return next;
  }
  return null;
}

/** The stretch that one reviewer has changed around a place; at the edge of two, the one behind it. */
export function revisionAt(doc: Doc, { key, o }: Point): Selection | undefined {
  const all = Array.from(paragraphsIn(doc.main.blocks, { boxes: true }));
  const i = all.findIndex((p) => p.key === key);
  const p = all[i];
  // A stretch that ends in the next paragraph reaches past every offset of this one.
  const end = ({ f }: Selection) => (f.key === key ? f.o : Infinity);
  return p && revisionsIn(p, all[i + 1]).findLast((found) => found.a.o <= o && end(found) >= o);
}

/** What was changed in a paragraph: stretches of its text, its end, and its settings once no text is left to settle. */
function revisionsIn(p: Paragraph, next: Paragraph | undefined): Selection[] {
  const found: { from: number; to: number; by: Revision }[] = [];
  let at = 0;
  for (const item of p.runs) {
    const end = at + ilen(item);
    const by = item.ins ?? item.del ?? item.rPr.change;
    const last = found.at(-1);
    const isSame = last?.by === by || (last?.by.id === by?.id && last?.by.author === by?.author);
    // Touching items are one stretch if they share a record, or its id and author. Items without
    // length can't begin a stretch, nor do they interrupt one.
    if (by && last?.to === at && isSame) last.to = end;
    else if (by && end > at) found.push({ from: at, to: end, by });
    at = end;
  }
  const place = (o: number): Point => ({ key: p.key, o });
  const selections = found.map(({ from, to }): Selection => ({ a: place(from), f: place(to) }));
  const mark = p.pPr.ins ?? p.pPr.del;
  if (mark && next) {
    const last = found.at(-1);
    // A changed end extends the stretch before it if that reaches the end and has the same author,
    // whatever its id. With inserted text from 2 to 5 in a paragraph of length 5, the result runs
    // from 2 to the start of the next paragraph.
    const goesOn = last?.to === at && last.by.author === mark.author;
    const a = place(goesOn ? last.from : at);
    selections.splice(goesOn ? -1 : selections.length, 1, { a, f: { key: next.key, o: 0 } });
  }
  // This covers the whole paragraph, which is what settleSpans requires before it touches the
  // settings.
  if (p.pPr.change && selections.length === 0) selections.push({ a: place(0), f: place(at) });
  return selections;
}
