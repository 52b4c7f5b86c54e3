/*
 * Turns a formula's syntax tree back into text for one cell. Relative corners hold offsets, not
 * places, so one tree gives different text in each cell it was filled into. `printFormula` walks
 * the tree and hands references, sheet names and table parts to the helpers, while `rowOf` and
 * `columnOf` turn offsets into zero-based places, for recalculation too.
 */
import { columnName, LAST_COLUMN, LAST_ROW } from '../model/ranges.ts';
import { newerMark } from './newer-functions.ts';
import type { Corner, Node, Reference, SheetNames } from './syntax.ts';

/**
 * `numbered` changes only references; `stored` changes function names, the operators @ and #, and
 * the short form for a table's own row.
 */
export interface Spelling {
  /** As files write it, with the marks of newer functions. */
  stored: boolean;
  /** Cells are named by numbers, as "R1C[-2]". */
  numbered?: boolean;
}

/** Where a relative row or column leads from a cell; over the edge it comes in at the other side. */
export const wrap = (position: number, last: number): number => {
  if (position >= 0 && position <= last) return position;
  const size = last + 1;
  // The remainder of a negative number is negative, hence the second round: with `last` 9,
  // position -1 gives -1, then 9, and position 10 gives 0.
  return (((position % size) + size) % size) | 0;
};

export const rowOf = ({ r = 0, absR }: Corner, home: number): number => (absR ? r : wrap(home + r, LAST_ROW));
export const columnOf = ({ c = 0, absC }: Corner, home: number): number => (absC ? c : wrap(home + c, LAST_COLUMN));

function cornerText(corner: Corner, r: number, c: number): string {
  // A corner without a column belongs to whole rows and prints only its number, as in "3:5"; one
  // without a row prints only letters.
  const column = corner.c === undefined ? '' : (corner.absC ? '$' : '') + columnName(columnOf(corner, c));
  const row = corner.r === undefined ? '' : (corner.absR ? '$' : '') + String(rowOf(corner, r) + 1);
  return column + row;
}

const PLAIN_SHEET = /^[\p{L}_][\p{L}\p{N}_.]*$/u;
/** These would read as a cell or as a whole row and column of the other notation. */
const LOOKS_LIKE_CELL = /^(?:[a-z]{1,3}\d+|r\d*c?\d*|c\d*)$/i;

export function sheetPrefix({ first, last, book = '' }: SheetNames): string {
  const name = book + first + (last ? `:${last}` : '');
  // A sheet called "AB12" or "R1C1" consists of plain characters but would be read as a cell, so
  // it is quoted too. For a span of sheets, one such end puts quotes around the whole prefix.
  const plain = [first, last ?? first].every((part) => PLAIN_SHEET.test(part) && !LOOKS_LIKE_CELL.test(part));
  return plain ? `${name}!` : `'${name.replaceAll("'", "''")}'!`;
}

/** The name that is the same wherever the formula stands. */
function numberedCorner(corner: Corner): string {
  const part = (name: string, place: number | undefined, isFixed: boolean) => {
    if (place === undefined) return '';
    if (isFixed) return name + String(place + 1);
    // Offsets are printed as they are, without wrapping: 0 gives "R", -2 gives "R[-2]", while a
    // fixed place 0 gives "R1".
    return place === 0 ? name : `${name}[${place}]`;
  };
  return part('R', corner.r, corner.absR) + part('C', corner.c, corner.absC);
}

function referenceText({ sheets, from, to }: Reference, r: number, c: number, numbered = false): string {
  if (numbered) {
    const [first, last] = [numberedCorner(from), to && numberedCorner(to)];
    // One whole row is just "R3" here. The lettered notation below keeps both ends, since "3"
    // alone would be a number.
    return (sheets ? sheetPrefix(sheets) : '') + (last === undefined || last === first ? first : `${first}:${last}`);
  }
  const range = to ? `${cornerText(from, r, c)}:${cornerText(to, r, c)}` : cornerText(from, r, c);
  return (sheets ? sheetPrefix(sheets) : '') + range;
}

/**
 * Brackets, #, @ and the apostrophe have a meaning inside table references, so "Net [EUR]" becomes
 * "Net '[EUR']".
 */
const column = (name: string) => name.replace(/['#@[\]]/g, "'$&");

/** Writes a formula as the cell in row `r` and column `c` has it. */
export function printFormula(node: Node, r: number, c: number, spelling: Spelling): string {
  const print = (inner: Node): string => printFormula(inner, r, c, spelling);
  switch (node.k) {
    case 'missing':
      return '';
    case 'value':
      if (typeof node.v === 'string') return `"${node.v.replaceAll('"', '""')}"`;
      if (typeof node.v === 'object') return node.v.e;
      return String(node.v).toUpperCase();
    case 'ref':
      return referenceText(node, r, c, spelling.numbered);
    case 'name':
      return (node.sheets ? sheetPrefix(node.sheets) : '') + node.name;
    case 'table':
      return tableText(node, spelling);
    case 'call': {
      const mark = spelling.stored ? newerMark(node.name) : '';
      return `${mark}${node.name}(${node.args.map(print).join(',')})`;
    }
    case 'apply':
      return `${print(node.of)}(${node.args.map(print).join(',')})`;
    case 'unary':
      return spelling.stored && node.op === '@' ? `_xlfn.SINGLE(${print(node.of)})` : node.op + print(node.of);
    case 'postfix':
      return spelling.stored && node.op === '#' ? `_xlfn.ANCHORARRAY(${print(node.of)})` : print(node.of) + node.op;
    case 'binary':
      // No parentheses are added for precedence. They come only from `group` nodes, so a product
      // over a bare sum would print as "1+2*3".
      return print(node.a) + node.op + print(node.b);
    case 'array':
      return `{${node.rows.map((row) => row.map(print).join(',')).join(';')}}`;
    case 'group':
      return `(${print(node.of)})`;
  }
}

function tableText({ table, items, first, last }: Extract<Node, { k: 'table' }>, { stored }: Spelling): string {
  const columns =
    first === undefined ? '' : last === undefined ? `[${column(first)}]` : `[${column(first)}]:[${column(last)}]`;
  if (!stored && items.length === 1 && items[0] === '#This Row' && last === undefined) {
    return `${table}[@${first === undefined ? '' : /^[\p{L}\p{N}_.]+$/u.test(first) ? column(first) : columns}]`;
  }
  if (items.length === 0 && last === undefined) return `${table}[${first === undefined ? '' : column(first)}]`;
  // Without a column `columns` is empty, and the filter keeps a trailing comma away: `T[[#All]]`.
  return `${table}[${[...items.map((item) => `[${item}]`), columns].filter(Boolean).join(',')}]`;
}
