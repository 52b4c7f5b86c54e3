/*
 * Pins down how typed text becomes a cell value, how days are counted, and how numbers are written
 * out. Each table row passes one input through `parseInput` or `general` and compares the whole
 * result. The clock is frozen around every test, because dates typed without a year depend on it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fixed, general } from './general.ts';
import { dateToSerial, jsDateToSerial, serialToJSDate, serialToParts } from './serial-dates.ts';
import { parseInput, type TypedInput } from './typed-input.ts';

// `parseDate` takes a missing year from the local clock, so rows such as "1/2" expect 2024.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 5, 1) }));
afterEach(() => void vi.useRealTimers());

/**
 * Expected dates go through `dateToSerial` themselves, so these rows check only the recognition;
 * the counting is checked against literal numbers further down.
 */
const day = (y: number, m: number, d: number, fmt: string) => ({ v: dateToSerial(y, m, d), fmt });

test.each<[typed: string, expected: TypedInput | null]>([
  ['1,234', { v: 1234, fmt: '#,##0' }],
  ['1,23', null],
  ['(5)', { v: -5, fmt: null }],
  ['(-5)', null],
  ['- $ 1,234.5', { v: -1234.5, fmt: '"$"#,##0.00_);[Red]\\("$"#,##0.00\\)' }],
  ['12.5%', { v: 0.125, fmt: '0.0%' }],
  ['1.5e3', { v: 1500, fmt: '0.00E+00' }],
  ['1e3%', null],
  ['1e999', null],
  ['-3 1/4', { v: -3.25, fmt: '# ?/?' }],
  ['1 5/4', null],
  [' true ', { v: true }],
  ['#n/a', { v: { e: '#N/A' } }],
  ['   ', null],
  ['1/2', day(2024, 1, 2, 'd-mmm')],
  ['2/30', day(1930, 2, 1, 'mmm-yy')],
  ['1/2/29', day(2029, 1, 2, 'm/d/yyyy')],
  ['1/2/30', day(1930, 1, 2, 'm/d/yyyy')],
  ['2024-03-15', day(2024, 3, 15, 'm/d/yyyy')],
  ['2023-02-29', null],
  ['15-Mar-99', day(1999, 3, 15, 'd-mmm-yy')],
  ['Sept 5', day(2024, 9, 5, 'd-mmm')],
  ['Feb 45', day(1945, 2, 1, 'mmm-yy')],
  ['March 2020', day(2020, 3, 1, 'mmm-yy')],
  ['Janx 5', null],
  ['1:30 pm', { v: 13.5 / 24, fmt: 'h:mm AM/PM' }],
  ['12 am', { v: 0, fmt: 'h:mm AM/PM' }],
  ['13 pm', null],
  ['10:60', null],
  ['25:00', { v: 25 / 24, fmt: '[h]:mm' }],
  ['3/1/2024 6:00', { v: 45_352.25, fmt: 'm/d/yyyy h:mm' }],
])('%j is recognised', (typed, expected) => {
  // A null in the table means the text is not recognised and comes back exactly as typed, outer
  // spaces included.
  expect(parseInput(typed)).toEqual(expected ?? { v: typed });
});

test('days are counted as spreadsheets do', () => {
  expect([dateToSerial(1900, 1, 1), dateToSerial(1900, 2, 29), dateToSerial(1900, 3, 1)]).toEqual([1, 60, 61]);
  expect([dateToSerial(1904, 1, 1, true), dateToSerial(9999, 12, 31)]).toEqual([0, 2_958_465]);
  expect(serialToParts(0)).toMatchObject({ y: 1900, m: 1, d: 0, wd: 6 });
  expect(serialToParts(60)).toMatchObject({ m: 2, d: 29, wd: 3 });
  // 0.99999999 of a day rounds to 86,400 seconds, which must carry into day 1 instead of showing
  // hour 24.
  expect(serialToParts(0.99999999)).toMatchObject({ days: 1, d: 1, H: 0, S: 0 });
  // The 250 milliseconds survive because `serialToJSDate` keeps three decimals of the seconds.
  const date = new Date(2024, 2, 10, 2, 45, 1, 250);
  expect([serialToJSDate(jsDateToSerial(date)), serialToJSDate(jsDateToSerial(date, true), true)]).toEqual([
    date,
    date,
  ]);
});

test.each<[value: number, expected: string, width?: number, wide?: boolean]>([
  [1_234_567.891, '1234567.891'],
  [12_345_678_901, '12345678901'],
  [123_456_789_012, '1.23457E+11'],
  [0.0001, '0.0001'],
  [0.00001, '1E-05'],
  [0.00001, '0.00001', 11, true],
  [0.0000123456789, '1.23457E-05', 11, true],
  [1 / 3, '0.333333333'],
  [1e100, '1E+100'],
  [-2.5, '-2.5'],
  [999.96, '1000', 5],
  [123_456, '###', 3],
  [Infinity, '#NUM!'],
])('%d shows as %s', (value, expected, width, wide) => {
  expect(general(value, width, wide)).toBe(expected);
});

// 1.005 is stored slightly below its written value, yet must give 1.01. Ties go away from zero,
// and the result carries no sign, as -1.25 shows.
test('rounding goes by the digits that are shown', () => {
  const rounded = [fixed(1.005, 2), fixed(9.995, 2), fixed(2.5, 0), fixed(-1.25, 1), fixed(0.0004, 3), fixed(1e20, 1)];
  expect(rounded).toEqual(['1.01', '10.00', '3', '1.3', '0.000', '100000000000000000000.0']);
});
