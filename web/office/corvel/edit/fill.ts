import { isDate } from '../../../../src/common/number-formats/format-kind.ts';
import { dateToSerial, serialToParts } from '../../../../src/common/number-formats/serial-dates.ts';
import { copiedFormula } from '../formula/copied-formula.ts';
import { daysInMonth } from '../formula/functions/dates.ts';
import { Cell, type CellValue } from '../model/cell.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';

/** Names that go round, in the languages of the suite, with their short forms. */
function namedSeries(): string[][] {
  return ['en', 'zh-CN'].flatMap((language) =>
    (['long', 'short'] as const).flatMap((length) => {
      const [months, days] = [
        new Intl.DateTimeFormat(language, { month: length, timeZone: 'UTC' }),
        new Intl.DateTimeFormat(language, { weekday: length, timeZone: 'UTC' }),
      ];
      return [
        Array.from({ length: 12 }, (_, month) => months.format(Date.UTC(2024, month, 1))),
        Array.from({ length: 7 }, (_, day) => days.format(Date.UTC(2024, 8, 1 + day))),
      ];
    }),
  );
}

let names: string[][] | undefined;

/** The slope and start of the line that comes nearest to the values. */
function trend(values: readonly number[]): { start: number; step: number } {
  const count = values.length;
  const [middle, mean] = [(count - 1) / 2, values.reduce((sum, value) => sum + value, 0) / count];
  const spread = values.reduce((sum, _, i) => sum + (i - middle) ** 2, 0);
  const step = values.reduce((sum, value, i) => sum + (i - middle) * (value - mean), 0) / (spread || 1);
  return { start: mean - step * middle, step };
}

const clean = (value: number): number => Number(value.toPrecision(15));

/** A series of dates that are all the same day of their months, or the last one, goes on by months. */
function monthly(values: readonly number[], date1904: boolean): ((i: number) => number) | null {
  const dates = values.map((value) => serialToParts(value, date1904));
  const months = dates.map(({ y, m }) => y * 12 + m - 1);
  const [first = 0, second = first] = months;
  const step = second - first;
  const day = Math.max(...dates.map(({ d }) => d));
  const dateIn = (month: number) => {
    const [y, m] = [Math.floor(month / 12), (month % 12) + 1];
    return { y, m, d: Math.min(day, daysInMonth(y, m)) };
  };
  const isMonthly = dates.every(({ d }, i) => months[i] === first + i * step && d === dateIn(first + i * step).d);
  if (step === 0 || !isMonthly) return null;
  const time = (values[0] ?? 0) % 1;
  return (i) => {
    const { y, m, d } = dateIn(first + i * step);
    return dateToSerial(y, m, d, date1904) + time;
  };
}

/** What comes at place `i` of a series that begins with these values; null when they are no series. */
export function seriesOf(
  values: readonly CellValue[],
  { date, date1904 = false }: { date: boolean; date1904?: boolean },
): ((i: number) => CellValue) | null {
  const numbers = values.filter((value) => typeof value === 'number');
  if (numbers.length === values.length && numbers.length > 0) {
    const [only = 0] = numbers;
    // A time without a day goes on by hours.
    if (numbers.length === 1) return date ? (i) => (only < 1 ? clean(only + i / 24) : only + i) : null;
    const byMonths = date ? monthly(numbers, date1904) : null;
    const { start, step } = trend(numbers);
    return byMonths ?? ((i) => clean(start + step * i));
  }
  const texts = values.filter((value) => typeof value === 'string');
  const [first = ''] = texts;
  if (texts.length !== values.length || texts.length === 0) return null;
  names ??= namedSeries();
  const list = names.find((entries) =>
    texts.every((text) => entries.some((name) => name.toLowerCase() === text.toLowerCase())),
  );
  if (list) {
    const places = texts.map((text) => list.findIndex((name) => name.toLowerCase() === text.toLowerCase()));
    const step = texts.length > 1 ? ((places[1] ?? 0) - (places[0] ?? 0) + list.length) % list.length : 1;
    return (i) => list[((((places[0] ?? 0) + step * i) % list.length) + list.length) % list.length] ?? first;
  }
  // "Item 1" is followed by "Item 2". Of a long number, so many digits are counted as are sure to be right.
  const parts = texts.map((text) => /^(.*?)(\d{1,15})(\D*)$/.exec(text));
  const [head] = parts;
  if (!head || parts.some((part) => !part || part[1] !== head[1] || part[3] !== head[3])) return null;
  const { start, step } =
    parts.length > 1 ? trend(parts.map((part) => Number(part?.[2]))) : { start: Number(head[2]), step: 1 };
  const width = head[2]?.startsWith('0') ? head[2].length : 0;
  return (i) => `${head[1]}${String(Math.abs(Math.round(start + step * i))).padStart(width, '0')}${head[3]}`;
}

