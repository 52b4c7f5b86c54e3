// What the control words and codes of RTF stand for.

import type { FloatPlace } from '../model/blocks.ts';
import type { Align, PageKind, RunProps, Section } from '../model/props.ts';

/** Groups whose text is none of the document's. */
export const SKIPPED = new Set(
  (
    'stylesheet info generator listtable listoverridetable rsidtbl themedata colorschememapping latentstyles datastore ' +
    'xmlnstbl annotation atnid atnauthor filetbl revtbl pgptbl operator object objdata nonshppict shprslt pn pntext ' +
    'bkmkstart bkmkend mmathPr wgrffmtfilter ftnsep ftnsepc ftncn aftnsep aftnsepc aftncn shpgrp do'
  ).split(' '),
);

/** Headers and footers by the pages that show them. */
export const AREAS: Record<string, readonly [list: 'headers' | 'footers', kind: PageKind]> = {
  header: ['headers', 'default'],
  headerr: ['headers', 'default'],
  headerl: ['headers', 'even'],
  headerf: ['headers', 'first'],
  footer: ['footers', 'default'],
  footerr: ['footers', 'default'],
  footerl: ['footers', 'even'],
  footerf: ['footers', 'first'],
};
/**
 * How a section begins, by its control word. The writer keeps the reverse table with only the part
 * after sbk, so the two must agree.
 */
export const BREAKS: Record<string, NonNullable<Section['type']>> = {
  sbknone: 'continuous',
  sbkcol: 'nextColumn',
  sbkpage: 'nextPage',
  sbkeven: 'evenPage',
  sbkodd: 'oddPage',
};
/** Lengths of a page, which the whole file or a section may give. */
export const MARGINS: Record<string, keyof Section['margin']> = {
  margl: 'left',
  margr: 'right',
  margt: 'top',
  margb: 'bottom',
  gutter: 'gutter',
  marglsxn: 'left',
  margrsxn: 'right',
  margtsxn: 'top',
  margbsxn: 'bottom',
  guttersxn: 'gutter',
  headery: 'header',
  footery: 'footer',
};
/**
 * The number 3, which the writer gives to a float with wrap none, has no entry, so looking it up
 * yields undefined.
 */
export const WRAPS: Record<number, FloatPlace['wrap']> = { 1: 'topBottom', 2: 'square', 4: 'tight', 5: 'through' };

/**
 * Encodings by the character set number of a font. The names are labels that TextDecoder takes.
 */
export const ENCODINGS: Record<number, string> = {
  128: 'shift_jis',
  129: 'euc-kr',
  134: 'gb18030',
  136: 'big5',
  161: 'windows-1253',
  162: 'windows-1254',
  177: 'windows-1255',
  178: 'windows-1256',
  186: 'windows-1257',
  204: 'windows-1251',
  238: 'windows-1250',
};
/**
 * Encodings by code page number. Pages such as 1252 have no entry and yield undefined.
 */
export const CODE_PAGES: Record<number, string> = {
  932: 'shift_jis',
  936: 'gb18030',
  949: 'euc-kr',
  950: 'big5',
  65001: 'utf-8',
};

/**
 * Control words and symbols that stand for one character. Braces and the backslash are here
 * because, bare, they are RTF syntax.
 */
export const CHARACTERS: Record<string, string> = {
  emdash: '—',
  endash: '–',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  bullet: '•',
  emspace: '\u2003',
  enspace: '\u2002',
  '~': '\u00a0',
  '-': '\u00ad',
  _: '\u2011',
  '{': '{',
  '}': '}',
  '\\': '\\',
};
/**
 * The writer leaves out ql, since \pard already sets a paragraph to the left.
 */
export const ALIGNS: Record<string, Align> = { ql: 'left', qc: 'center', qr: 'right', qj: 'justify', qd: 'distribute' };
/**
 * Switches of a run: in RTF the bare word turns one on and the word with 0 turns it off.
 */
export const FLAGS: Record<string, keyof RunProps> = {
  b: 'b',
  i: 'i',
  strike: 'strike',
  striked: 'dstrike',
  caps: 'caps',
  scaps: 'smallCaps',
  v: 'hidden',
};
