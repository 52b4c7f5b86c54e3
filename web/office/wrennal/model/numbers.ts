/*
 * Turns a number into the label that a named format writes. `numberIn` finds the format's function
 * in one table, whose entries share a few builders: `counted` spells with place units, `digitwise`
 * swaps digit for digit, and `cyclic` goes round a row of signs. Past the range of `counted`,
 * `circled` or the enclosed forms, Arabic digits stand in.
 */
import { alpha, romanize } from '../../suite/core/text.ts';

/** Numbers as lists, pages and notes write them. */

const DIGITS = '〇一二三四五六七八九';
const LEGAL = '零壹贰叁肆伍陆柒捌玖';
const STEMS = '甲乙丙丁戊己庚辛壬癸';
const BRANCHES = '子丑寅卯辰巳午未申酉戌亥';
const NOTE_SIGNS = ['*', '†', '‡', '§'];

const ENGLISH = new Intl.PluralRules('en', { type: 'ordinal' });
const ORDINALS: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' };

/** In words up to 99,999,999: 二十三, 一百零五. */
function counted(n: number, digits: string, units: readonly string[], wan: string): string {
  // Zero also leaves here, as "0"; the zero clean-up at the end would otherwise leave an empty
  // string.
  if (n <= 0 || n >= 1e8) return String(n);
  if (n >= 10_000) {
    const rest = n % 10_000;
    // A rest below 1000 has lost its leading zeros, so one 零 marks them: 10,500 is 一万零五百, but
    // 15,000 is 一万五千.
    const gap = rest > 0 && rest < 1000 ? '零' : '';
    return (
      counted(Math.floor(n / 10_000), digits, units, wan) + wan + gap + (rest ? counted(rest, digits, units, wan) : '')
    );
  }
  const figures = [...String(n)].map(Number);
  const text = figures
    .map((value, i) => (value ? (digits[value] ?? '') + (units[figures.length - 1 - i] ?? '') : '零'))
    .join('');
  // Trailing zeros go first, then runs shrink to one: 110 gives 一百一十零, then 一百一十; 1005 gives
  // 一千零零五, then 一千零五.
  return text.replace(/零+$/, '').replace(/零+/g, '零');
}

/**
 * Only a leading 一十 is shortened: 12 is 十二, while 112 stays 一百一十二.
 */
const chinese = (n: number): string => counted(n, DIGITS, ['', '十', '百', '千'], '万').replace(/^一十/, '十');
const digitwise = (n: number): string => Array.from(String(n), (digit) => DIGITS[Number(digit)]).join('');
const cyclic = (signs: string) => (n: number) => signs[(n - 1) % signs.length] ?? String(n);

/**
 * The circled signs lie in three separate Unicode ranges, each with its own offset.
 */
function circled(n: number): string {
  if (n >= 1 && n <= 20) return String.fromCodePoint(0x245f + n);
  if (n >= 21 && n <= 35) return String.fromCodePoint(0x3251 + n - 21);
  return n >= 36 && n <= 50 ? String.fromCodePoint(0x32b1 + n - 36) : String(n);
}

/** After Z comes AA, then BB. */
const letters = (n: number): string => (n < 1 ? '' : alpha(((n - 1) % 26) + 1).repeat(Math.floor((n - 1) / 26) + 1));

const FORMATS: Record<string, (n: number) => string> = {
  upperRoman: romanize,
  lowerRoman: (n) => romanize(n).toLowerCase(),
  upperLetter: letters,
  lowerLetter: (n) => letters(n).toLowerCase(),
  // Plural rules take care of the teens: 21 is "one" and gets "st", 11 is "other" and gets "th".
  ordinal: (n) => n + (ORDINALS[ENGLISH.select(n)] ?? 'th'),
  decimalZero: (n) => String(n).padStart(2, '0'),
  decimalFullWidth: (n) => String(n).replace(/\d/g, (digit) => String.fromCodePoint(0xff10 + Number(digit))),
  decimalFullWidth2: (n) => String(n).replace(/\d/g, (digit) => String.fromCodePoint(0xff10 + Number(digit))),
  decimalEnclosedCircle: circled,
  decimalEnclosedCircleChinese: circled,
  decimalEnclosedFullstop: (n) => (n >= 1 && n <= 20 ? String.fromCodePoint(0x2487 + n) : `${n}.`),
  decimalEnclosedParen: (n) => (n >= 1 && n <= 20 ? String.fromCodePoint(0x2473 + n) : `(${n})`),
  numberInDash: (n) => `- ${n} -`,
  hex: (n) => n.toString(16).toUpperCase(),
  // Place units up to 99, bare digits from there: 99 is 九十九, 100 is 一〇〇.
  chineseCounting: (n) => (n < 100 ? chinese(n) : digitwise(n)),
  chineseCountingThousand: chinese,
  taiwaneseCounting: (n) => (n < 100 ? chinese(n) : digitwise(n)),
  taiwaneseCountingThousand: chinese,
  japaneseCounting: chinese,
  ideographDigital: digitwise,
  japaneseDigitalTenThousand: digitwise,
  chineseLegalSimplified: (n) => counted(n, LEGAL, ['', '拾', '佰', '仟'], '萬'),
  ideographTraditional: cyclic(STEMS),
  ideographZodiac: cyclic(BRANCHES),
  // Each full round adds a repeat: 4 is §, 5 is **, 6 is ††.
  chicago: (n) => (NOTE_SIGNS[(n - 1) % NOTE_SIGNS.length] ?? '*').repeat(Math.floor((n - 1) / NOTE_SIGNS.length) + 1),
  none: () => '',
  bullet: () => '',
};

/** `format` by the name that files use; what is unknown counts in Arabic digits. */
export function numberIn(format: string | undefined, n: number): string {
  return (FORMATS[format ?? ''] ?? String)(n);
}
