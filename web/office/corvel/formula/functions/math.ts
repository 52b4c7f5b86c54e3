/*
 * Worksheet functions for arithmetic, rounding, counting, numerals and matrices, gathered in one
 * table that maps each name to a definition built by `fn`. The string given to `fn` lists the
 * parameters by letter, so the workers mostly deal with plain numbers and spend their code on
 * domains and on binary noise. A value outside a domain leaves through `fail`, which throws
 * instead of returning. The rounding functions share two paths: `roundTo` for decimal places, and
 * `multiple` for steps of any size. The matrix functions read a grid into new arrays, which
 * `eliminate` then overwrites.
 */
import { ROMAN_NUMERALS } from '../../../suite/core/roman-numerals.ts';
import { power } from '../compile.ts';
import { DIV0, fail, gridOf, isError, type Grid, Matrix, NUM, toNumber, VALUE, type Value } from '../values.ts';
import { type Definition, fn } from './definition.ts';
import { numbersIn } from './sums.ts';

/** Rounds the decimal digits that people see, not the binary ones behind them. */
export function roundTo(value: number, digits: number, round: (value: number) => number): number {
  // Digits lose their fraction, so 2.9 means 2 places. Beyond 300 places either way the shifted
  // exponent could leave the range of a double, so the value comes back as it is.
  const places = Math.trunc(digits);
  if (!Number.isFinite(value) || Math.abs(places) > 300) return value;
  // Moves the decimal point in the written number instead of multiplying, which would bring in
  // binary error: 1.005 becomes `1.005e2`, exactly 100.5, while 1.005 * 100 gives
  // 100.49999999999999. The split also copes with numbers that already print with an exponent,
  // such as 1e-7.
  const shift = (number: number, by: number) => {
    const [mantissa = '0', exponent = '0'] = String(number).split('e');
    return Number(`${mantissa}e${Number(exponent) + by}`);
  };
  // With 2 digits and `away`, 1.005 goes to 100.5, then 101, then 1.01. Negative digits round
  // before the point: 1250 with -2 goes to 12.5, 13 and 1300.
  return shift(round(shift(Number(value.toPrecision(15)), places)), -places);
}

/**
 * `Math.round` takes halves towards plus infinity, so the sign is put aside first: -2.5 gives -3,
 * not -2.
 */
const away = (value: number) => Math.sign(value) * Math.round(Math.abs(value));
const up = (value: number) => Math.sign(value) * Math.ceil(Math.abs(value));
const down = (value: number) => Math.trunc(value);
/**
 * Turns overflow and NaN into an error, so that neither reaches a cell as a number.
 */
const checked = (value: number) => (Number.isFinite(value) ? value : fail(NUM));
/**
 * Fifteen significant digits drop the binary tail: 0.1 + 0.2 becomes 0.3.
 */
const clean = (value: number) => Number(value.toPrecision(15));

/** As `clean`, but of a number so long that its visible digits end before the point, the decimals count too. */
function visible(value: number): number {
  // 2.9999999999999996 is seen as 3. But 1234567890123456 would be seen as 1234567890123460, which
  // is 4 off, so it stays as it is.
  const seen = clean(value);
  return Math.abs(seen - value) < 0.1 ? seen : value;
}

function modulo(x: number, by: number): number {
  // The quotient goes through `visible` before the floor, or 0.3 / 0.1 would count as 2 whole
  // steps instead of 3.
  if (!Number.isSafeInteger(x) || !Number.isSafeInteger(by)) return clean(x - by * Math.floor(visible(x / by)));
  // Check digits are taken of numbers with more digits than a quotient can hold.
  const rest = x % by;
  // The operator `%` takes the sign of `x`, but the result must take the sign of `by`: -7 and 3
  // leave -1, which becomes 2. The test for zero comes first because an exact multiple needs no
  // correction, and it also turns -0 into 0.
  return rest === 0 ? 0 : rest < 0 === by < 0 ? rest : rest + by;
}

