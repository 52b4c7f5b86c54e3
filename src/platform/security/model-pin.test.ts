/*
 * Runs the integrity check against a real record file in a temporary home. The calls within a test
 * depend on their order, since each unpinned check may rewrite the record that the next one reads.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempHome } from '../../../test/support/home.ts';
import { checkModelIntegrity } from './model-pin.ts';

function setUp() {
  const { configFile } = tempHome({});
  const check = (baseURL: string, modelPin = '') => {
    const llm = { defaultModel: 'p/org/m', providers: { p: { baseURL } } };
    return checkModelIntegrity({ llm, security: { modelPin } }, configFile);
  };
  return { check, record: join(configFile, '../model-pin.json') };
}

test('without a pin, a change is reported once', () => {
  const { check } = setUp();
  expect([check('a').state, check('a').state]).toEqual(['created', 'same']);
  expect(check('b')).toMatchObject({
    ok: true,
    state: 'changed',
    from: { baseURL: 'a' },
    to: { type: 'openai', baseURL: 'b' },
  });
  // The unpinned check above has already signed "b" into the record.
  expect(check('b').state).toBe('same');
});

test('with a pin, only the recorded identity passes, and the record cannot be edited to fit', () => {
  const { check, record } = setUp();
  expect(check('a', 'p/org/m')).toMatchObject({ ok: false, state: 'missing' });
  // A pinned check must not create the record, or it would vouch for whatever it found first.
  expect(existsSync(record)).toBe(false);

  check('a');
  expect(check('b', 'p/org/m')).toMatchObject({ ok: false, state: 'changed' });
  expect(check('a', 'p/org/m')).toMatchObject({ ok: true, state: 'same' });
  // Only the identity is edited; the MAC still belongs to "a", so the match with "b" counts for
  // nothing.
  writeFileSync(record, readFileSync(record, 'utf8').replace('"a"', '"b"'));
  expect(check('b', 'p/org/m')).toMatchObject({ ok: false, state: 'tampered' });
  expect(checkModelIntegrity({ security: { modelPin: 'p/m' } })).toMatchObject({ ok: false, state: 'nokey' });
});
