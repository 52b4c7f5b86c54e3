/*
 * Decides which rows of a sheet its filters let through, and keeps the filters themselves. Each
 * column filter is turned into a test on one cell; a row stays visible only if it passes the tests
 * of every filter whose list it is in. Changes go through changeFilter, which writes the new
 * filter to the history and then has applyFilters set the filtered flag of the rows. The same
 * tests serve the menu, where listedValues leaves out the column's own filter so that hidden
 * values can be picked again.
 */
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { isDate } from '../../../../src/common/number-formats/format-kind.ts';
import { general } from '../../../../src/common/number-formats/general.ts';
import { serialToParts } from '../../../../src/common/number-formats/serial-dates.ts';
import { absoluteName } from '../formula/absolute-name.ts';
import { criterion } from '../formula/functions/criteria.ts';
import { areasRead, programOf } from '../formula/program.ts';
import type { Cell, Formula } from '../model/cell.ts';
import { hexOf } from '../model/colors.ts';
import { isInPeriod } from '../model/comparisons.ts';
import { contains, intersection, type SheetRange } from '../model/ranges.ts';
import { shownText } from '../model/shown-text.ts';
import type { AutoFilter, ColumnFilter, DateGroup, FilterCondition, Table } from '../model/tables.ts';
import type { Sheet } from '../model/workbook.ts';
import { setSheetName } from './sheet-names.ts';

/** A filter with the place that it is kept in. */
export interface FilterPlace {
  filter: AutoFilter;
  /**
   * Null for the sheet's own filter. This decides whether changeFilter writes to the sheet or to
   * its tables.
   */
  table: Table | null;
}

/**
 * The sheet's own filter comes first, then those of the tables in their order; filterAt returns
 * the first match.
 */
export function filtersOf(sheet: Sheet): FilterPlace[] {
  return [
    ...(sheet.filter ? [{ filter: sheet.filter, table: null }] : []),
    ...sheet.tables.flatMap((table) => (table.filter ? [{ filter: table.filter, table }] : [])),
  ];
}

/** The filter whose head row has that cell. */
export const filterAt = (sheet: Sheet, r: number, c: number): FilterPlace | undefined =>
  filtersOf(sheet).find(({ filter: { range } }) => r === range.r1 && c >= range.c1 && c <= range.c2);

/** What adds up cells of the list above it is no row of that. */
function isTotal(sheet: Sheet, list: SheetRange, formula: Formula, r: number, c: number): boolean {
  const program = programOf(formula);
  const areas = program ? areasRead(program, sheet.wb, sheet, r, c) : [];
  // The formula has to read cells of this sheet that end above its own row and overlap the list.
  // With a list down to row 10, a sum of rows 3 to 10 in row 11 is a total.
  return areas.some((area) => area.sheet === sheet && area.r2 < r && intersection(area, list) !== null);
}

/** A filter with the rows that were written under its list since. A table has taken them in already. */
export function withNewRows(sheet: Sheet, place: FilterPlace): FilterPlace {
  const { range } = place.filter;
  const others = [...sheet.merges, ...sheet.tables.map((table) => table.range)];
  // A row belongs to the list if something is filled in under its columns, no total stands there,
  // and no merge or table reaches into it.
  const isListed = (r: number) => {
    if (others.some((other) => intersection(other, { ...range, r1: r, r2: r }))) return false;
    let [isFilled, hasTotal] = [false, false];
    sheet.each(r, range.c1, r, range.c2, ({ v, f }, _, c) => {
      isFilled ||= v !== null;
      hasTotal ||= f !== null && isTotal(sheet, range, f, r, c);
    });
    return isFilled && !hasTotal;
  };
  let { r2 } = range;
  // Goes down one row at a time and stops at the first that isn't listed, so rows after a gap stay
  // outside.
  while (!place.table && isListed(r2 + 1)) r2++;
  // If nothing was added, the same place comes back instead of a copy.
  return r2 === range.r2 ? place : { ...place, filter: edited(place.filter, { range: { ...range, r2 } }) };
}

