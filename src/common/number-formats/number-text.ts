/*
 * Writes a number into the placeholders of one section, as a plain number, with an exponent or as
 * a fraction. `writeNumber` rounds to a finished string first and only then deals out its digits,
 * so a carry is settled before any digit is written. Integer digits are filled from the right and
 * decimals from the left, by separate helpers. Everything is appended to the caller's `Runs`, so
 * the order of the calls is the order of the text.
 */
import type { FractionLayout, Section, Token } from './format-code.ts';
import { fixed } from './general.ts';
import type { Runs } from './runs.ts';

/** Numbers and fractions in their placeholders. */

const PADDING: Readonly<Record<string, string>> = { '0': '0', '?': ' ', '#': '' };

/**
 * Writes tokens with digits in their placeholders, filled from the right. Digits too many go to the first placeholder,
 * and `count` is how many there are.
 */
function writeDigits(out: Runs, toks: readonly Token[], digits: string, count: number, group = false): void {
  let left = count;
  let written = 0;
  const separates = (following: number) => group && following > 0 && following % 3 === 0;
  for (const token of toks) {
    if (token.t !== 'd') {
      out.show(token);
      continue;
    }
    left--;
    // The digits up to `end` are due by this placeholder. With "12345" and four places, the first
    // has 3 places after it, so `end` is 2 and it takes "12", and the others take one digit each.
    const end = digits.length - left;
    if (end <= written) {
      const padding = PADDING[token.ch] ?? '';
      // A place without a digit still keeps room for its separator: a 0 writes "0,", a ? two
      // blanks and a # nothing.
      out.add(separates(left) ? padding + (token.ch === '0' ? ',' : padding) : padding);
      continue;
    }
    if (!group) {
      out.add(digits.slice(written, end));
    } else {
      for (let at = written; at < end; at++) {
        out.add(separates(digits.length - at - 1) ? `${digits[at]},` : digits[at]!);
      }
    }
    written = end;
  }
}

/** Trailing zeros are shown only where the code has a 0. */
function writeDecimals(out: Runs, toks: readonly Token[], digits: string): void {
  const placeholders = toks.flatMap((token) => (token.t === 'd' ? token.ch : []));
  // Whichever reaches further decides: the last 0 of the code or the last digit that isn't zero.
  // For 1.5 in "0.00#" the digits are "500", the code asks for 2 and the number for 1, so "50" is
  // shown.
  const shown = Math.max(placeholders.lastIndexOf('0') + 1, digits.replace(/0+$/, '').length);
  let at = 0;
  for (const token of toks) {
    if (token.t !== 'd') {
      out.show(token);
      continue;
    }
    out.add(at < shown ? (digits[at] ?? '') : token.ch === '?' ? ' ' : '');
    at++;
  }
}

/** A magnitude as mantissa and exponent, the latter in steps of the integer placeholders. */
function scientific(magnitude: number, { intD, decD }: Section): { mantissa: string; exponent: number } {
  const step = Math.max(1, intD);
  // For "##0.0E+0" this gives "000.0". The three zeros survive because `writeNumber` empties only
  // an integer part that is exactly "0".
  if (magnitude === 0) return { mantissa: `${'0'.repeat(step)}.${'0'.repeat(decD)}`, exponent: 0 };
  let exponent = Number(magnitude.toExponential(14).split('e')[1]);
  // Rounds down to a multiple of the places, for negative exponents too. 12345 in "##0.0E+0" has
  // exponent 4, which becomes 3, and the mantissa is 12.3.
  if (intD > 1) exponent = Math.floor(exponent / step) * step;
  // Without integer places the mantissa has to stay below 1, so 12345 in ".00E+0" becomes 0.12
  // with exponent 5.
  if (intD === 0) exponent++;
  let mantissa = fixed(magnitude / 10 ** exponent, decD);
  const longest = intD === 0 ? 0 : step;
  // Rounding can add a digit. 9.995 with two decimals becomes "10.00", one digit too long for
  // "0.00E+00", so the exponent goes up to 1 and the mantissa is worked out again as "1.00".
  if ((/^[1-9]\d*/.exec(mantissa)?.[0].length ?? 0) > longest) {
    exponent += step;
    mantissa = fixed(magnitude / 10 ** exponent, decD);
  }
  return { mantissa, exponent };
}

