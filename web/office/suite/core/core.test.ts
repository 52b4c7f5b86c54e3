/*
 * Checks small pure helpers of the suite against fixed expected values: colours, labels,
 * translation, launch queries, text, dates, symbol fonts and picture headers. The tests share no
 * state, and the picture bytes are built by hand, so no sample files are needed. The rows and
 * literals mostly pin edge cases, so a changed result here means a changed rule.
 */
import { expect, test } from 'vitest';
import { imageSize, isTurnedPhoto } from '../files/image-size.ts';
import { createTranslation } from '../page/i18n.ts';
import { resolveLanguage } from '../page/language.ts';
import { launchOf } from '../page/launch.ts';
import { locale } from '../page/locale.ts';
import { accessKeyOf, keyText, markedHTML, plainAmp } from '../ui/labels.ts';
import { applyMods, rgba } from './color.ts';
import { deepMerge } from './data.ts';
import { fmtDate } from './date-fields.ts';
import { PRESET } from './preset-colors.ts';
import { mapSymbolChar } from './symbol-fonts.ts';
import { alpha, romanize, sentenceCase, titleCase, xesc } from './text.ts';

// Rows hold the start colour, the modifiers in order and the result. The last row pins that an
// unknown modifier still leads to capitals.
test.each<[string, [string, number][], string]>([
  ['#4472C4', [['lumMod', 75_000]], '#2F5597'],
  [
    '#4472C4',
    [
      ['lumMod', 60_000],
      ['lumOff', 40_000],
    ],
    '#8FAADC',
  ],
  ['#4472C4', [['tint', 40_000]], '#CFD5EA'],
  ['#4472C4', [['shade', 50_000]], '#2F528F'],
  ['#FF0000', [['hueOff', 5_400_000]], '#80FF00'],
  ['#336699', [['inv', 0]], '#CC9966'],
  ['#336699', [['gray', 0]], '#5D5D5D'],
  ['abc', [['lum', 50_000]], '#607F9F'],
  ['#aabbcc', [['alpha', 10]], '#AABBCC'],
])('%s changed by %j is %s', (color, modifiers, result) => {
  expect(
    applyMods(
      color,
      modifiers.map(([name, val]) => ({ name, val })),
    ),
  ).toBe(result);
});

test('preset colours are found by both forms of their names', () => {
  // `ltGray` and `lightGray` have to give the same colour; `med` and `dk` are the other short
  // forms tried.
  expect([PRESET.tan, PRESET.ltGray, PRESET.lightGray, PRESET.medSeaGreen, PRESET.dkOliveGreen]).toEqual([
    '#D2B48C',
    '#D3D3D3',
    '#D3D3D3',
    '#3CB371',
    '#556B2F',
  ]);
  expect(rgba('#FF0000', 0.5)).toBe('rgba(255,0,0,0.5)');
});

test('labels show their access key and hide their context', () => {
  // A doubled ampersand stands for a real one, a single one marks the next letter, and angle
  // brackets come out escaped.
  expect(markedHTML('Save && &Close <x>')).toBe('Save &amp; <u>C</u>lose &lt;x&gt;');
  // "R&&D" marks no letter, so its key is null; the context after the bar is cut off.
  expect([accessKeyOf('R&&D'), accessKeyOf('Show the &Assistant'), plainAmp('New|color')]).toEqual([null, 'a', 'New']);
  // The plus sign is both the separator and a possible key, so "Ctrl++" has to survive.
  expect([keyText('Ctrl+Shift+E', true), keyText('Ctrl++', false)]).toEqual(['⇧⌘E', 'Ctrl++']);
});

test('a translation is used only when it takes the same arguments', async () => {
  // The entry for "Save {0}" asks for {1} instead, so it is passed over; swapping {0} and {1} in
  // the last entry is allowed.
  const entries = { 'Open|menu': '打开菜单', Open: '打开', 'Save {0}': '保存 {1}', '{0} of {1}': '{1} 中的 {0}' };
  const zh = createTranslation({ lang: 'zh-CN', loadDictionary: async () => entries });
  // The dictionary arrives through a promise, so the texts are read after it has settled.
  await zh.ready;
  // "Open|other" has no entry and falls back to plain "Open". In the last call one argument is
  // given, so {1} stays in the text.
  expect([zh.t('Open|menu'), zh.t('Open|other'), zh.t('Save {0}', 'x'), zh.t('{0} of {1}', 3)]).toEqual([
    '打开菜单',
    '打开',
    'Save x',
    '{1} 中的 3',
  ]);
  // An empty answer from the override counts as none, which leaves "Close" as it is.
  zh.setOverride((_, plain) => (plain === 'Open' ? '开启' : ''));
  expect([zh.t('Open'), zh.t('Close')]).toEqual(['开启', 'Close']);
  const pseudo = createTranslation({ lang: 'qps', loadDictionary: async () => null });
  // The argument X and the access mark pass through without accents.
  expect([pseudo.t('Save {0}', 'X'), pseudo.t('&File'), pseudo.t('OK')]).toEqual(['[Sávé X ··]', '[&Fílé ··]', '[ÓK]']);
});