/**
 * True lets the row through. The cell is undefined where the sheet has none, so tests have to cope
 * with that.
 */
type Test = (cell: Cell | undefined, r: number) => boolean;

const OPERATORS: Record<FilterCondition['operator'], string> = {
  equal: '=',
  notEqual: '<>',
  greaterThan: '>',
  lessThan: '<',
  greaterThanOrEqual: '>=',
  lessThanOrEqual: '<=',
};

/**
 * Parts of a date group are matched by position, so this order matters.
 */
const DATE_PARTS = ['y', 'm', 'd', 'H', 'M', 'S'] as const;

const isInGroup = (serial: number, { parts }: DateGroup, date1904: boolean): boolean => {
  const date = serialToParts(serial, date1904);
  // Only the parts that are given are compared: a year alone takes in the whole year, a year and a
  // month that month.
  return parts.every((part, i) => date[DATE_PARTS[i] ?? 'y'] === part);
};

/**
 * Limits such as the top edge or the mean are worked out here, once, and not for each cell. A test
 * is therefore good only for the values present when it was made, and is built anew whenever
 * filters are applied.
 */
function testOf(sheet: Sheet, { r1, r2 }: SheetRange, c: number, filter: ColumnFilter): Test {
  const { date1904 } = sheet.wb;
  // The numbers of the column without its head row; text and blanks don't count towards ranks or
  // averages.
  const numbers = (): number[] => {
    const found: number[] = [];
    sheet.each(r1 + 1, c, r2, c, ({ v }) => {
      if (typeof v === 'number') found.push(v);
    });
    return found;
  };
  switch (filter.type) {
    case 'values': {
      // Both sides are compared in lower case, and the cell's text is trimmed as in listedValues,
      // so an entry ticked in the menu finds its cells again.
      const wanted = new Set(filter.values.map((value) => value.toLowerCase()));
      return (cell, r) => {
        const v = cell?.v ?? null;
        // Blank cells depend on the flag alone and never reach the text comparison.
        if (v === null || v === '') return filter.blanks;
        if (wanted.has(shownText(sheet, r, c, cell).trim().toLowerCase())) return true;
        return typeof v === 'number' && filter.dates.some((group) => isInGroup(v, group, date1904));
      };
    }
    case 'custom': {
      const tests = filter.conditions.map(({ operator, value }) => {
        // A blank operand asks for cells with or without contents.
        if (value.trim() === '') return (v: Cell['v']) => (v === null || v === '') === (operator === 'equal');
        // The operator and the operand are joined into one criterion, such as ">" and "5" into
        // ">5".
        return criterion(OPERATORS[operator] + value, date1904);
      });
      return (cell) => {
        // A missing cell is tested as null, like an empty one.
        const results = tests.map((test) => test(cell?.v ?? null));
        return filter.all ? results.every(Boolean) : results.some(Boolean);
      };
    }
    case 'top': {
      const sorted = numbers().sort((a, b) => (filter.bottom ? a - b : b - a));
      // Percentages round down but leave at least one: 10 percent of 25 numbers is 2, and of 5
      // numbers is 1.
      const count = Math.max(1, filter.percent ? Math.floor((sorted.length * filter.rank) / 100) : filter.rank);
      // Ties with the edge pass. The top 2 of 9, 7, 7 and 3 have their edge at 7, so three rows
      // stay.
      const edge = sorted[Math.min(count, sorted.length) - 1] ?? 0;
      return (cell) => typeof cell?.v === 'number' && (filter.bottom ? cell.v <= edge : cell.v >= edge);
    }
    case 'dynamic': {
      // Names that don't end in "Average" are periods. The fraction is cut off because it is the
      // time of day.
      if (!filter.name.endsWith('Average'))
        return (cell) => typeof cell?.v === 'number' && isInPeriod(Math.floor(cell.v), filter.name, date1904);
      const all = numbers();
      // The 1 avoids a division by zero in a column without numbers. For 2, 4 and 9 the mean is 5;
      // a value equal to the mean is neither above nor below.
      const mean = all.reduce((sum, value) => sum + value, 0) / (all.length || 1);
      return (cell) => typeof cell?.v === 'number' && (filter.name === 'aboveAverage' ? cell.v > mean : cell.v < mean);
    }
    case 'color': {
      // Colours are compared as resolved hex, not as stored.
      const wanted = hexOf(sheet.wb, filter.color);
      return (cell, r) => {
        const { fill, font } = sheet.styleOf(r, c, cell);
        return hexOf(sheet.wb, filter.text ? font.color : 'pattern' in fill ? fill.fg : undefined) === wanted;
      };
    }
    case 'icon':
      // What a rule shows there isn't known here; the file's own choice of rows stays.
      return (_, r) => !sheet.rows[r]?.filtered;
  }
}

