// How each kind of paragraph looks in a Word file. The values are those of the preview's paper, so the two change
// together. Sizes of type are half points, lengths twips, the widths of borders eighths of a point.

import { EXPORT_FONTS, type FontKey } from './fonts.ts';
import type { ExportPageSpec } from './page-spec.ts';

export interface Edge {
  size: number;
  color: string;
  /** Points between the line and the text. */
  space: number;
}
export type Edges = Partial<Record<'top' | 'bottom' | 'left' | 'right', Edge>>;

export interface Line {
  rule: 'exact' | 'atLeast' | 'auto';
  /** Twips; for "auto", 240ths of a line. */
  value: number;
}

export interface ExportRole {
  /** For East Asian text. */
  font: FontKey;
  /** The name of the font for Latin text. */
  latin: string;
  /** Latin text in the font of code. */
  mono: boolean;
  size: number;
  line: Line;
  align: 'left' | 'both' | 'center' | 'right';
  bold: boolean;
  color: string;
  characterSpacing: number;
  before: number;
  after: number;
  /** The room after the last paragraph of a code block or a list. */
  blockAfter: number;
  firstLine: number;
  /** The same in hundredths of a character. Word goes by it, as it follows the size of the type; others know only twips. */
  firstLineChars?: number;
  left: number;
  right: number;
  keepNext: boolean;
  keepLines: boolean;
  border: Edges | null;
  shade: string;
}

export type ParagraphRole =
  | 'body'
  | `heading${1 | 2 | 3 | 4 | 5 | 6}`
  | 'chapter'
  | 'quote'
  | 'list'
  | 'cell'
  | 'cellHeader'
  | 'code'
  | 'caption'
  | 'hr';

export type Roles = Record<ParagraphRole | 'title', ExportRole>;

export const edge = (size: number, color = '000000', space = 0): Edge => ({ size, color, space });
export const exact = (value: number): Line => ({ rule: 'exact', value });
const lines = (count: number): Line => ({ rule: 'auto', value: Math.round(count * 240) });

const FLAT = { firstLine: 0, firstLineChars: 0 };
const KEEP = { keepNext: true, keepLines: true };
/** The first line of a paragraph stands back by two characters. */
export const indented = (size: number) => ({ firstLine: size * 20, firstLineChars: 200 });

const PLAIN = {
  mono: false,
  bold: false,
  color: '000000',
  characterSpacing: 0,
  before: 0,
  after: 0,
  blockAfter: 0,
  firstLine: 0,
  left: 0,
  right: 0,
  keepNext: false,
  keepLines: false,
  border: null,
  shade: '',
} satisfies Partial<ExportRole>;

/** A frame around code. Word draws it outside of the text, so the text gives way for it. */
function boxed(width: number, color: string, vertical: number, horizontal: number) {
  const [upright, level] = [edge(width, color, horizontal), edge(width, color, vertical)];
  const inset = horizontal * 20 + Math.round((width * 20) / 8);
  return { border: { top: level, bottom: level, left: upright, right: upright }, left: inset, right: inset };
}

export function paperRoles({ id, line }: ExportPageSpec): Roles {
  return id === 'journal' ? journalRoles(line) : officialRoles(line, id === 'halvorn');
}

function officialRoles(pitch: number, isHouseStyle: boolean): Roles {
  const body: ExportRole = {
    ...PLAIN,
    font: 'fang',
    latin: EXPORT_FONTS.latin.name,
    size: 32,
    line: exact(pitch),
    align: 'both',
    ...indented(32),
  };
  const heading = { ...body, align: 'left', ...KEEP } as const;
  const flat = { ...body, align: 'left', ...FLAT } as const;
  const centred = { ...body, align: 'center', ...FLAT } as const;
  return {
    body,
    heading1: { ...heading, font: 'hei' },
    heading2: { ...heading, font: 'kai' },
    heading3: { ...heading, bold: true },
    heading4: heading,
    heading5: heading,
    heading6: heading,
    chapter: { ...centred, font: 'hei', ...KEEP },
    quote: { ...body, font: 'kai' },
    list: flat,
    cell: flat,
    cellHeader: { ...centred, font: 'hei', bold: true },
    code: { ...flat, mono: true, ...boxed(6, '000000', 2, 8) },
    caption: centred,
    hr: { ...body, ...FLAT, after: pitch, border: { bottom: edge(6) } },
    title: {
      ...centred,
      font: 'xbs',
      size: 44,
      ...(isHouseStyle
        ? { line: exact(640), before: 1120, after: 560 }
        : { line: exact(594), before: 880, after: 440 }),
    },
  };
}

function journalRoles(pitch: number): Roles {
  const body: ExportRole = {
    ...PLAIN,
    font: 'song',
    latin: EXPORT_FONTS.latin.name,
    size: 24,
    line: exact(pitch),
    align: 'both',
    ...indented(24),
  };
  const flat = { ...body, align: 'left', ...FLAT } as const;
  const centred = { ...body, align: 'center', ...FLAT } as const;
  const title = { ...centred, font: 'xbs', size: 36, line: exact(520), after: 240 } as const;
  const minor = { ...flat, bold: true, before: 192, after: 72, ...KEEP };
  const cell = { ...flat, size: 21, line: exact(320) };
  return {
    body,
    heading1: { ...title, ...KEEP },
    heading2: { ...flat, font: 'hei', size: 26, before: 312, after: 104, ...KEEP },
    heading3: { ...flat, font: 'kai', before: 240, after: 72, ...KEEP },
    heading4: minor,
    heading5: minor,
    heading6: minor,
    chapter: { ...centred, font: 'hei', ...KEEP },
    quote: { ...body, font: 'kai' },
    list: flat,
    cell,
    cellHeader: { ...cell, bold: true, align: 'center' },
    code: { ...flat, mono: true, size: 20, ...boxed(3, '000000', 2, 8) },
    caption: centred,
    hr: { ...body, ...FLAT, line: exact(220), after: 220, border: { bottom: edge(3) } },
    title,
  };
}

const GREY_LINE = 'D0D7DE';
const GREY_TEXT = '656D76';

export function noteRoles(): Roles {
  const body: ExportRole = {
    ...PLAIN,
    font: 'yahei',
    latin: EXPORT_FONTS.yahei.name,
    size: 24,
    line: lines(1.75),
    after: 240,
    align: 'left',
  };
  const heading = (size: number): ExportRole => ({
    ...body,
    size,
    bold: true,
    line: lines(1.3),
    before: Math.round(size * 10 * 1.4),
    after: Math.round(size * 10 * 0.5),
    ...KEEP,
  });
  const cell = { ...body, after: 0, ...FLAT };
  return {
    body,
    heading1: heading(38),
    heading2: heading(32),
    heading3: heading(28),
    heading4: heading(24),
    heading5: heading(20),
    heading6: heading(18),
    chapter: heading(32),
    quote: { ...body, color: GREY_TEXT, border: { left: edge(24, GREY_LINE, 10) }, left: 270 },
    list: { ...body, after: 0, blockAfter: 240, ...FLAT },
    cell,
    cellHeader: { ...cell, bold: true },
    code: {
      ...body,
      mono: true,
      size: 22,
      line: exact(378),
      after: 0,
      blockAfter: 240,
      shade: 'F6F8FA',
      ...boxed(6, GREY_LINE, 10, 12),
    },
    caption: { ...body, align: 'center', color: GREY_TEXT, after: 0 },
    hr: { ...body, line: exact(384), after: 384, border: { bottom: edge(6, GREY_LINE) } },
    title: { ...body, size: 30, bold: true, line: lines(1.25), after: 90 },
  };
}
