// The client against the real service, in its own process.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { writeTree } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { sendJson, serve } from '../../../test/support/loopback.ts';
import { toolContext, type ToolSetup } from '../../../test/support/tool-context.ts';
import { asList, asRecord, deepMerge } from '../../common/json.ts';
import { withDefaults } from '../../platform/foundation/config/defaults.ts';
import { isProcessAlive } from '../../platform/foundation/process/liveness.ts';
import { createKnowledgeClient, type KnowledgeClientOptions } from './client.ts';

/**
 * Builds one bench and a client on its paths and config, so that the tool's context and the
 * service see the same home. `call` puts `kb: 'main'` before the arguments, which may therefore
 * name another base.
 */
function served({ config = {}, ...setup }: ToolSetup = {}, options: Partial<KnowledgeClientOptions> = {}) {
  const bench = toolContext({
    ...setup,
    config: deepMerge({ ui: { language: 'en' }, knowledge: { defaultKb: 'main' } }, config),
  });
  const client = createKnowledgeClient({ paths: bench.paths, config: bench.config, ...options });
  // Registered right after creation, so that a test that fails midway leaves no child process
  // behind.
  whenDone(client.close);
  return { ...bench, client, call: async (args: object) => client.tool.handler({ kb: 'main', ...args }, bench.ctx) };
}

test('the tool runs in the service with progress, notices, hooks, MCP, prints and the configured search rate', async () => {
  // The file is empty, so the text found later can only come from `callTool`, which lives in this
  // process while the extractor that asks for it runs in the service.
  const [emitDelta, onEvent, changed, afterIngest] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  const extractors = [{ type: 'mcp', enabled: true, server: 's', tool: 't', match: { ext: ['odd'] } }];
  const { client, call, ctx } = served(
    {
      files: { 'a.odd': '' },
      emitDelta,
      kbPrints: [],
      config: { knowledge: { extractors }, security: { knowledgeSearchPerMinute: 1 } },
    },
    { onEvent, lifecycle: { afterIngest }, getMcp: () => ({ callTool: async () => ({ content: 'narwhal facts' }) }) },
  );
  // Registered before `changed` on purpose: the set is walked in order of insertion, so this
  // failure comes first and must not keep the next listener from being called.
  client.onChanged(() => {
    throw new Error('A listener of no concern to the others');
  });
  client.onChanged(changed);
  await call({ action: 'ingest', path: 'a.odd' });
  expect(emitDelta).toHaveBeenCalledWith('[1/1] created a.odd\n', { kind: 'text' });
  expect(onEvent).toHaveBeenCalledWith(
    'knowledge.ingest.end',
    expect.objectContaining({ sid: ctx.sessionId, channel: 'cli' }),
  );
  expect(afterIngest).toHaveBeenCalledOnce();
  expect(changed).toHaveBeenCalledWith({ kb: 'main' });

  await client.flushIndex('main');
  expect((await call({ action: 'search', query: 'narwhal' })).content).toContain('narwhal facts');
  // The handler adds prints only when the context has a `kbPrints` array, which is why the setup
  // passes an empty one.
  expect(ctx.kbPrints).toMatchObject([{ snippet: 'narwhal facts' }]);
  expect(await client.takeCitations(ctx.sessionId)).toHaveLength(1);
  // The rate is 1 a minute and the search above has used it up, so the same query now gives an
  // error result, not a rejection.
  expect(await call({ action: 'search', query: 'narwhal' })).toMatchObject({ isError: true });
  await expect(client.stats('absent')).rejects.toThrow('Knowledge base not found: absent');
  // `promptSection` reads the snapshot without asking the service, and a push arrives in its own
  // time, hence the poll.
  await expect.poll(() => client.promptSection({ bound: ['main'] })).toMatch(/\n- .*\ba\b/);
});

