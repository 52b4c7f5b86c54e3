/*
 * Collects the conditional formats and validations of one sheet. Records must come to `add` in
 * file order, since a rule belongs to the ranges read last before it, and `finish` then hands the
 * result to the sheet. Formulas are turned into text relative to the first cell of their first
 * range. A rule or validation with a formula that can't be read is left out and counted in `lost`,
 * which the caller adds to its own count.
 */
import type { SheetRange } from '../../model/ranges.ts';
import type { Comparison, ConditionalFormat, ConditionalRule, Validation } from '../../model/rules.ts';
import type { Font, Overlay } from '../../model/style.ts';
import type { Sheet } from '../../model/workbook.ts';
import type { XlsFormats } from './formats.ts';
import { type FormulaPlace, formulaText } from './formulas.ts';
import { textAt, u16, u32, u8, wholeOf, type XlsRecord } from './records.ts';

const RANGES = 0x01b0;
const RULE = 0x01b1;
const VALIDATION = 0x01be;

/**
 * The order is the file's numbering. Conditional rules count from 1 and validations from 0, so
 * `greaterThan` is 5 in the one and 4 in the other.
 */
const COMPARISONS: readonly Comparison[] = [
  'between',
  'notBetween',
  'equal',
  'notEqual',
  'greaterThan',
  'lessThan',
  'greaterThanOrEqual',
  'lessThanOrEqual',
];
/**
 * The place in this list is the number in the lowest four bits of a validation's flags.
 */
const TYPES = ['none', 'whole', 'decimal', 'list', 'date', 'time', 'textLength', 'custom'] as const;

/**
 * A count of two bytes, then eight bytes for each range, with both rows before both columns. With
 * `at` 12, the second range begins at byte 22.
 */
function rangesAt(data: DataView, at: number): SheetRange[] {
  return Array.from({ length: u16(data, at) }, (_, i) => {
    const [r1, r2, c1, c2] = [2, 4, 6, 8].map((offset) => u16(data, at + offset + i * 8)) as [
      number,
      number,
      number,
      number,
    ];
    return { r1, r2, c1, c2 };
  });
}

/** The conditional formats and the validation of a sheet, from records that come one by one. */
export class XlsRules {
  private readonly formats: XlsFormats;
  private readonly sheetOf: FormulaPlace['sheetOf'];
  private readonly conditional: { ranges: SheetRange[]; rules: ConditionalRule[] }[] = [];
  private readonly validations: Validation[] = [];
  /**
   * Runs on through all groups of the sheet, so earlier rules come first. A lost rule uses no
   * number.
   */
  private priority = 0;
  /** So many whose formulas can't be read. */
  lost = 0;

  constructor(formats: XlsFormats, sheetOf: FormulaPlace['sheetOf']) {
    this.formats = formats;
    this.sheetOf = sheetOf;
  }

  add(record: XlsRecord): void {
    const { id, data } = record;
    if (id === RANGES) this.conditional.push({ ranges: rangesAt(data, 12), rules: [] });
    else if (id === RULE) this.addRule(data);
    else if (id === VALIDATION) this.addValidation(wholeOf(record));
  }

  private formula(data: DataView, at: number, length: number, [first]: readonly SheetRange[]): string | null {
    return formulaText(data, at, length, { r: first?.r1 ?? 0, c: first?.c1 ?? 0, sheetOf: this.sheetOf });
  }

  private addRule(data: DataView): void {
    const last = this.conditional.at(-1);
    if (!last) return;
    const lengths = [u16(data, 2), u16(data, 4)] as const;
    // The formulas stand at the very end, behind blocks of varying size, so their start is counted
    // from there: in 100 bytes with lengths 5 and 3, they begin at 92 and 97.
    const start = data.byteLength - lengths[0] - lengths[1];
    const formulas = [
      this.formula(data, start, lengths[0], last.ranges),
      ...(lengths[1] ? [this.formula(data, start + lengths[0], lengths[1], last.ranges)] : []),
    ].flatMap((text) => text ?? []);
    // Unreadable formulas have dropped out of the list, so it is shorter than the lengths promise:
    // one formula is expected, or two where the second has a length.
    if (formulas.length < 1 + Number(lengths[1] > 0)) {
      this.lost++;
      return;
    }
    const base = { priority: ++this.priority, stop: true, format: this.overlay(data), formulas };
    const operator = COMPARISONS[u8(data, 1) - 1] ?? 'equal';
    last.rules.push(u8(data, 0) === 1 ? { ...base, type: 'cellIs', operator } : { ...base, type: 'expression' });
  }

