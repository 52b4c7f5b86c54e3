import type { Theme } from '../../suite/drawing/model.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { Story } from './blocks.ts';
import type { Align, CellProps, NoteNumbers, ParaProps, RowProps, RunProps, Section, TableProps } from './props.ts';

/** A document at one moment. An edit makes the next one, which shares with it whatever stayed the same. */
export interface Doc {
  main: Story;
  /** The last section's; the others stand in the paragraphs that end them. */
  section: Section;
  /** Headers, footers and notes, by id. */
  stories: Readonly<Record<string, Story>>;
  styles: Styles;
  lists: Lists;
  settings: Settings;
  comments: Readonly<Record<string, Comment>>;
  theme?: Theme;
  source: Source;
}

/** The file that the document was read from. */
export interface Source {
  pkg: SourcePackage | null;
  /** Names of the parts that the app reads; a part that is missing is made when it is needed. */
  parts: Partial<Record<'main' | 'styles' | 'numbering' | 'settings' | 'footnotes' | 'endnotes' | 'comments', string>>;
}

export interface Styles {
  defaults: { pPr: ParaProps; rPr: RunProps };
  byId: Readonly<Record<string, Style>>;
}

export type StyleType = 'paragraph' | 'character' | 'table' | 'numbering';

export interface Style {
  id: string;
  type: StyleType;
  name: string;
  basedOn?: string;
  next?: string;
  /** The character style of a paragraph style, and the other way round. */
  linked?: string;
  isDefault?: boolean;
  custom?: boolean;
  hidden?: boolean;
  quick?: boolean;
  priority?: number;
  pPr: ParaProps;
  rPr: RunProps;
  table?: TableStyle;
}

export interface TableStyle extends TablePartStyle {
  /** By the names that files use, as "firstRow" and "band1Horz". */
  parts: Readonly<Record<string, TablePartStyle & { pPr?: ParaProps; rPr?: RunProps }>>;
}

export interface TablePartStyle {
  tblPr?: TableProps;
  trPr?: RowProps;
  tcPr?: CellProps;
}

export interface Lists {
  /** The list that an id in a paragraph means. */
  nums: Readonly<Record<string, ListUse>>;
  templates: Readonly<Record<string, ListTemplate>>;
}

export interface ListUse {
  template: string;
  /** By level. */
  overrides: Readonly<Record<number, { start?: number; level?: ListLevel }>>;
}

export interface ListTemplate {
  levels: readonly (ListLevel | undefined)[];
  /** The numbering style that this list takes its levels from. */
  styleLink?: string;
  /** The numbering style that takes its levels from here. */
  style?: string;
}

export interface ListLevel {
  start: number;
  /** As "decimal", "bullet" or "chineseCounting". */
  format: string;
  /** "%1" stands for the first level's number. */
  text: string;
  align?: Align;
  after: 'tab' | 'space' | 'nothing';
  /** Paragraphs of this style are items of this level. */
  style?: string;
  /** The level after which counting starts again; 0 is never. */
  restart?: number;
  /** All numbers in Arabic digits. */
  legal?: boolean;
  /** In the page's media registry. */
  picture?: string;
  pPr: ParaProps;
  rPr: RunProps;
}

export interface Settings {
  evenAndOdd?: boolean;
  mirrorMargins?: boolean;
  gutterAtTop?: boolean;
  trackChanges?: boolean;
  defaultTab: number;
  notes?: { footnote?: NoteNumbers; endnote?: NoteNumbers };
  /** The document asks not to be edited, or only in this way. */
  protection?: string;
  /** The version of the file's rules of layout, as 15. */
  compatibility?: number;
  /** The spaces between two paragraphs add up; else the larger one counts. */
  addsSpacing?: boolean;
}

export interface Comment {
  id: string;
  author: string;
  initials?: string;
  date?: string;
  text: string;
}
