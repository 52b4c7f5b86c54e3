import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { tempHome } from '../../../../test/support/home.ts';
import { loopbackProvider } from '../../../../test/support/provider.ts';
import { KESSAM_PRESET } from '../../../platform/foundation/gateway-preset.ts';
import { createI18n } from '../../../platform/foundation/i18n/i18n.ts';
import { answerOrAbort } from '../line-queue.ts';
import type { TestChat } from './model-steps.ts';
import { runOnboarding } from './onboarding.ts';

async function wizard(answers: string[], models: string[], config = {}, testChat?: TestChat) {
  const { configFile, dir } = tempHome(config);
  const opened: string[] = [];
  let printed = '';
  const result = await runOnboarding({
    paths: { config: configFile, cache: dir },
    i18n: createI18n('en'),
    fetchModels: async () => models,
    testChat,
    openBrowser: async (url) => opened.push(url) > 0,
    questions: {
      ask: async () => answerOrAbort(answers.shift() ?? null),
      write: (text) => (printed += text),
      signal: new AbortController().signal,
      close() {},
    },
  });
  return { result, printed, opened, llm: JSON.parse(readFileSync(configFile, 'utf8')).llm };
}

test('a new gateway user is sent to the browser, and a failed test still saves the key as typed', async () => {
  const models = ['one', 'two'];
  const { result, printed, opened, llm } = await wizard(
    ['EN', '9', '', '2', '', '', '', 'env:UNSET_KEY', '', ''],
    models,
  );
  expect(result).toEqual({ saved: true, model: `kessam/${KESSAM_PRESET.defaultModel}` });
  expect(opened).toHaveLength(1);
  expect(printed).toContain('UNSET_KEY is not set');
  expect(llm.providers.kessam).toEqual({
    type: 'openai',
    baseURL: KESSAM_PRESET.baseURL,
    apiKey: 'env:UNSET_KEY',
    models,
  });
});

test('the chosen provider is replaced whole, with the last key, and the others stay', async () => {
  const other = { type: 'openai', baseURL: 'http://127.0.0.1/v1', apiKey: 'env:OTHER' };
  const before = { llm: { providers: { other, openai: { ...other, models: ['old'] } } } };
  const { llm } = await wizard(
    ['2', '3', 'http://127.0.0.1/new', 'env:UNSET_A', '', 'mine', 'env:UNSET_B', ''],
    [],
    before,
  );
  const openai = { type: 'openai', baseURL: 'http://127.0.0.1/new', apiKey: 'env:UNSET_B' };
  expect(llm).toEqual({ defaultModel: 'openai/mine', providers: { other, openai } });
});

test('the test chat gets the resolved key, and another one after a failure', async () => {
  vi.stubEnv('FIRST_KEY', 'first');
  const trials: object[] = [];
  const answers = ['2', '3', '', 'env:FIRST_KEY', 'mine', 'second'];
  const { printed, llm } = await wizard(answers, [], {}, async ({ name, provider, model, greeting }) => {
    trials.push({ name, model, apiKey: provider.apiKey, greeted: greeting.length > 0 });
    if (provider.apiKey === 'first') throw new Error('no such key');
    return ' Hello\n there ';
  });
  const trial = { name: 'openai', model: 'mine', greeted: true };
  expect(trials).toEqual([
    { ...trial, apiKey: 'first' },
    { ...trial, apiKey: 'second' },
  ]);
  expect(printed).toMatch(/no such key[^]*Hello there/);
  expect(llm.providers.openai.apiKey).toBe('second');
});

test('Ctrl+C ends the wait for a model listing, and is not reported as its failure', async () => {
  const interrupted = new AbortController();
  const { url, requests } = await loopbackProvider(() => interrupted.abort());
  const { configFile, dir } = tempHome({});
  const answers = ['2', '3', url, 'a-key'];
  let printed = '';
  const result = await runOnboarding({
    paths: { config: configFile, cache: dir },
    i18n: createI18n('en'),
    questions: {
      ask: async () => answerOrAbort(answers.shift() ?? null),
      write: (text) => (printed += text),
      signal: interrupted.signal,
      close() {},
    },
  });
  await requests[0]?.closed;
  expect([result, requests.length]).toEqual([{ saved: false, cancelled: true }, 1]);
  expect(printed).not.toMatch(/aborted/i);
});

test.each([
  ['', 'm1'],
  ['10', 'm10'],
  ['11', '11'],
])('of a long list ten models are offered: %j chooses %s', async (answer, model) => {
  const models = Array.from({ length: 25 }, (_, index) => `m${index + 1}`);
  const { result } = await wizard(['2', '3', '', 'env:UNSET_KEY', answer, ''], models);
  expect(result).toEqual({ saved: true, model: `openai/${model}` });
});