  /** Only what the rule sets itself, in blocks whose presence the flags tell. */
  private overlay(data: DataView): Overlay {
    const flags = u32(data, 6);
    const has = (bit: number) => ((flags >>> bit) & 1) !== 0;
    // The blocks follow one another in a fixed order without offsets. Each one present must be
    // stepped over in full, even if nothing is taken from it, or those behind it are read from the
    // wrong place.
    let at = 12;
    // The number format is not used. Its block either begins with its own size or is two bytes
    // long.
    if (has(25)) at += u16(data, 10) & 1 ? u16(data, at) : 2;
    let overlay: Overlay = {};
    if (has(26)) {
      const font = this.font(data, at);
      if (Object.keys(font).length > 0) overlay = { ...overlay, font };
      at += 118;
    }
    if (has(27)) at += 8;
    if (has(28)) {
      const border = this.formats.border(u32(data, at), u32(data, at + 4));
      overlay = { ...overlay, border };
      at += 8;
    }
    if (has(29)) {
      // Two colour numbers of seven bits share these bytes: 0x0500 holds 0 in the lower and 10 in
      // the upper.
      const colors = u16(data, at + 2);
      // A solid ground has its colour where others have that of their pattern.
      const color =
        this.formats.color(has(18) ? colors & 127 : (colors >> 7) & 127) ?? this.formats.color(colors & 127);
      if (color) overlay = { ...overlay, fill: { pattern: 'solid', fg: color } };
    }
    return overlay;
  }

  private font(data: DataView, at: number): Font {
    const [style, unset] = [u32(data, at + 68), u32(data, at + 88)];
    const color = this.formats.color(u32(data, at + 80));
    // Zero means here that the rule does set the property, and the bits of `unset` work the same
    // way. What isn't set is left out rather than made false, so that the cell's own font stays. A
    // weight of 700 gives bold, 400 gives expressly not bold.
    const isSet = (offset: number) => u32(data, at + offset) === 0;
    return {
      ...(isSet(100) && { b: u16(data, at + 72) >= 600 }),
      ...(!(unset & 2) && { i: (style & 2) !== 0 }),
      ...(!(unset & 0x80) && { strike: (style & 0x80) !== 0 }),
      ...(isSet(96) && u8(data, at + 76) && { u: u8(data, at + 76) === 2 ? 'double' : 'single' }),
      ...(color && { color }),
    };
  }

  private addValidation(data: DataView): void {
    const flags = u32(data, 0);
    const texts: string[] = [];
    let at = 4;
    for (let i = 0; i < 4; i++) {
      // A lone zero character stands for an empty text.
      texts.push(textAt(data, at).replace(/^\0$/, ''));
      // Three bytes for length and flags, then one or two for each character: five wide ones take
      // 13 in all.
      at += 3 + u16(data, at) * (u8(data, at + 2) & 1 ? 2 : 1);
    }
    // Both formulas are walked even where one is used, because the ranges stand behind them. Each
    // has a header of four bytes, with its length in the first two.
    const places: [start: number, length: number][] = [];
    for (let i = 0; i < 2; i++) {
      places.push([at + 4, u16(data, at)]);
      at += 4 + u16(data, at);
    }
    const ranges = rangesAt(data, at);
    const type = TYPES[flags & 15] ?? 'none';
    // These two take one formula; a second is passed over and not counted as lost.
    const isOne = type === 'list' || type === 'custom';
    const wanted = places.slice(0, isOne ? 1 : 2).filter(([, length]) => length > 0);
    const formulas = wanted.flatMap(([start, length]) => this.formula(data, start, length, ranges) ?? []);
    if (formulas.length < wanted.length || ranges.length === 0) {
      this.lost++;
      return;
    }
    // The order in the file: both titles come before both texts.
    const [promptTitle = '', errorTitle = '', prompt = '', error = ''] = texts;
    const hasError = (flags & 0x80000) !== 0;
    this.validations.push({
      ranges,
      type,
      operator: COMPARISONS[(flags >>> 20) & 15] ?? 'between',
      // Entries of a list have a sign between them that no text can hold.
      formulas: formulas.map((text) => text.replaceAll('\0', ',')),
      allowBlank: (flags & 0x100) !== 0,
      dropDown: (flags & 0x200) === 0,
      ...(hasError && {
        error: {
          style: (['stop', 'warning', 'information'] as const)[(flags >> 4) & 7] ?? 'stop',
          title: errorTitle,
          text: error,
        },
      }),
      ...(flags & 0x40000 && (prompt || promptTitle) && { prompt: { title: promptTitle, text: prompt } }),
    });
  }

  finish(sheet: Sheet): void {
    // Groups whose rules were all lost are dropped.
    const conditional: ConditionalFormat[] = this.conditional.filter(({ rules }) => rules.length > 0);
    Object.assign(sheet, { conditional, validations: this.validations });
  }
}
