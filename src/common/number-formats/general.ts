/** Numbers as text, after rounding them to the 15 digits that a spreadsheet shows. */

const DIGITS = 15;

/** 0 and what isn't finite stay. */
export const r15 = (x: number): number => (x === 0 || !Number.isFinite(x) ? x : Number(x.toPrecision(DIGITS)));

/**
 * The magnitude with so many decimals, rounded half up. The 15 digits are taken first, so that 1.005, which is a little
 * less in binary, gives 1.01.
 */
export function fixed(x: number, decimals: number): string {
  if (!Number.isFinite(x)) return 'NaN';
  const magnitude = Math.abs(x);
  if (decimals === 0 && Number.isInteger(magnitude) && magnitude < 1e15) return String(magnitude);
  const [mantissa = '', exponent] = magnitude.toExponential(DIGITS - 1).split('e');
  const digits = mantissa[0] + mantissa.slice(2);
  // How many digits stand before the place that is rounded to.
  const kept = Number(exponent) + 1 + decimals;
  let rounded: string;
  if (kept >= DIGITS) {
    rounded = digits + '0'.repeat(kept - DIGITS);
  } else if (kept < 0) {
    rounded = '0';
  } else {
    const unit = 10 ** (DIGITS - kept);
    const rest = Number(digits) % unit;
    rounded = String((Number(digits) - rest) / unit + (rest >= unit / 2 ? 1 : 0));
  }
  if (decimals === 0) return rounded.replace(/^0+(?=\d)/, '');
  const padded = rounded.padStart(decimals + 1, '0');
  return `${padded.slice(0, -decimals)}.${padded.slice(-decimals)}`;
}

const trimZeros = (text: string): string => (text.includes('.') ? text.replace(/\.?0+$/, '') : text);
const significant = (text: string): number => text.replace(/E.*$|\D/g, '').replace(/^0+|0+$/g, '').length;

function exponentForm(magnitude: number, exponent: number, width: number): string {
  const exponentLength = Math.abs(exponent) >= 100 ? 5 : 4;
  for (let decimals = Math.max(0, width - 2 - exponentLength); ; decimals--) {
    const [mantissa = '', power = ''] = magnitude.toExponential(Math.min(decimals, DIGITS - 1)).split('e');
    const text = `${trimZeros(mantissa)}E${power[0]}${power.slice(1).padStart(2, '0')}`;
    if (text.length <= width) return text;
    if (decimals === 0) return '#'.repeat(Math.max(1, width));
  }
}

function fixedForm(magnitude: number, exponent: number, width: number, wide: boolean): string | null {
  if (exponent + 1 > width || exponent < (wide ? 2 - width : -4)) return null;
  const integerDigits = Math.max(1, exponent + 1);
  for (let decimals = Math.min(30, Math.max(0, width - integerDigits - 1)); decimals >= 0; decimals--) {
    const text = trimZeros(fixed(magnitude, decimals));
    if (text.length > width) continue;
    if (/^[0.]*$/.test(text)) return null;
    const loses = wide && magnitude < 1 && significant(exponentForm(magnitude, exponent, width)) > significant(text);
    return loses ? null : text;
  }
  return null;
}

/**
 * A number as the format "General" shows it within `width` characters, a minus not counted. `wide` shows small numbers
 * with all their zeros where that loses nothing.
 */
export function general(value: unknown, width = 11, wide = false): string {
  if (typeof value !== 'number') return String(value ?? '');
  if (value === 0) return '0';
  if (!Number.isFinite(value)) return '#NUM!';
  const room = width || 11;
  // Most numbers are short enough to show as they are, which a sheet with millions of them is glad of.
  const plain = String(Math.abs(value));
  if (plain.length <= Math.min(room, DIGITS + 1) && Math.abs(value) >= 1e-4 && Math.abs(value) < 1e15)
    return value < 0 ? `-${plain}` : plain;
  const magnitude = Math.abs(r15(value));
  const exponent = Number(magnitude.toExponential().split('e')[1]);
  const text = fixedForm(magnitude, exponent, room, wide) ?? exponentForm(magnitude, exponent, room);
  return value < 0 ? `-${text}` : text;
}
