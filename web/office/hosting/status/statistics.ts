import { inLanguage } from '../../markdown/texts.ts';

/** Whole from 100 up, else with two decimals at most; thousands are grouped. */
export function formatStatNumber(value: unknown): string {
  const number = Number(value);
  if (!Number.isFinite(number)) return '0';
  const size = Math.abs(number);
  const rounded = size >= 100 ? Math.round(size) : Math.round((size + Number.EPSILON) * 100) / 100;
  const [whole = '0', decimals] = String(rounded).split('.');
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',');
  return `${number < 0 ? '-' : ''}${grouped}${decimals ? `.${decimals}` : ''}`;
}

export interface Statistics {
  words?: number | null;
  chars?: number | null;
  paras?: number | null;
  /** How long it takes to read, as a sentence. */
  read?: string;
  theme?: string;
}

/** The counts of a text in one line. */
export function countLine({ words, chars, paras }: Omit<Statistics, 'read' | 'theme'>): string {
  const parts = [
    [words, '字数：', 'Words: '] as const,
    [chars, '字符：', 'Characters: '] as const,
    [paras, '段落：', 'Paragraphs: '] as const,
  ];
  return parts
    .flatMap(([count, chinese, english]) =>
      count === undefined || count === null ? [] : [inLanguage(chinese, english) + formatStatNumber(count)],
    )
    .join(inLanguage('　', ' · '));
}

/** Statistics folded into the lines of a panel. */
export function statFold({ words, chars, paras, read, theme }: Statistics): string {
  const lines = [
    words === undefined || words === null ? '' : countLine({ words, chars, paras }),
    read,
    theme && inLanguage(`排版：${theme}`, `Layout: ${theme}`),
  ];
  return lines.filter(Boolean).join('\n');
}