test('the language is the chosen one, else the first that the browser offers and we speak', () => {
  // French is skipped, and zh-TW is met by zh-CN before the later "en" is considered.
  expect(resolveLanguage('auto', ['fr-FR', 'zh-TW', 'en'])).toBe('zh-CN');
  expect([resolveLanguage('en-GB', ['zh']), resolveLanguage('xx', ['fr'])]).toEqual(['en', 'en']);
  expect(locale.quotes('fr-CA')[0]).toBe('«\u00a0');
  // `a` is alike in both objects and is left out.
  expect(locale.savedOpts({ a: 1, b: 2 }, { a: 1 })).toEqual({ b: 2 });
});

test('a page knows what it was opened for', () => {
  const of = (query: string) => launchOf(new URLSearchParams(query), false);
  // `open` wins over `new`, and its value stays text.
  expect(of('open=7&new')).toEqual({ open: '7' });
  // A count of 0 is dropped, while an empty template still counts as a request.
  expect([of('new&n=0'), of('new&n=2'), of('doc'), of('template=')]).toEqual([
    { new: true },
    { new: true, n: 2 },
    null,
    { template: '' },
  ]);
});

test('texts change their case and number as word processors do', () => {
  // Zero has no Roman numeral and stays a digit. Letters count without a zero: 28 is 26 + 2, or
  // AB, and 703 is 676 + 26 + 1, or AAA.
  expect([romanize(1994), romanize(0), alpha(28), alpha(703)]).toEqual(['MCMXCIV', '0', 'AB', 'AAA']);
  // The letter after an apostrophe stays small, and an accented first letter is raised too.
  expect([titleCase("don't STOP élan"), sentenceCase('ONE. two! three')]).toEqual([
    "Don't Stop Élan",
    'One. Two! Three',
  ]);
  // XML 1.0 does not allow U+0001 or U+FFFF even when escaped, so both are dropped.
  expect(xesc('a\u0001<b>"\uffff')).toBe('a&lt;b&gt;&quot;');
  expect(deepMerge({ a: { b: 1, c: 2 } }, { a: { c: 3 }, d: [1] })).toEqual({ a: { b: 1, c: 3 }, d: [1] });
  // Months count from 0, so this is 5 March, five minutes past midnight.
  expect(fmtDate(new Date(2024, 2, 5, 0, 5), 'datetime12')).toBe('12:05 AM');
});

// Symbol characters come both as plain codes and in the private range from U+F000; a character in
// an ordinary font such as Arial stays itself.
test.each([
  ['\uf0b7', 'Calibri', '•'],
  ['\uf0b7', 'Symbol', '•'],
  ['\uf06d', 'Symbol', 'μ'],
  ['§', 'Wingdings', '▪'],
  ['o', 'Wingdings', '□'],
  ['\uf076', 'Wingdings', '❖'],
  ['\uf0e0', 'Wingdings', '➔'],
  ['\u00f0', 'Wingdings 3', '▸'],
  ['x', 'Arial', 'x'],
])('%j in %s shows as %s', (char, font, sign) => {
  expect(mapSymbolChar(char, font)).toBe(sign);
});

test('a picture tells its size and resolution, and a broken one is none', () => {
  // A PNG with just the fields that matter: width at byte 16, height at 20, and a pHYs chunk from
  // byte 33.
  const png = new Uint8Array(60);
  const view = new DataView(png.buffer);
  png.set([137, 80, 78, 71, 13, 10, 26, 10]);
  view.setUint32(8, 13);
  view.setUint32(16, 300);
  view.setUint32(20, 200);
  view.setUint32(33, 9);
  png.set(new TextEncoder().encode('pHYs'), 37);
  // Pixels per metre: 11,811 × 0.0254 is 300 dpi, and 3780 is 96.
  view.setUint32(41, 11_811);
  view.setUint32(45, 3780);
  png[49] = 1;
  expect(imageSize(png)).toEqual({ w: 300, h: 200, dpiX: 300, dpiY: 96 });
  // Eighteen bytes end in the middle of the width.
  expect(imageSize(png.subarray(0, 18))).toBeNull();
  // Unit 2 means dots per centimetre: 118 × 2.54 rounds to 300.
  const jpeg = Uint8Array.of(255, 216, 255, 224, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 2, 0, 118, 0, 118, 0, 0);
  // A JPEG frame names its height before its width, so 90 comes first.
  const frame = Uint8Array.of(255, 192, 0, 17, 8, 0, 90, 0, 120, 3, 0, 0);
  expect(imageSize(Uint8Array.of(...jpeg, ...frame))).toEqual({ w: 120, h: 90, dpiX: 300, dpiY: 300 });

  // A little-endian TIFF with one entry, the orientation tag 0x0112, whose value 6 means a quarter
  // turn.
  const tiff = [0x49, 0x49, 42, 0, 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0];
  const exif = [255, 225, 0, 32, 0x45, 0x78, 0x69, 0x66, 0, 0, ...tiff];
  expect([isTurnedPhoto(Uint8Array.of(255, 216, ...exif)), isTurnedPhoto(jpeg)]).toEqual([true, false]);
});
