// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import type { WindowRecord } from '../../../core/records/window.ts';
import { createSelfTestAssert, type SelfTestAssert } from './assert.ts';
import { runAppSelfTest, type SelfTestContext } from './harness.ts';
import type { createSubstitutes } from './substitutes.ts';

/**
 * The harness assigns the substitutes' members onto `os`, so their types are what a self-test sees
 * here.
 */
type Context = SelfTestContext<ReturnType<typeof createSubstitutes>['members']>;

/**
 * Plain strings stand for the real members, which makes it easy to see whether they were put back.
 * Without a `selfTest`, the harness takes its skipping path.
 */
async function run(selfTest?: (context: Context) => unknown) {
  const real = { ask: 'ask', invoke: 'invoke', storage: 'storage' };
  const win = { appId: 'notes', title: 'Notes', appOs: { ...real } } as unknown as WindowRecord;
  const outcome = await runAppSelfTest(win, { mount() {}, selfTest });
  // Checked after passing, failing and skipped runs alike, since the harness restores the members
  // in its `finally`.
  expect(win.appOs).toEqual(real);
  return outcome;
}

// The rows also fix how strict the assertions are: 1 differs from '1', and `deepEqual` fails on a
// different key order alone.
test.each<[string, (assert: SelfTestAssert) => void]>([
  ['expected "1", got 1', (assert) => assert.equal(1, '1')],
  ['expected truthy, got 0', (assert) => assert.ok(0)],
  ['expected {"b":2,"a":1}, got {"a":1,"b":2}', (assert) => assert.deepEqual({ a: 1, b: 2 }, { b: 2, a: 1 })],
  ['expected A to match /a/', (assert) => assert.match('A', 'a')],
  ['expected A not to match /a/gi', (assert) => assert.doesNotMatch('A', /a/gi)],
  ['expected function to throw', (assert) => assert.throws(() => {})],
  [
    'assert.throws does not support async; use assert.case',
    (assert) => assert.throws(() => Promise.reject(new Error('x'))),
  ],
  ['my words', (assert) => assert.notEqual(1, 1, 'my words')],
])('an assertion fails with: %s', (message, act) => {
  expect(() => act(createSelfTestAssert([]))).toThrow(expect.objectContaining({ code: 'ASSERT', message }));
});

// A failed `expect` inside the self-test does not fail this test directly. The harness catches it
// and gives `ok: false`, which the check on `outcome` then reports.
test('a self-test gets stand-ins, which it can script', async () => {
  const outcome = await run(async ({ os, mock }) => {
    await os.storage.set('zero', 0);
    // The stored 0 must win over the fallback 1, and a key that was never set gives null.
    expect([await os.storage.get('zero', 1), await os.storage.get('none')]).toEqual([0, null]);
    expect(await os.ask('hi')).toMatchObject({ text: 'selfTest mock reply for: hi' });
    expect(await os.invoke('llm', { action: 'music_status', job_id: 'j' })).toMatchObject({
      ok: true,
      data: { status: 'completed', model: 'mock/music', jobId: 'j' },
      file: { path: '/tmp/ostrel-selftest-music.mp3' },
    });
    // Replaces the default for the whole tool, so `list` now gives its own name back in place of
    // the models.
    mock.invoke('llm', ({ action }) => action);
    expect(await os.invoke('llm', { action: 'list' })).toBe('list');
  });
  // No `assert.case` ran, so the harness added the single case named 'selfTest' itself.
  expect(outcome).toMatchObject({ ok: true, selfTest: { passed: true, cases: [{ name: 'selfTest', ok: true }] } });
  expect(await run()).toEqual({ ok: true, selfTest: { ran: false, skipped: true } });
});

// An error keeps its own code, as 'OWN' shows. The SyntaxError from `JSON.parse` has none and
// falls back to 'ASSERT'.
test.each<[string, (context: Context) => unknown]>([
  ['UNMOCKED_INVOKE', ({ os }) => os.invoke('exec')],
  ['UNMOCKED_INVOKE', ({ os }) => os.invoke('llm', { action: 'constructor' })],
  ['OWN', () => Promise.reject(Object.assign(new Error('x'), { code: 'OWN' }))],
  ['ASSERT', () => JSON.parse('{')],
])('a failure has the code %s', async (code, selfTest) => {
  expect(await run(selfTest)).toMatchObject({ ok: false, phase: 'selftest', code, selfTest: { ran: true } });
});

// The failing case is recorded and also ends the self-test, so its message appears twice in the
// prompt: once as the error and once in the list of cases. 'adds' passed and is left out of that
// list.
test('the prompt names the app, the failed case and where to look', async () => {
  const { prompt, selfTest } = await run(async ({ assert }) => {
    await assert.case('adds', () => {});
    await assert.case('saves', () => assert.ok(false, 'nothing saved'));
  });
  expect(selfTest?.cases?.map(({ ok }) => ok)).toEqual([true, false]);
  // The `s` flag lets the dots run across line breaks, so the trace may have any number of lines.
  expect(prompt).toMatch(
    /“Notes” \(notes\).*\nnothing saved\n\n```\n.*```\n\ncases:\n- saves: nothing saved\n\n.*“notes”/s,
  );
});
