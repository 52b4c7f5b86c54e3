import type { Cell, Paragraph, Story, Table } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import {
  blockAt,
  compare,
  paragraphsIn,
  type Path,
  type Place,
  placeOf,
  type Point,
  type Selection,
} from '../model/places.ts';
import { paragraphsBetween, plen } from '../model/text.ts';

/** A stretch of one paragraph. */
export interface Span {
  p: Paragraph;
  start: number;
  end: number;
}

/** Cells of a table in a rectangle, by the columns of its grid. */
export interface CellRange {
  table: Table;
  place: Place;
  r1: number;
  c1: number;
  r2: number;
  c2: number;
}

/** The selection's ends in the order of the text. */
export function ordered(doc: Doc, { a, f }: Selection): [Point, Point] {
  return (compare(doc, a, f) ?? 0) <= 0 ? [a, f] : [f, a];
}

export const isCaret = ({ a, f }: Selection): boolean => a.key === f.key && a.o === f.o;

const stepsTo = (doc: Doc, key: number): Path => {
  const place = placeOf(doc, key);
  return place ? [...place.path, place.i] : [];
};

/** The way to the text that a place is part of: a story of its own, or a text box in one. */
export function storyOf(doc: Doc, key: number): string {
  const steps = stepsTo(doc, key);
  const box = steps.lastIndexOf('content');
  return steps.slice(0, box < 0 ? (steps[0] === 'stories' ? 2 : 1) : box).join('/');
}

/** What kind of text a block is in. */
export function kindOfStory(doc: Doc, key: number): Story['kind'] {
  const [first, story] = stepsTo(doc, key);
  return (first === 'stories' ? doc.stories[String(story)]?.kind : undefined) ?? 'main';
}

/** The innermost table around a block, with the row and the cell that it is in. */
export function tableAround(
  doc: Doc,
  key: number,
): { table: Table; place: Place; row: number; cell: number } | undefined {
  const steps = stepsTo(doc, key);
  const at = steps.lastIndexOf('rows');
  // A text box in a cell is no part of the table.
  if (at < 0 || steps.lastIndexOf('content') > at) return undefined;
  const place = { path: steps.slice(0, at - 1), i: steps[at - 1] as number };
  const table = blockAt(doc, place);
  if (table?.t !== 'tbl') return undefined;
  return { table, place, row: steps[at + 1] as number, cell: steps[at + 3] as number };
}

/** Where each cell of a row begins in the grid, and how many columns it takes. */
export function columnsIn({ trPr, cells }: Table['rows'][number]): { cell: Cell; from: number; to: number }[] {
  let from = trPr.before ?? 0;
  return cells.map((cell) => {
    const place = { cell, from, to: from + (cell.tcPr.span ?? 1) - 1 };
    from = place.to + 1;
    return place;
  });
}

/** The rectangle grown until no merged cell sticks out of it. */
export function wholeCells(
  table: Table,
  range: Omit<CellRange, 'table' | 'place'>,
): Omit<CellRange, 'table' | 'place'> {
  const grown = { ...range };
  const rows = table.rows.map((row) => columnsIn(row));
  for (let isDone = false; !isDone;) {
    isDone = true;
    const grow = (key: keyof typeof grown, value: number) => {
      if (grown[key] === value) return;
      grown[key] = value;
      isDone = false;
    };
    for (let { r1: r } = grown; r <= grown.r2; r++) {
      for (const { cell, from, to } of rows[r] ?? []) {
        if (to < grown.c1 || from > grown.c2) continue;
        grow('c1', Math.min(grown.c1, from));
        grow('c2', Math.max(grown.c2, to));
        if (r === grown.r1 && cell.tcPr.merge === 'continue') grow('r1', r - 1);
        const below = rows[r + 1]?.find((other) => other.from === from);
        if (r === grown.r2 && cell.tcPr.merge && below?.cell.tcPr.merge === 'continue') grow('r2', r + 1);
      }
    }
  }
  return grown;
}

/** The cells that a selection from one cell of a table to another covers. */
export function cellsOf(doc: Doc, { a, f }: Selection): CellRange | undefined {
  const [first, last] = [stepsTo(doc, a.key), stepsTo(doc, f.key)];
  const differs = first.findIndex((step, i) => step !== last[i]);
  if (differs < 0) return undefined;
  // The paths part at a row's or a cell's number.
  const kind = first[differs - 1];
  const at = kind === 'rows' ? differs - 1 : kind === 'cells' ? differs - 3 : -1;
  if (at < 0) return undefined;
  const place = { path: first.slice(0, at - 1), i: first[at - 1] as number };
  const table = blockAt(doc, place);
  if (table?.t !== 'tbl') return undefined;
  const corners = [first, last].map((steps) => {
    const row = steps[at + 1] as number;
    const own = table.rows[row];
    return { row, ...(own ? columnsIn(own)[steps[at + 3] as number] : undefined) };
  });
  const rows = corners.map(({ row }) => row);
  const range = {
    r1: Math.min(...rows),
    r2: Math.max(...rows),
    c1: Math.min(...corners.map(({ from = 0 }) => from)),
    c2: Math.max(...corners.map(({ to = 0 }) => to)),
  };
  return { table, place, ...wholeCells(table, range) };
}

/** Whether a rectangle takes in all cells of its rows, some of which may begin or end further in. */
export const isRows = ({ table, r1, r2, c1, c2 }: CellRange): boolean =>
  table.rows.slice(r1, r2 + 1).every((row) => columnsIn(row).every(({ from, to }) => from >= c1 && to <= c2));

/** The cells in a rectangle, row by row, with the way to each. */
export function cellsIn({ table, place, r1, r2, c1, c2 }: CellRange): { cell: Cell; path: Path }[] {
  return table.rows.slice(r1, r2 + 1).flatMap((row, i) =>
    columnsIn(row).flatMap(({ cell, from, to }, at) => {
      const path = [...place.path, place.i, 'rows', r1 + i, 'cells', at];
      return to >= c1 && from <= c2 ? [{ cell, path }] : [];
    }),
  );
}

/** Whether a place lies in what is selected: between its ends, or in one of the chosen cells. */
export function isSelected(doc: Doc, selection: Selection, at: Point): boolean {
  const cells = cellsOf(doc, selection);
  if (cells) {
    const steps = stepsTo(doc, at.key);
    return cellsIn(cells).some(({ path }) => path.every((step, i) => step === steps[i]));
  }
  const [from, to] = ordered(doc, selection);
  return (compare(doc, from, at) ?? 1) <= 0 && (compare(doc, at, to) ?? 1) <= 0;
}

export const wholeSpan = (p: Paragraph): Span => ({ p, start: 0, end: plen(p) });

/** The stretches of paragraphs between two places. */
export function spansBetween(doc: Doc, from: Point, to: Point): Span[] {
  return paragraphsBetween(doc, from.key, to.key).map((p) => ({
    p,
    start: p.key === from.key ? from.o : 0,
    end: p.key === to.key ? to.o : plen(p),
  }));
}

/** What a selection covers: stretches of text, or all that is in the chosen cells. */
export function spansOf(doc: Doc, selection: Selection): Span[] {
  const cells = cellsOf(doc, selection);
  if (cells) return cellsIn(cells).flatMap(({ cell }) => Array.from(paragraphsIn(cell.blocks), wholeSpan));
  const [from, to] = ordered(doc, selection);
  return spansBetween(doc, from, to);
}
