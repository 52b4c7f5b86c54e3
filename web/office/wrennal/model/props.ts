/**
 * How text, paragraphs, tables and sections are set. Lengths are in points. A record holds only what is set at its own
 * place; `cascade.ts` adds what styles, lists and defaults say. What the app does not know stays in the XML that the record
 * was read from.
 */

/** Who made a tracked change, and when. */
export interface Revision {
  id: string;
  author: string;
  date?: string;
  /** The text has come from elsewhere in the document, or has gone there. */
  moved?: true;
}

/** A tracked change of settings. What was set before a change that was read stands in the file. */
export interface PropsChange<Props> extends Revision {
  before?: Props;
}

/** "auto" is black or white, whichever can be read; else six hex digits without "#". */
export type Color = string;

export interface Border {
  /** As "single", "double" or "dashed"; "none" hides a border that a style sets. */
  type: string;
  width: number;
  color: Color;
  space?: number;
}

export interface RunProps {
  /** Id of the character style. */
  style?: string;
  /** Names of fonts; those that the theme gives are resolved. */
  font?: string;
  fontEA?: string;
  fontCS?: string;
  /** Signs that Chinese and Latin texts share are taken for this one. */
  hint?: 'eastAsia' | 'cs';
  sz?: number;
  /** Of right-to-left text. */
  szCS?: number;
  b?: boolean;
  i?: boolean;
  /** As "single" or "wave"; "none" takes a style's underline away. */
  u?: string;
  uColor?: Color;
  strike?: boolean;
  dstrike?: boolean;
  caps?: boolean;
  smallCaps?: boolean;
  hidden?: boolean;
  color?: Color;
  /** The name of a highlight colour. */
  hl?: string;
  shade?: Color;
  border?: Border;
  va?: 'super' | 'sub' | 'base';
  /** Above the line. */
  raise?: number;
  spacing?: number;
  /** Letters of this size and larger ones are drawn together as their font says. 0 is none. */
  kern?: number;
  /** 1 is the letters' own width. */
  scale?: number;
  outline?: boolean;
  shadow?: boolean;
  emboss?: boolean;
  imprint?: boolean;
  /** Emphasis marks, as "dot". */
  em?: string;
  rtl?: boolean;
  lang?: string;
  langEA?: string;
  /** False lets the text leave the page's line grid. */
  grid?: boolean;
  /** A tracked change of these settings. */
  change?: PropsChange<RunProps>;
}

export interface Spacing {
  before?: number;
  after?: number;
  /** In lines, which wins over the points. */
  beforeLines?: number;
  afterLines?: number;
  /** As much as a browser leaves. */
  beforeAuto?: boolean;
  afterAuto?: boolean;
  /** A multiple of single spacing while `rule` is "auto" or missing, else points. */
  line?: number;
  rule?: 'auto' | 'exact' | 'atLeast';
}

export interface Indents {
  left?: number;
  right?: number;
  /** Of the first line; negative when the others hang behind it. */
  first?: number;
  /** In characters, which win over the points. */
  leftChars?: number;
  rightChars?: number;
  firstChars?: number;
}

export interface TabStop {
  at: number;
  /** As "left", "center", "right" or "decimal"; "clear" takes a style's stop away. */
  type: string;
  /** As "dot". */
  leader?: string;
}

export type Align = 'left' | 'center' | 'right' | 'justify' | 'distribute';

export interface ParaProps {
  /** Id of the paragraph style; none means "Normal". */
  style?: string;
  align?: Align;
  ind?: Indents;
  sp?: Spacing;
  /** The list that the paragraph is an item of; id "0" is none. */
  num?: { id: string; level: number };
  tabs?: readonly TabStop[];
  keepNext?: boolean;
  keepLines?: boolean;
  pageBreakBefore?: boolean;
  widow?: boolean;
  /** No space between paragraphs of the same style. */
  contextual?: boolean;
  /** 0 is a heading of the first level, 9 is text. */
  outline?: number;
  borders?: { top?: Border; left?: Border; bottom?: Border; right?: Border; between?: Border };
  shade?: Color;
  rtl?: boolean;
  /** False lets the paragraph leave the page's line grid. */
  grid?: boolean;
  /** Letters, not words, end a line. */
  breakWords?: boolean;
  /** Its lines are not counted in the margin. */
  uncounted?: boolean;
  /** A frame that the paragraph stands in, as a large initial. */
  frame?: Frame;
  /** The paragraph's mark: formatting, and whether a tracked change brought or took it. */
  rPr?: RunProps;
  ins?: Revision;
  del?: Revision;
  change?: PropsChange<ParaProps>;
  /** Ends a section. */
  section?: Section;
}

