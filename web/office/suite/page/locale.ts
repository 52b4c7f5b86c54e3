/*
 * Holds the defaults that depend on language: page, fonts, tabs and quotation marks of new
 * documents. It also decides which options are stored, so that untouched ones can follow the
 * defaults. `optsToSave` writes a form marked with `v`, and `savedOpts` reads that form as well as
 * the older one without the mark.
 */
import { i18n } from './i18n.ts';

/** What a new document takes from the language it is made in. Lengths are points, `linePitch` is in twentieths of one. */
export interface LocaleDefaults {
  unit?: 'cm';
  sect?: {
    pgW: number;
    pgH: number;
    paperCode: number;
    mt: number;
    mr: number;
    mb: number;
    ml: number;
    hdr: number;
    ftr: number;
    /**
     * A `linePitch` of 312 is 15.6 points, and 360 is 18.
     */
    docGrid?: { type: 'lines'; linePitch: number };
  };
  rPr?: { font?: string; fontEA?: string; sz?: number; lang?: string; langEA?: string };
  pPr?: { jc?: 'both'; widow?: false };
  /**
   * In the East Asian rows this is a whole multiple of the font size: 42 is four times 10.5, and
   * 24 is twice 12.
   */
  defTab?: number;
  charSpacing?: 'compressPunctuation';
  themeLang?: { val: string; eastAsia?: string };
  themeEA?: { minor: string; major: string };
  sheet?: { font?: string; sz?: number; charset?: number; family?: number; paper: number };
  slide?: { fontEA?: string; lang: string };
}

const A4 = { pgW: 595.3, pgH: 841.9, paperCode: 9 };
/**
 * One object shared by several rows, so changing it through one language would change the others.
 */
const BOTH = { jc: 'both', widow: false } as const;

function lineGrid(linePitch: number) {
  return { type: 'lines', linePitch } as const;
}

/**
 * Keys are matched exactly. An empty row, as for English, sets no defaults.
 */
const LOCALES: Record<string, LocaleDefaults> = {
  en: {},
  ja: {
    unit: 'cm',
    sect: { ...A4, mt: 99.25, mr: 85.05, mb: 85.05, ml: 85.05, hdr: 42.55, ftr: 49.6, docGrid: lineGrid(360) },
    rPr: { font: 'Century', fontEA: 'ＭＳ 明朝', sz: 10.5, lang: 'en-US', langEA: 'ja-JP' },
    pPr: BOTH,
    defTab: 42,
    charSpacing: 'compressPunctuation',
    themeLang: { val: 'en-US', eastAsia: 'ja-JP' },
    themeEA: { minor: 'ＭＳ 明朝', major: 'ＭＳ ゴシック' },
    sheet: { font: 'ＭＳ Ｐゴシック', sz: 11, charset: 128, family: 3, paper: 9 },
    slide: { fontEA: 'ＭＳ Ｐゴシック', lang: 'ja-JP' },
  },
  ko: {
    unit: 'cm',
    sect: { ...A4, mt: 85.05, mr: 72, mb: 72, ml: 72, hdr: 42.55, ftr: 49.6 },
    rPr: { font: '맑은 고딕', fontEA: '맑은 고딕', sz: 10, lang: 'en-US', langEA: 'ko-KR' },
    pPr: BOTH,
    defTab: 40,
    themeLang: { val: 'en-US', eastAsia: 'ko-KR' },
    themeEA: { minor: '맑은 고딕', major: '맑은 고딕' },
    sheet: { font: '맑은 고딕', sz: 11, charset: 129, family: 3, paper: 9 },
    slide: { fontEA: '맑은 고딕', lang: 'ko-KR' },
  },
  'zh-CN': {
    unit: 'cm',
    sect: { ...A4, mt: 72, mr: 90, mb: 72, ml: 90, hdr: 42.55, ftr: 49.6, docGrid: lineGrid(312) },
    rPr: { font: 'Times New Roman', fontEA: '宋体', sz: 10.5, lang: 'en-US', langEA: 'zh-CN' },
    pPr: BOTH,
    defTab: 21,
    charSpacing: 'compressPunctuation',
    themeLang: { val: 'en-US', eastAsia: 'zh-CN' },
    themeEA: { minor: '宋体', major: '宋体' },
    sheet: { font: '宋体', sz: 11, charset: 134, family: 2, paper: 9 },
    slide: { fontEA: '宋体', lang: 'zh-CN' },
  },
  'zh-Hant': {
    unit: 'cm',
    sect: { ...A4, mt: 72, mr: 90, mb: 72, ml: 90, hdr: 42.55, ftr: 49.6, docGrid: lineGrid(360) },
    rPr: { font: 'Times New Roman', fontEA: '新細明體', sz: 12, lang: 'en-US', langEA: 'zh-HK' },
    pPr: { widow: false },
    defTab: 24,
    charSpacing: 'compressPunctuation',
    themeLang: { val: 'en-US', eastAsia: 'zh-HK' },
    themeEA: { minor: '新細明體', major: '新細明體' },
    sheet: { font: '新細明體', sz: 11, charset: 136, family: 2, paper: 9 },
    slide: { fontEA: '新細明體', lang: 'zh-HK' },
  },
  fr: {
    unit: 'cm',
    sect: { ...A4, mt: 70.85, mr: 70.85, mb: 70.85, ml: 70.85, hdr: 35.4, ftr: 35.4 },
    rPr: { lang: 'fr-FR' },
    defTab: 35.4,
    themeLang: { val: 'fr-FR' },
    sheet: { paper: 9 },
    slide: { lang: 'fr-FR' },
  },
  de: {
    unit: 'cm',
    sect: { ...A4, mt: 70.85, mr: 70.85, mb: 56.7, ml: 70.85, hdr: 35.4, ftr: 35.4 },
    rPr: { lang: 'de-DE' },
    defTab: 35.4,
    themeLang: { val: 'de-DE' },
    sheet: { paper: 9 },
    slide: { lang: 'de-DE' },
  },
};

