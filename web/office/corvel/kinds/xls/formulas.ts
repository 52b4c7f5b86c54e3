/*
 * Writes out the text of a formula that is stored as tokens in postfix order. Operands push text,
 * and operators and functions replace their arguments on the stack with the joined text, so 1, 2
 * and a plus become 1+2. Every token must be stepped over by its exact length, as the next is
 * found by that alone. An unknown token, function or sheet gives null for the whole formula
 * instead of a text that is partly wrong.
 */
import { absoluteName } from '../../formula/absolute-name.ts';
import { columnName } from '../../model/ranges.ts';
import type { Sheet } from '../../model/workbook.ts';
import { charsAt, f64, u16, u8 } from './records.ts';

/** Operators from the third token on. */
const OPERATORS = ['+', '-', '*', '/', '^', '&', '<', '<=', '=', '>=', '>', '<>', ' ', ',', ':'];
const ERRORS: Record<number, string> = {
  0x00: '#NULL!',
  0x07: '#DIV/0!',
  0x0f: '#VALUE!',
  0x17: '#REF!',
  0x1d: '#NAME?',
  0x24: '#NUM!',
  0x2a: '#N/A',
};

/** Functions by their numbers; behind the slash, how many arguments those have that always have as many. */
const FUNCTIONS = new Map(
  (
    '0 COUNT 1 IF 2 ISNA/1 3 ISERROR/1 4 SUM 5 AVERAGE 6 MIN 7 MAX 8 ROW 9 COLUMN 10 NA/0 11 NPV 12 STDEV ' +
    '13 DOLLAR 14 FIXED 15 SIN/1 16 COS/1 17 TAN/1 18 ATAN/1 19 PI/0 20 SQRT/1 21 EXP/1 22 LN/1 23 LOG10/1 ' +
    '24 ABS/1 25 INT/1 26 SIGN/1 27 ROUND/2 28 LOOKUP 29 INDEX 30 REPT/2 31 MID/3 32 LEN/1 33 VALUE/1 34 TRUE/0 ' +
    '35 FALSE/0 36 AND 37 OR 38 NOT/1 39 MOD/2 40 DCOUNT/3 41 DSUM/3 42 DAVERAGE/3 43 DMIN/3 44 DMAX/3 ' +
    '45 DSTDEV/3 46 VAR 47 DVAR/3 48 TEXT/2 49 LINEST 50 TREND 51 LOGEST 52 GROWTH 56 PV 57 FV 58 NPER 59 PMT ' +
    '60 RATE 61 MIRR/3 62 IRR 63 RAND/0 64 MATCH 65 DATE/3 66 TIME/3 67 DAY/1 68 MONTH/1 69 YEAR/1 70 WEEKDAY ' +
    '71 HOUR/1 72 MINUTE/1 73 SECOND/1 74 NOW/0 75 AREAS/1 76 ROWS/1 77 COLUMNS/1 78 OFFSET 82 SEARCH ' +
    '83 TRANSPOSE/1 86 TYPE/1 97 ATAN2/2 98 ASIN/1 99 ACOS/1 100 CHOOSE 101 HLOOKUP 102 VLOOKUP 105 ISREF/1 ' +
    '109 LOG 111 CHAR/1 112 LOWER/1 113 UPPER/1 114 PROPER/1 115 LEFT 116 RIGHT 117 EXACT/2 118 TRIM/1 ' +
    '119 REPLACE/4 120 SUBSTITUTE 121 CODE/1 124 FIND 125 CELL 126 ISERR/1 127 ISTEXT/1 128 ISNUMBER/1 ' +
    '129 ISBLANK/1 130 T/1 131 N/1 140 DATEVALUE/1 141 TIMEVALUE/1 142 SLN/3 143 SYD/4 144 DDB 148 INDIRECT ' +
    '162 CLEAN/1 163 MDETERM/1 164 MINVERSE/1 165 MMULT/2 167 IPMT 168 PPMT 169 COUNTA 183 PRODUCT 184 FACT/1 ' +
    '189 DPRODUCT/3 190 ISNONTEXT/1 193 STDEVP 194 VARP 195 DSTDEVP/3 196 DVARP/3 197 TRUNC 198 ISLOGICAL/1 ' +
    '199 DCOUNTA/3 212 ROUNDUP/2 213 ROUNDDOWN/2 216 RANK 219 ADDRESS 220 DAYS360 221 TODAY/0 222 VDB 227 MEDIAN ' +
    '228 SUMPRODUCT 229 SINH/1 230 COSH/1 231 TANH/1 232 ASINH/1 233 ACOSH/1 234 ATANH/1 235 DGET/3 244 INFO/1 ' +
    '247 DB 252 FREQUENCY/2 261 ERROR.TYPE/1 269 AVEDEV 270 BETADIST 271 GAMMALN/1 272 BETAINV 273 BINOMDIST/4 ' +
    '274 CHIDIST/2 275 CHIINV/2 276 COMBIN/2 277 CONFIDENCE/3 278 CRITBINOM/3 279 EVEN/1 280 EXPONDIST/3 ' +
    '281 FDIST/3 282 FINV/3 283 FISHER/1 284 FISHERINV/1 285 FLOOR/2 286 GAMMADIST/4 287 GAMMAINV/3 288 CEILING/2 ' +
    '289 HYPGEOMDIST/4 290 LOGNORMDIST/3 291 LOGINV/3 292 NEGBINOMDIST/3 293 NORMDIST/4 294 NORMSDIST/1 ' +
    '295 NORMINV/3 296 NORMSINV/1 297 STANDARDIZE/3 298 ODD/1 299 PERMUT/2 300 POISSON/3 301 TDIST/3 ' +
    '302 WEIBULL/4 303 SUMXMY2/2 304 SUMX2MY2/2 305 SUMX2PY2/2 306 CHITEST/2 307 CORREL/2 308 COVAR/2 ' +
    '309 FORECAST/3 310 FTEST/2 311 INTERCEPT/2 312 PEARSON/2 313 RSQ/2 314 STEYX/2 315 SLOPE/2 316 TTEST/4 ' +
    '317 PROB 318 DEVSQ 319 GEOMEAN 320 HARMEAN 321 SUMSQ 322 KURT 323 SKEW 324 ZTEST 325 LARGE/2 326 SMALL/2 ' +
    '327 QUARTILE/2 328 PERCENTILE/2 329 PERCENTRANK 330 MODE 331 TRIMMEAN/2 332 TINV/2 336 CONCATENATE ' +
    '337 POWER/2 342 RADIANS/1 343 DEGREES/1 344 SUBTOTAL 345 SUMIF 346 COUNTIF/2 347 COUNTBLANK/1 350 ISPMT/4 ' +
    '351 DATEDIF/3 354 ROMAN 359 HYPERLINK 361 AVERAGEA 362 MAXA 363 MINA 364 STDEVPA 365 VARPA 366 STDEVA ' +
    '367 VARA'
  )
    .matchAll(/(\d+) ([A-Z][A-Z\d.]*)(?:\/(\d))?/g)
    .map(([, number, name = '', count]) => [Number(number), { name, count }] as const),
);

