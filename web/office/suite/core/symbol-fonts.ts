import { codePoint } from 'dingbat-to-unicode';

const BULLET = '•';

/** Picks of our own, where the character that a symbol font stands for shows badly in other fonts. */
const WINGDINGS: Record<string, string> = {
  l: '●',
  n: '■',
  q: '❑',
  u: '◆',
  v: '❖',
  o: '□',
  p: '□',
  w: '⬥',
  Ø: '➢',
  Ü: '➢',
  ü: '✓',
  '§': '▪',
  à: '➔',
  è: '➜',
  Þ: '➝',
  ð: '⇨',
  ª: '✦',
  '¨': '◻',
};

/** By code; several codes of a row show the same sign. */
const WINGDINGS_2: [from: number, to: number, sign: string][] = [
  [150, 157, '●'],
  [158, 165, '■'],
  [166, 173, '◆'],
  [80, 80, '✓'],
  [79, 79, '✗'],
  [81, 81, '☒'],
  [82, 82, '☑'],
  [233, 234, '★'],
];
const WINGDINGS_3: Record<number, string> = {
  117: '►',
  125: '►',
  132: '►',
  113: '◄',
  112: '▲',
  114: '▼',
  198: '➔',
  199: '⬅',
};
const SYMBOL: Record<string, string> = { '·': BULLET, Þ: '⇒', '®': '→', '¾': '—' };

/** The sign that a character of a symbol font shows, as a character that any font can draw. */
export function mapSymbolChar(char: string, fontName: string): string {
  const name = fontName.trim().toLowerCase();
  const code = char.codePointAt(0) ?? 0;
  // Documents store these characters in the private area, or as the plain byte.
  const isPrivate = code >= 0xf000 && code <= 0xf0ff;
  const low = code & 0xff;
  const plain = isPrivate ? String.fromCharCode(low) : char;

  if (/^wingdings\s*2/.test(name)) {
    return WINGDINGS_2.find(([from, to]) => low >= from && low <= to)?.[2] ?? published('Wingdings 2', low) ?? BULLET;
  }
  if (/^wingdings\s*3/.test(name)) return WINGDINGS_3[low] ?? published('Wingdings 3', low) ?? '▸';
  if (name.startsWith('wingdings')) return WINGDINGS[plain] ?? published('Wingdings', low) ?? BULLET;
  if (name === 'symbol') return SYMBOL[plain] ?? published('Symbol', low) ?? plain;
  if (name === 'webdings') return published('Webdings', low) ?? BULLET;
  return isPrivate ? BULLET : char;
}

/** Few fonts have the signs beyond the first plane, so a plain bullet serves better there. */
function published(font: string, code: number): string | undefined {
  const scalar = codePoint(font, code);
  return scalar && scalar.codePoint <= 0xffff ? scalar.string : undefined;
}
