import type { SheetHit, SheetQuery } from '../../suite/contract/corvel.ts';
import { wildcards } from '../formula/functions/criteria.ts';
import type { CellPlace, Sheet, Workbook } from '../model/workbook.ts';
import { editText, entryOf, isPartOfArray } from './entry.ts';

const escaped = (text: string): string => text.replace(/[.+^${}()|[\]\\]/g, '\\$&');

/** "*" and "?" stand for any characters, and "~" before them for themselves. */
export function patternOf({ what, matchCase, whole }: Pick<SheetQuery, 'what' | 'matchCase' | 'whole'>): RegExp {
  const source = wildcards(what)?.source.slice(1, -1) ?? escaped(what);
  return new RegExp(whole ? `^(?:${source})$` : source, matchCase ? 'gu' : 'giu');
}

/** What is searched: a text without the mark by which it is edited as one, and of all else what one edits. */
function textAt(place: CellPlace): { text: string; mark: string } {
  const [cell, edited] = [place.sheet.get(place.r, place.c), editText(place)];
  const text = typeof cell?.v === 'string' && !cell.f ? cell.v : edited;
  return { text, mark: edited.slice(0, edited.length - text.length) };
}

const sheetsOf = (book: Workbook, query: SheetQuery): Sheet[] => [
  (query.sheet as Sheet | undefined) ?? book.activeSheet,
];

/** All cells whose text or formula matches, row by row. */
export function findAll(book: Workbook, query: SheetQuery): (SheetHit & { sh: Sheet })[] {
  if (!query.what) return [];
  const pattern = patternOf(query);
  return sheetsOf(book, query).flatMap((sh) => {
    const hits: (SheetHit & { sh: Sheet })[] = [];
    const { r1, c1, r2, c2 } = query.range ?? { r1: 0, c1: 0, r2: Infinity, c2: Infinity };
    sh.each(r1, c1, r2, c2, (cell, r, c) => {
      if (cell.v === null && !cell.f) return;
      pattern.lastIndex = 0;
      if (pattern.test(textAt({ sheet: sh, r, c }).text)) hits.push({ sh, r, c });
    });
    return hits;
  });
}

/** Replaces in the hits as part of a step. Gives how many cells have changed. */
export function replaceIn(hits: readonly SheetHit[], query: SheetQuery): number {
  const pattern = patternOf(query);
  let count = 0;
  for (const { sh, r, c } of hits) {
    const place = { sheet: sh as Sheet, r, c };
    const { protection } = place.sheet;
    if (isPartOfArray(place) || (protection && place.sheet.styleOf(r, c).locked)) continue;
    const { text: old, mark } = textAt(place);
    const text = old.replace(pattern, () => query.with ?? '');
    const entry = text === old ? null : entryOf(text && mark + text, place);
    if (!entry || 'fault' in entry) continue;
    place.sheet.put(r, c, entry.cell);
    count++;
  }
  return count;
}
