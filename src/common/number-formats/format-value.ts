/*
 * Turns a cell value into the text, segments and colour that its format code asks for. `format`
 * deals with empty values and errors before parsing, then sends text and booleans to `formatText`
 * and finite numbers to `formatNumber`. The latter picks a section by sign or by condition and
 * leaves the writing to the date or number writer or to `general`. Each call fills a `Runs` of its
 * own, so results share no state.
 */
import { writeDate } from './date-text.ts';
import { type Condition, parse, type ParsedFormat, type Section } from './format-code.ts';
import { general } from './general.ts';
import { writeNumber } from './number-text.ts';
import { type Run, Runs } from './runs.ts';
import type { CellValue } from './typed-input.ts';

export interface FormattedNumber {
  /** Pads are blanks in it, and fills nothing. */
  text: string;
  /** The same for whoever knows the width of the cell. */
  segs: Run[];
  /**
   * Taken from the section that was chosen, and null where no section was used or it names no
   * colour.
   */
  color: string | null;
  /** The format cannot show the value. */
  hashes?: true;
}

export interface FormatOptions {
  /** In characters, for the format "General". */
  width?: number;
  /** The wider display of "General". */
  fn?: boolean;
  /**
   * Day 0 is then 1/1/1904. False when left out.
   */
  date1904?: boolean;
}

const HASHES = '#'.repeat(10);

function holds({ op, v }: Condition, value: number): boolean {
  switch (op) {
    case '<':
      return value < v;
    case '>':
      return value > v;
    case '=':
      return value === v;
    case '<=':
      return value <= v;
    case '>=':
      return value >= v;
    case '<>':
      return value !== v;
  }
}

/**
 * `signed` says whether a number still needs its minus. It is false where the section itself
 * stands for the sign, as the second of "0;(0)" does: -5 is written there as (5).
 */
interface Choice {
  section: Section;
  signed: boolean;
}

const signed = (section: Section): Choice => ({ section, signed: true });
const isText = (section: Section | undefined): boolean => section?.kind === 'text';

/**
 * A text section never takes a number: in "0;@", -5 falls back to the first section and keeps its
 * minus. Null comes back only when there is no section at all.
 */
function chooseBySign([first, second, third]: Section[], value: number): Choice | null {
  if (!first) return null;
  if (value < 0 && second && !isText(second)) return { section: second, signed: false };
  return signed(value === 0 && third && !isText(third) ? third : first);
}

/**
 * The first condition that holds wins. With `[<5]"few";[<=9]"some";"many"`, 7 fails the first,
 * meets the second and gives "some".
 */
function chooseByCondition([first, second, third]: Section[], value: number): Choice | null {
  const negative = value < 0;
  if (first?.cond && holds(first.cond, value)) return signed(first);
  if (second?.cond && holds(second.cond, value)) {
    // The condition already says that the number is negative.
    const told = negative && second.cond.op.startsWith('<') && second.cond.v <= 0;
    return { section: second, signed: !told };
  }
  if (second && !first?.cond && !second.cond) return { section: second, signed: !negative };
  // With `[>=1000]0.0,"k";-0;0`, -5 comes here and loses its sign, since the section writes a
  // minus of its own and would otherwise give "--5". Without a third numeric section the sign is
  // kept.
  if (first?.cond && second && !second.cond && !isText(second)) {
    return { section: second, signed: !(third && negative && !isText(third)) };
  }
  if (third && !isText(third)) return signed(third);
  // A single section whose condition fails, such as "[>5]0" for 3, leaves the number to "General".
  // In the remaining case null makes the caller show hashes.
  const [plain] = parse('General').secs;
  return plain && first?.cond && (!second || isText(second)) ? signed(plain) : null;
}

const result = (out: Runs, color: string | null): FormattedNumber => ({ text: out.text, segs: out.end(), color });

function hashes(color: string | null): FormattedNumber {
  return { text: HASHES, segs: [{ s: HASHES }], color, hashes: true };
}

function plainText(text: string, color: string | null = null): FormattedNumber {
  return { text, segs: text ? [{ s: text }] : [], color };
}

function formatText({ secs }: ParsedFormat, text: string): FormattedNumber {
  // With four sections the last is for text whatever its kind, and if it has no tokens the text is
  // hidden. With fewer, a text section is searched for, and without one the text stays as it is.
  const section = secs.length >= 4 ? secs[3] : secs.find(isText);
  if (!section) return plainText(text);
  const out = new Runs();
  for (const token of section.toks) {
    if (token.t === '@' || token.t === 'gen') out.add(text);
    else out.show(token);
  }
  return result(out, section.color);
}

function formatNumber(format: ParsedFormat, value: number, options: FormatOptions): FormattedNumber {
  const { secs, hasCond } = format;
  const choice = hasCond ? chooseByCondition(secs, value) : chooseBySign(secs, value);
  if (!choice) return hashes(null);
  const { section } = choice;
  const { kind, toks, color, src } = section;
  const out = new Runs();
  const shown = choice.signed ? value : Math.abs(value);
  // Of several sections, an empty one hides its values; the whole code or a colour alone leaves them as they are.
  const isPlain = toks.length === 0 && (secs.length === 1 || src !== '');
  if (isPlain || (kind === 'text' && secs.length === 1)) {
    out.add(general(shown, options.width, options.fn));
  } else if (kind === 'date') {
    // The date writer gets the value with its sign, not `shown`, because a negative duration can
    // be valid: -0.5 gives "-12:00:00" for id 46.
    if (!writeDate(out, section, value, options.date1904 ?? false)) return hashes(color);
  } else if (kind === 'num') {
    writeNumber(out, section, value, choice.signed);
  } else {
    // A section of kind `lit` has no digits for a minus to go with, so it is put ahead of the
    // tokens here.
    if (kind === 'lit' && toks.length > 0 && value < 0 && choice.signed && section === secs[0]) out.add('-');
    for (const token of toks) {
      if (token.t === 'gen') out.add(general(shown, options.width, options.fn));
      else if (token.t === '@') out.add(general(shown, options.width));
      else out.show(token);
    }
  }
  return result(out, color);
}

/** A value as a cell of that format shows it. */
export function format(
  code: string | null | undefined,
  value: CellValue | undefined,
  options: FormatOptions = {},
): FormattedNumber {
  // Returns before the code is parsed, so an empty cell gets no pads or literals: "0_-" gives an
  // empty text for null.
  if (value == null || value === '') return plainText('');
  if (typeof value === 'object') return plainText(value.e);
  const parsed = parse(code);
  if (typeof value === 'boolean') return formatText(parsed, value ? 'TRUE' : 'FALSE');
  if (typeof value === 'string') return formatText(parsed, value);
  return Number.isFinite(value) ? formatNumber(parsed, value, options) : plainText(String(value));
}

export const text = (code: string | null | undefined, value: CellValue | undefined, options?: FormatOptions): string =>
  format(code, value, options).text;
