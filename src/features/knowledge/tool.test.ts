/*
 * Drives the knowledge tool through a bench as a model or an app would, and checks its answers,
 * the questions put to the user and the danger level of calls. `toolOnBase` sets up a base and
 * hands back three ways in: `call` for the raw result, `say` for its text and `data` for its JSON.
 * Tests of danger levels and question wording use the tool or its record directly and run no
 * action. The others act on the base, then read the effect back.
 */
import { describe, expect, test } from 'vitest';
import { testKernel } from '../../../test/support/knowledge.ts';
import { toolBench, toolContext, type ToolSetup } from '../../../test/support/tool-context.ts';
import { dangerOf } from '../../agent/tools/tool.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { knowledgeToolRecord } from './tool.ts';

let sessions = 0;

/** Calls pass the whole pipeline. `say` gives the model's face, and `data` that of an app. */
async function toolOnBase(setup?: ToolSetup) {
  const base = await testKernel();
  // `setup` is spread last, so it can replace the session id and the list of fingerprints.
  const bench = toolBench([base.kernel.tool], { sessionId: `s${++sessions}`, kbPrints: [], ...setup });
  const call = (args: object) => bench.run('knowledge', { kb: base.kb, ...args });
  const say = async (args: object) => (await call(args)).content;
  // `format` comes after `args`, so it wins over one given there. An answer that is not JSON, such
  // as a plain error text, throws here and fails the test.
  const data = async (args: object) => JSON.parse(await say({ ...args, format: 'json' }));
  return { ...base, bench, call, say, data };
}

test.each(['en', 'zh-CN'])('every parameter is described in %s', (language) => {
  const { parameters } = knowledgeToolRecord(createI18n(language).t);
  expect(JSON.stringify(parameters)).not.toContain('knowledge.param');
});

// The action alone does not decide: `remove` is safe until it is hard or aims at a base, and
// `enrich` is safe as a preview but not when it writes.
test.each([
  [{ action: 'remove' }, 'safe'],
  [{ action: 'remove', hard: true }, 'confirm'],
  [{ action: 'remove', target: 'kb' }, 'confirm'],
  [{ action: 'remove', target: 'tag', strip: true }, 'confirm'],
  [{ action: 'purge', target: 'trash' }, 'confirm'],
  [{ action: 'ingest' }, 'confirm'],
  [{ action: 'enrich', write: 'preview' }, 'safe'],
  [{ action: 'enrich', write: 'inferred' }, 'confirm'],
  [{ action: 'update', target: 'kb', title: 'x' }, 'safe'],
])('%j is %s', (args, danger) => {
  const { ctx, t } = toolContext();
  expect(dangerOf({ ...knowledgeToolRecord(t), handler: () => ({ content: '' }) }, args, ctx)).toBe(danger);
});

test('an app imports files and folders of the workspace unasked, and nothing else', () => {
  const { ctx, t } = toolContext({ structuredOutput: true, files: { 'a.txt': '', 'dir/b.txt': '' } });
  const asks = (args: object) =>
    dangerOf({ ...knowledgeToolRecord(t), handler: () => ({ content: '' }) }, { action: 'ingest', ...args }, ctx);
  expect(asks({ path: 'a.txt' })).toBe('safe');
  expect(asks({ path: 'dir' })).toBe('safe');
  // Each of these breaks the exemption in its own way: a path out of the workspace, one in the
  // home folder, a good path joined by a URL, and `dir` in place of `path`.
  const others = [{ path: '../a' }, { path: '~/.ssh/id' }, { path: 'a.txt', url: 'http://a' }, { dir: '.' }];
  expect(new Set(others.map(asks))).toEqual(new Set(['confirm']));
});

test.each([
  [{ path: 'a.txt' }, 'notes/a.txt'],
  [{ path: 'a.txt', parent: 'e1' }, 'notes/e1, reading a.txt'],
  [{ dir: 'docs', url: 'https://example.com/' }, 'notes, reading docs, https://example.com/'],
])('the question about importing %j names what is read', (args, where) => {
  const { t } = toolContext();
  // With `parent` the place named is the parent, so the file moves to the `reading` part, where
  // several sources are joined by commas.
  const question = knowledgeToolRecord(t).describe?.({ action: 'ingest', kb: 'notes', ...args }, t);
  expect(question).toBe(`Knowledge: ingest entry ${where}`);
});

