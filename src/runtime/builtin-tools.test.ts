/*
 * Checks the built-in tools against the default allowlist and the dictionaries, so that a new tool
 * or text that breaks their agreement is noticed.
 */
import { expect, test } from 'vitest';
import { ACTION_ALLOWLIST } from '../platform/foundation/config/default-lists.ts';
import * as english from '../platform/foundation/i18n/en.ts';
import { createI18n } from '../platform/foundation/i18n/i18n.ts';
import * as chinese from '../platform/foundation/i18n/zh-CN.entry.ts';
import { scanText } from '../platform/security/input-guard.ts';
import { builtinTools, defaultRegistry } from './builtin-tools.ts';

test('the built-in tools are allowed by default, sorted for the model and described in its language', () => {
  const names = builtinTools().map(({ name }) => name);
  // The allowlist may hold further names, but none of these may be absent.
  expect(ACTION_ALLOWLIST).toEqual(expect.arrayContaining(names));
  const schemas = defaultRegistry(createI18n('zh-CN')).schemas();
  expect(schemas.map(({ name }) => name)).toEqual(names.toSorted());
  // One Han character is enough to show that a description did not stay in English.
  for (const { description } of schemas) expect(description).toMatch(/\p{Script=Han}/u);
});

test('no text of ours, any of which a tool may answer with, trips the injection guard', () => {
  // Flattens both dictionaries to pairs of key and text, so a failure shows which entry tripped
  // the guard.
  const texts = [english, chinese].flatMap((dictionary) =>
    Object.values(dictionary).flatMap((area) => Object.entries<string>(area)),
  );
  expect(texts.filter(([, text]) => scanText(text).length > 0)).toEqual([]);
});
