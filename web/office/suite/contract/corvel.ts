import type { OfficePage, ProofingOptions, TaskPaneManager } from '../contract.ts';

/** Rows and columns count from 0. */
export interface SheetRange {
  r1: number;
  c1: number;
  r2: number;
  c2: number;
}

export interface SheetCell {
  v?: unknown;
}

export interface Sheet {
  readonly wb: Workbook;
  name: string;
  /** `zoom` in percent. */
  view: { zoom: number };
  rows: (SheetRow | undefined)[];
  get: (r: number, c: number) => SheetCell | undefined;
  /** Visits what is stored; false from `fn` stops. */
  each: (
    r1: number,
    c1: number,
    r2: number,
    c2: number,
    fn: (cell: SheetCell, r: number, c: number) => unknown,
  ) => void;
  ensureLoaded: () => Promise<void>;
}

export interface SheetRow {
  customHeight?: boolean;
  hidden?: boolean;
  filtered?: boolean;
}

export interface Workbook {
  sheets: Sheet[];
  active: number;
  readonly activeSheet: Sheet;
  /** With extension. */
  name: string;
  /** The extension. */
  type: string;
  untitled: boolean;
  dirty: boolean;
  /** Encrypts the next save. */
  password?: string | null;
  sheetByName: (name: string) => Sheet | undefined;
}

export interface SheetQuery {
  what: string;
  with?: string;
  within: 'sheet';
  by: 'rows';
  lookIn: 'formulas';
  matchCase?: boolean;
  whole?: boolean;
  sheet?: Sheet;
  range?: SheetRange;
}

export interface SheetHit {
  sh: Sheet;
  r: number;
  c: number;
}

export interface SheetFont {
  name?: string;
  sz?: number;
  scheme?: string;
}

export interface SheetApp {
  openFile: (file: File) => Promise<void>;
  /** Replaced. */
  save: (...args: unknown[]) => Promise<unknown>;
  saveAs: (type: string, fileName: string) => Promise<unknown>;
  books: Workbook[];
  cur: number;
  /** Set for viewing: every edit is refused. */
  readOnly: boolean;
  updateTitle: () => void;
  opts: ProofingOptions;
  zoomToSelection: () => void;
  /** "#" and six hex digits, here and in `applyFill`. */
  applyFontColor: (color: string) => void;
  applyFill: (color: string) => void;
  /** The row at which `freezeToRow` would freeze. */
  freezeTargetRow: () => number | undefined;
  selRows: () => number[];
  activateSheet: (i: number) => void;
  toggleTask: (on: boolean) => void;
  FONTS?: string[] | (() => string[]);
  /** Wrapped by the embedding. */
  blankWorkbook: () => Workbook;
}

export interface CorvelPage extends OfficePage {
  readonly APP_ID: 'corvel';
  app: SheetApp;
  editor: { readonly active: boolean; commit: () => boolean };
  grid: {
    sheet: () => Sheet;
    sel: () => { r: number; c: number; ranges: SheetRange[] };
    ranges: () => SheetRange[];
    select: (r: number, c: number) => void;
    setZoom: (percent: number) => void;
    paint: (full?: boolean) => void;
    /** True when the sheet's protection forbids the action. */
    guardProtect: (action: string) => boolean;
    readonly wb: Workbook;
  };
  ops: {
    tx: (wb: Workbook, label: string, fn: () => void) => void;
    format: (sheet: Sheet, ranges: SheetRange[], props: { font?: SheetFont }, label: string) => void;
    autoRow: (sheet: Sheet, r: number) => void;
    findAll: (book: Workbook, query: SheetQuery) => SheetHit[];
    replaceAll: (book: Workbook, query: SheetQuery, hits: SheetHit[]) => number;
  };
  layout: {
    styleOf: (sheet: Sheet, r: number, c: number, cell?: SheetCell) => { font: SheetFont };
    fontName: (wb: Workbook, font: SheetFont) => string;
  };
  print: { exportPDF: () => Promise<unknown> };
  /** Replaced. */
  dlg: { saveAs: () => { done: Promise<unknown>; close: (result?: unknown) => void } };
  model: { Workbook: { prototype: { nextSheetName: (base?: string) => string } } };
  panes: { task: TaskPaneManager };
  /** Copied drawing objects, and pasting them. */
  drawing: { readonly clipboard: unknown; pasteObject: () => void };
  /** With `sheet`, the new chart gets a sheet of its own. */
  chartWizard: { open: (options?: { sheet?: boolean }) => Promise<void> };
}
