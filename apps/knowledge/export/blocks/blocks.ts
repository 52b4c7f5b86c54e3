// What the walk through a rendered document gives: structure only. How it looks is decided when the file is written.

import type { ParagraphRole } from '../docx/roles.ts';

export interface TextStyle {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  sup?: boolean;
  sub?: boolean;
  mark?: boolean;
  code?: boolean;
  /** An address outside of the document, as the document's text has it. */
  href?: string;
}

export type TextRun = TextStyle & { text: string };
export type ExportRun = TextRun | { br: true } | { media: string };

export interface ListPlace {
  ordered: boolean;
  /** 0 for a list that is in no other. */
  level: number;
  /** One for each list, which counts for itself. */
  instance: number;
  /** The number of the first item. */
  start: number;
  /** A further paragraph of the same item, which has no marker. */
  cont: boolean;
  /** The item has a box to tick, which leads its text. */
  task: boolean;
}

export interface ParagraphBlock {
  kind: 'para';
  role: ParagraphRole;
  runs: ExportRun[];
  /** False for a paragraph whose first line begins at the margin in any style. */
  indent?: false;
  list?: ListPlace;
  /** Ends a code block, or a list that is in no other. */
  last?: true;
}

export interface MediaBlock {
  kind: 'media';
  id: string;
}

export interface TableCell {
  align: string;
  /** How many columns and rows a merged cell takes. */
  columnSpan: number;
  rowSpan: number;
  blocks: ExportBlock[];
}

export interface TableBlock {
  kind: 'table';
  headerRows: number;
  /** The shares of the columns, which sum to 1. */
  widths: number[];
  rows: TableCell[][];
}

export type ExportBlock = ParagraphBlock | MediaBlock | TableBlock;

interface MediaBase {
  /** Blocks and runs refer to it. */
  id: string;
  node: HTMLElement;
  /** As shown, in pixels; 0 without a layout. */
  width: number;
  height: number;
}

export interface ImageItem extends MediaBase {
  kind: 'image';
  src: string;
  alt: string;
}

export interface FormulaItem extends MediaBase {
  kind: 'math';
}

export interface DiagramItem extends MediaBase {
  kind: 'diagram';
  /** Its source, for when it can't be drawn. */
  text: string;
}

/** What has to become a picture. */
export type ExportMediaItem = ImageItem | FormulaItem | DiagramItem;