/** The next multiple in one direction; the quotient is rounded to its visible digits first. */
function multiple(value: number, step: number, round: (value: number) => number): number {
  // A step of zero gives 0 rather than a division by zero. Flooring 0.3 to steps of 0.1 sees a
  // quotient of 3 and gives 0.3; with the raw quotient it would give 0.2.
  return step === 0 ? 0 : clean(round(visible(value / step)) * step);
}

function factorial(n: number): number {
  // 170! is the last factorial that fits a double. The test comes before truncation, so 170.5
  // fails although 169.5 counts as 169.
  if (n < 0 || n > 170) return fail(NUM);
  let product = 1;
  for (let i = 2; i <= Math.trunc(n); i++) product *= i;
  return product;
}

export function combinations(n: number, k: number): number {
  const [total, chosen] = [Math.trunc(n), Math.trunc(k)];
  if (total < 0 || chosen < 0 || chosen > total) return fail(NUM);
  let result = 1;
  // Uses the smaller of the two symmetric choices to keep the loop short. After step i the result
  // is the count for i chosen, so multiplying before dividing keeps it whole: 5 over 2 goes 5,
  // then 5 * 4 / 2 = 10. The loop stops at Infinity, which `checked` then reports.
  for (let i = 1; i <= Math.min(chosen, total - chosen) && result < Infinity; i++)
    result = (result * (total - i + 1)) / i;
  return checked(Math.round(result));
}

/**
 * Euclid's algorithm: 12 and 18 go to (18, 12), (12, 6), (6, 0) and give 6. A zero on either side
 * gives back the other number, which is why GCD can start its reduction from 0.
 */
const divisor = (a: number, b: number): number => (b === 0 ? a : divisor(b, a % b));

function whole(args: Value[]): number[] {
  // One negative number fails the entire call; fractions are cut off.
  return numbersIn(args).map((number) => (number < 0 ? fail(NUM) : Math.trunc(number)));
}

/**
 * Each entry holds only the pairs that its form adds to those of the lower forms.
 */
const ROMAN: (typeof ROMAN_NUMERALS)[] = [
  ROMAN_NUMERALS,
  [
    [950, 'LM'],
    [450, 'LD'],
    [95, 'VC'],
    [45, 'VL'],
  ],
  [
    [990, 'XM'],
    [490, 'XD'],
    [99, 'IC'],
    [49, 'IL'],
  ],
  [
    [995, 'VM'],
    [495, 'VD'],
  ],
  [
    [999, 'IM'],
    [499, 'ID'],
  ],
];

/** Higher forms are shorter, and allow more to be taken away. */
function roman(value: number, form: number): string {
  if (value < 0 || value > 3999) return fail(VALUE);
  // Takes the pairs of all forms up to the one asked for. They must be sorted from large to small,
  // because the loop below takes the first size that fits. For 499, form 4 matches ID at once,
  // while form 3 takes VD for 495 and still has 4 to write.
  const steps = ROMAN.slice(0, Math.trunc(form) + 1)
    .flat()
    .sort(([a], [b]) => b - a);
  let [rest, text] = [Math.trunc(value), ''];
  for (const [size, letters] of steps) {
    while (rest >= size) {
      rest -= size;
      text += letters;
    }
  }
  return text;
}

function arabic(text: string): number {
  // Either case, surrounding blanks and a leading minus are accepted. Blank text matches with no
  // letters and gives 0.
  const [, minus, letters = ''] = /^\s*(-?)([MDCLXVI]*)\s*$/i.exec(text) ?? fail(VALUE);
  const values = Array.from(
    letters.toUpperCase(),
    (letter) => ({ M: 1000, D: 500, C: 100, L: 50, X: 10, V: 5, I: 1 })[letter] ?? 0,
  );
  // A letter before a larger one is subtracted: MCMXC is 1000 - 100 + 1000 - 10 + 100 = 1990. The
  // order of letters isn't checked, so the shorter forms that `roman` writes can be read back too.
  const total = values.reduce((sum, value, i) => sum + (value < (values[i + 1] ?? 0) ? -value : value), 0);
  return minus ? -total : total;
}

/* ---------------------------------------------------------------- matrices */

