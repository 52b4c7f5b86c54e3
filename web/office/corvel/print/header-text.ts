import { i18n } from '../../suite/page/i18n.ts';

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
}

const PLAIN = { font: undefined, size: 10, bold: false, italic: false, underline: false };

/** The three parts of a header or footer, from the file's marks: "&LLeft&CPage &P&RRight". */
export function headerParts(marks: string, facts: HeaderFacts): Record<'L' | 'C' | 'R', HeaderRun[]> {
  const parts: Record<'L' | 'C' | 'R', HeaderRun[]> = { L: [], C: [], R: [] };
  let part: 'L' | 'C' | 'R' = 'C';
  let look: Omit<HeaderRun, 'text'> = PLAIN;
  const add = (text: string) => {
    if (text) parts[part].push({ text, ...look });
  };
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
  for (const [whole, font, size, code] of marks.matchAll(
    /&(?:"([^"]*)"|(\d{1,3})|(?:K(?:[\da-f]{6}|\d\d[+-]\d{3}))|(.))|[^&]+/gis,
  )) {
    if (!whole.startsWith('&')) {
      add(whole);
    } else if (font !== undefined) {
      const [name = '', style = ''] = font.split(',');
      look = {
        ...look,
        font: name === '-' ? look.font : name,
        bold: /bold/i.test(style),
        italic: /italic/i.test(style),
      };
    } else if (size !== undefined) {
      look = { ...look, size: Number(size) };
    } else if (code !== undefined) {
      const upper = code.toUpperCase();
      if (upper === 'L' || upper === 'C' || upper === 'R') [part, look] = [upper, PLAIN];
      else if (upper === 'B') look = { ...look, bold: !look.bold };
      else if (upper === 'I') look = { ...look, italic: !look.italic };
      else if (upper === 'U' || upper === 'E') look = { ...look, underline: !look.underline };
      else add(values[upper]?.() ?? '');
    }
  }
  return parts;
}
