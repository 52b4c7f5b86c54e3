/*
 * Turns the parts of a workbook into plain text: a heading for each sheet that has text, then its
 * rows as tab-separated lines. The shared strings and the number writer are prepared once and
 * passed down from sheet to row to cell. Sheets are found through the workbook part and its
 * relationships or, when it lists none, by the names of the worksheet parts. A missing part reads
 * as empty text, so its sheet is simply left out.
 */
import { numberWriter } from './cell-formats.ts';
import { type PackageFiles, relMap, resolveZip, textFile } from './package.ts';
import { attr, decodeXml, type Element, tags, textOf } from './xml-scan.ts';

const WORKBOOK = 'xl/workbook.xml';
const MAX_COL = 16_384;
const MAX_GAP_TABS = 8;

/** The column that a reference such as `AB12` names, or 0. */
function colOf(reference: string): number {
  const letters = /^[a-z]*/i.exec(reference)?.[0].toUpperCase() ?? '';
  // Letters count as digits in base 26 with A as 1, so `AB12` gives 1 * 26 + 2 = 28. A reference
  // without letters gives 0.
  const column = Buffer.from(letters).reduce((sum, letter) => sum * 26 + letter - 64, 0);
  return column > MAX_COL ? 0 : column;
}

interface Reading {
  shared: readonly string[];
  writeNumber: ReturnType<typeof numberWriter>;
}

function cellValue({ attrs, body }: Element, { shared, writeNumber }: Reading): string {
  const type = attr(attrs, 't');
  if (type === 'inlineStr') return textOf(body).trim();
  const value = decodeXml(tags(body, 'v').next().value?.body ?? '').trim();
  // The value is an index into the shared strings. An empty one must stop here, since `Number('')`
  // is 0 and would fetch the first string.
  if (type === 's') return value && (shared[Number(value)] ?? '');
  return type === '' || type === 'n' ? writeNumber(value, attr(attrs, 's')) : value;
}

/** A row as tab-separated values. */
function rowLine(row: string, reading: Reading): string {
  const cells: { column: number; text: string }[] = [];
  let column = 0;
  for (const cell of tags(row, 'c')) {
    // A cell without a usable reference takes the column after the previous cell, even if that one
    // was empty.
    column = colOf(attr(cell.attrs, 'r')) || column + 1;
    const text = column > MAX_COL ? '' : cellValue(cell, reading);
    if (text) cells.push({ column, text });
  }
  cells.sort((a, b) => a.column - b.column);
  const spaced = cells.map((cell, index) => {
    const previous = cells[index - 1];
    // Texts in A and D stand three tabs apart; two cells that claim the same column still get one
    // tab between them.
    const gap = previous ? Math.max(1, cell.column - previous.column) : cell.column - 1;
    return '\t'.repeat(Math.min(gap, MAX_GAP_TABS)) + cell.text;
  });
  return spaced.join('');
}

function sheetRows(xml: string, reading: Reading): string[] {
  return Array.from(tags(xml, 'row'), ({ body }) => rowLine(body, reading)).filter(Boolean);
}

function listSheets(files: PackageFiles): { name: string; part: string }[] {
  const relationships = relMap(files, WORKBOOK);
  const listed = Array.from(tags(textFile(files, WORKBOOK), 'sheet'), ({ attrs }) => {
    const target = relationships.get(attr(attrs, 'r:id'))?.target ?? '';
    return { name: attr(attrs, 'name'), part: target.startsWith('xl/') ? target : resolveZip(WORKBOOK, target) };
  });
  if (listed.length > 0) return listed;
  const parts = [...files.keys()].filter((name) => /^xl\/worksheets\/sheet\d+\.xml$/i.test(name));
  return parts.sort().map((part) => ({ name: '', part }));
}

/** Each sheet that has any text, under its name as a heading. */
export function xlsxText(files: PackageFiles): string {
  const shared = Array.from(tags(textFile(files, 'xl/sharedStrings.xml'), 'si'), ({ body }) => textOf(body));
  const reading = { shared, writeNumber: numberWriter(files, WORKBOOK) };
  return listSheets(files)
    .flatMap(({ name, part }, index) => {
      const rows = sheetRows(textFile(files, part), reading);
      return rows.length > 0 ? [`# ${name || `Sheet ${index + 1}`}`, rows.join('\n')] : [];
    })
    .join('\n');
}
