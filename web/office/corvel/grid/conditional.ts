/*
 * Turns a sheet's conditional formats into the overlays, bars and icons of single cells. The
 * constructor flattens the formats into one list of rules by priority; `at` has that list walked
 * once for a cell and remembers the outcome. Rules that compare a cell with others draw on sorted
 * numbers or value counts, gathered over the format's ranges on first need. None of these stores
 * is cleared, so an object has to be dropped once the sheet changes.
 */
import { mix } from '../../suite/core/color.ts';
import type { Cell, CellValue, Formula } from '../model/cell.ts';
import { hexOf } from '../model/colors.ts';
import { contains, type SheetRange } from '../model/ranges.ts';
import { isInPeriod, satisfies } from '../model/comparisons.ts';
import type { ConditionalFormat, ConditionalRule, Threshold } from '../model/rules.ts';
import { shownText } from '../model/shown-text.ts';
import type { Overlay } from '../model/style.ts';
import type { Sheet } from '../model/workbook.ts';
import type { CellExtras } from './extras.ts';

interface Numbers {
  /** Ascending. */
  sorted: readonly number[];
  mean: number;
  deviation: number;
}

/**
 * A rule with the format whose ranges and statistics it needs, and with its formulas tied to the
 * first corner of that format's first range.
 */
interface ActiveRule {
  format: ConditionalFormat;
  rule: ConditionalRule;
  formulas: readonly Formula[];
}

type RuleOf<T extends ConditionalRule['type']> = Extract<ConditionalRule, { type: T }>;

const colors = new Map<string, Overlay>();

/** Equal colours are one record, so that the formats made with them are worked out once. */
function colored(hex: string): Overlay {
  const known = colors.get(hex);
  if (known) return known;
  const overlay: Overlay = { fill: { pattern: 'solid', fg: { rgb: hex } } };
  colors.set(hex, overlay);
  return overlay;
}

/** Works out what a sheet's rules make of its cells. It knows one state of the sheet, and is made anew for the next. */
export class ConditionalResults {
  private readonly sheet: Sheet;
  private readonly rules: readonly ActiveRule[];
  /**
   * Null is a result too and means that no rule has anything to show; undefined means that the
   * cell was not worked out yet.
   */
  private readonly results = new Map<number, CellExtras | null>();
  private readonly numbers = new Map<ConditionalFormat, Numbers>();
  private readonly counts = new Map<ConditionalFormat, Map<string, number>>();

  constructor(sheet: Sheet) {
    this.sheet = sheet;
    // The rules of all formats go into one list, lowest priority number first, since a rule may
    // stop those of another format.
    this.rules = sheet.conditional
      .flatMap((format) => {
        const [first] = format.ranges;
        const [r, c] = [first?.r1 ?? 0, first?.c1 ?? 0];
        return format.rules.map((rule) => ({
          format,
          rule,
          formulas: 'formulas' in rule ? rule.formulas.map((text) => ({ text, r, c })) : [],
        }));
      })
      .sort((a, b) => a.rule.priority - b.rule.priority);
  }

  at(r: number, c: number, cell: Cell | undefined): CellExtras | null {
    if (this.rules.length === 0) return null;
    // One number for each cell as long as c is below 16384: row 2 and column 3 give 32771.
    const key = r * 16384 + c;
    const known = this.results.get(key);
    if (known !== undefined) return known;
    const extras = this.work(r, c, cell);
    this.results.set(key, extras);
    return extras;
  }

  private work(r: number, c: number, cell: Cell | undefined): CellExtras | null {
    const extras: CellExtras = {};
    const overlays: Overlay[] = [];
    for (const active of this.rules) {
      const { format, rule } = active;
      if (!format.ranges.some((range) => contains(range, r, c))) continue;
      if (rule.type === 'colorScale') {
        const color = this.scaleColor(format, rule, cell?.v ?? null);
        if (color) overlays.push(colored(color));
      } else if (rule.type === 'dataBar') {
        this.bar(extras, format, rule, cell?.v ?? null);
      } else if (rule.type === 'iconSet') {
        this.icon(extras, format, rule, cell?.v ?? null);
      } else if (this.holds(active, r, c, cell)) {
        if (rule.format) overlays.push(rule.format);
        // Only rules that hold as a condition can stop the rest. Scales, bars and icons don't.
        if (rule.stop) break;
      }
    }
    // The first rule that says something of a field has the last word.
    if (overlays.length > 0) extras.overlays = overlays.reverse();
    return Object.keys(extras).length > 0 ? extras : null;
  }

  /**
   * Null stands for a missing formula, a missing calculator and an empty result alike.
   */
  private evaluate(formula: Formula | undefined, r: number, c: number): CellValue {
    return formula ? (this.sheet.wb.calculator?.evaluate(formula, { sheet: this.sheet, r, c }) ?? null) : null;
  }