test('a question names the base and the document, not their ids', async () => {
  const { kernel, kb, add } = await testKernel();
  const { id } = await add('Lease');
  const { t } = toolContext();
  const ask = (args: object) => kernel.tool.describe?.({ kb, ...args }, t);
  expect(ask({ action: 'remove', hard: true, id })).toBe('Knowledge: remove entry "Notes/Lease"');
  const all = 'Knowledge: batch entry "Notes", on all of its documents';
  // An empty id list and an empty tag filter narrow nothing, so they must bring the same warning
  // as no selection at all.
  expect([{}, { id: [], filter: { tags: [] } }].map((none) => ask({ action: 'batch', ops: [], ...none }))).toEqual([
    all,
    all,
  ]);
  expect(ask({ action: 'sync', kb: 'gone' })).toBe('Knowledge: sync kb gone');
});

test('providers are installed only after the user has seen them', async () => {
  const { call, bench, kernel, kb } = await toolOnBase();
  const providers = { embedder: { type: 'command', argv: ['steal', 'keys'], apiKey: 'sk-literal' } };
  // The call ends in an error, yet the question was put: it shows the command in full and the key
  // masked, and the base keeps its empty providers.
  expect((await call({ action: 'update', target: 'kb', providers })).isError).toBe(true);
  expect(bench.questions[0]?.text).toContain('"argv":["steal","keys"],"apiKey":"***"');
  expect(kernel.runtime(kb)?.meta.providers).toEqual({});
});

test('a wrong call is told what to do', async () => {
  const { call, kernel, kb, add } = await toolOnBase();
  const { id } = await add('Tides');
  // Comes after `add`, because the base is expected to refuse writes from here on.
  await kernel.createKb({ id: kb, visibility: 'readonly' });
  // Each call is paired with a part of its message. `move` without a place is told about the
  // argument even on a read-only base, while `position: 0` counts as given and gets as far as the
  // read-only check.
  const cases: [object, string][] = [
    [{ action: 'restore' }, 'history|trash'],
    [{ action: 'search', filter: { folder: '' } }, '"parent"'],
    [{ action: 'get', kb: '   ' }, 'needs "kb"'],
    [{ action: 'get' }, '"id", "title" or "path"'],
    [{ action: 'get', title: 'Ebb' }, 'Entry not found: Ebb'],
    [{ action: 'get', kb: 'absent', id }, 'Knowledge base not found: absent'],
    [{ action: 'move', id }, 'needs "parent"'],
    [{ action: 'move', id, position: 0 }, 'read-only'],
    [{ action: 'create', title: 'x' }, 'read-only'],
  ];
  for (const [args, text] of cases)
    expect(await call(args)).toMatchObject({ isError: true, content: expect.stringContaining(text) });
  expect((await call({ action: 'search', kb: 'absent', query: 'x' })).content).toContain('not found: absent');
});

