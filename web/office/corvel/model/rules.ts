import type { SheetRange } from '../../suite/contract/corvel.ts';
import type { Color, Overlay } from './style.ts';

/**
 * Rules about cells. Their formulas have no "=", and are written for the first cell of the rule's first range. Records are
 * never changed, so that those which are as they were read keep their text in the file.
 */

export type Comparison =
  | 'between'
  | 'notBetween'
  | 'equal'
  | 'notEqual'
  | 'greaterThan'
  | 'lessThan'
  | 'greaterThanOrEqual'
  | 'lessThanOrEqual';

/** Where a scale begins or ends. */
export interface Threshold {
  readonly type: 'min' | 'max' | 'num' | 'percent' | 'percentile' | 'formula' | 'autoMin' | 'autoMax';
  readonly value?: string;
  /** An icon also stands for the value itself. */
  readonly gte?: boolean;
}

export interface DataBar {
  readonly from: Threshold;
  readonly to: Threshold;
  readonly color: Color;
  readonly negative?: Color;
  readonly gradient: boolean;
  readonly showValue: boolean;
  /** Shares of the cell. */
  readonly minLength: number;
  readonly maxLength: number;
}

export interface IconSet {
  /** As "3TrafficLights1". */
  readonly name: string;
  readonly thresholds: readonly Threshold[];
  readonly reverse: boolean;
  readonly showValue: boolean;
  /** Icons of several sets, that of the lowest values first; null shows none. */
  readonly custom?: readonly (Icon | null)[];
}

export interface Icon {
  readonly set: string;
  readonly index: number;
}

interface RuleBase {
  /** The lowest number wins. */
  readonly priority: number;
  readonly stop?: boolean;
  readonly format?: Overlay;
}

export type ConditionalRule = RuleBase &
  (
    | { readonly type: 'cellIs'; readonly operator: Comparison; readonly formulas: readonly string[] }
    | { readonly type: 'expression'; readonly formulas: readonly string[] }
    | {
        readonly type: 'containsText' | 'notContainsText' | 'beginsWith' | 'endsWith';
        readonly text: string;
        readonly formulas: readonly string[];
      }
    | {
        readonly type: 'containsBlanks' | 'notContainsBlanks' | 'containsErrors' | 'notContainsErrors';
        readonly formulas: readonly string[];
      }
    | { readonly type: 'timePeriod'; readonly period: string; readonly formulas: readonly string[] }
    | { readonly type: 'duplicateValues' | 'uniqueValues' }
    | { readonly type: 'top10'; readonly rank: number; readonly percent: boolean; readonly bottom: boolean }
    | { readonly type: 'aboveAverage'; readonly above: boolean; readonly equal: boolean; readonly deviations: number }
    | {
        readonly type: 'colorScale';
        readonly stops: readonly { readonly at: Threshold; readonly color: Color }[];
      }
    | { readonly type: 'dataBar'; readonly bar: DataBar }
    | { readonly type: 'iconSet'; readonly icons: IconSet }
  );

export interface ConditionalFormat {
  readonly ranges: readonly SheetRange[];
  readonly rules: readonly ConditionalRule[];
}

export interface Validation {
  readonly ranges: readonly SheetRange[];
  readonly type: 'none' | 'whole' | 'decimal' | 'list' | 'date' | 'time' | 'textLength' | 'custom';
  readonly operator: Comparison;
  readonly formulas: readonly string[];
  readonly allowBlank: boolean;
  /** Of a list: the cell offers its entries. */
  readonly dropDown: boolean;
  readonly error?: {
    readonly style: 'stop' | 'warning' | 'information';
    readonly title: string;
    readonly text: string;
  };
  readonly prompt?: { readonly title: string; readonly text: string };
}

export interface Link {
  readonly range: SheetRange;
  /** An address outside, a place in this workbook, or both. */
  readonly url?: string;
  readonly place?: string;
  readonly tip?: string;
}

/** A comment is shown and kept, and never changed. */
export interface Comment {
  readonly r: number;
  readonly c: number;
  readonly author: string;
  readonly text: string;
}
