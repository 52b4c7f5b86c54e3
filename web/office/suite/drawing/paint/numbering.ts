/*
 * Works out the text that stands before each paragraph of a list. The paragraphs are gone through
 * in order, since a number depends on those before it: one running count is kept for each level,
 * and the form of the numbering decides how the count is written.
 */
import { alpha, romanize } from '../../core/text.ts';
import type { Bullet, Paragraph } from '../model.ts';
import { paragraphLook, type TextStyles } from './text-look.ts';

const CHINESE = '〇一二三四五六七八九';

function chinese(n: number): string {
  if (n < 10) return CHINESE[n] ?? '';
  // 12 gives 十二, 20 gives 二十 and 35 gives 三十五. From 100 on the digits are just written one by one,
  // so 105 gives 一〇五.
  const [tens, ones] = [Math.floor(n / 10), n % 10];
  if (n < 100) return `${tens > 1 ? CHINESE[tens] : ''}十${ones ? CHINESE[ones] : ''}`;
  return Array.from(String(n), (digit) => CHINESE[Number(digit)]).join('');
}

/**
 * Unicode has these signs in one row from 1 to 20; other numbers stay plain digits.
 */
const circled = (n: number): string => (n >= 1 && n <= 20 ? String.fromCodePoint(0x245f + n) : String(n));
const fullWidth = (n: number): string =>
  String(n).replace(/\d/g, (digit) => String.fromCodePoint(0xff10 + Number(digit)));

const NUMERALS: [RegExp, (n: number) => string][] = [
  [/^alphaLc/, (n) => alpha(n).toLowerCase()],
  [/^alphaUc/, alpha],
  [/^romanLc/, (n) => romanize(n).toLowerCase()],
  [/^romanUc/, romanize],
  [/^circleNum/, circled],
  [/^ea1(?:Chs|Cht|JpnKor)/, chinese],
  [/^arabicDb/, fullWidth],
];

/** A number as a list writes it: "arabicParenR" gives "3)". */
export function numberText(form: string, n: number): string {
  const text = (NUMERALS.find(([pattern]) => pattern.test(form))?.[1] ?? String)(n);
  if (form.endsWith('ParenBoth')) return `(${text})`;
  if (form.endsWith('ParenR')) return `${text})`;
  return form.endsWith('Period') ? `${text}.` : text;
}

/** The bullets of a text's paragraphs as they show. Lists go on over what is deeper, and end at anything else. */
export function bulletTexts(paragraphs: readonly Paragraph[], styles: TextStyles): (string | null)[] {
  const counts: ({ form: string; start: number; n: number } | undefined)[] = [];
  const shown = (bullet: Bullet | undefined, level: number): string | null => {
    // Forgets the counts of deeper levels, so that a sublist starts again under the next item,
    // while the counts above stay.
    counts.length = Math.min(counts.length, level + 1);
    if (bullet?.t !== 'number') {
      counts[level] = undefined;
      return bullet?.t === 'char' ? bullet.char : null;
    }
    const { form, start = 1 } = bullet;
    const last = counts[level];
    // Goes on only if form and start are the same as in the last item of this level; otherwise a
    // new list begins.
    const n = last?.form === form && last.start === start ? last.n + 1 : start;
    counts[level] = { form, start, n };
    return numberText(form, n);
  };
  return paragraphs.map((paragraph) => {
    const { paragraph: props } = paragraphLook(paragraph, styles);
    // An empty paragraph shows no bullet and leaves the counts alone, so 1, empty, 2 is possible.
    const isEmpty = paragraph.runs.every(({ text }) => text === '');
    return isEmpty ? null : shown(props.bullet, props.level ?? 0);
  });
}