/** Hides the rows that any filter of the sheet keeps back, and shows all others again, as part of a step. */
export function applyFilters(sheet: Sheet, old: readonly FilterPlace[] = []): void {
  const now = filtersOf(sheet).map(({ filter }) => ({
    range: filter.range,
    tests: Array.from(filter.columns, ([i, column]) => ({
      c: filter.range.c1 + i,
      test: testOf(sheet, filter.range, filter.range.c1 + i, column),
    })),
  }));
  // The ranges from before are included, so that rows hidden by a filter that is now gone or
  // shorter show again.
  const ranges = [...now.map(({ range }) => range), ...old.map(({ filter }) => filter.range)];
  const rows = new Set<number>();
  for (const { r1, r2 } of ranges) {
    // Stops at the last row the sheet has, but takes in at least the first row under the head. A
    // range down to row 100000 on a sheet of 50 rows costs only 49 steps.
    for (let r = r1 + 1; r <= Math.min(r2, Math.max(r1 + 1, sheet.rows.length - 1)); r++) rows.add(r);
  }
  for (const r of rows) {
    // The collected rows may come from another filter's range, so each filter is asked only about
    // rows of its own list.
    const isHidden = now.some(
      ({ range, tests }) => r > range.r1 && r <= range.r2 && tests.some(({ c, test }) => !test(sheet.get(r, c), r)),
    );
    // Writes only rows whose state changes; a missing row counts as not filtered.
    if ((sheet.rows[r]?.filtered ?? false) !== isHidden) sheet.setRow(r, 'filtered', isHidden);
  }
}

/** Other programs look for the filtered cells under this name, too. */
const FILTERED = '_xlnm._FilterDatabase';

/** Gives a sheet a filter that lets all rows through, as part of a step. */
export function addFilter(sheet: Sheet, range: SheetRange): void {
  sheet.wb.history.set(sheet, 'filter', { range, columns: new Map() });
  setSheetName(sheet, FILTERED, absoluteName(sheet, range), true);
}

/** Puts another filter in the place of one, and brings the rows up to date, as part of a step. */
export function changeFilter(sheet: Sheet, { filter, table }: FilterPlace, next: AutoFilter | null): void {
  const { history } = sheet.wb;
  // Has to be read before the write below, as afterwards the sheet only knows the new filters.
  const old = filtersOf(sheet);
  const record = next && editedFrom(next, filter);
  if (table) {
    // The table is found by identity, so the place must come from the sheet's present tables; an
    // outdated one would match nothing.
    const tables = sheet.tables.map((one) => (one === table ? edited(one, { filter: record }) : one));
    history.set(sheet, 'tables', tables);
  } else {
    // Compared before the write, which replaces the sheet's filter. The range is compared as an
    // object, and withColumn carries it over, so changing a column's filter needn't touch the
    // name.
    const isSame = record?.range === sheet.filter?.range;
    history.set(sheet, 'filter', record);
    if (!isSame) setSheetName(sheet, FILTERED, record && absoluteName(sheet, record.range), true);
  }
  applyFilters(sheet, old);
}

export function withColumn(filter: AutoFilter, i: number, column: ColumnFilter | null): AutoFilter {
  // The map is copied because the old filter is still in use as the state before the step.
  const columns = new Map(filter.columns);
  if (column) columns.set(i, column);
  else columns.delete(i);
  return { ...filter, columns };
}

