/*
 * Checks that the text files and `L` agree on their keys, and how `translate` treats special
 * characters and gaps.
 */
import { globSync } from 'node:fs';
import { expect, test } from 'vitest';
import { L, translate } from './dictionary.ts';

test('no two files have a text of the same name', async () => {
  const names = globSync('*.ts', { cwd: import.meta.dirname, exclude: ['*.test.ts', 'dictionary.ts'] });
  const files = await Promise.all(names.map((name): Promise<Record<string, { en?: object }>> => import(`./${name}`)));
  // The function that `languages.ts` exports has no `en`, so the default `{}` lets it pass through
  // here without adding a key.
  const keys = files.flatMap((file) => Object.values(file).flatMap(({ en = {} }) => Object.keys(en)));
  expect(new Set(keys)).toEqual(new Set(Object.keys(L.en)));
  // The sets above hide duplicates. A key in two files counts twice here but once in `L.en`, where
  // the later spread wins.
  expect(keys).toHaveLength(Object.keys(L.en).length);
});

test('placeholders take any text, and what is unknown stands for itself', () => {
  // As a plain replacement string, `$&` would insert the match and leave `{title}` in the text.
  expect(translate('en', 'newChildOf', { title: '$&' })).toBe('New below “$&”');
  expect(translate('en', 'newChildOf')).toContain('{title}');
  expect(translate('fr', 'saved')).toBe('Saved');
  expect(translate('en', 'noSuchKey')).toBe('noSuchKey');
});
