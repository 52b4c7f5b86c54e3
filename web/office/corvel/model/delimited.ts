import type { Cell } from './cell.ts';

/** How a text file with values is written. It is kept as it was found. */
export interface Delimited {
  /** As `TextDecoder` names it. */
  readonly encoding: string;
  /** The file begins with the mark of its encoding. */
  readonly marked: boolean;
  readonly separator: string;
  readonly lineEnd: '\n' | '\r\n' | '\r';
  /** The last line has an end too. */
  readonly closed: boolean;
  /** All lines have at least as many fields, and none fewer than another. */
  readonly columns?: number;
}

export const CSV: Delimited = {
  encoding: 'utf-8',
  marked: true,
  separator: ',',
  lineEnd: '\r\n',
  closed: true,
  columns: 1,
};

const texts = new WeakMap<Cell, string>();

/** Remembers how a file writes a cell, where that is not how we would write it. */
export function keepText(cell: Cell, text: string): Cell {
  texts.set(cell, text);
  return cell;
}

/** A cell that only looks different from another is written like that. */
export function writtenLike(cell: Cell, old: Cell | undefined): Cell {
  const text = old && texts.get(old);
  return text === undefined ? cell : keepText(cell, text);
}

/** With its quotes. Undefined for a cell that was edited since, or that says nothing special. */
export const textInFile = (cell: Cell): string | undefined => texts.get(cell);
