/*
 * Gathers what lies over a cell besides its own format: overlays of tables, results of conditional
 * rules and the mark of a comment. The commented cells are collected once, in the constructor, so
 * a comment added to the sheet afterwards shows only through a new instance.
 */
import type { Cell } from '../model/cell.ts';
import { cellName } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import { ConditionalResults } from './conditional.ts';
import type { CellExtras } from './extras.ts';
import { tableOverlays } from './table-styles.ts';

/** What tables and rules add to the cells of one state of a sheet. */
export class SheetExtras {
  private readonly sheet: Sheet;
  private readonly rules: ConditionalResults;
  private readonly comments: ReadonlySet<string>;

  constructor(sheet: Sheet) {
    this.sheet = sheet;
    this.rules = new ConditionalResults(sheet);
    this.comments = new Set(sheet.comments.map(({ r, c }) => cellName(r, c)));
  }

  at(r: number, c: number, cell: Cell | undefined): CellExtras | null {
    const extras = this.formatted(r, c, cell);
    return this.comments.size > 0 && this.comments.has(cellName(r, c)) ? { ...extras, hasComment: true } : extras;
  }

  /** Without the marks of comments, which are for the screen alone. */
  formatted(r: number, c: number, cell: Cell | undefined): CellExtras | null {
    const { sheet } = this;
    const byRules = sheet.conditional.length > 0 ? this.rules.at(r, c, cell) : null;
    if (sheet.tables.length === 0) return byRules;
    const overlays = tableOverlays(sheet, r, c);
    // Overlays from rules follow those from tables, since later ones in the list matter more.
    // Spreading byRules adds nothing when it is null.
    return overlays.length > 0 ? { ...byRules, overlays: [...overlays, ...(byRules?.overlays ?? [])] } : byRules;
  }
}
