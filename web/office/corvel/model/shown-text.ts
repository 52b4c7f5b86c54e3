import { format, type FormattedNumber } from '../../../../src/common/number-formats/format-value.ts';
import type { Cell } from './cell.ts';
import type { Sheet } from './workbook.ts';

/** A cell as it shows, with what its format marks for whoever knows the cell's width. */
export function shownValue(
  sheet: Sheet,
  r: number,
  c: number,
  cell = sheet.get(r, c),
  width?: number,
): FormattedNumber {
  const { date1904 } = sheet.wb;
  return format(sheet.styleOf(r, c, cell).code, cell?.v ?? null, { date1904, ...(width !== undefined && { width }) });
}

export const shownText = (sheet: Sheet, r: number, c: number, cell?: Cell): string =>
  shownValue(sheet, r, c, cell).text;
