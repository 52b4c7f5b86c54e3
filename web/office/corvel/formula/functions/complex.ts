/*
 * Runs the worksheet functions for complex numbers, which come in and mostly go out as cell text.
 * Each argument passes through read, the arithmetic works on bare pairs of real and imaginary
 * part, and write turns the result into text again. The unit letter travels beside the pairs,
 * because the arithmetic knows nothing of it. The helpers of, ofTwo and ofMany wrap a pair
 * function into that path, while measure returns its plain number without going through write.
 */
import type { CellValue } from '../../model/cell.ts';
import { DIV0, eachValue, fail, isGrid, NUM, numberText, toText, VALUE, type Value } from '../values.ts';
import { type Definition, fn } from './definition.ts';

interface Complex {
  re: number;
  im: number;
  /** The letter that the number is written with; none while it has no such part. */
  unit: string;
}

/**
 * An unsigned number such as "3", "3.", ".5" or "2e-4". Signs are left to COMPLEX, where one may
 * stand without digits before the letter.
 */
const PART = String.raw`(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?`;
/**
 * Both parts are optional, so "3", "-i" and "3+4i" all match. The last one gives "3", "+4" and
 * "i".
 */
const COMPLEX = new RegExp(`^([+-]?${PART})?(?:([+-]?(?:${PART})?)([ij]))?$`, 'i');

function read(value: CellValue): Complex {
  if (typeof value === 'number') return { re: value, im: 0, unit: '' };
  const text = toText(value).trim();
  // The pattern would match an empty text too, but with no groups, and the real part would become
  // NaN.
  if (text === '') return { re: 0, im: 0, unit: '' };
  const [, re, im, unit] = COMPLEX.exec(text) ?? fail(NUM);
  if (unit === undefined) return { re: Number(re), im: 0, unit: '' };
  // The number before the letter may have been taken for the real part.
  const own = im === '' && re !== undefined ? { re: 0, im: Number(re) } : null;
  // For "4i" the first group takes "4" and the second is empty, so the result is re 0 and im 4.
  if (own) return { ...own, unit };
  // A letter with no digits stands for one: "i" gives 1 and "3-i" gives -1.
  return { re: Number(re ?? 0), im: im === '' || im === '+' ? 1 : im === '-' ? -1 : Number(im), unit };
}

function write({ re, im, unit }: Complex): string {
  if (!Number.isFinite(re) || !Number.isFinite(im)) return fail(NUM);
  if (im === 0) return numberText(re);
  // A size of one is left out, so that "i" is written and not "1i". The sign still tells -1 apart.
  const size = Math.abs(im) === 1 ? '' : numberText(Math.abs(im));
  // A plus is needed only after a real part: 3 and 2 give "3+2i", but 0 and 2 give "2i".
  const sign = im < 0 ? '-' : re === 0 ? '' : '+';
  return `${re === 0 ? '' : numberText(re)}${sign}${size}${unit || 'i'}`;
}

type Pair = [re: number, im: number];

const times = ([a, b]: Pair, [c, d]: Pair): Pair => [a * c - b * d, a * d + b * c];
/**
 * Multiplies by the conjugate of the divisor: (1+2i)/(3+4i) has size 25 and gives 0.44 and 0.08.
 * Quotients such as IMTAN and IMSEC rely on the failure for a zero divisor.
 */
const over = ([a, b]: Pair, [c, d]: Pair): Pair => {
  const size = c * c + d * d;
  return size === 0 ? fail(NUM) : [(a * c + b * d) / size, (b * c - a * d) / size];
};
const sin = ([a, b]: Pair): Pair => [Math.sin(a) * Math.cosh(b), Math.cos(a) * Math.sinh(b)];
const cos = ([a, b]: Pair): Pair => [Math.cos(a) * Math.cosh(b), -Math.sin(a) * Math.sinh(b)];
const sinh = ([a, b]: Pair): Pair => [Math.sinh(a) * Math.cos(b), Math.cosh(a) * Math.sin(b)];
const cosh = ([a, b]: Pair): Pair => [Math.cosh(a) * Math.cos(b), Math.sinh(a) * Math.sin(b)];
const log = ([a, b]: Pair): Pair => (a === 0 && b === 0 ? fail(NUM) : [Math.log(Math.hypot(a, b)), Math.atan2(b, a)]);
const scaled = ([a, b]: Pair, by: number): Pair => [a * by, b * by];
const ONE: Pair = [1, 0];

/**
 * Works in polar form: the distance from zero is raised to the exponent and the angle multiplied
 * by it. Zero has no angle of its own, so it is settled first.
 */