function numericRows(grid: Grid): number[][] {
  return Array.from({ length: grid.height }, (_, r) =>
    Array.from({ length: grid.width }, (_cell, c) => {
      // An error in a cell is passed on as that same error; anything else that isn't a number
      // gives VALUE.
      const value = grid.get(r, c);
      if (isError(value)) return fail(value);
      return typeof value === 'number' ? value : fail(VALUE);
    }),
  );
}

/** Solves by elimination. Gives the determinant, and turns `right` into the solution. */
function eliminate(rows: number[][], right: number[][] = []): number {
  const size = rows.length;
  let determinant = 1;
  for (let i = 0; i < size; i++) {
    let pivot = i;
    // Picks the largest entry left in the column, since dividing by a small one would magnify
    // rounding errors.
    for (let r = i + 1; r < size; r++) if (Math.abs(rows[r]?.[i] ?? 0) > Math.abs(rows[pivot]?.[i] ?? 0)) pivot = r;
    const [row, other] = [rows[pivot] ?? [], rows[i] ?? []];
    const lead = row[i] ?? 0;
    // No usable pivot means the matrix is singular. Both arrays are left half worked, so callers
    // must check for 0 before they use `right`.
    if (lead === 0) return 0;
    if (pivot !== i) {
      [rows[i], rows[pivot]] = [row, other];
      [right[i], right[pivot]] = [right[pivot] ?? [], right[i] ?? []];
      // Swapping two rows flips the sign. For rows (0, 2) and (3, 4) the swap gives -1, and the
      // pivots 3 and 2 make it -6.
      determinant = -determinant;
    }
    determinant *= lead;
    // Clears the column above the pivot as well as below, so no substitution backwards is needed
    // afterwards.
    for (let r = 0; r < size; r++) {
      if (r === i) continue;
      const factor = (rows[r]?.[i] ?? 0) / lead;
      if (factor === 0) continue;
      rows[r] = (rows[r] ?? []).map((value, c) => value - factor * (row[c] ?? 0));
      right[r] = (right[r] ?? []).map((value, c) => value - factor * (right[i]?.[c] ?? 0));
    }
  }
  // Only the diagonal is left in `rows`, so one division per row finishes the solution.
  for (let i = 0; i < size; i++) right[i] = (right[i] ?? []).map((value) => value / (rows[i]?.[i] ?? 1));
  return determinant;
}

function square(value: Value): number[][] {
  const rows = numericRows(gridOf(value));
  return rows.length === rows[0]?.length ? rows : fail(VALUE);
}

export function invert(rows: number[][]): number[][] | null {
  // With the unit matrix on the right side, the solution is the inverse. The entries of `rows` are
  // replaced on the way, so a caller that still needs them must pass a copy.
  const unit = rows.map((_, r) => rows.map((_row, c) => (r === c ? 1 : 0)));
  return eliminate(rows, unit) === 0 ? null : unit;
}

function inverse(value: Value): Matrix {
  const rows = invert(square(value));
  return rows ? new Matrix(rows) : fail(NUM);
}

function product(a: Value, b: Value): Matrix {
  const [left, right] = [numericRows(gridOf(a)), numericRows(gridOf(b))];
  // The width of the left matrix must equal the height of the right one.
  if (left[0]?.length !== right.length) return fail(VALUE);
  return Matrix.build(left.length, right[0]?.length ?? 0, (r, c) =>
    (left[r] ?? []).reduce((sum, value, i) => sum + value * (right[i]?.[c] ?? 0), 0),
  );
}

/**
 * For functions of one number whose domain needs no test of its own: the arc cosine of 2 is NaN,
 * and `checked` makes that NUM.
 */
const real = (work: (value: number) => number) => fn('n', (value) => checked(work(value)));

