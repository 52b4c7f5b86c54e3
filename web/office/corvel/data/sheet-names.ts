import type { Sheet } from '../model/workbook.ts';

/** Sets one of the names that a sheet has for its own use, as its print area; none takes it away. Part of a step. */
export function setSheetName(sheet: Sheet, name: string, text: string | null, hidden = false): void {
  const { wb } = sheet;
  const others = wb.names.filter((one) => one.sheet !== sheet || one.name.toLowerCase() !== name.toLowerCase());
  if (text === null && others.length === wb.names.length) return;
  const record = text === null ? [] : [{ name, text, sheet, ...(hidden && { hidden: true }) }];
  wb.history.set(wb, 'names', [...others, ...record]);
}
