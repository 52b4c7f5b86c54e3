/*
 * Checks how a language is chosen, how a text is looked up and filled, and whether the two
 * dictionaries agree. The first tests go from a locale tag to a language and from the settings and
 * environment to the source that decided. The later ones call `t` and compare whole tables, so a
 * key or placeholder changed in one language alone makes them fail. Environment and locale source
 * are passed in, which keeps detection independent of the machine that runs the tests.
 */
import { expect, expectTypeOf, test } from 'vitest';
import { normalizeLanguage } from '../../../common/language.ts';
import { fillPlaceholders, type Translation } from '../../../common/placeholders.ts';
import { detectLanguage } from './detect.ts';
import * as english from './en.ts';
import { createI18n, type MessageKey } from './i18n.ts';
import * as chinese from './zh-CN.entry.ts';

// Each row guards one rule of reading a tag: encoding suffixes, blanks and letter case do not
// matter, and in a list parted by colons the first entry decides, so "en_US:zh_CN" is English.
// "zha" shows that merely beginning with "zh" is not enough.
test.each([
  ['zh_CN.UTF-8', 'zh-CN'],
  [' ZH_tw', 'zh-CN'],
  ['zh:en', 'zh-CN'],
  ['en_US:zh_CN', 'en'],
  ['zha', 'en'],
  [undefined, 'en'],
])('the tag %j is %s', (tag, language) => {
  expect(normalizeLanguage(tag)).toBe(language);
});

// The rows run from the strongest source to the weakest. A configured language and the desktop's
// choice each beat OSTREL_LANG; in the third row "fr" and the empty OSTREL_LANG are passed over,
// and LC_ALL comes before LANG. The last row leaves only the locale source.
test.each([
  ['config', { language: 'zh-CN' }, { OSTREL_LANG: 'en' }],
  ['desktop', { language: 'auto', autoLanguage: 'zh-CN' }, { OSTREL_LANG: 'en' }],
  ['LC_ALL', { autoLanguage: 'fr' }, { OSTREL_LANG: '', LC_ALL: 'zh_CN', LANG: 'en_US' }],
  ['Intl', {}, {}],
])('Chinese is detected from %s', (source, ui, env) => {
  // The locale source answers "zh-Hans" in every row, so Chinese alone would prove little: a row
  // whose intended setting was ignored could still end up there. Comparing `source` as well shows
  // which setting decided.
  expect(detectLanguage({ ui }, env, () => 'zh-Hans')).toMatchObject({ language: 'zh-CN', source });
});

test('without a setting it is English, and so it is when nothing can be detected', () => {
  // Stands in for a runtime whose locale lookup fails. The error must end in the English fallback
  // and not reach the caller of `createI18n`.
  const noLocale = () => {
    throw new Error('no locale data');
  };
  // With no argument the setting is the string "en", which skips detection altogether; hence
  // "explicit" and not "fallback".
  expect(createI18n()).toMatchObject({ language: 'en', source: 'explicit', configured: 'en' });
  // The empty environment matters: with a language variable set, detection could succeed before it
  // came to the failing lookup.
  expect(createI18n('auto', {}, noLocale)).toMatchObject({ language: 'en', source: 'fallback', configured: 'auto' });
});

test('a text is translated and filled; an unknown key comes back as it is', () => {
  const { t } = createI18n('zh-CN');
  // Two values that a careless fill would spoil: "$&" means "the matched text" in a replacement
  // string of `String.replace`, so it has to be inserted literally, and 0 is falsy but must still
  // be printed.
  expect(t('schema.maxLength', { loc: '$&', max: 0 })).toBe('$& 不能超过 0 个字符');
  // The cast gets a key past the compiler that no table holds. Lookup tries Chinese, then English,
  // and then returns the key itself.
  expect(t('no.such.key' as MessageKey)).toBe('no.such.key');
  // A null value and a missing one both leave nothing behind. `constructor` is missing too,
  // although every plain object inherits a property of that name, so inherited properties must not
  // be used. The braces around "c" enclose more than a bare word and therefore stay.
  expect(fillPlaceholders('{a}|{b}|{constructor}|{"c": 1}', { a: null })).toBe('|||{"c": 1}');
});

// These are checks for the type checker; at run time `expectTypeOf` verifies nothing. Should the
// incomplete call below ever become valid, the directive above it would be unused, which is itself
// a compile error.
test('a forgotten placeholder does not compile', () => {
  // @ts-expect-error The call lacks `field`.
  createI18n().t('schema.required', { loc: '' });

  // Nested braces test the parsing of names: only `a` and `b` are placeholders here, and the outer
  // JSON braces are ordinary text.
  type Text = Translation<{ key: '{"json": {a}} {b}' }>['key'];
  // Order is free, since another language may need its words arranged differently.
  expectTypeOf<'{b} {a}'>().toExtend<Text>();
  // Leaving out `b` is refused, because a value the caller supplies would silently vanish from the
  // translated text.
  expectTypeOf<'{a}'>().not.toExtend<Text>();
});

test('each key stands in one area, with the same placeholders in both languages', () => {
  // Turns each entry into one comparable line, the key followed by its placeholders, such as
  // "schema.maxLength {loc} {max}". The set drops repeats and the sort removes word order, so a
  // language may use a placeholder twice or elsewhere in the sentence. Without placeholders
  // `match` gives null, which makes an empty set and leaves just the key.
  const signatures = (areas: Record<string, Record<string, string>>) =>
    Object.values(areas)
      .flatMap((area) => Object.entries(area))
      .map(([key, text]) => [key, ...[...new Set(text.match(/\{\w+\}/g))].sort()].join(' '))
      .sort();
  // Area names are lost in the flattening, so this compares keys and placeholders, not the area in
  // which a key stands.
  expect(signatures(chinese)).toEqual(signatures(english));

  const keys = Object.values(english).flatMap((area) => Object.keys(area));
  // `indexOf` finds the first occurrence, so what remains are the repeats. They matter because all
  // areas are poured into one map, where a later text would replace an earlier one with the same
  // key. Chinese needs no check of its own: an extra repeat there would already have broken the
  // equality above.
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
});