/**
 * Rows and columns count from 0. They matter for the tokens that store distances instead of
 * addresses.
 */
export interface FormulaPlace {
  /** The cell that the formula is written for. */
  r: number;
  c: number;
  /** The sheet that a reference of the file leads to. */
  sheetOf: (link: number) => Sheet | undefined;
}

/** Formulas of the old kind are lists of what is put on a stack and taken from there. Null for one that says more than is known here. */
export function formulaText(data: DataView, start: number, length: number, place: FormulaPlace): string | null {
  const stack: string[] = [];
  const end = Math.min(start + length, data.byteLength);
  // The column's two top bits say which parts are relative and go without a dollar sign. With
  // isNear, relative parts are distances that wrap around the sheet: from row index 4, a row of
  // 0xfffe gives (4 + 65534) & 0xffff = 2, written as row 3.
  const corner = (row: number, column: number, isNear: boolean): string => {
    const [freeRow, freeColumn] = [(column & 0x8000) !== 0, (column & 0x4000) !== 0];
    const r = isNear && freeRow ? (place.r + row) & 0xffff : row;
    const c = isNear && freeColumn ? (place.c + (column & 0xff)) & 0xff : column & 0xff;
    return `${freeColumn ? '' : '$'}${columnName(c)}${freeRow ? '' : '$'}${r + 1}`;
  };
  // Takes the last arguments in the order they were pushed. The check for 0 is needed because
  // splice(-0) would empty the whole stack.
  const call = (name: string, count: number) =>
    stack.push(`${name}(${count > 0 ? stack.splice(-count).join(',') : ''})`);

  for (let at = start; at < end;) {
    const token = u8(data, at);
    // The same token has three numbers, by what is wanted of its result.
    const kind = token > 0x3f ? (token & 0x1f) | 0x20 : token;
    at++;
    // Kind 3 is the plus and 0x11 the colon. Numbers outside that span find nothing and go on to
    // the branches below.
    const operator = OPERATORS[kind - 3];
    if (operator !== undefined) {
      // The right operand was pushed last, so the pair is already in reading order. No brackets
      // are added here, since the formula stores its own as token 0x15.
      const [a = '', b = ''] = stack.splice(-2);
      stack.push(a + operator + b);
    } else if (kind === 0x12 || kind === 0x13) stack.push((kind === 0x12 ? '+' : '-') + (stack.pop() ?? ''));
    else if (kind === 0x14) stack.push(`${stack.pop() ?? ''}%`);
    else if (kind === 0x15) stack.push(`(${stack.pop() ?? ''})`);
    else if (kind === 0x16) stack.push('');
    else if (kind === 0x17) {
      // Quotes inside a text are doubled, as formulas write them.
      const [count, flags] = [u8(data, at), u8(data, at + 1)];
      stack.push(`"${charsAt(data, at + 2, count, flags).replaceAll('"', '""')}"`);
      at += 2 + count * (flags & 1 ? 2 : 1);
    } else if (kind === 0x19) {
      // Most of these tokens leave no text and are just stepped over, but 0x10 stands for a SUM of
      // one argument.
      const flags = u8(data, at);
      if (flags & 0x10) call('SUM', 1);
      // With flag 4 a table follows, whose length depends on its count: 3 entries make 5 + 3 * 2 =
      // 11 bytes.
      at += flags & 4 ? 5 + u16(data, at + 1) * 2 : 3;
    } else if (kind === 0x1c) stack.push(ERRORS[u8(data, at++)] ?? '#VALUE!');
    else if (kind === 0x1d) stack.push(u8(data, at++) ? 'TRUE' : 'FALSE');
    else if (kind === 0x1e) {
      stack.push(String(u16(data, at)));
      at += 2;
    } else if (kind === 0x1f) {
      stack.push(String(f64(data, at)));
      at += 8;
    } else if (kind === 0x21 || kind === 0x22) {
      // The free form has a byte with the number of arguments before the function's number; the
      // other form relies on the count in FUNCTIONS.
      const isFree = kind === 0x22;
      const known = FUNCTIONS.get(u16(data, at + Number(isFree)) & 0x7fff);
      // Without a listed count it is unknown how much to take from the stack, and the call would
      // come out with no arguments.
      if (!known || (!isFree && known.count === undefined)) return null;
      call(known.name, isFree ? u8(data, at) & 0x7f : Number(known.count));
      at += isFree ? 3 : 2;
    } else if (kind === 0x24 || kind === 0x2c) {
      stack.push(corner(u16(data, at), u16(data, at + 2), kind === 0x2c));
      at += 4;
    } else if (kind === 0x25 || kind === 0x2d) {
      const isNear = kind === 0x2d;
      // Both rows come before both columns, so the corners have to be put together crosswise.
      const [r1, r2, c1, c2] = [0, 2, 4, 6].map((i) => u16(data, at + i)) as [number, number, number, number];
      stack.push(`${corner(r1, c1, isNear)}:${corner(r2, c2, isNear)}`);
      at += 8;
    } else if (kind === 0x29) at += 2;
    else if (kind === 0x26) at += 6;
    else if (kind === 0x3a || kind === 0x3b) {
      const sheet = place.sheetOf(u16(data, at));
      if (!sheet) return null;
      // For a single cell the second number is its column, for a range its last row. The column's
      // upper bits are cut off, as absoluteName takes plain numbers.
      const [r1, second, third, fourth] = [2, 4, 6, 8].map((i) => u16(data, at + i)) as [
        number,
        number,
        number,
        number,
      ];
      const isOne = kind === 0x3a;
      const range = isOne
        ? { r1, r2: r1, c1: second & 0xff, c2: second & 0xff }
        : { r1, r2: second, c1: third & 0xff, c2: fourth & 0xff };
      stack.push(absoluteName(sheet, range));
      // Two bytes for the sheet, then four for a cell or eight for a range.
      at += isOne ? 6 : 10;
    } else return null;
  }
  // A sound formula leaves exactly one text. None, or several, means that the tokens didn't add
  // up, so nothing is given back.
  return stack.length === 1 ? (stack[0] ?? null) : null;
}