/**
 * Continues cells over a longer or wider range, as part of a step. Series go on, formulas are filled, and all else repeats;
 * rows that a filter hides stay as they are. `turned` repeats series and continues a single number instead, and `same`
 * repeats everything.
 */
export function fillRange(
  sheet: Sheet,
  from: SheetRange,
  to: SheetRange,
  way: 'series' | 'turned' | 'same' = 'series',
): void {
  if (to.r2 < from.r2 || to.c2 < from.c2) {
    clearBeyond(sheet, from, to);
    return;
  }
  const isDown = to.r1 !== from.r1 || to.r2 !== from.r2;
  const [lines, length] = isDown
    ? [from.c2 - from.c1, from.r2 - from.r1 + 1]
    : [from.r2 - from.r1, from.c2 - from.c1 + 1];
  const [before, after] = isDown ? [from.r1 - to.r1, to.r2 - from.r2] : [from.c1 - to.c1, to.c2 - from.c2];
  for (let line = 0; line <= lines; line++) {
    const place = (i: number) =>
      isDown ? { r: from.r1 + i, c: from.c1 + line } : { r: from.r1 + line, c: from.c1 + i };
    const sources = Array.from({ length }, (_, i) => {
      const { r, c } = place(i);
      return sheet.get(r, c) ?? new Cell(null, sheet.styleNumber(r, c));
    });
    const put = (i: number, value: CellValue | undefined) => {
      const source = sources[((i % length) + length) % length];
      const { r, c } = place(i);
      if (!source || sheet.rows[r]?.filtered) return;
      const cell = new Cell(
        value ?? source.v,
        source.s,
        copiedFormula(source.f, r, c),
        value === undefined ? source.rich : null,
      );
      // A column filled with nothing would be a million cells.
      const isNothing = cell.v === null && !cell.f && !sheet.get(r, c) && cell.s === sheet.styleNumber(r, c);
      if (!isNothing) sheet.put(r, c, cell);
    };
    for (const { start, count, at } of runsOf(sources)) {
      const run = sources.slice(start, start + count);
      const date = run.every((cell) => isDate(sheet.wb.styles.get(cell.s).code));
      const options = { date, date1904: sheet.wb.date1904 };
      const [only] = run;
      const isSingle = run.length === 1 && typeof only?.v === 'number' && !date;
      const single = isSingle && way === 'turned' ? (i: number) => Number(only.v) + i : null;
      const next =
        at === 'formula' || at === 'blank'
          ? null
          : way === 'series'
            ? seriesOf(
                run.map((cell) => cell.v),
                options,
              )
            : single;
      // A run that stands among others goes on in its own places.
      for (let i = -before; i < length + after; i++) {
        if (i >= 0 && i < length) continue;
        const within = ((i % length) + length) % length;
        if (within < start || within >= start + count) continue;
        const round = Math.floor(i / length);
        put(i, next?.(within - start + round * count));
      }
    }
  }
}

type Kind = 'number' | 'text' | 'formula' | 'blank';

function kindOf({ v, f }: Cell): Kind {
  if (f) return 'formula';
  if (typeof v === 'number') return 'number';
  return v === null ? 'blank' : 'text';
}

/** Cells of one kind that lie side by side. */
function runsOf(cells: readonly Cell[]): { start: number; count: number; at: Kind }[] {
  const runs: { start: number; count: number; at: Kind }[] = [];
  for (const [i, cell] of cells.entries()) {
    const last = runs.at(-1);
    if (last?.at === kindOf(cell)) last.count++;
    else runs.push({ start: i, count: 1, at: kindOf(cell) });
  }
  return runs;
}

/** Pulling the handle back into the selection empties what is left out and shows. */
function clearBeyond(sheet: Sheet, from: SheetRange, to: SheetRange): void {
  for (let r = from.r1; r <= from.r2; r++) {
    if (sheet.rows[r]?.filtered) continue;
    for (let c = from.c1; c <= from.c2; c++) {
      const cell = sheet.get(r, c);
      if ((r > to.r2 || c > to.c2) && cell) sheet.put(r, c, new Cell(null, cell.s));
    }
  }
}
