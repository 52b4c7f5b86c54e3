/*
 * Converts whole numbers between binary, octal, decimal and hexadecimal notation, works on their
 * bits, and gathers these with complex, Bessel, unit and error functions in one table. A
 * conversion between two notations reads the digits into a signed number with fromDigits and
 * writes that with toDigits, so the sign survives the change of radix.
 */
import { fail, NUM, toText } from '../values.ts';
import type { CellValue } from '../../model/cell.ts';
import { besselI, besselJ, besselK, besselY } from './bessel.ts';
import { COMPLEX_NUMBERS } from './complex.ts';
import { type Definition, fn } from './definition.ts';
import { erf, erfc } from './special.ts';
import { convert } from './units.ts';

/** Numbers of ten digits; the upper half of them is negative. */
const RADIX = { BIN: 2, OCT: 8, HEX: 16 } as const;

function fromDigits(value: CellValue, radix: number): number {
  const text = toText(value).trim();
  const digits = '0123456789ABCDEF'.slice(0, radix);
  // A sign, a point or an eleventh digit is an error, while small letters pass. Empty text matches
  // too and counts as 0 below.
  if (text.length > 10 || !new RegExp(`^[${digits}]*$`, 'i').test(text)) return fail(NUM);
  const number = text === '' ? 0 : Number.parseInt(text, radix);
  // Binary 1111111111 is 1023, in the upper half of 1024, and so means -1.
  return number >= radix ** 10 / 2 ? number - radix ** 10 : number;
}

function toDigits(value: number, radix: number, places?: number): string {
  const number = Math.trunc(value);
  // For binary this leaves -512 to 511, the range that fromDigits can read back.
  if (number >= radix ** 10 / 2 || number < -(radix ** 10) / 2) return fail(NUM);
  const text = (number < 0 ? number + radix ** 10 : number).toString(radix).toUpperCase();
  // A negative number already fills ten digits after the shift, so places has no effect on it.
  if (places === undefined || number < 0) return text;
  // Padding 5 to 8 binary places gives 00000101; a width too small for the digits is an error, not
  // a cut.
  return Math.trunc(places) < text.length || places > 10 ? fail(NUM) : text.padStart(Math.trunc(places), '0');
}

/** From each way of writing whole numbers to each other. */
function notations(): Record<string, Definition> {
  const made: Record<string, Definition> = {};
  for (const [from, radix] of Object.entries(RADIX)) {
    // Takes any single value, not a number, since digits such as FF are text.
    made[`${from}2DEC`] = fn('v', (value) => fromDigits(value, radix));
    made[`DEC2${from}`] = fn('nn?', (value, places) => toDigits(value, radix, places));
    for (const [to, other] of Object.entries(RADIX)) {
      if (to !== from)
        made[`${from}2${to}`] = fn('vn?', (value, places) => toDigits(fromDigits(value, radix), other, places));
    }
  }
  return made;
}

const bits = (work: (a: bigint, b: bigint) => bigint) =>
  fn('nn', (a, b) => {
    // Must come before BigInt, which throws on a fraction. BigInt is needed because the bit
    // operators cut plain numbers to 32 bits.
    const valid = [a, b].every((value) => Number.isInteger(value) && value >= 0 && value < 2 ** 48);
    return valid ? Number(work(BigInt(a), BigInt(b))) : fail(NUM);
  });

function shifted(value: number, by: number): number {
  if (!Number.isInteger(value) || value < 0 || value >= 2 ** 48 || Math.abs(by) > 53) return fail(NUM);
  // Shifts by multiplying, as << would cut to 32 bits. A negative by shifts right, and floor drops
  // the bits that fall out: 5 by -1 gives 2.
  const result = Math.floor(value * 2 ** Math.trunc(by));
  return result < 2 ** 48 ? result : fail(NUM);
}

/**
 * The two spreads come first, so a name written out below them would replace the same name from
 * either.
 */
export const ENGINEERING: Record<string, Definition> = {
  ...COMPLEX_NUMBERS,
  ...notations(),
  BESSELI: fn('nn', besselI),
  BESSELJ: fn('nn', besselJ),
  BESSELK: fn('nn', besselK),
  BESSELY: fn('nn', besselY),
  BITAND: bits((a, b) => a & b),
  BITOR: bits((a, b) => a | b),
  BITXOR: bits((a, b) => a ^ b),
  BITLSHIFT: fn('nn', shifted),
  BITRSHIFT: fn('nn', (value, by) => shifted(value, -by)),
  CONVERT: fn('ntt', convert),
  DELTA: fn('nn?', (a, b = 0) => Number(a === b)),
  GESTEP: fn('nn?', (value, step = 0) => Number(value >= step)),
  ERF: fn('nn?', (low, high) => (high === undefined ? erf(low) : erf(high) - erf(low))),
  'ERF.PRECISE': fn('n', erf),
  ERFC: fn('n', erfc),
  'ERFC.PRECISE': fn('n', erfc),
};
