import type { DrawingObject } from '../../suite/drawing/model.ts';
import type { CellProps, ParaProps, Revision, RowProps, RunProps, TableProps } from './props.ts';

/**
 * What stories are made of. Records are never changed: an edit makes new ones, linked to the old by `edited`, and the
 * key of a block stays with it through all its versions.
 */

/* -------------------------------------------------------- inside paragraphs */

interface ItemBase {
  rPr: RunProps;
  /** Brought or taken by a tracked change. */
  ins?: Revision;
  del?: Revision;
  link?: WordLink;
}

export interface WordLink {
  url?: string;
  /** A bookmark of this document. */
  anchor?: string;
  tip?: string;
}

/** A soft hyphen and a hyphen that never ends a line are characters of the text (U+00AD and U+2011). */
export interface TextItem extends ItemBase {
  t: 'text';
  text: string;
}

export interface TabItem extends ItemBase {
  t: 'tab';
  /** Leads to this side of the column, whatever stops there are. */
  to?: 'left' | 'center' | 'right';
}

export interface BreakItem extends ItemBase {
  t: 'br';
  type: 'line' | 'page' | 'column';
}

/** A character of a font that has signs for letters. */
export interface SymbolItem extends ItemBase {
  t: 'sym';
  font: string;
  char: string;
}

/** Where a note is referred to. */
export interface NoteItem extends ItemBase {
  t: 'note';
  /** Id of the note's story. */
  story: string;
  /** The note has a sign of its own, which follows as text, and no number. */
  custom?: boolean;
}

/** The note's own number, in the note. */
export interface NoteNumberItem extends ItemBase {
  t: 'noteNumber';
  /** Of a new one in an endnote. */
  of?: 'endnote';
}

/** A picture, shape, chart and the like, which has a place of its own or stands in the line. */
export interface DrawingItem extends ItemBase {
  t: 'drawing';
  object: DrawingObject;
  /** Missing for an object that stands in the line. */
  float?: FloatPlace;
}

export interface FloatPlace {
  wrap: 'square' | 'tight' | 'through' | 'topBottom' | 'none';
  side?: 'both' | 'left' | 'right' | 'largest';
  behind?: boolean;
  /** `from` as "page", "margin", "column", "paragraph"; either points, or an alignment as "center". */
  x: { from: string; at?: number; align?: string };
  y: { from: string; at?: number; align?: string };
  gap: { top: number; right: number; bottom: number; left: number };
}

/** The text of a text box, in `content` of its shape. */
export interface TextBox {
  t: 'box';
  blocks: readonly Block[];
}

export interface MathItem extends ItemBase {
  t: 'math';
  /** MathML. */
  math: string;
  /** On a line of its own. */
  display?: boolean;
}

/** A field: its begin, its instruction, the end of the instruction, the last result as ordinary items, and its end. */
export interface FieldMark extends ItemBase {
  t: 'fb' | 'fs' | 'fe';
}

export interface FieldInstruction extends ItemBase {
  t: 'instr';
  text: string;
}

/** Begin and end of a bookmark ("bms", "bme") and of a commented range ("cms", "cme"), and the comment's mark ("cm"). */
export interface RangeMark extends ItemBase {
  t: 'bms' | 'bme' | 'cms' | 'cme' | 'cm';
  id: string;
  /** Of a bookmark. */
  name?: string;
}

/** Begin and end of a content control ("sdts", "sdte") or of any other element around items ("ws", "we"). */
export interface InlineWrapMark extends ItemBase {
  t: 'sdts' | 'sdte' | 'ws' | 'we';
  /** The element's name in the file. */
  name: string;
  title?: string;
}

/** What the app neither shows nor edits. It moves with the text. */
export interface KeptItem extends ItemBase {
  t: 'kept';
  /** It stands in a run of text, not beside one. */
  inRun: boolean;
  /** What is shown in its place. */
  text?: string;
}

export type Item =
  | TextItem
  | TabItem
  | BreakItem
  | SymbolItem
  | NoteItem
  | NoteNumberItem
  | DrawingItem
  | MathItem
  | FieldMark
  | FieldInstruction
  | RangeMark
  | InlineWrapMark
  | KeptItem;

/* ------------------------------------------------------------------- blocks */

export interface Paragraph {
  t: 'p';
  key: number;
  pPr: ParaProps;
  runs: readonly Item[];
}

export interface Table {
  t: 'tbl';
  key: number;
  tblPr: TableProps;
  /** Widths of the columns. */
  grid: readonly number[];
  rows: readonly Row[];
}

export interface Row {
  t: 'tr';
  trPr: RowProps;
  cells: readonly Cell[];
}

export interface Cell {
  t: 'tc';
  tcPr: CellProps;
  blocks: readonly Block[];
}

/**
 * Begin and end of a content control or of another element around blocks. They come and go in pairs, and whatever is
 * between them belongs to the element.
 */
export interface WrapMark {
  t: 'sdts' | 'sdte' | 'ws' | 'we';
  key: number;
  name: string;
  title?: string;
}

/** What stands between paragraphs and is not shown. */
export interface KeptBlock {
  t: 'kept';
  key: number;
}

export type Block = Paragraph | Table | WrapMark | KeptBlock;

/** Whatever holds blocks. */
export type Container = Story | Cell | TextBox;

export interface Story {
  t: 'story';
  /** "main", the name of a header's or footer's part, or "footnote/2". */
  id: string;
  kind: 'main' | 'header' | 'footer' | 'footnote' | 'endnote';
  /** Of the lines that stand above notes. */
  separator?: boolean;
  blocks: readonly Block[];
}

let made = 0;

/** A key that no other block has. */
export function newKey(): number {
  return ++made;
}