test('files of which only the channel has the content are imported whole or not at all', async () => {
  // Stands in for the channel: it writes the content to the path and answers true, except for
  // `lost.md`, which it leaves empty and answers with false.
  const resolveMissingPath = vi.fn(async (abs: string) => {
    if (!abs.endsWith('lost.md')) writeFileSync(abs, `narwhal of ${abs}`);
    return !abs.endsWith('lost.md');
  });
  const files = { 'a.md': '', 'mounts/docs/in/b.md': '', 'mounts/docs/lost.md': '', 'mounts/docs/no.exe': '' };
  const { call } = served({ files, resolveMissingPath });
  await call({ action: 'ingest', path: 'a.md' });
  // The glob takes `b.md` and `lost.md`. One gets its content and the other does not, which gives
  // the one failure expected below.
  const { content } = await call({ action: 'ingest', path: 'mounts/docs', glob: '**/*.md' });
  expect(content).toContain('1 failed');
  expect(content).toContain('lost.md was not imported');
  for (const title of ['a', 'b'])
    await expect.poll(async () => (await call({ action: 'get', title })).content).toContain('narwhal');
  // Once each for `a.md`, `b.md` and `lost.md`. `no.exe` does not match the glob, so its content
  // is never asked for.
  expect(resolveMissingPath).toHaveBeenCalledTimes(3);
});

test('a private base is searched for the session that the host says has bound it', async () => {
  // The searches below pass only a session id, so the service has to learn from this function
  // which bases are bound.
  const { client, call } = served({}, { getBoundKbs: (sessionId) => (sessionId === 'sess_test' ? ['main'] : []) });
  await call({ action: 'update', target: 'kb', visibility: 'private' });
  // Read without polling: the snapshot that shows the change must be here by the time the update
  // is answered. The base still exists, but an unbound prompt no longer mentions it.
  expect([client.hasKb('main'), client.promptSection()]).toEqual([true, '']);
  await client.ingest({ kb: 'main', content: 'hidden narwhal' });
  await client.flushIndex();
  const hitsFor = async (sessionId: string) => (await client.search({ query: 'narwhal', sessionId })).hits.length;
  expect([await hitsFor('sess_test'), await hitsFor('other')]).toEqual([1, 0]);
});

test('reloads lose no running call and no citation, and their configuration also serves the next child', async () => {
  // Keeps the hook, and with it the ingest, unfinished until the test resolves it, so that the
  // reload surely meets a running call.
  const held = Promise.withResolvers<void>();
  const beforeIngest = vi.fn(() => held.promise);
  const { client, call, config } = served({}, { lifecycle: { beforeIngest } });
  await call({ action: 'create', title: 'Narwhal', content: 'narwhal' });
  await client.flushIndex();
  await client.search({ query: 'narwhal', sessionId: 's' });
  const slow = client.ingest({ kb: 'main', content: 'slow' });
  // One call means that the slow ingest has reached the hook. The create before it cannot have
  // called the hook, or it would still be waiting for `held`.
  await expect.poll(() => beforeIngest.mock.calls.length).toBe(1);

  const chinese = withDefaults({ ...config, ui: { language: 'zh-CN' } });
  // Not awaited, because the ingest is still held. The section must turn Chinese first, and only
  // then is the old call let go.
  const reloaded = client.reload(chinese);
  await expect.poll(() => client.promptSection()).toContain('知识库');
  held.resolve();
  expect((await slow).data).toMatchObject({ summary: { created: 1 } });
  expect(await reloaded).toMatchObject({ kbIds: ['main'] });
  await client.reload(chinese);
  // The search ran before both reloads, so its single citation has outlived two changes of kernel.
  expect(await client.takeCitations('s')).toHaveLength(1);
  // The boot line is built from the latest configuration, so the new child gets the Chinese one
  // although the client was created with the English one.
  await client.restart();
  expect(client.promptSection()).toContain('知识库');
});