export interface ListedValue {
  text: string;
  /**
   * The value of the first cell found with this text; sorting goes by it.
   */
  v: Cell['v'];
  isBlank: boolean;
  count: number;
  /**
   * True as soon as one of the rows with this text passes the column's own filter.
   */
  isShown: boolean;
}

/** What stands in a filter's column, in order, among the rows that its other columns let through. */
export function listedValues(sheet: Sheet, { range, columns }: AutoFilter, i: number): ListedValue[] {
  const c = range.c1 + i;
  // The own column is left out, or the values it hides would be missing from the list and couldn't
  // be ticked again.
  const others = Array.from(columns).flatMap(([at, column]) =>
    at === i ? [] : [{ c: range.c1 + at, test: testOf(sheet, range, range.c1 + at, column) }],
  );
  const own = columns.get(i);
  const passes = own && testOf(sheet, range, c, own);
  const found = new Map<string, ListedValue>();
  const last = Math.min(range.r2, sheet.rows.length - 1);
  for (let r = range.r1 + 1; r <= last; r++) {
    if (!others.every((other) => other.test(sheet.get(r, other.c), r))) continue;
    const cell = sheet.get(r, c);
    const isBlank = (cell?.v ?? null) === null || cell?.v === '';
    const text = isBlank ? '' : shownText(sheet, r, c, cell).trim();
    const isShown = !passes || passes(cell, r);
    // Upper and lower case fall together: "Apple" and then "apple" make one entry with the text
    // "Apple" and a count of 2.
    const known = found.get(text.toLowerCase());
    if (known) Object.assign(known, { count: known.count + 1, isShown: known.isShown || isShown });
    else found.set(text.toLowerCase(), { text, isBlank, count: 1, isShown, v: cell?.v ?? null });
  }
  // Numbers come first, then text, then other values.
  const order = (v: Cell['v']) => (typeof v === 'number' ? 0 : typeof v === 'string' ? 1 : 2);
  // Digits within text are compared as numbers, so "item2" comes before "item10".
  const collator = new Intl.Collator(undefined, { numeric: true });
  return [...found.values()].sort((a, b) => {
    // Blanks go last, whatever else is in the list.
    if (a.isBlank !== b.isBlank) return Number(a.isBlank) - Number(b.isBlank);
    if (typeof a.v === 'number' && typeof b.v === 'number') return a.v - b.v;
    return order(a.v) - order(b.v) || collator.compare(a.text, b.text);
  });
}

/** What a column holds, by which the menu offers conditions. */
export function kindOf(sheet: Sheet, { r1, r2 }: SheetRange, c: number): 'number' | 'date' | 'text' {
  const counts = { number: 0, date: 0, text: 0 };
  // Looks at no more than the first 1000 rows under the head, which keeps opening the menu quick
  // on long lists.
  sheet.each(r1 + 1, c, Math.min(r2, r1 + 1000), c, (cell, r) => {
    if (typeof cell.v === 'string') counts.text++;
    else if (typeof cell.v === 'number') counts[isDate(sheet.styleOf(r, c, cell).code) ? 'date' : 'number']++;
  });
  // Dates must outnumber plain numbers but may tie with text. Three dates and three numbers make a
  // number column; an empty column counts as text.
  if (counts.date > counts.number && counts.date >= counts.text) return 'date';
  return counts.number >= counts.text && counts.number > 0 ? 'number' : 'text';
}

/** A condition's operand as files have it. */
export const operandText = (value: number | string): string =>
  typeof value === 'number' ? general(value, 17, true) : value;

/** The cells that a table or a filter around that place covers. */
export function listAt(sheet: Sheet, r: number, c: number): SheetRange | undefined {
  const table = sheet.tables.find(({ range }) => contains(range, r, c));
  // Rows written under the list since are counted in, without changing the stored filter. A table
  // at that place takes precedence.
  const own = sheet.filter && withNewRows(sheet, { filter: sheet.filter, table: null }).filter.range;
  return table?.range ?? (own && contains(own, r, c) ? own : undefined);
}
