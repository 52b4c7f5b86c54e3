// East Asian fallbacks for the fonts that documents name. Few machines have the fonts of Chinese offices, and without a
// stand-in of the same family the browser takes whatever it has.

/** What stands in for the fonts of a family, the likeliest first. */
const STACKS = {
  songti: ['宋体', 'SimSun', 'Songti SC', 'STSong', 'Source Han Serif SC', 'Noto Serif CJK SC'],
  fangsong: ['仿宋', 'FangSong', '仿宋_GB2312', 'STFangsong', 'Source Han Serif SC', 'Noto Serif CJK SC'],
  heiti: ['黑体', 'SimHei', 'Heiti SC', 'STHeiti', 'PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC'],
  kaiti: ['楷体', 'KaiTi', '楷体_GB2312', 'Kaiti SC', 'STKaiti', 'Noto Serif CJK SC'],
  xiaobiaosong: ['方正小标宋简体', '方正小标宋_GBK', '华文中宋', 'STZhongsong', 'Songti SC', 'Noto Serif CJK SC'],
} as const;

type Stack = keyof typeof STACKS;

const FAMILIES: Readonly<Record<Stack, string>> = {
  songti: '宋体, 新宋体, simsun, nsimsun, songti sc, stsong, 华文宋体, source han serif sc, noto serif cjk sc',
  fangsong: '仿宋, fangsong, 仿宋_gb2312, fangsong_gb2312, stfangsong, 华文仿宋, 方正仿宋简体, 方正仿宋_gbk',
  heiti:
    '黑体, simhei, heiti sc, stheiti, 华文黑体, pingfang sc, 微软雅黑, microsoft yahei, 等线, dengxian, ' +
    '方正黑体简体, 方正黑体_gbk, noto sans cjk sc, source han sans sc',
  kaiti: '楷体, kaiti, 楷体_gb2312, kaiti_gb2312, kaiti sc, stkaiti, 华文楷体, 方正楷体简体, 方正楷体_gbk',
  xiaobiaosong:
    '方正小标宋简体, 方正小标宋_gbk, fzxiaobiaosong-b05s, fzxiaobiaosong-b05, 华文中宋, stzhongsong, 小标宋',
};

const stackOf = new Map(
  Object.entries(FAMILIES).flatMap(([stack, names]) =>
    names.split(', ').map((name) => [name, stack as Stack] as const),
  ),
);

/** They end the stacks of several families, so among others they say nothing of the family. */
const SHARED_FALLBACK = new Set([
  'source han serif sc',
  'noto serif cjk sc',
  'source han sans sc',
  'noto sans cjk sc',
  'songti sc',
]);

const GENERIC = /^(?:sans-serif|serif|monospace|cursive|fantasy|system-ui)$/i;
const LATIN = /^[\p{Script=Latin}\d\s._-]+$/u;

