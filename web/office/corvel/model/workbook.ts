import type * as contract from '../../suite/contract/corvel.ts';
import type { Theme } from '../../suite/drawing/model.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import { type Cell, type CellValue, type Formula, Row, type SharedText } from './cell.ts';
import type { Delimited } from './delimited.ts';
import type { AnchoredObject } from './drawings.ts';
import { type Changes, History } from './history.ts';
import { PAGE_SETUP, type PageSetup } from './page-setup.ts';
import type { SheetRange } from './ranges.ts';
import type { Comment, ConditionalFormat, Link, Validation } from './rules.ts';
import { type Color, type Overlay, type Style, StyleTable } from './style.ts';
import type { AutoFilter, Table } from './tables.ts';

export interface CellPlace {
  readonly sheet: Sheet;
  readonly r: number;
  readonly c: number;
  /** Of a cell that has just changed: the array formula that it was a part of. */
  readonly left?: Formula;
}

/** Why a formula can't be read, and where. */
export interface FormulaFault {
  readonly fault: string;
  readonly at: number;
}

/**
 * Works out the formulas of one workbook. It stores results in the cells by `setResult`, so reading a cell needs no
 * calculator. It is told of every change by the workbook's history.
 */
export interface Calculator {
  /** A formula from what was typed after "=", in the user's spelling. */
  read: (typed: string, at: CellPlace) => Formula | FormulaFault;
  /** The formula as the user sees and edits it in that cell, without "=". */
  shown: (formula: Formula, at: CellPlace) => string;
  /** The formula in the file's spelling, as that cell holds it. */
  stored: (formula: Formula, r: number, c: number) => string;
  /**
   * The result of a formula that no cell holds, as those of rules. It counts as standing in that cell, which may have
   * `entered` in it for the time being.
   */
  evaluate: (formula: Formula, at: CellPlace, entered?: Cell) => CellValue;
  /** The cells or ranges that a text refers to, as a name, a print area or the source of a list. */
  ranges: (text: string, at: CellPlace) => { sheet: Sheet; range: SheetRange }[];
  /** True while a long calculation goes on in slices. */
  readonly busy: boolean;
  /** Settles when all results are in. */
  settled: () => Promise<void>;
  /** Works out everything anew. */
  recalculate: () => void;
  /** Hears that results have come in, also those of a slice. */
  onResults: (listener: () => void) => () => void;
}

/** Columns that lie side by side and are alike. */
export interface Column {
  readonly c1: number;
  readonly c2: number;
  /** In characters of the workbook's plain font, as files have it; the sheet's own width where there is none. */
  readonly width?: number;
  readonly customWidth?: boolean;
  readonly hidden?: boolean;
  readonly s?: number;
  readonly outline?: number;
  readonly collapsed?: boolean;
}

export interface SheetView {
  /** Percent. */
  readonly zoom: number;
  /** So many rows and columns stay in view. */
  readonly frozen: { readonly rows: number; readonly columns: number };
  /** The first cell that shows, above or left of which the frozen panes begin. */
  readonly top: { readonly r: number; readonly c: number };
  readonly gridLines: boolean;
  readonly headings: boolean;
  readonly formulas: boolean;
  readonly zeros: boolean;
  readonly rightToLeft: boolean;
}

export interface Selection {
  /** The active cell. */
  r: number;
  c: number;
  /** Never empty. The active cell lies in the last one. */
  ranges: SheetRange[];
}

export interface DefinedName {
  readonly name: string;
  /** What it stands for, without "=", in the file's spelling. */
  readonly text: string;
  /** Known in one sheet only. */
  readonly sheet?: Sheet;
  readonly hidden?: boolean;
  readonly comment?: string;
}

/** Characters of a part that the app doesn't edit, by which it refers to cells. */
export interface KeptReference {
  readonly part: string;
  /** A comment goes with its cell, and so does the shape that shows it. */
  readonly kind: 'formula' | 'ranges' | 'source' | 'comment' | 'shape';
  readonly start: number;
  readonly end: number;
  /** What it refers to now, as a formula; several ranges each in a line. */
  readonly text: string;
  /** Whose cells are meant where the text names no sheet. */
  readonly sheet?: Sheet;
}

/** A formula on the clipboard, which follows what it refers to until it is pasted. */
export interface CopiedFormula {
  /** The cell as it was copied. */
  readonly cell: Cell;
  /** Where that is now. */
  readonly at: CellPlace;
  readonly formula: Formula;
}

/** What a protected sheet still allows. */
export interface SheetProtection {
  readonly allowed: ReadonlySet<ProtectedAction>;
  /** As the file has it; null when it takes no password. */
  readonly password: PasswordHash | null;
}

