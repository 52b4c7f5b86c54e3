/*
 * Checks what a knowledge search finds, in which order, and how it reports the mode that served.
 * The tests go through a test kernel, except one that hands made-up retrievers straight to
 * `runSearch`. `titles` flushes the index before it searches, so that entries just added can be
 * found; where a test looks at modes, scores or citations it works on the full result or asks the
 * kernel for them.
 */
import { json } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { bareKernel, testKernel } from '../../../../test/support/knowledge.ts';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { sendJson, serve } from '../../../../test/support/loopback.ts';
import { asRecord, asTexts } from '../../../common/json.ts';
import type { Retriever } from '../contracts.ts';
import type { KnowledgeSearch } from '../kernel-api.ts';
import type { KnowledgeKernel } from '../kernel.ts';
import { runSearch } from './run.ts';

async function titles(kernel: KnowledgeKernel, request: KnowledgeSearch): Promise<string[]> {
  await kernel.flushIndex();
  return (await kernel.search(request)).hits.map(({ title }) => title);
}

test('a hit cites the passage that holds the words, by offsets and by lines', async () => {
  const { kernel, kb, add } = await testKernel();
  const body = '## Tides\n\nHigh water 🌊 at noon.\n\n## Dues\n\nThe **harbour** master collects them.';
  const { id } = await add('Port', body);
  await kernel.flushIndex(kb);
  const { hits, ...how } = await kernel.search({ query: 'harbour', sessionId: 's' });
  // Without a citation both default to 0, the slice below is empty and the comparison fails.
  const { offset = 0, length = 0 } = hits[0]?.cite ?? {};

  expect(how).toEqual({ mode: 'keyword', degraded: true });
  expect(hits).toMatchObject([
    { ref: `${kb}/${id}#1`, heading: 'Dues', snippet: 'Dues The harbour master collects them.' },
  ]);
  // The wave before this passage takes two UTF-16 units, so offsets counted in code points or
  // bytes would cut the wrong text.
  expect(body.slice(offset, offset + length)).toBe('## Dues\n\nThe **harbour** master collects them.');
  await kernel.search({ query: 'master', sessionId: 's' });
  await kernel.search({ query: 'noon' });
  expect(kernel.takeCitations('s')).toMatchObject([{ title: 'Port', chunkIdx: 1, lineStart: 5, lineEnd: 7 }]);
  // Taking the citations empties the session's list.
  expect(kernel.takeCitations('s')).toEqual([]);
  expect(await kernel.hotQueries(kb, 1)).toEqual([{ query: 'harbour', count: 1 }]);
});

test('a new entry is found and cited, also when the index takes longer to start than a search waits', async () => {
  const { kernel: earlier, dataRoot, kb, add } = await testKernel();
  await add('Earlier');
  await earlier.close();

  const { kernel } = bareKernel({ dataRoot });
  // Taken before the spy replaces it: the mock must reach the real function, and reading
  // `kernel.db.call` later would make it call itself.
  const { call } = kernel.db;
  const started = Promise.withResolvers<void>();
  vi.spyOn(kernel.db, 'call').mockImplementation((...request) => started.promise.then(() => call(...request)));
  await kernel.addEntry(kb, { title: 'Tides', body: 'High water at Brest.' });

  // Only `setTimeout` is faked, so the search's wait can be run out by hand while other timers
  // stay real.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  whenDone(() => vi.useRealTimers());
  const searching = kernel.search({ query: 'Brest', sessionId: 's' });
  // The time must pass before `started` resolves, or the index would answer early and the slow
  // start would go untested.
  await vi.advanceTimersByTimeAsync(10_000);
  started.resolve();
  await searching;
  expect(kernel.takeCitations('s')).toMatchObject([{ title: 'Tides' }]);
});