test('a service killed in an import comes back by itself, and the base heals', async () => {
  const files = Object.fromEntries(Array.from({ length: 60 }, (_, n) => [`in/${n}.md`, `narwhal number${n}`]));
  // The first progress text kills the service, so the import is cut off partway. Later calls do
  // nothing, and the second import can finish.
  const emitDelta = vi.fn().mockImplementationOnce(() => process.kill(client.childPid, 'SIGKILL'));
  // Should the signal come late, the import still cannot end before it.
  const afterIngest = (): unknown => client.childPid === first && new Promise(() => {});
  const config = { knowledge: { related: { enabled: false } } };
  const { client, call } = served({ files, emitDelta, config }, { lifecycle: { afterIngest } });
  await client.ready;
  // Read only after `ready`, since the pid is 0 while no child runs. `afterIngest` uses this
  // constant too, but is not called before an import ends.
  const first: number = client.childPid;
  // The call may fail because the child's end is noticed, or because a write meets the broken
  // pipe; which comes first is a matter of timing.
  await expect(call({ action: 'ingest', dir: 'in' })).rejects.toThrow(/SIGKILL|EPIPE/);
  // 0 means that no child runs yet, and `first` that the death is not yet noticed; neither counts
  // as a return.
  await expect.poll(() => ![0, first].includes(client.childPid)).toBe(true);

  await call({ action: 'ingest', dir: 'in' });
  await client.flushIndex('main');
  // Some files may have been stored before the kill. Exactly 60 entries show that the second
  // import neither doubled those nor missed the rest.
  expect(await client.listKbs()).toMatchObject([{ entries: 60 }]);
  for (const query of ['number0', 'number59'])
    expect((await client.search({ query })).hits[0]?.snippet).toContain(query);
});

test('what was being embedded when the service was killed is embedded by the next', async () => {
  let killed = false;
  const { url } = await serve(async (req, res) => {
    const { input } = asRecord(await json(req));
    // Every text gets the same vector, so any query is as close as can be to any entry.
    if (killed) return sendJson(res, { data: asList(input).map((_, index) => ({ index, embedding: [1, 0] })) });
    // The first request is never answered: the service dies while waiting for its vectors.
    // `process.kill` returns true, so later requests take the branch above.
    killed = process.kill(client.childPid, 'SIGKILL');
  });
  const { client } = served({ config: { knowledge: { providers: { embedder: { type: 'http', url, model: 'm' } } } } });
  await client.ingest({ kb: 'main', content: 'narwhal' });
  const first = client.childPid;
  await expect.poll(() => killed && client.childPid !== first).toBe(true);
  // Nothing is ingested again, so the text can be embedded now only if the new child still knows
  // that it was pending.
  await client.flushEmbeddings('main');
  // The query shares no word with the entry, so the hit has to come from the vectors.
  expect(await client.search({ query: 'unicorn of the sea', mode: 'semantic' })).toMatchObject({
    degraded: false,
    hits: [{}],
  });
});

test('stop fails what waits and the next call starts anew; close is final', async () => {
  const { client } = served();
  // Both promises are pending when `stop` is called, and `allSettled` handles their rejections, so
  // neither counts as unhandled.
  const waiting = Promise.allSettled([client.ready, client.listKbs()]);
  await client.stop();
  expect(await waiting).toMatchObject(
    Array.from({ length: 2 }, () => ({ reason: { message: 'knowledge service stopped' } })),
  );
  expect(await client.listKbs()).toHaveLength(1);
  // Taken before closing, because `childPid` is 0 afterwards and the process could no longer be
  // checked.
  const pid = client.childPid;
  await client.close();
  await expect(client.listKbs()).rejects.toThrow('knowledge client closed');
  expect([client.childPid, isProcessAlive(pid)]).toEqual([0, false]);
});

test('a failed boot fails the wait, and what a plug-in prints never reaches the protocol', async () => {
  const { paths, config, home } = toolContext({ config: { knowledge: { plugins: { enabled: true } } } });
  writeTree(home, { 'a-file': '' });
  // The knowledge folder is a regular file here, so the service cannot set up its folder. Which
  // error code results depends on the step that fails first.
  const broken = createKnowledgeClient({ paths: { ...paths, knowledge: join(home, 'a-file') }, config });
  whenDone(broken.close);
  await expect(broken.ready).rejects.toThrow(/EEXIST|ENOTDIR/);
  await expect(broken.listKbs()).rejects.toThrow('knowledge service not booted');

  // Without a line break, this text would run into the next protocol line if it got there, and
  // that line could not be read.
  writeTree(paths.knowledge, { 'plugins/noisy/plugin.mjs': 'process.stdout.write("no line break")' });
  const client = createKnowledgeClient({ paths, config });
  whenDone(client.close);
  // This wait is the whole check: it ends well only if the boot is reported in readable form.
  await client.ready;
});