export interface PasswordHash {
  /** The old 16-bit hash in hexadecimal, or the name of a digest. */
  readonly algorithm: string;
  readonly hash: string;
  readonly salt?: string;
  readonly spins?: number;
}

/** What may be allowed on a protected sheet, in the order in which files list it. */
export const PROTECTED_ACTIONS = [
  'objects',
  'scenarios',
  'formatCells',
  'formatColumns',
  'formatRows',
  'insertColumns',
  'insertRows',
  'insertHyperlinks',
  'deleteColumns',
  'deleteRows',
  'selectLockedCells',
  'sort',
  'autoFilter',
  'pivotTables',
  'selectUnlockedCells',
] as const;
export type ProtectedAction = (typeof PROTECTED_ACTIONS)[number];

/** What stays allowed unless a file forbids it. */
export const FREE_ACTIONS: ReadonlySet<ProtectedAction> = new Set([
  'selectLockedCells',
  'selectUnlockedCells',
  'objects',
  'scenarios',
]);

const VIEW: SheetView = {
  zoom: 100,
  frozen: { rows: 0, columns: 0 },
  top: { r: 0, c: 0 },
  gridLines: true,
  headings: true,
  formulas: false,
  zeros: true,
  rightToLeft: false,
};

/**
 * A sheet's records and lists are never changed in place: `history.set` puts others there, so that undoing a change, and
 * telling what the file says already, is a matter of identity. Cells and rows alone are reached by the methods below.
 */
export class Sheet implements contract.Sheet {
  readonly wb: Workbook;
  readonly name: string;
  readonly kind: 'worksheet' | 'chart' | 'other';
  readonly state: 'visible' | 'hidden' | 'veryHidden' = 'visible';
  /** By their numbers. Most rows of most sheets are not stored. */
  readonly rows: (Row | undefined)[] = [];
  readonly columns: readonly Column[] = [];
  /** Points. */
  readonly rowHeight: number = 15;
  /** Rows that are not stored don't show. */
  readonly hiddenRows: boolean = false;
  /** Characters. */
  readonly columnWidth: number = 64 / 7;
  readonly merges: readonly SheetRange[] = [];
  readonly conditional: readonly ConditionalFormat[] = [];
  readonly validations: readonly Validation[] = [];
  readonly links: readonly Link[] = [];
  readonly comments: readonly Comment[] = [];
  readonly tables: readonly Table[] = [];
  readonly filter: AutoFilter | null = null;
  readonly protection: SheetProtection | null = null;
  readonly page: PageSetup = PAGE_SETUP;
  readonly tab: Color | undefined = undefined;
  /** The buttons of an outline stand below and right of its details. */
  readonly outline: { readonly below: boolean; readonly right: boolean } = { below: true, right: true };
  readonly drawing: readonly AnchoredObject[] = [];
  /** Zoom and scrolling are no changes that anybody would undo, and may be set directly. */
  view: SheetView = VIEW;
  selection: Selection = { r: 0, c: 0, ranges: [{ r1: 0, c1: 0, r2: 0, c2: 0 }] };
  /** The part that it was read from. */
  readonly part: string | null;
  /** The formulas that the part's cells share, by its own numbers. */
  readonly shared: ReadonlyMap<number, Formula> = new Map();

  constructor(wb: Workbook, name: string, { kind = 'worksheet' as Sheet['kind'], part = null as string | null } = {}) {
    this.wb = wb;
    this.name = name;
    this.kind = kind;
    this.part = part;
    // A chart that has a sheet to itself stands on plain paper.
    if (kind === 'chart') this.view = { ...VIEW, headings: false, gridLines: false };
  }

  get(r: number, c: number): Cell | undefined {
    return this.rows[r]?.cells[c];
  }

  /** Visits the stored cells of a range, row by row; false from `visit` stops. */
  each(r1: number, c1: number, r2: number, c2: number, visit: (cell: Cell, r: number, c: number) => unknown): void {
    const { rows } = this;
    const lastRow = Math.min(r2, rows.length - 1);
    for (let r = r1; r <= lastRow; r++) {
      const cells = rows[r]?.cells;
      if (!cells) continue;
      const lastColumn = Math.min(c2, cells.length - 1);
      for (let c = c1; c <= lastColumn; c++) {
        const cell = cells[c];
        if (cell && visit(cell, r, c) === false) return;
      }
    }
  }

  /** The row, stored from now on. An empty one is no change. */
  row(r: number): Row {
    const known = this.rows[r];
    if (known) return known;
    const row = new Row();
    this.rows[r] = row;
    return row;
  }