/** How the previewer of DOCX files refers to the fonts of a document's theme. */
const minorLatin = /^var\(\s*--docx-minor(?:HAnsi|Ascii)-font/i;
const majorLatin = /^var\(\s*--docx-major(?:HAnsi|Ascii)-font/i;
const minorEastAsian = /^var\(\s*--docx-minorEastAsia-font/i;
const majorEastAsian = /^var\(\s*--docx-majorEastAsia-font/i;
export const MINOR_EAST_ASIAN = '--docx-minorEastAsia-font';
export const MAJOR_EAST_ASIAN = '--docx-majorEastAsia-font';

/** The names of a CSS font list, without their quotes. */
export function parseFontFamily(list: string): string[] {
  const names: string[] = [];
  let at = 0;
  while (at < list.length) {
    const start = list[at] ?? '';
    if (/[\s,]/.test(start)) at++;
    else if (/^var\(/i.test(list.slice(at, at + 4))) {
      const end = closingParenthesis(list, at + 3);
      names.push(list.slice(at, end));
      at = end;
    } else if (start === '"' || start === "'") {
      let name = '';
      for (at++; at < list.length && list[at] !== start; at++) {
        if (list[at] === '\\') at++;
        name += list[at] ?? '';
      }
      names.push(name);
      at++;
    } else {
      const comma = list.indexOf(',', at);
      const end = comma < 0 ? list.length : comma;
      names.push(list.slice(at, end).trim());
      at = end;
    }
  }
  return names.filter((name) => name.trim());
}

function closingParenthesis(list: string, open: number): number {
  let depth = 0;
  for (let at = open; at < list.length; at++) {
    if (list[at] === '(') depth++;
    else if (list[at] === ')' && --depth === 0) return at + 1;
  }
  return list.length;
}

/**
 * A name as it must stand in a font list. Names come out of documents, so whatever could end the list and begin a rule
 * of its own goes between quotes.
 */
export function quoteFont(name: string): string {
  const text = name.trim();
  const isPlain = /^-?[\p{L}_][\p{L}\p{N}_-]*$/u.test(text);
  const isReference = /^var\(\s*--[\w-]+\s*(?:,[^;{}"'\\]*)?\)$/i.test(text);
  const isQuoted = /^(["'])[^"'\\\n]*\1$/.test(text);
  if (!text || isPlain || isReference || isQuoted) return text;
  return `"${text.replace(/["\\]/g, '\\$&').replace(/[\n\r\f]+/g, ' ')}"`;
}

/** The font list with the stand-ins of its families, and a generic family, at its end. */
export function expandDocxFontFamily(list: string): string {
  const names = parseFontFamily(list);
  if (names.length === 0) return '';
  const hasGeneric = names.some((name) => /^(?:sans-)?serif$/i.test(name));
  const stacks = new Set<Stack>();
  let isEastAsian = false;
  for (const name of names) {
    const key = name.toLowerCase();
    const stack = stackOf.get(key);
    if (minorEastAsian.test(name) || majorEastAsian.test(name)) isEastAsian = true;
    else if (stack && !(SHARED_FALLBACK.has(key) && (isEastAsian || hasGeneric || names.length > 1))) {
      stacks.add(stack);
      isEastAsian = true;
    }
  }

  const themes = [
    { latin: minorLatin, eastAsian: minorEastAsian, reference: MINOR_EAST_ASIAN, stack: 'fangsong' },
    { latin: majorLatin, eastAsian: majorEastAsian, reference: MAJOR_EAST_ASIAN, stack: 'xiaobiaosong' },
  ] as const;
  for (const { latin, eastAsian, reference, stack } of themes) {
    const at = names.findIndex((name) => latin.test(name));
    if (at < 0 || names.some((name) => eastAsian.test(name))) continue;
    names.splice(at + 1, 0, `var(${reference})`);
    stacks.add(stack);
    isEastAsian = true;
  }
  if (!isEastAsian) stacks.add('fangsong');

  const present = new Set(names.map((name) => name.toLowerCase()));
  const generic = stacks.size === 1 && stacks.has('heiti') ? 'sans-serif' : 'serif';
  const additions = stacks.size > 0 ? [...[...stacks].flatMap((stack) => [...STACKS[stack]]), generic] : [];
  for (const name of additions) {
    if (present.has(name.toLowerCase())) continue;
    present.add(name.toLowerCase());
    names.push(name);
  }
  return names.map(quoteFont).join(', ');
}

const isFangsong = (name: string) => stackOf.get(name.trim().toLowerCase()) === 'fangsong';

/**
 * In a document whose paragraphs are in FangSong, Song beside a Latin font is only what the program put there by itself.
 */
export function preferFangsongOverDocDefaults(list: string, defaultParagraph: string): string {
  if (!isFangsong(defaultParagraph)) return list;
  const names = parseFontFamily(list);
  const stacks = new Set(names.map((name) => stackOf.get(name.toLowerCase())));
  stacks.delete(undefined);
  const hasLatin = names.some((name) => LATIN.test(name) && !GENERIC.test(name) && !stackOf.has(name.toLowerCase()));
  if (!hasLatin || stacks.size !== 1 || !stacks.has('songti')) return list;
  return names.map((name) => (stackOf.get(name.toLowerCase()) === 'songti' ? defaultParagraph : name)).join(', ');
}
