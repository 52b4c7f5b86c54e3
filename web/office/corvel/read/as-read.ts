import type { Sheet, Workbook } from '../model/workbook.ts';

/** The fields of workbooks and sheets as they were read. A list that still is the same object needs no writing. */
const read = new WeakMap<object, object>();

export function remember(wb: Workbook): void {
  read.set(wb, { ...wb, sheets: [...wb.sheets] });
  for (const sheet of wb.sheets) read.set(sheet, { ...sheet });
}

/** For a workbook whose contents come from another kind of file: all of it has to be written. */
export function forgetRead(wb: Workbook): void {
  for (const record of [wb, ...wb.sheets]) read.delete(record);
}

/** Null for what is new. */
export const asRead = <T extends Sheet | Workbook>(record: T): Readonly<T> | null =>
  (read.get(record) as T | undefined) ?? null;