function power(value: Pair, exponent: number): Pair {
  const [a, b] = value;
  if (a === 0 && b === 0) return exponent <= 0 ? fail(NUM) : [0, 0];
  const [size, angle] = [Math.hypot(a, b) ** exponent, Math.atan2(b, a) * exponent];
  return [size * Math.cos(angle), size * Math.sin(angle)];
}

/**
 * Gives the root whose real part is not negative; the imaginary part takes the sign of b. For 3+4i
 * the size is 5, which gives 2 and 1.
 */
function root([a, b]: Pair): Pair {
  const size = Math.hypot(a, b);
  const [re, im] = [Math.sqrt((size + a) / 2), Math.sqrt((size - a) / 2)];
  return [re, b < 0 ? -im : im];
}

const of = (work: (value: Pair) => Pair) =>
  fn('v', (value) => {
    const { re, im, unit } = read(value);
    const [a, b] = work([re, im]);
    return write({ re: a, im: b, unit });
  });

const measure = (work: (value: Complex) => number) => fn('v', (value) => work(read(value)));

/**
 * Plain numbers have no letter and mix with either one. With no letter at all the result is empty,
 * and write falls back to "i".
 */
function sameUnit(numbers: readonly Complex[]): string {
  const units = new Set(numbers.map(({ unit }) => unit).filter(Boolean));
  return units.size > 1 ? fail(VALUE) : ([...units][0] ?? '');
}

const ofTwo = (work: (a: Pair, b: Pair) => Pair) =>
  fn('vv', (left, right) => {
    const [a, b] = [read(left), read(right)];
    const [re, im] = work([a.re, a.im], [b.re, b.im]);
    return write({ re, im, unit: sameUnit([a, b]) });
  });

/**
 * The start must leave the other operand unchanged, as it is also the result when there are no
 * numbers: 0 for a sum, 1 for a product.
 */
const ofMany = (start: Pair, work: (a: Pair, b: Pair) => Pair) =>
  fn('r*', (...args: Value[]) => {
    const numbers: Complex[] = [];
    for (const arg of args) {
      // Empty cells of a range are skipped; read as zero, one of them would make a whole product
      // zero.
      if (isGrid(arg)) eachValue(arg, (value) => value !== null && numbers.push(read(value)));
      else numbers.push(read(arg));
    }
    const [re, im] = numbers.reduce<Pair>((total, number) => work(total, [number.re, number.im]), start);
    return write({ re, im, unit: sameUnit(numbers) });
  });

/** Complex numbers, which cells hold as texts. */
export const COMPLEX_NUMBERS: Record<string, Definition> = {
  COMPLEX: fn('nnt?', (re, im, unit = 'i') => (unit === 'i' || unit === 'j' ? write({ re, im, unit }) : fail(VALUE))),
  IMREAL: measure(({ re }) => re),
  IMAGINARY: measure(({ im }) => im),
  IMABS: measure(({ re, im }) => Math.hypot(re, im)),
  IMARGUMENT: measure(({ re, im }) => (re === 0 && im === 0 ? fail(DIV0) : Math.atan2(im, re))),
  IMCONJUGATE: of(([a, b]) => [a, -b]),
  IMSUM: ofMany([0, 0], ([a, b], [c, d]) => [a + c, b + d]),
  IMPRODUCT: ofMany(ONE, times),
  IMSUB: ofTwo(([a, b], [c, d]) => [a - c, b - d]),
  IMDIV: ofTwo(over),
  IMPOWER: fn('vn', (value, exponent) => {
    const { re, im, unit } = read(value);
    const [a, b] = power([re, im], exponent);
    return write({ re: a, im: b, unit });
  }),
  IMSQRT: of(root),
  IMEXP: of(([a, b]) => [Math.exp(a) * Math.cos(b), Math.exp(a) * Math.sin(b)]),
  IMLN: of(log),
  IMLOG10: of((value) => scaled(log(value), Math.LOG10E)),
  IMLOG2: of((value) => scaled(log(value), Math.LOG2E)),
  IMSIN: of(sin),
  IMCOS: of(cos),
  IMTAN: of((value) => over(sin(value), cos(value))),
  IMCOT: of((value) => over(cos(value), sin(value))),
  IMSEC: of((value) => over(ONE, cos(value))),
  IMCSC: of((value) => over(ONE, sin(value))),
  IMSINH: of(sinh),
  IMCOSH: of(cosh),
  IMSECH: of((value) => over(ONE, cosh(value))),
  IMCSCH: of((value) => over(ONE, sinh(value))),
};