test('Chinese is found by its words, by pinyin and by initials, and a name outranks a mention', async () => {
  const { kernel, add } = await testKernel();
  await add('会议记录', '今天讨论了数据库的备份方案，以及知识库的权限。');
  await add('知识库', '使用说明。');
  await add('知识库目录', '', { modality: 'folder' });
  for (const query of ['备份', 'beifen']) expect(await titles(kernel, { query })).toEqual(['会议记录']);
  // The entry titled with the word comes before the one that mentions it in its body. The folder's
  // name contains the word too, yet the folder is not a hit.
  expect(await titles(kernel, { query: '知识库' })).toEqual(['知识库', '会议记录']);
  for (const query of ['zhishiku', 'zsk']) expect((await titles(kernel, { query }))[0]).toBe('知识库');
});

test('a document comes first when its very title is typed, however many others begin like it', async () => {
  const { kernel, add } = await testKernel();
  // 'Minutes 7' goes in third of four, so neither oldest-first nor newest-first order would put it
  // on top by chance.
  for (const n of [17, 71, 7, 77]) await add(`Minutes ${n}`, 'What was said.');
  expect((await titles(kernel, { query: 'minutes 7' }))[0]).toBe('Minutes 7');
});

test('filters narrow a search and a listing alike', async () => {
  const { kernel, kb, add } = await testKernel();
  const folder = await add('Ships', '', { modality: 'folder' });
  await add('Ferry', 'diesel', { tags: ['fleet/ferry'], pinned: true }, folder.id);
  await add('Tug', 'diesel', { tags: ['fleet', 'old'], source: '/a/tug.md' }, folder.id);
  await add('Crane', 'diesel', { tags: ['fleets'] });

  // A tag also covers the tags below it: 'fleet' takes in 'fleet/ferry' but not 'fleets', and
  // `tagsExact` leaves only the tag itself. In 'fleet, old' both tags must be present, which drops
  // Ferry. A source may be given by the end of its path.
  const cases: [object, string[]][] = [
    [{ tags: 'fleet' }, ['Ferry', 'Tug']],
    [{ tags: ['fleet'], tagsExact: true }, ['Tug']],
    [{ tags: 'fleet, old' }, ['Tug']],
    [{ under: 'Ships', pinned: true }, ['Ferry']],
    [{ source: 'tug.md', month: '2026-1' }, ['Tug']],
    [{ until: '2001' }, []],
  ];
  for (const [filter, expected] of cases) {
    // The bodies are equal, so the search's order is sorted away; the listing is compared in the
    // order in which it comes.
    expect((await titles(kernel, { query: 'diesel', filter })).sort()).toEqual(expected);
    expect((await kernel.listEntries(kb, { filter })).items.map(({ title }) => title)).toEqual(expected);
  }
  // An unknown folder is an error that names it, not an empty result.
  await expect(kernel.search({ query: 'diesel', under: 'Planes' })).rejects.toThrow('Planes');
});

test('a private base is searched only when named or bound, and the host has the last word', async () => {
  const lifecycle = {
    // The entry never says 'boat', so it is found only if the search uses the query that the hook
    // rewrote.
    beforeSearch: ({ query }: { query: string }) => ({
      allow: query !== 'wages',
      query: query.replace('boat', 'ferry'),
    }),
    // For sessions other than 'blind' this throws, and the hits expected below show that a failing
    // hook leaves the result as it was.
    afterSearch: ({ sessionId }: { sessionId: string }) => (sessionId === 'blind' ? { hits: [] } : JSON.parse('{')),
  };
  const getBoundKbs = (session: string) => (session === 'bound' ? ['notes'] : []);
  const { kernel, kb, add } = await testKernel({ deps: { lifecycle, getBoundKbs } });
  await add('Ferry', 'It leaves at noon.');
  await kernel.createKb({ id: kb, visibility: 'private' });

  expect(await titles(kernel, { query: 'boat' })).toEqual([]);
  // A base named twice gives its hit once, and an unknown one is passed over.
  expect(await titles(kernel, { query: 'boat', kbs: [kb, kb, 'absent'] })).toEqual(['Ferry']);
  expect(await titles(kernel, { query: 'boat', sessionId: 'bound' })).toEqual(['Ferry']);
  expect(await titles(kernel, { query: 'boat', kb, sessionId: 'blind' })).toEqual([]);
  await expect(kernel.search({ query: 'wages' })).rejects.toThrow('not allowed');
  await expect(kernel.search({ query: 'boat', kb: '../x' })).rejects.toThrow('not a valid');
});

