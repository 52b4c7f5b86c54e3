// Which part of a document an edit leaves as it was, and the pages that may stay with it.

import type { Block } from '../model/blocks.ts';
import type { PageStart } from './pages.ts';

export function sameStart(old: readonly Block[], now: readonly Block[]): number {
  let same = 0;
  while (same < old.length && old[same] === now[same]) same++;
  return same;
}

/** The first row in which a table has changed; 0 where its columns may have become others, and for paragraphs. */
export function firstRow(old: Block | undefined, now: Block | undefined): number {
  if (old?.t !== 'tbl' || now?.t !== 'tbl' || old.grid !== now.grid || old.tblPr !== now.tblPr) return 0;
  const isTold = now.rows[0]?.cells.every(({ tcPr: { width } }) => width !== undefined && width !== 'auto');
  const row = now.rows.findIndex((each, i) => each !== old.rows[i]);
  return isTold ? Math.max(0, row) : 0;
}

export function sameEnd(old: readonly Block[], now: readonly Block[], start: number): number {
  let same = 0;
  while (same < Math.min(old.length, now.length) - start && old.at(-1 - same) === now.at(-1 - same)) same++;
  return same;
}

/** Whether a page of the old layout begins where a new one is to begin, in text that has not changed. */
export function isSameStart(
  old: PageStart,
  now: PageStart,
  { oldTail, shift }: { oldTail: number; shift: number },
): boolean {
  return (
    old.cursor.i >= oldTail &&
    old.cursor.i + shift === now.cursor.i &&
    old.cursor.from === now.cursor.from &&
    old.flow === now.flow &&
    old.goesOn === now.goesOn &&
    old.line === now.line &&
    old.isBlank === now.isBlank &&
    old.notes.length + now.notes.length === 0 &&
    JSON.stringify(old.cursor.row) === JSON.stringify(now.cursor.row)
  );
}

export function moved(start: PageStart, blocks: number, numbered: number): PageStart {
  return { ...start, number: start.number + numbered, cursor: { ...start.cursor, i: start.cursor.i + blocks } };
}