/** Arithmetic, rounding, angles and matrices. */
export const MATH: Record<string, Definition> = {
  ABS: real(Math.abs),
  ACOS: real(Math.acos),
  ACOSH: real(Math.acosh),
  ACOT: real((x) => Math.PI / 2 - Math.atan(x)),
  ACOTH: real((x) => Math.atanh(1 / x)),
  ASIN: real(Math.asin),
  ASINH: real(Math.asinh),
  ATAN: real(Math.atan),
  ATAN2: fn('nn', (x, y) => (x === 0 && y === 0 ? fail(DIV0) : Math.atan2(y, x))),
  ATANH: real(Math.atanh),
  COS: real(Math.cos),
  COSH: real(Math.cosh),
  COT: fn('n', (x) => (x === 0 ? fail(DIV0) : 1 / Math.tan(x))),
  COTH: fn('n', (x) => (x === 0 ? fail(DIV0) : 1 / Math.tanh(x))),
  CSC: fn('n', (x) => (x === 0 ? fail(DIV0) : 1 / Math.sin(x))),
  CSCH: fn('n', (x) => (x === 0 ? fail(DIV0) : 1 / Math.sinh(x))),
  SEC: real((x) => 1 / Math.cos(x)),
  SECH: real((x) => 1 / Math.cosh(x)),
  SIN: real(Math.sin),
  SINH: real(Math.sinh),
  TAN: real(Math.tan),
  TANH: real(Math.tanh),
  DEGREES: real((x) => (x * 180) / Math.PI),
  RADIANS: real((x) => (x * Math.PI) / 180),
  PI: fn('', () => Math.PI),

  EXP: real(Math.exp),
  LN: fn('n', (x) => (x <= 0 ? fail(NUM) : Math.log(x))),
  LOG: fn('nn?', (x, base = 10) => {
    if (x <= 0 || base <= 0) return fail(NUM);
    // Base 1 would divide by a logarithm of zero. Bases 10 and 2 have their own functions because
    // a quotient of natural logarithms can miss whole results: for 1000 in base 10 it gives
    // 2.9999999999999996.
    return base === 1
      ? fail(DIV0)
      : base === 10
        ? Math.log10(x)
        : base === 2
          ? Math.log2(x)
          : clean(Math.log(x) / Math.log(base));
  }),
  LOG10: fn('n', (x) => (x <= 0 ? fail(NUM) : Math.log10(x))),
  POWER: fn('nn', power),
  SQRT: fn('n', (x) => (x < 0 ? fail(NUM) : Math.sqrt(x))),
  SQRTPI: fn('n', (x) => (x < 0 ? fail(NUM) : Math.sqrt(x * Math.PI))),
  SIGN: real(Math.sign),

  ROUND: fn('nn', (x, digits) => roundTo(x, digits, away)),
  ROUNDUP: fn('nn', (x, digits) => roundTo(x, digits, up)),
  ROUNDDOWN: fn('nn', (x, digits) => roundTo(x, digits, down)),
  TRUNC: fn('nn?', (x, digits = 0) => roundTo(x, digits, down)),
  INT: real((x) => Math.floor(visible(x))),
  EVEN: real((x) => Math.sign(x) * Math.ceil(Math.abs(x) / 2) * 2),
  ODD: real((x) => (x === 0 ? 1 : Math.sign(x) * (Math.ceil((Math.abs(x) - 1) / 2) * 2 + 1))),
  MROUND: fn('nn', (x, step) => (x * step < 0 ? fail(NUM) : multiple(x, step, away))),
  CEILING: fn('nn', (x, step) => (x > 0 && step < 0 ? fail(NUM) : multiple(x, step, Math.ceil))),
  FLOOR: fn('nn', (x, step) => {
    if (x > 0 && step < 0) return fail(NUM);
    // A zero step is an error here unless the number is zero as well, in which case `multiple`
    // gives 0.
    return step === 0 && x !== 0 ? fail(DIV0) : multiple(x, step, Math.floor);
  }),
  'CEILING.MATH': fn('nn?n?', (x, step = 1, outward = 0) =>
    multiple(x, Math.abs(step), x < 0 && outward !== 0 ? Math.floor : Math.ceil),
  ),
  'FLOOR.MATH': fn('nn?n?', (x, step = 1, inward = 0) =>
    multiple(x, Math.abs(step), x < 0 && inward !== 0 ? Math.ceil : Math.floor),
  ),
  'CEILING.PRECISE': fn('nn?', (x, step = 1) => multiple(x, Math.abs(step), Math.ceil)),
  'FLOOR.PRECISE': fn('nn?', (x, step = 1) => multiple(x, Math.abs(step), Math.floor)),
  'ISO.CEILING': fn('nn?', (x, step = 1) => multiple(x, Math.abs(step), Math.ceil)),
  'ECMA.CEILING': fn('nn', (x, step) => multiple(x, step, Math.ceil)),

  MOD: fn('nn', (x, by) => (by === 0 ? fail(DIV0) : modulo(x, by))),
  QUOTIENT: fn('nn', (x, by) => (by === 0 ? fail(DIV0) : Math.trunc(x / by))),
  GCD: fn('a*', (...args) => whole(args).reduce(divisor, 0)),
  LCM: fn('a*', (...args) => whole(args).reduce((a, b) => (a === 0 || b === 0 ? 0 : (a / divisor(a, b)) * b), 1)),
  FACT: fn('n', factorial),
  FACTDOUBLE: fn('n', (n) => {
    if (n < -1) return fail(NUM);
    let result = 1;
    // Steps down by two: 7 gives 7 * 5 * 3 = 105. For -1, 0 and 1 the loop doesn't run and the
    // result is 1.
    for (let i = Math.trunc(n); i > 1 && result < Infinity; i -= 2) result *= i;
    return checked(result);
  }),
  COMBIN: fn('nn', combinations),
  COMBINA: fn('nn', (n, k) => (n === 0 && k === 0 ? 1 : combinations(n + k - 1, k))),
  PERMUT: fn('nn', (n, k) => {
    if (n <= 0 || k < 0 || n < k) return fail(NUM);
    let result = 1;
    // Multiplies k factors downwards from n: 5 and 2 give 5 * 4 = 20, and a k of 0 gives 1.
    for (let i = 0; i < Math.trunc(k) && result < Infinity; i++) result *= Math.trunc(n) - i;
    return checked(result);
  }),
  PERMUTATIONA: fn('nn', (n, k) => (n < 0 || k < 0 ? fail(NUM) : Math.trunc(n) ** Math.trunc(k))),
  MULTINOMIAL: fn('a*', (...args) => {
    let [total, result] = [0, 1];
    // Builds the result from combinations, so the factorial of the total is never needed: 2, 3 and
    // 4 give 1 * 10 * 126 = 1260.
    for (const count of whole(args)) {
      total += count;
      result *= combinations(total, count);
    }
    return result;
  }),

  ROMAN: fn('nv?', (value, form = 0) => roman(value, typeof form === 'boolean' ? (form ? 0 : 4) : toNumber(form))),
  ARABIC: fn('t', arabic),
  BASE: fn('nnn?', (value, radix, length = 0) =>
    value < 0 || radix < 2 || radix > 36
      ? fail(NUM)
      : Math.trunc(value).toString(radix).toUpperCase().padStart(length, '0'),
  ),
  DECIMAL: fn('tn', (text, radix) => {
    const number = Number.parseInt(text, radix);
    return Number.isNaN(number) ? fail(NUM) : number;
  }),

  RAND: fn('', () => Math.random(), { volatile: true }),
  RANDBETWEEN: fn(
    'nn',
    (low, high) =>
      low > high ? fail(NUM) : Math.ceil(low) + Math.floor(Math.random() * (Math.floor(high) - Math.ceil(low) + 1)),
    { volatile: true },
  ),
  RANDARRAY: fn(
    'n?n?n?n?b?',
    (rows = 1, columns = 1, low = 0, high = 1, integers = false) =>
      Matrix.build(rows, columns, () =>
        integers ? low + Math.floor(Math.random() * (high - low + 1)) : low + Math.random() * (high - low),
      ),
    { volatile: true },
  ),

  MDETERM: fn('a', (matrix) => eliminate(square(matrix))),
  MINVERSE: fn('a', inverse),
  MMULT: fn('aa', product),
  MUNIT: fn('n', (size) => Matrix.build(size, size, (r, c) => (r === c ? 1 : 0))),
};
