import type { SheetRange } from '../../suite/contract/corvel.ts';
import type { Color } from './style.ts';

export interface FilterCondition {
  readonly operator: 'equal' | 'notEqual' | 'greaterThan' | 'lessThan' | 'greaterThanOrEqual' | 'lessThanOrEqual';
  /** Texts may hold the wildcards "*" and "?". */
  readonly value: string;
}

/** A day, a month or a year, as the list of values groups dates. */
/** As files name them. */
export const DATE_PARTS = ['year', 'month', 'day', 'hour', 'minute', 'second'] as const;

export interface DateGroup {
  readonly grouping: (typeof DATE_PARTS)[number];
  readonly parts: readonly number[];
}

/** Which rows a column lets through. */
export type ColumnFilter =
  | {
      readonly type: 'values';
      /** As they show. */
      readonly values: readonly string[];
      readonly dates: readonly DateGroup[];
      readonly blanks: boolean;
    }
  | { readonly type: 'custom'; readonly conditions: readonly FilterCondition[]; readonly all: boolean }
  | { readonly type: 'top'; readonly rank: number; readonly percent: boolean; readonly bottom: boolean }
  /** As "aboveAverage" or "thisMonth". */
  | { readonly type: 'dynamic'; readonly name: string; readonly from?: number; readonly to?: number }
  | { readonly type: 'color'; readonly color: Color; readonly text: boolean }
  | { readonly type: 'icon'; readonly set: string; readonly icon: number | undefined };

export interface SortKey {
  /** The cells that are compared. */
  readonly range: SheetRange;
  readonly descending: boolean;
  readonly by?: 'value' | 'fill' | 'font' | 'icon';
  readonly color?: Color;
  /** An order of its own, as "Mon,Tue,Wed". */
  readonly list?: string;
}

export interface AutoFilter {
  /** With its head row. */
  readonly range: SheetRange;
  /** By the column's place in the range. */
  readonly columns: ReadonlyMap<number, ColumnFilter>;
  readonly sorted?: { readonly range: SheetRange; readonly keys: readonly SortKey[]; readonly matchCase: boolean };
}

export interface TableColumn {
  readonly id: number;
  readonly name: string;
  /** The formula of its cells, without "=". */
  readonly formula?: string;
  /** What the row of totals shows: a function as "sum", a text, or a formula of its own. */
  readonly total?: { readonly fn?: string; readonly label?: string; readonly formula?: string };
}

export interface Table {
  readonly id: number;
  /** By which formulas call it. */
  readonly name: string;
  /** With head row and totals. */
  readonly range: SheetRange;
  readonly headerRow: boolean;
  readonly totalsRow: boolean;
  readonly columns: readonly TableColumn[];
  readonly filter: AutoFilter | null;
  readonly style: {
    readonly name?: string;
    readonly firstColumn: boolean;
    readonly lastColumn: boolean;
    readonly rowStripes: boolean;
    readonly columnStripes: boolean;
  };
}

/** What a table's filter covers, and sorting moves: all but the totals. */
export const withoutTotals = ({ range, totalsRow }: Pick<Table, 'range' | 'totalsRow'>): SheetRange =>
  totalsRow ? { ...range, r2: range.r2 - 1 } : range;
