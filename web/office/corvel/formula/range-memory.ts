/*
 * Keeps lookup indexes, column indexes, used ranges and notes, so that formulas reading the same
 * range share the work. Nothing here notices a changed cell: the owner has to call `clear` before
 * anything is read after a change.
 */
import type { CellValue } from '../model/cell.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import { ColumnIndexes } from './column-index.ts';
import { LookupIndex } from './lookup-index.ts';
import type { Area, CellReader, RangeNotes } from './values.ts';

/** Ranges of fewer rows are read as fast again. */
const WORTH_NOTING = 64;

/** What formulas have found out about ranges, so that others needn't read all their cells again. It holds until one changes. */
export class RangeMemory {
  private readonly lookups = new LookupIndex();
  private readonly columns = new ColumnIndexes();
  private readonly used = new Map<Sheet, SheetRange | null>();
  private readonly notes = new Map<Sheet, Map<string, RangeNotes>>();

  clear(): void {
    this.lookups.clear();
    this.columns.clear();
    this.used.clear();
    this.notes.clear();
  }

  find(area: Area, value: CellValue, each: CellReader['each']): number | undefined {
    return this.lookups.find(area, value, each);
  }

  rowsLike(
    area: Area,
    values: readonly CellValue[],
    hasResults: (area: Area) => boolean,
  ): (readonly number[])[] | undefined {
    const index = this.columns.of(area, hasResults);
    return index && values.flatMap((value) => index.rowsLike(value));
  }

  notesOn({ sheet, r1, c1, r2, c2 }: Area): RangeNotes | undefined {
    // The difference is one less than the number of rows: rows 0 to 64 get notes, rows 0 to 63
    // don't.
    if (r2 - r1 < WORTH_NOTING) return undefined;
    const ranges = this.notes.get(sheet) ?? new Map<string, RangeNotes>();
    this.notes.set(sheet, ranges);
    const name = `${r1},${c1},${r2},${c2}`;
    // Callers get the kept object itself, so what one formula adds to it is there for the next
    // with exactly the same corners.
    const notes = ranges.get(name) ?? { totals: new Map<string, number>(), comparisons: 0 };
    ranges.set(name, notes);
    return notes;
  }

  usedOf(sheet: Sheet): SheetRange | null {
    const known = this.used.get(sheet);
    // Null is a remembered answer as well; only undefined means that the sheet wasn't asked yet.
    if (known !== undefined) return known;
    const used = sheet.used();
    this.used.set(sheet, used);
    return used;
  }
}