  /** Sets a field of a row as part of a step. */
  setRow<K extends keyof Row>(r: number, key: K, value: Row[K]): void {
    const row = this.row(r);
    // Some totals leave out the rows that don't show.
    if ((key === 'hidden' || key === 'filtered') && row[key] !== value) this.wb.history.touchStructure();
    this.wb.history.set(row, key, value);
    row.stale = true;
  }

  /** Puts a cell in its place as part of a step; none clears it. */
  put(r: number, c: number, cell: Cell | undefined): void {
    const row = this.row(r);
    const { history } = this.wb;
    const old = row.cells[c];
    history.set(row.cells, c, cell);
    // What a file says of the height was measured for the old contents.
    if (row.height !== undefined && !row.customHeight) history.set(row, 'height', undefined);
    row.stale = true;
    const left = old?.f?.array && old.f !== cell?.f ? old.f : undefined;
    history.touch({ sheet: this, r, c, ...(left && { left }) }, old?.v === cell?.v && old?.f === cell?.f);
  }

  column(c: number): Column | undefined {
    return this.columns.find(({ c1, c2 }) => c >= c1 && c <= c2);
  }

  /** The number of the format that a cell has, or would have. */
  styleNumber(r: number, c: number, cell = this.get(r, c)): number {
    return cell?.s ?? this.rows[r]?.s ?? this.column(c)?.s ?? 0;
  }

  styleOf(r: number, c: number, cell?: Cell): Style {
    return this.wb.styles.get(this.styleNumber(r, c, cell));
  }

  /** The smallest range from A1 that holds everything stored; null for an empty sheet. */
  used(): SheetRange | null {
    let [r2, c2] = [-1, -1];
    this.rows.forEach((row, r) => {
      const last = row ? row.cells.findLastIndex(Boolean) : -1;
      if (last >= 0) r2 = r;
      c2 = Math.max(c2, last);
    });
    return r2 < 0 ? null : { r1: 0, c1: 0, r2, c2 };
  }

  async ensureLoaded(): Promise<void> {}
}

export class Workbook implements contract.Workbook {
  readonly sheets: Sheet[] = [];
  active = 0;
  name: string;
  type: string;
  untitled = true;
  dirty = false;
  password: string | null = null;
  readonly history = new History<CellPlace>();
  readonly styles: StyleTable;
  readonly names: readonly DefinedName[] = [];
  readonly theme: Theme | null = null;
  /** What rules, tables and filters of the file lay over cells, by its own numbers. */
  readonly overlays: readonly Overlay[] = [];
  /** The texts that its cells share, by its own numbers. */
  readonly strings: readonly SharedText[] = [];
  /** Colours that the file puts in place of the format's own palette. */
  readonly palette: readonly string[] = [];
  /** Sheets may not come, go, move or get other names. */
  readonly isLocked: boolean = false;
  /** Days are counted from 1904. */
  readonly date1904: boolean = false;
  /** References in parts that are only kept; null until something moves. */
  readonly kept: readonly KeptReference[] | null = null;
  /** Copying is no change that anybody would undo, and may set it directly. */
  copied: readonly CopiedFormula[] = [];
  /** How the text file was written that it was read from. */
  delimited: Delimited | null = null;
  /** Set once the workbook is read. */
  calculator: Calculator | null = null;
  /** The file as it was opened. What nobody changed is written from it. */
  readonly pkg: SourcePackage | null;

  constructor({
    name = 'Book1.xlsx',
    type = 'xlsx',
    styles = new StyleTable(),
    pkg = null as SourcePackage | null,
  } = {}) {
    this.name = name;
    this.type = type;
    this.styles = styles;
    this.pkg = pkg;
  }

  get activeSheet(): Sheet {
    const sheet = this.sheets[this.active] ?? this.sheets[0];
    if (!sheet) throw new Error('A workbook has at least one sheet');
    return sheet;
  }

  /** Names differ in more than letter case. */
  sheetByName(name: string): Sheet | undefined {
    const wanted = name.toLowerCase();
    return this.sheets.find((sheet) => sheet.name.toLowerCase() === wanted);
  }

  /** The next free name, as "Sheet4". */
  nextSheetName(base = 'Sheet'): string {
    let number = 1;
    while (this.sheetByName(base + String(number))) number++;
    return base + String(number);
  }

  /** Runs a change of this workbook as one step that can be undone. */
  tx<T>(label: string, change: () => T, joins?: string): T {
    return this.history.tx(label, change, joins);
  }
}

export type WorkbookChanges = Changes<CellPlace>;