/** Opening and closing double, then opening and closing single. */
type Quotes = readonly [string, string, string, string];

/**
 * The French marks include no-break spaces, so that a line can't break between a mark and its
 * word.
 */
const QUOTES: Record<string, Quotes> = {
  fr: ['«\u00a0', '\u00a0»', '‘', '’'],
  de: ['„', '“', '‚', '‘'],
};
const CURLY: Quotes = ['“', '”', '‘', '’'];

type Options = Record<string, unknown>;

/** Defaults of new documents. A document that is opened keeps its own language and fonts. */
export const locale = {
  // The default is read at each call. A language without a row, "qps" for one, gives an empty
  // object. Otherwise the result is the table's own object and not a copy, so callers must not
  // change it.
  get: (lang: string = i18n.lang): LocaleDefaults => LOCALES[lang] ?? {},
  langs: (): string[] => Object.keys(LOCALES),
  // Only the first two letters count, so "de-AT" gets the German marks, whereas `get` would find
  // no row for it.
  quotes: (lang: string): Quotes => QUOTES[lang.slice(0, 2).toLowerCase()] ?? CURLY,

  /** Options of the first stored form follow the present defaults wherever they equalled the old ones. */
  savedOpts(saved: Options | null | undefined, defaults: Options): Options {
    // With defaults `{ zoom: 1, snap: true }`, a saved `{ zoom: 1, snap: false }` gives `{ snap:
    // false }`. If `v` is there too, everything is kept, `zoom` and `v` included. Null gives an
    // empty object.
    const kept = Object.entries(saved ?? {}).filter(([key, value]) => saved?.v || value !== defaults[key]);
    return Object.fromEntries(kept);
  },

  optsToSave(opts: Options, defaults: Options, keys: readonly string[]): Options {
    // An option is left out only if it is listed in `keys` and equals its default; an unlisted one
    // is stored even when equal. The comparison is by identity, so equal but separate objects
    // count as different.
    const kept = Object.entries(opts).filter(([key, value]) => !(keys.includes(key) && value === defaults[key]));
    // The mark comes last, so it replaces any `v` among the options. Without it, `savedOpts` would
    // drop values that happen to equal the defaults.
    return { ...Object.fromEntries(kept), v: 2 };
  },
};