export interface Frame {
  width?: number;
  height?: number;
  dropCap?: 'drop' | 'margin';
  lines?: number;
  x?: number;
  y?: number;
  xAlign?: string;
  yAlign?: string;
  anchorX?: string;
  anchorY?: string;
  wrap?: string;
  gapX?: number;
  gapY?: number;
}

/* ------------------------------------------------------------------ tables */

export interface Sides {
  top?: number;
  left?: number;
  bottom?: number;
  right?: number;
}

export interface TableBorders {
  top?: Border;
  left?: Border;
  bottom?: Border;
  right?: Border;
  insideH?: Border;
  insideV?: Border;
}

/** Points, a share of the width at hand, or as wide as the content. */
export type Width = { pt: number } | { share: number } | 'auto';

export interface TableLook {
  firstRow?: boolean;
  lastRow?: boolean;
  firstCol?: boolean;
  lastCol?: boolean;
  rowBands?: boolean;
  colBands?: boolean;
}

export interface TableProps {
  style?: string;
  width?: Width;
  align?: 'left' | 'center' | 'right';
  indent?: number;
  /** Columns keep their widths whatever is in them. */
  fixed?: boolean;
  borders?: TableBorders;
  margins?: Sides;
  spacing?: number;
  shade?: Color;
  look?: TableLook;
  rtl?: boolean;
  /** A table that text runs around. */
  float?: Frame;
  bandRows?: number;
  bandCols?: number;
}

export interface RowProps {
  height?: number;
  heightRule?: 'auto' | 'exact' | 'atLeast';
  /** Repeated at the top of each page. */
  header?: boolean;
  /** Not divided between pages. */
  whole?: boolean;
  /** Columns that are left free. */
  before?: number;
  after?: number;
  ins?: Revision;
  del?: Revision;
}

export interface CellProps {
  width?: Width;
  /** Columns that the cell takes. */
  span?: number;
  /** The first cell of several that are one, or one of those below it. */
  merge?: 'start' | 'continue';
  borders?: TableBorders;
  shade?: Color;
  margins?: Sides;
  valign?: 'top' | 'center' | 'bottom';
  /** As "tbRl". */
  direction?: string;
  noWrap?: boolean;
}

/* ---------------------------------------------------------------- sections */

/** More don't fit on any page; a damaged number would take all memory. */
export const MOST_COLUMNS = 45;

export interface Section {
  type?: 'nextPage' | 'continuous' | 'evenPage' | 'oddPage' | 'nextColumn';
  width: number;
  height: number;
  landscape?: boolean;
  margin: { top: number; right: number; bottom: number; left: number; header: number; footer: number; gutter: number };
  columns: { count: number; gap: number; line?: boolean; /** Of unequal columns. */ widths?: readonly ColumnWidth[] };
  /** Ids of stories; a kind that is missing is that of the section before. */
  headers: Partial<Record<PageKind, string>>;
  footers: Partial<Record<PageKind, string>>;
  /** The first page has a header and a footer of its own. */
  titlePage?: boolean;
  pageNumbers?: { start?: number; format?: string };
  lineNumbers?: { every: number; start?: number; restart?: string; gap?: number };
  /** The line grid of Chinese and Japanese documents. */
  grid?: { type: string; pitch: number; charSpace?: number };
  valign?: 'top' | 'center' | 'justify' | 'bottom';
  borders?: { top?: Border; left?: Border; bottom?: Border; right?: Border; fromText?: boolean };
  /** Numbers of notes, as "decimal" or "lowerRoman". */
  notes?: { footnote?: NoteNumbers; endnote?: NoteNumbers };
  rtl?: boolean;
  direction?: string;
}

export interface ColumnWidth {
  width: number;
  gap: number;
}

export type PageKind = 'default' | 'first' | 'even';

export interface NoteNumbers {
  format?: string;
  start?: number;
  restart?: string;
  position?: string;
}
