/*
 * Tests the spelling check and the corrections against the real word lists. These are read from
 * disk straight into lex.lists, so nothing is fetched, and the tests share them along with the
 * common table of corrections. Failing words are collected into arrays, so that a failure shows
 * which ones they were.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { autocorrect } from './autocorrect.ts';
import { distance } from './distance.ts';
import { lex, readWords } from './lexicon.ts';
import { spell } from './spelling.ts';
import { misspellings } from './words.ts';

beforeAll(() => {
  // Stands in for the browser's window with an addEventListener that does nothing.
  vi.stubGlobal('window', { addEventListener: () => {} });
  for (const name of ['en_US', 'en_GB'] as const) {
    const file = join(import.meta.dirname, `../assets/common/dict/${name}.words`);
    lex.lists[name] = readWords(readFileSync(file, 'utf8'));
  }
});

test('slips of the fingers count less than others', () => {
  // In order: a swap, a doubled letter left out, one too many, a neighbouring key (r for t), and a
  // missing letter at full cost. Rounding takes away what adding fractions leaves behind.
  const pairs = ['teh the', 'helo hello', 'helllo hello', 'wirh with', 'ths this'].map((pair) => pair.split(' '));
  expect(pairs.map(([a = '', b = '']) => Number(distance(a, b).toFixed(2)))).toEqual([0.7, 0.6, 0.6, 0.8, 1]);
});

test('a language has the list of its region, or none', () => {
  // Canada isn't in the British set, an empty locale counts as en-US, and “eng” fails because a
  // letter follows “en”.
  expect(['en-AU', 'en-CA', '', 'de-DE', 'en', 'eng'].map(lex.listFor)).toEqual([
    'en_GB',
    'en_US',
    'en_US',
    undefined,
    'en_US',
    undefined,
  ]);
});

test('words pass in every form that one writes them in', () => {
  const right = "London London's LONDON NASA 1st mother-in-law naïve x-ray don’t isn't boss' The ABC1";
  const wrong = 'teh Lodnon recieve mother-in-lwa';
  // Here the filter keeps the words that pass, so an empty result means that all were found wrong.
  expect(right.split(' ').filter((word) => !spell.okWord(word, 'en_US'))).toEqual([]);
  expect(wrong.split(' ').filter((word) => spell.okWord(word, 'en_US'))).toEqual([]);
  expect([spell.okWord('colour', 'en_US'), spell.okWord('colour', 'en_GB'), spell.okWord('organize', 'en_GB')]).toEqual(
    [false, true, true],
  );
});

test('what was meant comes first, in the case of what was typed', () => {
  const first = (word: string) => spell.suggest(word, 'en_US')[0];
  expect(['recieve', 'Recieve', 'RECIEVE', 'london', 'frmo'].map(first)).toEqual([
    'receive',
    'Receive',
    'RECEIVE',
    'London',
    'from',
  ]);
  expect(spell.suggest('iam', 'en_US')).toContain('I am');
});

test('addresses and paths are no words', () => {
  const text = 'Wriet to ann@exmaple.com or see htpp://exmaple.com/pgae and /hmoe/fiel.txt, todya.';
  expect(Array.from(misspellings(text), ({ word }) => word)).toEqual(['Wriet', 'todya']);
});

// Null means that nothing is corrected: “cant” is a word of its own, a single “i” needs white
// space behind it, the “(c)” in “f(c)” and the “teh” after a slash don't begin where a word does,
// and “x” ends no word.
test.each([
  ['I saw teh', ' ', 'I saw the'],
  ['Teh', ',', 'The'],
  ['TEH', '\n', 'THE'],
  ['dont', ' ', "don't"],
  ['I cant', ' ', null],
  ['and i', ' ', 'and I'],
  ['i', '.', null],
  ['a -->', ' ', 'a →'],
  ['(c)', ' ', '©'],
  ['f(c)', ' ', null],
  ['x.com/teh', ' ', null],
  ['deja vu', ' ', 'déjà vu'],
  ['It should of been', ' ', 'It should have been'],
  ['teh', 'x', null],
])('%s + %j', (text, typed, expected) => {
  const correction = autocorrect.after(text, typed);
  // Without a correction this stays null, which is what those rows expect.
  expect(correction && text.slice(0, -correction.length) + correction.text).toBe(expected);
});

test('no correction takes a word that the lists know, and each is made of words', () => {
  // One of the two lists is enough, so British and American spellings both count as known.
  const known = (word: string) => spell.okWord(word, 'en_US') || spell.okWord(word, 'en_GB');
  const bare = (text: string) =>
    text
      .normalize('NFD')
      .replaceAll(/[\u0300-\u036f]/g, '')
      .toLowerCase();
  // Accents and apostrophes that were left out may make another word.
  const slips = [...autocorrect.list()].filter(
    ([typed, meant]) => /^[a-z]{2,}$/.test(typed) && bare(meant) !== typed && !meant.includes("'"),
  );
  // A key that is itself a word would change text that was right.
  expect(slips.filter(([typed]) => known(typed))).toEqual([]);
  // What is meant may be several words, and each of them has to be known.
  expect(slips.filter(([, meant]) => !meant.split(' ').every(known))).toEqual([]);
});
