/*
 * Follows the model catalogue from a provider's listing through the daily refresh and the files on
 * disk to the choice that a picker offers. The loopback provider gives its queued replies in
 * order, so the number and order of requests matter to what each test sees. Every test has its own
 * temporary folder, but the memory of the day's refresh lives in the module and has to be reset.
 */
import { readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, describe, expect, test } from 'vitest';
import { tempDir, tempHome, writeTree } from '../../../../test/support/home.ts';
import { jsonReply, loopbackProvider, noReply } from '../../../../test/support/provider.ts';
import { loadConfig } from '../../foundation/config/store.ts';
import { filterChatModels } from './entries.ts';
import { fetchProviderCatalog, fetchProviderModels } from './listing.ts';
import { modelContextWindow, modelContextWindowMap, modelDetailsMap } from './lookups.ts';
import { ensureDailyModelCatalog, refreshProviderModels, resetDailyModelCatalogEnsure } from './refresh.ts';
import { availableModels } from './selection.ts';
import { loadModelCatalog, saveModelCatalog } from './store.ts';

/**
 * Each entry has its own purpose: a nested and a plain context length, an unknown and a known
 * preferred API, a model without a date, one that is not for chat, and one without an id, which is
 * dropped.
 */
const listing = jsonReply({
  data: [
    { id: 'old', created: 1, top_provider: { context_length: 8000 }, preferred_api: 'odd' },
    { id: 'ears', architecture: { input_modalities: ['audio'], output_modalities: ['text'] } },
    { id: 'new', created: 2, context_length: 9000, preferred_api: 'openai-responses' },
    { id: 'text-embed' },
    {},
  ],
});

describe('listings', () => {
  test('hold every model, newest first, followed by the video models', async () => {
    // The second reply answers the request for video models. It repeats "new", which must not be
    // listed twice, and "film" must come out as a video model although its entry does not say so.
    const { conf, routes } = await loopbackProvider(listing, jsonReply({ data: [{ id: 'new' }, { id: 'film' }] }));
    const blank = { created: 0, input: [], output: [], contextLength: 0 };
    // "ears" and "text-embed" have no date, count as 0 and keep the order in which they were
    // listed.
    expect(await fetchProviderCatalog(conf)).toEqual([
      { ...blank, id: 'new', created: 2, contextLength: 9000, preferredApi: 'openai-responses' },
      { ...blank, id: 'old', created: 1, contextLength: 8000 },
      { ...blank, id: 'ears', input: ['audio'], output: ['text'] },
      { ...blank, id: 'text-embed' },
      { ...blank, id: 'film', output: ['video'] },
    ]);
    expect(routes()).toEqual(['GET /models', 'GET /videos/models']);
  });

  test('of the Messages protocol keep their order, and a silent provider times out', async () => {
    const { conf, requests } = await loopbackProvider(listing, noReply);
    // Uses up a single reply, which leaves the silent one for the call that has to time out.
    expect(await fetchProviderModels({ ...conf, type: 'anthropic' })).toEqual(['old', 'ears', 'new']);
    expect(requests[0]).toMatchObject({ route: 'GET /v1/models?limit=100', headers: { 'x-api-key': conf.apiKey } });
    await expect(fetchProviderModels(conf, { timeoutMs: 20 })).rejects.toMatchObject({ name: 'AbortError' });
  });

  test('lose the ids of non-chat models, unless there are no others', () => {
    // "ada" inside "adam" does not count, but "Audio" does whatever its case.
    expect(filterChatModels(['text-ada-002', 'adam-7b', 'x-Audio'])).toEqual(['adam-7b']);
    // A list that the filter would empty comes back whole.
    expect(filterChatModels(['tts-1'])).toEqual(['tts-1']);
  });
});