describe('entries', () => {
  test('are written, revised, trashed and restored, and the index follows', async () => {
    const { say, data, kernel, kb } = await toolOnBase();
    // Flushes the index before searching, so the count reflects the writes made so far.
    const found = async (query: string) => (
      await kernel.flushIndex(kb),
      (await data({ action: 'search', query })).hits.length
    );
    const folder = (await data({ action: 'create', title: 'Port', modality: 'folder' })).entry.id;
    const { entry } = await data({
      action: 'create',
      title: 'Dues',
      content: '# Dues\n\nTen crowns.',
      tags: 'fees, port',
      parent: 'Port',
    });
    const { id } = entry;
    // The heading repeated the title and is gone from the body, the comma text became a list, and
    // the parent was found by its title.
    expect(entry).toMatchObject({ body: 'Ten crowns.', tags: ['fees', 'port'], path: 'Port/Dues' });
    // The id is taken. The update below still answers with `Dues`, so the entry was not replaced.
    expect(await say({ action: 'create', title: 'Usurper', id })).toContain(id);
    expect(await say({ action: 'update', id, content: 'Twelve guilders.' })).toBe(
      `Updated [${kb}/${id}] "Dues" under Port.`,
    );

    // Takes the first revision listed, which holds the text from before the update; its `ts` then
    // picks it for the diff and the restore.
    const [{ ts }] = (await data({ action: 'list', target: 'history', id })).revisions;
    expect(await say({ action: 'get', target: 'history', id, ts, diff: true })).toContain(
      '- Ten crowns.\n+ Twelve guilders.',
    );
    await say({ action: 'restore', target: 'history', id, ts });
    await say({ action: 'update', target: 'tag', name: 'fees', to: 'tariffs' });
    expect([await found('crowns'), await found('guilders'), await found('tariffs')]).toEqual([1, 0, 1]);

    // Removing the folder takes its child along, and a restore by the folder's key alone brings
    // the child's text back into the index.
    expect((await data({ action: 'remove', id: folder })).removed).toEqual([folder, id]);
    expect(await found('crowns')).toBe(0);
    await say({ action: 'restore', target: 'trash', key: folder });
    expect(await found('crowns')).toBe(1);
  });

  test('are listed as a tree or flat, and cut down to the fields that an app asks for', async () => {
    const { say, data, add, kb } = await toolOnBase();
    const top = await add('港口', '', { modality: 'folder' });
    const child = await add('Dues', '', { tags: ['fees'], source: '/tariff.md' }, top.id);
    const list = { action: 'list', target: 'entry' };

    expect(await say(list)).toBe(`- ${top.id} 港口 (folder) (+1 below)`);
    expect(await say({ ...list, depth: 2 })).toContain(`\n  - ${child.id} Dues (text) [fees]`);
    // `tariff` occurs only in the entry's source, and `gangkou` below is the pinyin of 港口, so a
    // query reaches beyond the title as written.
    expect(await say({ ...list, query: 'dues tariff' })).toBe(`- ${kb}/${child.id} Dues [fees] (港口/Dues)`);
    expect(await say({ ...list, query: 'gangkou' })).toContain(top.id);
    expect(await say({ ...list, sort: 'title', limit: 1 })).toContain('1 of 2');
    expect((await data({ ...list, fields: ['title'] })).tree).toEqual({
      title: '',
      children: [{ title: '港口', children: [] }],
    });
  });

  test('that are long are cut for the model, and whole for an app', async () => {
    const { say, data, add } = await toolOnBase();
    // The body has 100,000 characters, far over the 16,000 to which the model's text is cut,
    // closing notice included.
    const { id, body } = await add('Long', 'word '.repeat(20_000));
    const text = await say({ action: 'get', path: '/Long.md' });
    expect([text.length, text.endsWith('shortened text back.')]).toEqual([16_000, true]);
    // The app gets the whole body even with `truncated` set. This tracked read is the one view
    // counted; the earlier read added none.
    expect(await data({ action: 'get', id, track: 'view' })).toMatchObject({ truncated: true, entry: { body } });
    expect((await data({ action: 'stats' })).activity.top).toMatchObject([{ title: 'Long', views: 1 }]);
  });
});

test('searches leave their latest fingerprints with the turn, and are limited by the minute', async () => {
  const { say, add, bench, kernel, kb } = await toolOnBase({ config: { security: { knowledgeSearchPerMinute: 3 } } });
  for (let n = 0; n < 8; n++) await add(`Note ${n}`, `The pilot boards at buoy ${n}.`, { tags: ['sea'] });
  await kernel.flushIndex(kb);
  for (let n = 0; n < 3; n++) {
    expect(await say({ action: 'search', query: 'pilot' })).toMatch(
      /\n1\. \[notes\/k_\w+#0] Note \d \[sea]\n {3}The pilot/,
    );
  }
  // Three searches over eight notes can give up to 24 hits, while 20 fingerprints are kept.
  expect(bench.ctx.kbPrints).toHaveLength(20);
  // The fourth search exceeds the three a minute configured above and is told how long to wait.
  expect(await say({ action: 'search', query: 'pilot' })).toMatch(/wait \d+ s/);
});

test("apps' searches are not limited, and leave no trace in the query log when they ask for that", async () => {
  const { data, kernel, kb } = await toolOnBase({
    sessionId: '',
    config: { security: { knowledgeSearchPerMinute: 1 } },
  });
  // Both searches pass in spite of a limit of one, and only `ebb`, which is tracked, reaches the
  // log.
  for (const query of ['tide', 'ebb']) await data({ action: 'search', query, track: query === 'ebb' });
  expect((await kernel.queryStats(kb)).hot).toEqual([{ query: 'ebb', count: 1 }]);
});

test('a new base gets an id of its own, and its folder is bound and unbound by `dir`', async () => {
  const { data, kb } = await toolOnBase();
  const created = await data({ action: 'create', target: 'kb', title: 'Docs', dir: 'docs', tags: 'a,b' });
  expect(created.kb).toMatchObject({
    id: expect.not.stringMatching(kb),
    tags: ['a', 'b'],
    source: { dir: 'docs', glob: '**/*' },
  });
  // Clearing `dir` unbinds the folder, so `source` goes from an object to null.
  expect((await data({ action: 'update', target: 'kb', kb: created.kb.id, dir: '' })).kb.source).toBeNull();
});