  private isTrue(formula: Formula | undefined, r: number, c: number): boolean {
    const result = this.evaluate(formula, r, c);
    return result === true || (typeof result === 'number' && result !== 0);
  }

  private holds({ format, rule, formulas }: ActiveRule, r: number, c: number, cell: Cell | undefined): boolean {
    const value = cell?.v ?? null;
    switch (rule.type) {
      case 'expression':
        return this.isTrue(formulas[0], r, c);
      case 'cellIs': {
        const [first, second] = formulas.map((formula) => this.evaluate(formula, r, c));
        return satisfies(value, rule.operator, first ?? null, second ?? null);
      }
      case 'containsText':
      case 'notContainsText':
      case 'beginsWith':
      case 'endsWith':
        // The text may come from a cell, which only the formula names.
        return rule.text === ''
          ? this.isTrue(formulas[0], r, c)
          : this.matches(rule, shownText(this.sheet, r, c, cell));
      case 'containsBlanks':
      case 'notContainsBlanks':
        // Text of nothing but spaces counts as blank.
        return (value === null || String(value).trim() === '') === (rule.type === 'containsBlanks');
      case 'containsErrors':
      case 'notContainsErrors':
        return (typeof value === 'object' && value !== null) === (rule.type === 'containsErrors');
      case 'timePeriod':
        // The fraction of a day is cut off before the test: 45000.75 is tested as 45000.
        return typeof value === 'number' && isInPeriod(Math.floor(value), rule.period, this.sheet.wb.date1904);
      case 'duplicateValues':
      case 'uniqueValues': {
        // Empty cells are neither duplicate nor unique.
        if (value === null) return false;
        const count = this.countsOf(format).get(keyOf(value)) ?? 0;
        return rule.type === 'duplicateValues' ? count > 1 : count === 1;
      }
      case 'top10': {
        if (typeof value !== 'number') return false;
        const { sorted } = this.numbersOf(format);
        // Of 25 numbers, 10 percent is 2.5, cut to 2, and the count is never below 1. The edge is
        // then the second number from the top or bottom. Values equal to it hold too, so more than
        // two cells may be marked.
        const count = Math.max(1, rule.percent ? Math.floor((sorted.length * rule.rank) / 100) : rule.rank);
        const edge = rule.bottom
          ? sorted[Math.min(count, sorted.length) - 1]
          : sorted.at(-Math.min(count, sorted.length));
        return edge !== undefined && (rule.bottom ? value <= edge : value >= edge);
      }
      case 'aboveAverage': {
        if (typeof value !== 'number') return false;
        const { mean, deviation } = this.numbersOf(format);
        // With a mean of 50, a deviation of 10 and `deviations` 1, the edge is 60 for above and 40
        // for below. With `deviations` 0 it is the mean itself.
        const edge = mean + (rule.above ? 1 : -1) * rule.deviations * deviation;
        return (rule.equal && value === edge) || (rule.above ? value > edge : value < edge);
      }
      default:
        return false;
    }
  }

  private matches(
    { type, text }: RuleOf<'containsText' | 'notContainsText' | 'beginsWith' | 'endsWith'>,
    shown: string,
  ): boolean {
    const [own, wanted] = [shown.toLowerCase(), text.toLowerCase()];
    if (type === 'beginsWith') return own.startsWith(wanted);
    if (type === 'endsWith') return own.endsWith(wanted);
    return own.includes(wanted) === (type === 'containsText');
  }

  private eachValue({ ranges }: ConditionalFormat, visit: (value: CellValue) => void): void {
    for (const { r1, c1, r2, c2 } of ranges) this.sheet.each(r1, c1, r2, c2, ({ v }) => visit(v));
  }

  private numbersOf(format: ConditionalFormat): Numbers {
    const known = this.numbers.get(format);
    if (known) return known;
    const found: number[] = [];
    this.eachValue(format, (value) => {
      if (typeof value === 'number') found.push(value);
    });
    // Without numbers, the divisor 1 gives a mean of 0 instead of NaN.
    const mean = found.reduce((sum, value) => sum + value, 0) / (found.length || 1);
    // The sum is later divided by one less than the count, as for a sample: 2, 4 and 6 have a mean
    // of 4, squares of 8 and a deviation of 2.
    const squares = found.reduce((sum, value) => sum + (value - mean) ** 2, 0);
    const numbers = {
      sorted: found.sort((a, b) => a - b),
      mean,
      deviation: Math.sqrt(squares / Math.max(1, found.length - 1)),
    };
    this.numbers.set(format, numbers);
    return numbers;
  }

  private countsOf(format: ConditionalFormat): Map<string, number> {
    const known = this.counts.get(format);
    if (known) return known;
    const counts = new Map<string, number>();
    this.eachValue(format, (value) => {
      if (value !== null) counts.set(keyOf(value), (counts.get(keyOf(value)) ?? 0) + 1);
    });
    this.counts.set(format, counts);
    return counts;
  }

