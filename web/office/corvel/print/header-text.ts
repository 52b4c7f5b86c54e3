/*
 * Turns the marks of a header or footer, one string such as "&LLeft&CPage &P", into styled runs
 * for the left, centre and right parts, and splits or joins the same string for editing. The
 * reader for editing and the one for printing walk the string with the same pattern, so they agree
 * on where a mark ends. Both begin in the centre part, so text before any part mark is centred.
 * Editing keeps the marks as written, while printing resolves them with the facts of one page.
 */
import { i18n } from '../../suite/page/i18n.ts';
import type { Color } from '../model/style.ts';

export interface HeaderFacts {
  page: number;
  pages: number;
  file: string;
  sheet: string;
}

export interface HeaderRun {
  text: string;
  font: string | undefined;
  size: number;
  bold: boolean;
  italic: boolean;
  underline: boolean;
  color?: Color;
  /** It stands for the picture of its part. */
  isPicture?: true;
}

type Part = 'L' | 'C' | 'R';

/** A mark, as "&P" or "&"Arial,Bold"", or the text up to the next one. */
const PIECE = /&(?:"([^"]*)"|(\d{1,3})|K(?:([\da-f]{6})|(\d\d)([+-]\d{3}))|(.))|[^&]+|&/gis;

const isPart = (code: string): code is Part => code === 'L' || code === 'C' || code === 'R';

/** The marks of the three parts, as the user edits them. */
export function partsOf(marks: string): Record<Part, string> {
  const parts = { L: '', C: '', R: '' };
  let part: Part = 'C';
  // Only the single-character code matters here. Marks for font, size and colour leave it empty,
  // so they are copied whole into the current part, and a part that is named twice goes on
  // growing.
  for (const [whole, , , , , , code = ''] of marks.matchAll(PIECE)) {
    const upper = code.toUpperCase();
    if (isPart(upper)) part = upper;
    else parts[part] += whole;
  }
  return parts;
}

/** The reverse. An "&" that stands by itself means no more than itself. */
export function marksOf(parts: Readonly<Record<Part, string>>): string {
  // An "&" before a blank or at the end is doubled, as it would otherwise swallow what follows.
  // "Tom &" on the left and "Title" in the centre give "&LTom &&&CTitle"; undoubled, "&&" would
  // read as a plain "&" and "CTitle" would stay on the left.
  const plain = (text: string) => text.replace(/&(.|$)/gs, (mark, next: string) => (next.trim() ? mark : `&&${next}`));
  return (['L', 'C', 'R'] as const).map((part) => (parts[part] ? `&${part}${plain(parts[part])}` : '')).join('');
}

const PLAIN = { font: undefined, size: 10, bold: false, italic: false, underline: false };

/** The three parts of a header or footer, from the file's marks: "&LLeft&CPage &P&RRight". */
export function headerParts(marks: string, facts: HeaderFacts): Record<Part, HeaderRun[]> {
  const parts: Record<Part, HeaderRun[]> = { L: [], C: [], R: [] };
  let part: Part = 'C';
  let look: Omit<HeaderRun, 'text'> = PLAIN;
  const add = (text: string) => {
    // Empty values leave no run. Pictures have an empty text too, so they are pushed directly and
    // not through here.
    if (text) parts[part].push({ text, ...look });
  };
  // Taken once per call, so that a date and a time in the same header belong to the same moment.
  const now = new Date();
  const values: Readonly<Record<string, () => string>> = {
    P: () => String(facts.page),
    N: () => String(facts.pages),
    D: () => now.toLocaleDateString(i18n.dates),
    T: () => now.toLocaleTimeString(i18n.dates, { hour: 'numeric', minute: '2-digit' }),
    F: () => facts.file,
    A: () => facts.sheet,
    Z: () => '',
    '&': () => '&',
  };
  for (const [whole, font, size, rgb, theme, tint, code] of marks.matchAll(PIECE)) {
    if (!whole.startsWith('&')) {
      add(whole);
    } else if (font !== undefined) {
      const [name = '', style = ''] = font.split(',');
      // A "-" keeps the current font, and the style replaces bold and italic outright: after "&B",
      // the mark "&"-,Regular"" ends the bold.
      look = {
        ...look,
        font: name === '-' ? look.font : name,
        bold: /bold/i.test(style),
        italic: /italic/i.test(style),
      };
    } else if (size !== undefined) {
      look = { ...look, size: Number(size) };
    } else if (rgb !== undefined) {
      look = { ...look, color: { rgb: `#${rgb}` } };
    } else if (theme !== undefined) {
      // The tint is written in hundredths with its sign: "&K04-025" gives theme 4 and tint -0.25.
      look = { ...look, color: { theme: Number(theme), tint: Number(tint) / 100 } };
    } else if (code !== undefined) {
      const upper = code.toUpperCase();
      // Each part starts from the plain look, so bold left open on the left does not reach the
      // centre.
      if (isPart(upper)) [part, look] = [upper, PLAIN];
      else if (upper === 'B') look = { ...look, bold: !look.bold };
      else if (upper === 'I') look = { ...look, italic: !look.italic };
      else if (upper === 'U' || upper === 'E') look = { ...look, underline: !look.underline };
      else if (upper === 'G') parts[part].push({ text: '', ...look, isPicture: true });
      else add(values[upper]?.() ?? '');
    }
  }
  return parts;
}
