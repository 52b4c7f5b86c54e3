import type { ErrorValue } from '../model/cell.ts';

/** One end of a reference. A relative row or column counts from the cell that holds the formula. */
export interface Corner {
  /** Undefined for a whole column. */
  r?: number;
  /** Undefined for a whole row. */
  c?: number;
  absR: boolean;
  absC: boolean;
}

/** The sheets that a reference names: none for the formula's own, two for a stack of sheets. */
export interface SheetNames {
  first: string;
  last?: string;
  /** Another workbook, as "[1]". */
  book?: string;
}

export interface Reference {
  k: 'ref';
  sheets?: SheetNames;
  from: Corner;
  /** Undefined for a single cell. */
  to?: Corner;
}

export type TableItem = '#All' | '#Data' | '#Headers' | '#Totals' | '#This Row';

export type Node =
  | { k: 'value'; v: number | string | boolean | ErrorValue }
  | Reference
  | { k: 'name'; name: string; sheets?: SheetNames }
  | { k: 'table'; table: string; items: TableItem[]; first?: string; last?: string }
  | { k: 'call'; name: string; args: Node[] }
  /** Calls what a LAMBDA gives. */
  | { k: 'apply'; of: Node; args: Node[] }
  | { k: 'unary'; op: '-' | '+' | '@'; of: Node }
  | { k: 'postfix'; op: '%' | '#'; of: Node }
  | { k: 'binary'; op: BinaryOperator; a: Node; b: Node }
  | { k: 'array'; rows: Node[][] }
  | { k: 'group'; of: Node }
  /** An argument that was left out. */
  | { k: 'missing' };

/** The space stands for what two references have in common, "," for both of them. */
export type BinaryOperator = '+' | '-' | '*' | '/' | '^' | '&' | '=' | '<>' | '<' | '<=' | '>' | '>=' | ':' | ' ' | ',';

export class FormulaError extends Error {
  /** Where in the text. */
  readonly at: number;

  constructor(message: string, at: number) {
    super(message);
    this.at = at;
  }
}
