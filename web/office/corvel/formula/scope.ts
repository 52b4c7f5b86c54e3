import type { Sheet, Workbook } from '../model/workbook.ts';
import type { Node, SheetNames } from './syntax.ts';
import type { CellReader, Value } from './values.ts';

/** Where a formula stands, and what it may ask. */
export interface Scope {
  readonly wb: Workbook;
  readonly sheet: Sheet;
  readonly r: number;
  readonly c: number;
  readonly reader: CellReader;
  /** A name of the workbook or of a LET; undefined for one that nobody knows. */
  readonly name: (name: string, sheets: SheetNames | undefined, scope: Scope) => Value | undefined;
  readonly locals?: ReadonlyMap<string, Value | Lambda>;
}

/** A function that a formula makes itself. */
export class Lambda {
  readonly call: (args: Value[]) => Value;

  constructor(call: (args: Value[]) => Value) {
    this.call = call;
  }
}

export type Compiled = (scope: Scope) => Value;

export interface SheetFunction {
  compile: (args: readonly Node[], array: boolean) => Compiled;
  /** Gives something else without anything having changed. */
  volatile?: boolean;
}

/** All functions by their names in capital letters. The library fills it. */
export const functions = new Map<string, SheetFunction>();