export function writeNumber(out: Runs, section: Section, value: number, signed: boolean): void {
  const { toks, intD, decD, decAt, expAt, intEnd, expD, group, pct, scale } = section;
  if (section.frac) {
    writeFraction(out, section, section.frac, value, signed);
    return;
  }
  // The sign follows the value before rounding, so -0.001 in "0.00" is "-0.00".
  if (value < 0 && signed) out.add('-');
  let text: string;
  let exponent = 0;
  if (expAt < 0) {
    text = fixed((Math.abs(value) * 100 ** pct) / 1000 ** scale, decD);
  } else {
    const parts = scientific(Math.abs(value), section);
    text = parts.mantissa;
    exponent = parts.exponent;
  }
  const point = text.indexOf('.');
  const integer = point < 0 ? text : text.slice(0, point);
  // A lone zero is left to the placeholders: a 0 puts it back as padding, while a # leaves it out,
  // so 0.5 in "#.0#" is ".5".
  const digits = integer === '0' ? '' : integer;
  writeDigits(out, intEnd === toks.length ? toks : toks.slice(0, intEnd), digits, intD, group);
  if (decAt >= 0) {
    // A code such as ".00" has no place for the digits before the point, but they are there.
    if (intD === 0) out.add(digits);
    const end = expAt < 0 ? toks.length : expAt;
    writeDecimals(out, toks.slice(decAt, end), point < 0 ? '' : text.slice(point + 1));
  }
  const mark = toks[expAt];
  if (mark?.t === 'exp') {
    // A negative exponent gets its minus whatever the code says, a positive one a plus only if the
    // code has it.
    out.add(`${mark.upper ? 'E' : 'e'}${exponent < 0 ? '-' : mark.sign === '+' ? '+' : ''}`);
    writeDigits(out, toks.slice(expAt + 1), String(Math.abs(exponent)), expD);
  }
}

/* ---------------------------------------------------------------- fractions */

const MOST_STEPS = 64;

/** The nearest fraction with a denominator up to `limit`, by continued fractions. */
function approximate(value: number, limit: number): { numerator: number; denominator: number } {
  let [numerator, denominator] = [1, 0];
  let [oldNumerator, oldDenominator] = [0, 1];
  let rest = value;
  for (let step = 0; step < MOST_STEPS; step++) {
    const whole = Math.floor(rest);
    const nextDenominator = whole * denominator + oldDenominator;
    if (nextDenominator > limit) {
      // The next denominator would pass the limit, so the largest multiple that still fits gives a
      // second candidate, and the nearer one wins. For 0.333 and a limit of 99, 1/3 is held
      // against 32/97 and stays.
      const times = Math.floor((limit - oldDenominator) / denominator);
      const between = {
        numerator: times * numerator + oldNumerator,
        denominator: times * denominator + oldDenominator,
      };
      const distance = Math.abs(numerator / denominator - value);
      if (between.denominator > 0 && Math.abs(between.numerator / between.denominator - value) < distance)
        return between;
      break;
    }
    [numerator, oldNumerator] = [whole * numerator + oldNumerator, numerator];
    [denominator, oldDenominator] = [nextDenominator, denominator];
    // Nothing is left to approximate, and the next line would divide by zero or by mere rounding
    // noise.
    if (rest - whole < 1e-12) break;
    rest = 1 / (rest - whole);
  }
  return { numerator, denominator };
}

const countDigits = (toks: readonly Token[]): number => toks.filter(({ t }) => t === 'd').length;

function writeFraction(out: Runs, section: Section, layout: FractionLayout, value: number, signed: boolean): void {
  const { fixedDen, pct } = section;
  const { integer, numerator: over, beforeSlash, afterSlash, denominator: under, rest } = layout;
  const magnitude = Math.abs(value) * 100 ** pct;
  const integerPlaces = countDigits(integer);
  // Without integer places the numerator carries everything, so 3.5 in "?/?" is 7/2.
  let whole = integerPlaces > 0 ? Math.floor(magnitude) : 0;
  const part = magnitude - whole;
  const found = fixedDen
    ? { numerator: Number(fixed(part * fixedDen, 0)), denominator: fixedDen }
    : approximate(part, 10 ** Math.max(1, countDigits(under)) - 1);
  let { numerator } = found;
  // A part that rounds up to a full one moves to the integer: 0.9999 in "# ?/?" is found as 1/1
  // and shown as 1, not as 1/1.
  if (integerPlaces > 0 && numerator === found.denominator) {
    whole++;
    numerator = 0;
  }

  // Unlike a decimal number, a fraction that rounds to nothing loses its minus: -0.01 in "# ?/?"
  // shows 0.
  if (value < 0 && signed && (whole !== 0 || numerator !== 0)) out.add('-');
  const places = integer.flatMap((token) => (token.t === 'd' ? token.ch : []));
  const needsZero = places.includes('0') || (whole === 0 && numerator === 0);
  writeDigits(out, integer, whole === 0 ? (needsZero && integerPlaces > 0 ? '0' : '') : String(whole), integerPlaces);

  const denominatorText = String(found.denominator);
  // A whole number gets blanks in place of numerator, slash and denominator, so that it lines up
  // with fractions in the same column. For 3 in "# ?/?" the width is 1 + 1 + 1.
  if (numerator === 0 && integerPlaces > 0) {
    const width = countDigits(over) + 1 + (fixedDen ? denominatorText.length : countDigits(under));
    for (const token of beforeSlash) out.show(token);
    out.add(' '.repeat(width));
    for (const token of [...afterSlash, ...rest]) out.show(token);
    return;
  }
  writeDigits(out, over, String(numerator), countDigits(over));
  for (const token of beforeSlash) out.show(token);
  out.add('/');
  for (const token of afterSlash) out.show(token);
  // The denominator starts right after the slash and is filled up behind, unlike the numerator: 3
  // in two ? places is "3 ".
  const missing = fixedDen ? [] : under.slice(denominatorText.length);
  out.add(denominatorText + missing.map((token) => (token.t === 'd' ? PADDING[token.ch] : '')).join(''));
  for (const token of rest) out.show(token);
}
