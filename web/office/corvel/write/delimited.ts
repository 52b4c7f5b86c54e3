/*
 * Turns a sheet into the bytes of a delimited text file. A field is the text kept from the file if
 * there is one, else the plain value under the General format, else the text as shown. One
 * description supplies the separator, line ends, row length and encoding for the whole way.
 */
import { general } from '../../../../src/common/number-formats/general.ts';
import type { Cell } from '../model/cell.ts';
import { CSV, type Delimited, textInFile } from '../model/delimited.ts';
import { shownValue } from '../model/shown-text.ts';
import type { Sheet } from '../model/workbook.ts';
import { encodeText } from './encode-text.ts';

/** A number that is written as we would write it, so that nothing is lost by taking it for one. */
export function plainNumber(text: string): number | null {
  // Forms such as 007, +5, .5 and 1e5 give null. The limit counts the digits after the point too,
  // since a double is sure to hold only 15 decimal digits.
  if (!/^-?(?:0|[1-9]\d*)(?:\.\d+)?$/.test(text) || text.replaceAll(/\D/g, '').length > 15) return null;
  return Number(text);
}

const quoted = (text: string, separator: string): string =>
  text.includes(separator) || /["\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;

/** A cell's own value, without a format. */
export function fieldText({ v }: Cell, separator: string): string {
  // Null has to go first: its typeof is 'object' as well, and the last line would then read a
  // property of null.
  if (v === null) return '';
  if (typeof v === 'number') return general(v, 21, true);
  if (typeof v === 'boolean') return v ? 'TRUE' : 'FALSE';
  return quoted(typeof v === 'object' ? v.e : v, separator);
}

/**
 * Gives -1 for a row without values. A cell that is there but holds null doesn't count.
 */
const lastFilled = (cells: readonly (Cell | undefined)[]): number =>
  cells.findLastIndex((cell) => cell && cell.v !== null);

/** A sheet's values as text, in the manner of the file that it came from. */
export function delimitedText(sheet: Sheet, { separator, lineEnd, closed, columns }: Delimited): string {
  const last = sheet.used();
  const lines: string[] = [];
  const width = sheet.rows.reduce((most, row) => Math.max(most, lastFilled(row?.cells ?? []) + 1), 0);
  for (let r = 0; r <= (last?.r2 ?? -1); r++) {
    const cells = sheet.rows[r]?.cells ?? [];
    const filled = lastFilled(cells) + 1;
    // With a column count, rows are filled up to one length and never cut: 3 columns and a widest
    // row of 5 give 5 fields each. Without it, a row ends at its last filled cell.
    const length = columns === undefined ? filled : Math.max(columns, width);
    const fields = Array.from({ length }, (_, c) => {
      const cell = cells[c];
      if (!cell) return '';
      const kept = textInFile(cell);
      if (kept !== undefined) return kept;
      if (sheet.styleOf(r, c, cell).code === 'General') return fieldText(cell, separator);
      const { text, hashes } = shownValue(sheet, r, c, cell);
      // Hash marks would lose the value, so the cell's own value is written instead.
      return hashes ? fieldText(cell, separator) : quoted(text, separator);
    });
    lines.push(fields.join(separator));
  }
  return lines.join(lineEnd) + (closed && lines.length > 0 ? lineEnd : '');
}

export function writeDelimited(sheet: Sheet, manner: Delimited = CSV): Blob {
  const bytes = encodeText(delimitedText(sheet, manner), manner.encoding, manner.marked);
  return new Blob([bytes], { type: manner.separator === '\t' ? 'text/tab-separated-values' : 'text/csv' });
}
