/*
 * Builds a new workbook with a single sheet from a chart's data, and tells where on that sheet
 * each series stands. chartWorkbook lays the data out through tableOf, turns the grid into sheet
 * XML and zips it with the few parts a workbook needs. refsIn works out the references from the
 * chart alone, without looking at the grid, so its count of columns has to follow the order used
 * in tableOf, and both it and the workbook XML rely on the name Sheet1.
 */
import { storedZip } from '../../../../../src/common/stored-zip.ts';
import { escapeXml } from '../../../../../src/common/xml.ts';
import { columnName } from '../../package/cell-names.ts';
import { NS } from '../../package/namespaces.ts';
import type { Bytes } from '../../package/zip.ts';
import type { ChartRecord } from '../model.ts';

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

type Value = string | number | null;

/** What stands at the points. Names that are numbers with a format, such as dates, stay numbers. */
export const namesOf = ({ cats, catFormat }: ChartRecord): readonly Value[] =>
  cats.map((name) => (catFormat && name.trim() !== '' && Number.isFinite(Number(name)) ? Number(name) : name));

/** The chart's data as a table: categories in the first column, then a column for each list of values. */
export function tableOf(chart: ChartRecord): Value[][] {
  const { series } = chart;
  // A series takes one to three neighbouring columns, in the order x values, values, sizes. refsIn
  // counts on this order.
  const lists = series.flatMap(({ name, vals, xs, sizes }): Value[][] => [
    ...(xs ? [['X', ...xs]] : []),
    [name, ...vals],
    ...(sizes ? [['Size', ...sizes]] : []),
  ]);
  const columns: Value[][] = [['', ...namesOf(chart)], ...lists];
  // The longest list sets the number of rows, and shorter ones are filled up with null, so each
  // row has a cell for each column.
  const length = Math.max(...columns.map((list) => list.length));
  return Array.from({ length }, (_, r) => columns.map((list) => list[r] ?? null));
}

/** Where the table has the lists of a series. */
export function refsIn({ cats, series }: ChartRecord, place: number) {
  // Column 0 holds the categories. If the first series has x values and sizes, it takes columns 1
  // to 3, and the second starts at 1 + 3 = 4, which is column E.
  let at = 1;
  for (const { xs, sizes } of series.slice(0, place)) at += 1 + Number(xs !== undefined) + Number(sizes !== undefined);
  const one = series[place];
  // Row 1 has the headings, so three categories stand in rows 2 to 4. Lists of values are given
  // the same length as the categories.
  const last = cats.length + 1;
  const list = (c: number) => `Sheet1!$${columnName(c)}$2:$${columnName(c)}$${last}`;
  // The x values come first, so taking them moves `at` on to the column of the values, which the
  // next line needs.
  const xs = one?.xs ? list(at++) : undefined;
  return { cats: xs ?? list(0), name: `Sheet1!$${columnName(at)}$1`, vals: list(at), sizes: list(at + 1) };
}

/** A plain format, and one for the names of the points. */
const stylesXml = (format = 'General'): string =>
  `${HEAD}<styleSheet xmlns="${NS.s}"><numFmts count="1"><numFmt numFmtId="164" formatCode="${escapeXml(format)}"/></numFmts>` +
  '<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>' +
  '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>' +
  '<borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs>' +
  '<cellXfs count="2"><xf/><xf numFmtId="164" applyNumberFormat="1"/></cellXfs></styleSheet>';

/** The workbook that other programs open to edit the chart's data. */
export function chartWorkbook(chart: ChartRecord): Bytes {
  const rows = tableOf(chart).map((row, r) => {
    const cells = row.map((value, c) => {
      const place = `${columnName(c)}${r + 1}`;
      // An empty value gets no cell at all. The others stay in place because each one names its
      // own position.
      if (value === null || value === '') return '';
      // Style 1 has the category format and is meant for the first column alone; numbers elsewhere
      // get the plain style 0.
      if (typeof value === 'number') return `<c r="${place}" s="${Number(c === 0)}"><v>${value}</v></c>`;
      return `<c r="${place}" t="inlineStr"><is><t xml:space="preserve">${escapeXml(value)}</t></is></c>`;
    });
    return `<row r="${r + 1}">${cells.join('')}</row>`;
  });
  const link = (id: string, type: string, target: string) =>
    `<Relationship Id="${id}" Type="${NS.rel}/${type}" Target="${target}"/>`;
  const links = (...list: string[]) => `${HEAD}<Relationships xmlns="${NS.pkg}">${list.join('')}</Relationships>`;
  return storedZip({
    '[Content_Types].xml':
      `${HEAD}<Types xmlns="${NS.ct}"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>` +
      `<Override PartName="/xl/workbook.xml" ContentType="${TYPE}.sheet.main+xml"/>` +
      `<Override PartName="/xl/worksheets/sheet1.xml" ContentType="${TYPE}.worksheet+xml"/>` +
      `<Override PartName="/xl/styles.xml" ContentType="${TYPE}.styles+xml"/></Types>`,
    '_rels/.rels': links(link('rId1', 'officeDocument', 'xl/workbook.xml')),
    'xl/workbook.xml': `${HEAD}<workbook xmlns="${NS.s}" xmlns:r="${NS.rel}"><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': links(
      link('rId1', 'worksheet', 'worksheets/sheet1.xml'),
      link('rId2', 'styles', 'styles.xml'),
    ),
    'xl/styles.xml': stylesXml(chart.catFormat),
    'xl/worksheets/sheet1.xml': `${HEAD}<worksheet xmlns="${NS.s}"><sheetData>${rows.join('')}</sheetData></worksheet>`,
  });
}
