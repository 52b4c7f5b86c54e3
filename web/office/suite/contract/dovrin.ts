import type { OfficePage, ProofingOptions, TaskPaneManager } from '../contract.ts';

export interface SlideParagraph {
  /** A run with `fld` is a field. */
  rs: { t: string; fld?: unknown }[];
}

export interface SlideText {
  ps: SlideParagraph[];
}

export interface SlideShape {
  id: string;
  tx?: SlideText;
  tbl?: { rows: { cells: { tx: SlideText }[] }[] };
  wa?: { text: string };
}

/** Paragraph and offset of anchor and focus. */
export interface SlideTextSelection {
  p0: number;
  o0: number;
  p1: number;
  o1: number;
}

export interface SlideEditor {
  /** "fit" or a ratio from 0.25 to 4. */
  readonly zoom: 'fit' | number;
  setZoom: (zoom: 'fit' | number) => void;
  zoomPct: () => number;
  readonly idx: number;
  goto: (i: number) => void;
  render: () => void;
}

export interface SlideFindOptions {
  what: string;
  with?: string;
  matchCase?: boolean;
  whole?: boolean;
}

export interface SlideApp {
  openFile: (file: File) => Promise<void>;
  /** Replaced. */
  save: (...args: unknown[]) => Promise<unknown>;
  /** Replaced. */
  saveAs: () => unknown;
  exportAs: (type: string, baseName: string) => Promise<unknown>;
  fileName: string;
  fileType: string;
  saved: boolean;
  /** Set for viewing: every edit is refused. */
  readOnly: boolean;
  hist: { dirty: boolean };
  updateTitle: () => void;
  opts: ProofingOptions;
  readonly view: string;
  setView: (id: string) => void;
  setFontName: (name: string) => void;
  setFontSize: (points: number) => void;
  lastFontColor: string;
  /** "#" and six hex digits. */
  applyFontColor: (color: string) => void;
  toggleTask: (on: boolean) => void;
  /** Tells the user what to do next. */
  status: (text: string) => void;
  insertPictureFiles: (files: File[]) => Promise<void>;
  /** Has the outline drawn again. */
  outlineDirty: () => void;
  FONTS?: string[] | (() => string[]);
}

export interface DovrinPage extends OfficePage {
  readonly APP_ID: 'dovrin';
  app: SlideApp;
  /** One object under both names. */
  editor: SlideEditor;
  ed: SlideEditor;
  hist: { dirty: boolean; push: (label: string) => void; undo: unknown[] };
  model: { walk: (shapes: SlideShape[], fn: (shape: SlideShape) => void) => void };
  pres: { readonly slides: { shapes: SlideShape[] }[]; readonly W: number; readonly H: number };
  te: {
    active: () => boolean;
    begin: (id: string, options?: { cell?: [number, number]; sel?: SlideTextSelection }) => void;
    end: () => void;
    target: () => { sh: SlideShape } | null;
    getSel: () => SlideTextSelection | null;
    readonly state: { cell?: [number, number] | null };
    selectedText: () => string;
    /** Replaces the selected text as one undo step. */
    insertText: (text: string) => void;
    /** The same for another wording of that text, in which each paragraph keeps its look. */
    rewordText: (text: string) => void;
  };
  txt: { paraText: (p: SlideParagraph) => string };
  fmt: { state: () => { font?: string; sz?: number } };
  /** Both members are wrapped by the embedding. */
  show: { start: (options?: { rehearse?: boolean }) => void; end: () => void | Promise<void> };
  dlg: {
    prepareFind: (options: SlideFindOptions) => object;
    findNext: (state: object) => boolean;
    findReplaceOne: (state: object) => boolean;
    findReplaceAll: (state: object) => number;
  };
  panes: { task: TaskPaneManager };
}
