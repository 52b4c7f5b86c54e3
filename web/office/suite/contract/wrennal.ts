import type { OfficePage, ProofingOptions, TaskPaneManager } from '../contract.ts';

export interface WordRunProps {
  font?: string;
  fontEA?: string;
  /** Points. */
  sz?: number;
  /** The name of a highlight colour. */
  hl?: string;
  /** Id of the character style. */
  style?: string;
}

export interface WordRun {
  rPr: WordRunProps;
}

export interface WordParagraph {
  /** No `style` means "Normal". */
  pPr: { style?: string };
  runs: readonly WordRun[];
}

export interface WordPoint {
  p: WordParagraph;
  o: number;
}

export interface WordDocument {
  dirty: boolean;
  defaults: { rPr: WordRunProps };
  styles: Record<string, { name?: string }>;
  main: { paras: WordParagraph[] };
}

export interface WordStats {
  words: number;
  chars: number;
  charsNoSp: number;
  paras: number;
}

export interface WordQuery {
  text: string;
  replace?: string;
  matchCase?: boolean;
  wholeWord?: boolean;
  dir: 'all';
  scope: 'main';
}

export interface WordHit {
  a: WordPoint;
  b: WordPoint;
}

export interface WordHeading {
  id: string;
  text: string;
  level: number;
}

export interface WordOptions extends ProofingOptions {
  ruler: boolean;
  vruler: boolean;
  docMap: boolean;
  thumbs: boolean;
  textBoundaries: boolean;
  zoom?: number;
}

export interface WordApp {
  openFile: (file: File) => Promise<void>;
  /** Replaced. */
  save: (...args: unknown[]) => Promise<unknown>;
  /** Replaced. */
  saveAs: () => unknown;
  exportAs: (type: string, baseName: string) => Promise<unknown>;
  printPDF: () => Promise<unknown>;
  /** Waits for the whole layout. */
  buildPDF: () => Promise<Blob>;
  fileName: string;
  fileType: string;
  saved: boolean;
  updateTitle: () => void;
  opts: WordOptions;
  readonly view: string;
  setView: (id: string) => void;
  docStats: () => { pages: number };
  /** "110%", "110", "page width", "whole page" or "two pages". */
  zoomTo: (value: string) => void;
  setFont: (name: string) => void;
  setFontSize: (points: number) => void;
  applyStyleByName: (name: string) => void;
  styleState: () => string;
  /** Six hex digits without "#". */
  applyFontColor: (color: string) => void;
  highlighter: { stop: () => void };
  lastHighlight: string;
  applyHighlight: (name: string) => void;
  gotoPos: (a: WordPoint, b: WordPoint, options?: { focus?: boolean }) => void;
  /** Leaves so many characters at both ends out of the selection. */
  narrowSelection: (before: number, after: number) => void;
  toggleDocMap: (on: boolean) => void;
  toggleTask: (on: boolean) => void;
  updateRulers: () => void;
  FONTS?: string[] | (() => string[]);
}

export interface WrennalPage extends OfficePage {
  readonly APP_ID: 'wrennal';
  app: WordApp;
  ed: {
    readonly sel: { f: WordPoint } | null;
    range: () => [WordPoint, WordPoint];
    collapsed: () => boolean;
    curRun: () => WordRunProps;
    /** The property's value when the whole selection shares it. */
    uniformRun: <K extends keyof WordRunProps>(key: K) => WordRunProps[K] | undefined;
    formatRun: (props: WordRunProps, label: string) => void;
    /** Replaces the selected text as one undo step. */
    insertTextAt: (text: string, label: string) => void;
    /** The same for another wording of that text: what no text can say stays, and so does each paragraph's look. */
    rewordTextAt: (text: string, label: string) => void;
    readOnly: boolean;
  };
  D: {
    readonly doc: WordDocument;
    styleProps: (doc: WordDocument, id: string) => { rPr: WordRunProps };
    stats: (paras: WordParagraph[]) => WordStats;
    allParas: (doc: WordDocument) => WordParagraph[];
    parasBetween: (doc: WordDocument, a: WordParagraph, b: WordParagraph) => WordParagraph[];
    sliceRuns: (p: WordParagraph, from: number, to: number) => WordRun[];
    para: (runs: WordRun[]) => WordParagraph;
    plen: (p: WordParagraph) => number;
  };
  O: { textRange: (a: WordPoint, b: WordPoint, separator: string) => string };
  layout: {
    /** 1 is 100 %. */
    readonly zoom: number;
    zoomFor: (key: 'pageWidth' | 'wholePage' | 'twoPages') => number;
    /** True while a document that was just opened is still being laid out. */
    readonly partial: boolean;
    readonly pages: { el: HTMLElement }[];
    readonly scroller: HTMLElement;
    readonly root: HTMLElement;
    opts: { textBoundaries: boolean };
  };
  find: {
    next: (query: WordQuery) => WordHit | null;
    replaceOne: (query: WordQuery) => WordHit | null;
    replaceAll: (query: WordQuery) => number;
    /** Set by a search that went on from the start. */
    wrapped: boolean;
  };
  panes: {
    task: TaskPaneManager;
    docmap: {
      items: () => WordHeading[];
      jump: (id: string) => boolean;
      /** Replaced by the embedding. */
      render: () => void;
      el: HTMLElement;
    };
  };
}