  private threshold(format: ConditionalFormat, { type, value = '0' }: Threshold): number {
    const { sorted } = this.numbersOf(format);
    const [min, max] = [sorted[0] ?? 0, sorted.at(-1) ?? 0];
    // There is a first range, as `work` only comes here for a cell that lies in one of the
    // format's ranges.
    const [first] = format.ranges as [SheetRange];
    const formula = { text: value, r: first.r1, c: first.c1 };
    // A plain number is taken as it is; other text is evaluated as a formula at the first range's
    // corner.
    const given =
      value.trim() !== '' && !Number.isNaN(Number(value))
        ? Number(value)
        : Number(this.evaluate(formula, first.r1, first.c1));
    switch (type) {
      case 'min':
        return min;
      case 'max':
        return max;
      case 'autoMin':
        return Math.min(0, min);
      case 'autoMax':
        return Math.max(0, max);
      case 'percent':
        return min + ((max - min) * given) / 100;
      case 'percentile': {
        // A percentile may fall between two numbers. For 10, 20, 30 and 40 at 50, the place is
        // 1.5, so the result lies halfway from 20 to 30, at 25.
        const place = ((sorted.length - 1) * given) / 100;
        const [low, high] = [sorted[Math.floor(place)] ?? 0, sorted[Math.ceil(place)] ?? 0];
        return low + (high - low) * (place - Math.floor(place));
      }
      default:
        return given;
    }
  }

  private scaleColor(format: ConditionalFormat, rule: RuleOf<'colorScale'>, value: CellValue): string | null {
    if (typeof value !== 'number') return null;
    const stops = rule.stops.map(({ at, color }) => ({
      at: this.threshold(format, at),
      hex: hexOf(this.sheet.wb, color) ?? '#FFFFFF',
    }));
    const [first, last] = [stops[0], stops.at(-1)];
    if (!first || !last) return null;
    if (value <= first.at) return first.hex;
    // The first stop at or above the value ends its section. With stops at 0, 50 and 100, a value
    // of 75 lies halfway between the second and the third. Past the last stop nothing is found,
    // and the last colour holds.
    const next = stops.findIndex(({ at }) => value <= at);
    const [from, to] = [stops[next - 1], stops[next]];
    if (!from || !to) return last.hex;
    return mix(from.hex, to.hex, to.at === from.at ? 1 : (value - from.at) / (to.at - from.at));
  }

  private bar(extras: CellExtras, format: ConditionalFormat, { bar }: RuleOf<'dataBar'>, value: CellValue): void {
    if (!bar.showValue) extras.hidesValue = true;
    if (typeof value !== 'number') return;
    const [min, max] = [this.threshold(format, bar.from), this.threshold(format, bar.to)];
    const { minLength, maxLength, gradient } = bar;
    const color = hexOf(this.sheet.wb, bar.color) ?? '#638EC6';
    // Where a value lies between the two ends, kept within 0 and 1. Equal ends divide by 1 instead
    // of 0.
    const share = (position: number) => Math.min(1, Math.max(0, (position - min) / (max - min || 1)));
    // Without a colour for negatives, or with no end below 0, bars start at the left edge. A
    // minLength of 0.1, a maxLength of 0.9 and a share of 0.25 end at 0.3.
    if (!bar.negative || min >= 0) {
      extras.bar = { from: 0, to: minLength + (maxLength - minLength) * share(value), color, gradient };
      return;
    }
    // Bars grow both ways from where 0 lies. Between -50 and 150 the axis is at 0.25, so -25
    // reaches from 0.125 to 0.25, and 50 from 0.25 to 0.5.
    const axis = share(0);
    const length = share(value);
    const negative = hexOf(this.sheet.wb, bar.negative) ?? '#FF0000';
    extras.bar =
      value < 0
        ? { from: length, to: axis, color: negative, gradient, axis }
        : { from: axis, to: length, color, gradient, axis };
  }

  private icon(extras: CellExtras, format: ConditionalFormat, { icons }: RuleOf<'iconSet'>, value: CellValue): void {
    if (!icons.showValue) extras.hidesValue = true;
    if (typeof value !== 'number') return;
    // The last threshold reached picks the icon. The first one counts as reached, so that low
    // values get an icon too. With edges of 0, 33 and 67, a value of 50 gives index 1.
    const index = icons.thresholds.findLastIndex((threshold, i) => {
      if (i === 0) return true;
      const edge = this.threshold(format, threshold);
      return threshold.gte === false ? value > edge : value >= edge;
    });
    const place = icons.reverse ? icons.thresholds.length - 1 - index : index;
    const icon = icons.custom ? icons.custom[place] : { set: icons.name, index: place };
    if (icon) extras.icon = icon;
  }
}

/**
 * Yes and yes share a key, while the number 1 and the text 1 have different ones, as the type is
 * part of it. Errors go by their `e`.
 */
const keyOf = (value: CellValue): string =>
  typeof value === 'object' && value ? value.e : `${typeof value}:${String(value).toLowerCase()}`;