test('places are fused, an entry gains a tenth of its other chunks, and a failing retriever is passed over', async () => {
  const { kernel, kb } = await testKernel();
  const { store } = await kernel.requireRuntime(kb);
  // Both entries share a title and an old date, so that only their places in the lists tell them
  // apart.
  for (const id of ['a', 'b']) store.putEntry({ id, title: 'x', updatedAt: '1990-01-01' }, { keepTimestamps: true });
  const answering = (mode: string, refs: string[]) =>
    ({
      capabilities: () => ({ modes: [mode] }),
      // 'a1' becomes chunk 1 of entry 'a'. For 'a!' the parse throws, which makes the third
      // retriever the failing one.
      search: () => refs.map((ref) => ({ id: ref[0], chunkIdx: JSON.parse(ref.slice(1)), length: 1 })),
    }) as unknown as Retriever;
  const retrievers = [
    answering('keyword', ['a0', 'a1']),
    answering('semantic', ['b0', 'z0', 'a0']),
    answering('keyword', ['a!']),
  ];

  const { hits, mode } = await runSearch({ kbs: [{ id: kb, store, retrievers }], query: 'tides' });
  expect([mode, hits.map(({ ref }) => ref)]).toEqual(['hybrid', ['notes/a#0', 'notes/b#0']]);
  // Entry 'a' is first by keyword (1/61) and third by meaning (1/63), and its other chunk, second
  // by keyword, adds a tenth of 1/62: about 0.0339. 'z0' has no entry and gives no hit, but still
  // holds second place. Entry 'b' has only 1/61, about 0.0164.
  expect(hits[0]?.score).toBeCloseTo(1 / 61 + 1 / 63 + 0.1 / 62, 4);
});

test('meaning is searched through an embedder, and what could not be embedded is when the base next opens', async () => {
  let online = false;
  const embedded: string[] = [];
  // Stands in for the embedder: refuses while offline, then gives texts about cats one vector and
  // the rest another at right angles to it.
  const { url } = await serve(async (req, res) => {
    const texts = asTexts(asRecord(await json(req)).input);
    if (!online) return sendJson(res, { error: 'down' }, 400);
    embedded.push(...texts);
    return sendJson(res, {
      data: texts.map((text, index) => ({ index, embedding: /cat|feline/.test(text) ? [1, 0] : [0, 1] })),
    });
  });
  const config = { knowledge: { providers: { embedder: { type: 'http', url, model: 'm' } } } };
  const { kernel, kb, add, dataRoot } = await testKernel({ config });
  await add('Pets', 'The cat sleeps.');
  await add('Tools', 'The hammer rusts.');
  await kernel.flushIndex(kb);
  expect(await kernel.search({ query: 'hammer', mode: 'semantic' })).toMatchObject({
    mode: 'keyword',
    degraded: true,
    hits: [{}],
  });
  await kernel.close();

  online = true;
  const next = bareKernel({ config, dataRoot }).kernel;
  await next.flushIndex(kb);
  // One text for each entry, counted before the search below sends its own query to be embedded.
  expect(embedded).toHaveLength(2);
  const { hits, ...how } = await next.search({ query: 'feline' });
  // No entry contains 'feline', so the hit can come only from the vector that it shares with
  // 'cat'.
  expect([how, hits[0]?.title]).toEqual([{ mode: 'semantic', degraded: false }, 'Pets']);
  await next.reindex(kb);
  expect(next.runtime(kb)?.meta.embedding).toEqual({ model: 'http:m', dims: 2 });
});