describe('refreshing', () => {
  beforeEach(resetDailyModelCatalogEnsure);

  test('a provider that fails keeps its stored models; one without a key is passed over', async () => {
    const cacheRoot = tempDir();
    saveModelCatalog(cacheRoot, { down: ['kept'] });
    const { conf, requests } = await loopbackProvider(jsonReply('Down', 500));
    // The variable is not set, so this provider has no key. It shares the address of the other
    // one, so a request made for it would be counted below.
    const providers = { down: conf, keyless: { ...conf, apiKey: 'env:NO_SUCH_MODEL_KEY' } };
    expect(await refreshProviderModels({ llm: { providers } }, { cacheRoot })).toEqual({
      changed: false,
      byProvider: {},
      allByProvider: { down: [expect.objectContaining({ id: 'kept' })] },
      errors: { down: 'HTTP 500: "Down"' },
    });
    expect(requests).toHaveLength(1);
  });

  test('happens once a day, is shared meanwhile and saves the chat list', async () => {
    const { conf, requests } = await loopbackProvider(listing);
    const config = { llm: { providers: { p: conf } } };
    const options = { cacheRoot: tempDir(), configPath: tempHome(config).configFile, now: new Date() };
    const ensure = (now = options.now) => ensureDailyModelCatalog(config, { ...options, now });

    // Both calls start before either is done; getting the very same object shows that they shared
    // one run.
    const [first, second] = await Promise.all([ensure(), ensure()]);
    expect(first).toMatchObject({ refreshed: true, changed: true });
    expect(second).toBe(first);
    // "ears" and "text-embed" are left out of the chat list that goes into the configuration.
    expect(loadConfig(options.configPath).config.llm.providers.p?.models).toEqual(['new', 'old']);
    expect(await ensure()).toEqual({ skipped: true, reason: 'already-attempted' });

    // Forgets the attempt, so that the next answer can only come from the date in the stored
    // catalogue.
    resetDailyModelCatalogEnsure();
    const written = new Date(loadModelCatalog(options.cacheRoot)?.updatedAt ?? 0);
    expect(await ensure(written)).toEqual({ skipped: true, reason: 'fresh' });
    // Both belong to the first run, one for the models and one for the video models; the skipped
    // calls sent nothing.
    expect(requests).toHaveLength(2);
    // Hour 24 rolls over to the next local midnight, and one second more is safely in the new day.
    written.setHours(24, 0, 1);
    // The only queued listing is used up, so the provider now answers 404. The run still counts as
    // a refresh and reports the failure under the provider's name.
    expect(await ensure(written)).toMatchObject({ refreshed: true, errors: { p: expect.stringContaining('404') } });
  });
});

describe('the stored catalogue', () => {
  test('is split out of the old single file, and never written outside its folder', () => {
    // The entry without an id is dropped, and the second provider's name would lead out of the
    // folder if it were used as a file name.
    const root = writeTree(tempDir(), {
      'models.json': JSON.stringify({ providers: { p: ['a', {}], '../evil': ['b'] } }),
    });
    expect(loadModelCatalog(root)?.providers).toEqual({ p: [expect.objectContaining({ id: 'a' })] });
    expect(readdirSync(root).toSorted()).toEqual(['models', 'models.json.bak']);
  });

  test('answers by bare and by full name, skips a torn file and notices a change', () => {
    const cacheRoot = writeTree(tempDir(), { 'models/torn.json': '{"entries":[' });
    saveModelCatalog(cacheRoot, {
      p: [
        { id: 'm', contextLength: 1000 },
        { id: 'eye', input: ['image'] },
      ],
    });
    // "eye" states no context length and is therefore missing here, though it is asked for below
    // and gets the default of 256,000.
    expect(modelContextWindowMap(cacheRoot)).toEqual({ m: 1000, 'p/m': 1000 });
    // "m" is missing in turn, as it has nothing to tell but its length.
    expect(Object.keys(modelDetailsMap(cacheRoot))).toEqual(['eye', 'p/eye']);
    expect(['p/m', 'p/eye'].map((model) => modelContextWindow(model, { cacheRoot }))).toEqual([1000, 256_000]);

    saveModelCatalog(cacheRoot, { p: [{ id: 'm', contextLength: 2000 }] });
    // Moves the file's time a minute ahead, so that it differs from the first save even if both
    // fell within the same tick of the clock.
    utimesSync(join(cacheRoot, 'models/p.json'), new Date(), new Date(Date.now() + 60_000));
    expect(modelContextWindow('m', { cacheRoot })).toBe(2000);
  });

  test('decides, with the configuration, what a picker offers', () => {
    const cacheRoot = tempDir();
    // "vec" gives out embeddings, so it is not offered even though the configuration names it;
    // "removed" is no longer a configured provider, so its model is not offered either.
    saveModelCatalog(cacheRoot, { p: ['chat', { id: 'vec', output: ['embeddings'] }], removed: ['x'] });
    const providers = { p: { models: ['p/extra', 'vec'] }, q: { models: ['whisper', 'q/b'] } };
    const config = { llm: { defaultModel: 'p/chat', fallback: ['q/a'], providers } };
    // The current model comes first, trimmed, then the default, the fallbacks and the rest.
    // "p/chat" and "q/b" each have two sources but appear once, and "p/extra" gets no second
    // prefix.
    expect(availableModels(config, ' q/b ', cacheRoot)).toEqual(['q/b', 'p/chat', 'q/a', 'p/extra']);
  });
});
