import type { Block, Cell, Paragraph, Row, Table } from '../model/blocks.ts';
import type { CellText } from '../model/cascade.ts';
import type { CellProps, Sides, TableProps } from '../model/props.ts';
import { ilen } from '../model/text.ts';
import type { Measurer, PieceRequest } from './measure.ts';
import type { TextContext } from './paragraph.ts';

/** What has found its place, in pixels from the upper left corner of its column, cell or page. */

export interface PlacedParagraph extends PieceRequest {
  t: 'p';
  x: number;
  y: number;
  height: number;
}

export interface PlacedTable {
  t: 'tbl';
  table: Table;
  tblPr: TableProps;
  x: number;
  y: number;
  width: number;
  height: number;
  rows: readonly PlacedRow[];
}

export interface PlacedRow {
  row: Row;
  y: number;
  height: number;
  cells: readonly PlacedCell[];
  /** A repeated heading, which is edited where it stands first. */
  repeated?: boolean;
}

export interface PlacedCell {
  cell: Cell;
  tcPr: CellProps;
  text: CellText;
  margins: Required<Sides>;
  x: number;
  width: number;
  /** Of a merged cell, over all its rows. */
  height: number;
  /** Of its content. */
  used: number;
  /** Its lines run down or up, so that places in it count from the side where the first line stands. */
  turned?: 'down' | 'up';
  parts: readonly Placed[];
}

export type Placed = PlacedParagraph | PlacedTable;

/** Where the text goes on. */
export interface Cursor {
  i: number;
  /** Characters of the block's text that are placed already. */
  from: number;
  row?: RowCursor;
}

export interface RowCursor {
  row: number;
  /** Of a row that a page's end has cut, where each cell goes on; null for one that is done. */
  cells?: readonly (Cursor | null)[];
}

export function* paragraphsOf(parts: readonly Placed[]): Generator<PlacedParagraph> {
  for (const part of parts) {
    if (part.t === 'p') yield part;
    else for (const { cells } of part.rows) for (const cell of cells) yield* paragraphsOf(cell.parts);
  }
}

/** The paragraphs with their places from where the parts' own places count. */
export function* paragraphsAt(
  parts: readonly Placed[],
  x = 0,
  y = 0,
): Generator<{ part: PlacedParagraph; x: number; y: number }> {
  for (const part of parts) {
    if (part.t === 'p') {
      yield { part, x: x + part.x, y: y + part.y };
      continue;
    }
    for (const row of part.rows) {
      for (const cell of row.cells) {
        const { left, top } = cell.margins;
        yield* paragraphsAt(cell.parts, x + part.x + cell.x + left, y + part.y + row.y + top + shiftOf(cell));
      }
    }
  }
}

/** How far a cell's content is moved down to stand in the middle or at the bottom. */
export function shiftOf({ tcPr, margins, width, height, used, turned }: PlacedCell): number {
  const { top, right, bottom, left } = margins;
  const free = Math.max(0, (turned ? width - left - right : height - top - bottom) - used);
  return tcPr.valign === 'center' ? free / 2 : tcPr.valign === 'bottom' ? free : 0;
}

/** An area that text runs around, in the column's coordinates. */
export interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
  side?: 'both' | 'left' | 'right' | 'largest' | 'none';
}

export interface Room {
  width: number;
  height: number;
  context: TextContext;
  cell?: CellText;
  /** How much of the height these notes take away. */
  notesHeight?: (notes: readonly string[]) => number;
  areas?: readonly Area[];
  /** From the column's corner to the page's, and to that of the page's text. */
  page?: { left: number; top: number; textLeft: number; textTop: number };
  /** The text only goes on here, so the first paragraph needs no space above it. */
  goesOn?: boolean;
  /** The block before which to stop; all of them when absent. */
  end?: number;
}

export interface Filled {
  parts: Placed[];
  height: number;
  /** Null when all has been placed. */
  next: Cursor | null;
  /** A break that the text asks for. */
  broke?: 'page' | 'column';
}

/** Puts blocks one below the other until there is no more room. */
export interface BlockFiller {
  readonly measurer: Measurer;
  fill: (blocks: readonly Block[], start: Cursor, room: Room) => Filled;
}

/** The notes that a stretch of a paragraph refers to. */
export function notesIn(p: Paragraph, from: number, to: number): string[] {
  let at = 0;
  const found: string[] = [];
  for (const item of p.runs) {
    if (item.t === 'note' && at >= from && at < to) found.push(item.story);
    at += ilen(item);
  }
  return found;
}

export const notesOf = (parts: readonly Placed[]): string[] =>
  parts.flatMap((part) =>
    part.t === 'p'
      ? notesIn(part.p, part.from, part.to)
      : part.rows.flatMap(({ cells }) => cells.flatMap((cell) => notesInCell(cell.parts))),
  );

const knownNotes = new WeakMap<readonly Placed[], readonly string[]>();

/** Every table that a cell lies in asks for them. */
function notesInCell(parts: readonly Placed[]): readonly string[] {
  const notes = knownNotes.get(parts) ?? notesOf(parts);
  knownNotes.set(parts, notes);
  return notes;
}
