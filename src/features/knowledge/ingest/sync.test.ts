/*
 * Runs `sync` against real bases and checks both its report and what the base then holds. Two
 * helpers set up a kernel with one declared connector, while the tests of a bound folder and of
 * two kernels build theirs by hand. A typical test syncs once, changes the source, syncs again and
 * compares `bodies()`. The order matters, as each run builds on the records that the earlier ones
 * left. The last tests drive the HTTP, MCP and command connectors with small local services and
 * programs.
 */
import { readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { importingKernel } from '../../../../test/support/knowledge-import.ts';
import { tempDir } from '../../../../test/support/home.ts';
import { bareKernel } from '../../../../test/support/knowledge.ts';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { sendJson, serve } from '../../../../test/support/loopback.ts';
import { smallServer } from '../../../../test/support/mcp.ts';
import { asList, asRecord, type JsonObject } from '../../../common/json.ts';
import { withDefaults } from '../../../platform/foundation/config/defaults.ts';
import { NullLogger } from '../../../platform/foundation/log/logger.ts';
import { createMcpManager } from '../../mcp/manager.ts';
import type { KnowledgeDeps } from '../kernel-api.ts';

/**
 * Declares a single connector for the base `notes`. A bound folder would come first in the report,
 * but none is bound here, so element 0 is the summary of that connector.
 */
async function following(connector: JsonObject & { type: string }, files = {}, deps?: KnowledgeDeps) {
  const config = { knowledge: { connectors: [{ kb: 'notes', enabled: true, ...connector }] } };
  const base = await importingKernel(files, { config, deps });
  return { ...base, sync: async () => asList((await base.run('sync')).report)[0] };
}
const followingFolder = (files: Record<string, string>, more = {}) =>
  following({ type: 'dir', dir: '.', ...more }, files);

test('a bound folder is followed through additions, edits and removals', async () => {
  const files = { 'a/readme.md': 'about', 'a/x.md': 'x', 'b/y.md': 'y', 'z.md': 'z' };
  const { kernel, kb, workspace, run, write, remove, bodies, store } = await importingKernel(files);
  await expect(run('sync')).rejects.toThrow('no matching source');
  await kernel.createKb({ id: kb, source: { dir: workspace } });
  await run('sync');
  expect((await run('sync', { connector: 'dir' })).report).toMatchObject([
    { connector: 'source', skipped: 4, created: 0 },
  ]);

  await kernel.updateEntry(kb, store.findByPath('z')?.id ?? '', { tags: ['mine'] });
  write({ 'z.md': 'new z' });
  remove('b');
  remove('a/readme.md');
  // The two removals are the entry of `b/y.md` and that of the folder `b`. The text of
  // `a/readme.md` had become the body of the folder entry `a`, which `a/x.md` still needs, so that
  // entry stays.
  expect((await run('sync')).report).toMatchObject([{ updated: 1, removed: 2, errors: [] }]);
  expect(bodies()).toEqual({ a: 'about', 'a/x': 'x', z: 'new z' });
  expect(store.findByPath('z')?.tags).toEqual(['mine']);
});

test('two processes that sync at once import each file once', async () => {
  const files = Object.fromEntries(Array.from({ length: 20 }, (_, at) => [`n${at}.md`, `text ${at}`]));
  const { kernel, kb, workspace, dataRoot, security, store } = await importingKernel(files);
  await kernel.createKb({ id: kb, source: { dir: workspace } });
  const { kernel: other } = bareKernel({ dataRoot, deps: { security } });
  await other.ready;
  // One run of the first kernel overlaps with two of the second, so turns must hold between
  // kernels as well as within one. A later run has to find the records of the earlier, or more
  // than 20 entries result.
  await Promise.all([kernel, other, other].map((one) => one.sync({ kb })));
  expect(store.allEntries()).toHaveLength(20);
});

test('what the user wrote stays in the history when a sync brings the file up to date', async () => {
  const { kernel, kb, sync, write, bodies, store } = await followingFolder({ 'plan.md': 'v1' });
  await sync();
  const id = store.findByPath('plan')?.id ?? '';
  const history = () => store.listHistory(id).map(({ ts }) => store.getRevision(id, ts).body);
  await kernel.updateEntry(kb, id, { body: 'my first' });
  await kernel.updateEntry(kb, id, { body: 'mine' });
  write({ 'plan.md': 'v2' });
  await sync();
  expect(bodies()).toEqual({ plan: 'v2' });
  write({ 'plan.md': 'v3' });
  await sync();
  // The file's own versions follow each other as the saves of one author do.
  expect(history()).toEqual(['mine', 'v1']);

  await kernel.updateEntry(kb, id, { body: 'mine again' });
  write({ 'plan.md': 'v4' });
  await sync();
  // Newest first, and a text is kept only when another author replaces it. The user's edit keeps
  // `v3`, and the sync to `v4` keeps `mine again`. `v2` is absent because a sync followed a sync,
  // and `my first` because the user wrote over it.
  expect(history()).toEqual(['mine again', 'v3', 'mine', 'v1']);
});

test('a workbook that the user edited stays as a document of its own when a sync brings a new one', async () => {
  const { kernel, kb, sync, write, bodies, store } = await followingFolder({ 'sums.csv': 'v1' });
  await sync();
  const id = store.findByPath('sums')?.id ?? '';
  store.putAsset(id, 'sums.csv', 'mine');
  await kernel.updateEntry(kb, id, { body: 'mine', tags: ['kept'] });
  // The second round shows that only an edited file is set aside. By then the entry holds the
  // untouched `v2`, so `v3` replaces it without a further copy.
  for (const version of ['v2', 'v3']) {
    write({ 'sums.csv': version });
    await sync();
  }
  expect(bodies()).toEqual({ sums: 'v3', 'sums-(edited-here)': 'mine' });
  const copy = store.findByPath('sums-(edited-here)');
  expect(copy?.tags).toEqual(['kept']);
  const [file] = store.listAssets(copy?.id ?? '');
  expect(readFileSync(file?.path ?? '', 'utf8')).toBe('mine');
});

test('a changed file takes the place of the old one in the same step as its entry is marked as read from it', async () => {
  const { sync, write, bodies, store } = await followingFolder({ 'z.md': '# Zebras\n\nold' });
  await sync();
  const id = store.findByPath('Zebras')?.id ?? '';
  const holdsSource = () => store.listAssets(id).map(({ blob }) => blob === store.getMeta(id)?.sourceBlob);
  const seen: boolean[][] = [];
  // Whoever opens the base at any of these moments reads anew what seems to be outdated.
  store.watch?.(() => seen.push(holdsSource()));
  write({ 'z.md': '# Zebras\n\nnew' });
  await sync();
  expect(bodies()).toEqual({ Zebras: 'new' });
  expect(seen.flat()).not.toContain(false);
});

test('a source that is suddenly empty loses nothing, and entries come back from the trash with their files', async () => {
  const files = { 'a/b/x.md': 'x', 'a/y.md': 'y', 'z.md': 'z' };
  const { kernel, kb, sync, workspace, store, bodies } = await followingFolder(files);
  await sync();
  const before = bodies();
  const ids = () => store.allEntries().map(({ id, path, tags }) => [path, id, tags]);
  await kernel.updateEntry(kb, store.findByPath('a/b/x')?.id ?? '', { tags: ['mine'] });
  const identities = ids();

  const away = tempDir();
  for (const name of ['a', 'z.md']) renameSync(join(workspace, name), join(away, name));
  // The three are the files. The folder entries `a` and `a/b` don't count as held items.
  expect(await sync()).toMatchObject({ removed: 0, errors: [expect.stringContaining('(3) were kept')] });
  expect(bodies()).toEqual(before);

  renameSync(join(away, 'z.md'), join(workspace, 'z.md'));
  // With `z.md` back the listing is no longer empty, so the rest counts as gone: two files and the
  // folders `a` and `a/b`.
  expect(await sync()).toMatchObject({ removed: 4, errors: [] });
  expect(await sync()).toMatchObject({ removed: 0, errors: [] });
  expect(bodies()).toEqual({ z: 'z' });

  renameSync(join(away, 'a'), join(workspace, 'a'));
  // A rename changes neither the bytes nor the modification time of a file, so all three still fit
  // their records, and their entries return instead of being created.
  expect(await sync()).toMatchObject({ created: 0, skipped: 3 });
  expect(bodies()).toEqual(before);
  expect(ids()).toEqual(identities);
  expect(await sync()).toMatchObject({ skipped: 3 });
});

test.each([
  ['the original is edited', { 'a.txt': 'new' }, '', { a: 'new', b: 'same' }],
  ['the copy is edited', { 'b.txt': 'new' }, '', { a: 'same', b: 'new' }],
  ['the original is deleted', {}, 'a.txt', { a: 'same' }],
  ['the copy is deleted', {}, 'b.txt', { a: 'same' }],
])('of two equal files neither loses its text when %s', async (_, edits, deleted, expected) => {
  const { sync, write, remove, bodies } = await followingFolder({ 'a.txt': 'same', 'b.txt': 'same' });
  // One entry serves both files, as the second has the same bytes and only borrows it. Each case
  // then changes one side of that pair.
  expect(await sync()).toMatchObject({ created: 1, skipped: 1 });
  write(edits);
  if (deleted) remove(deleted);
  await sync();
  expect(bodies()).toEqual(expected);
});

test('a renamed folder keeps its entries, and removal spares all that the connector did not make', async () => {
  const files = { 'old/x.md': 'x', 'mine/y.md': 'y', 'direct.md': 'd' };
  const first = await followingFolder(files);
  const { add, run, sync, remove, store, workspace, dataRoot, config, security } = first;
  await add('mine', 'my text');
  await run('ingest', { path: 'direct.md' });
  await sync();
  await add('note', 'my note', {}, 'old');
  const id = store.findByPath('old/x')?.id;
  await first.kernel.close();

  renameSync(join(workspace, 'old'), join(workspace, 'new'));
  remove('mine');
  remove('direct.md');
  // Who owns what must be known to a later kernel too.
  const { kernel } = bareKernel({ dataRoot, config, deps: { security } });
  await kernel.sync({ kb: 'notes' });
  const entries = (await kernel.requireRuntime('notes')).store.allEntries();
  // `new/x.md` has the bytes of `old/x.md`, so it borrows that entry, then inherits it when the
  // old file is found gone, and takes it below `new` with its id. The entry `old` is trashed, and
  // `note` moves up to the top. `mine` and `direct` were there before the connector came, so they
  // stay.
  expect(entries.map(({ path }) => path).sort()).toEqual(['direct', 'mine', 'new', 'new/x', 'note']);
  expect(entries.find(({ path }) => path === 'new/x')?.id).toBe(id);
});

test('a cut listing or a failed item blocks removal', async () => {
  const { sync, write, remove, bodies } = await followingFolder({ 'y.md': 'y', 'z.md': 'z' }, { maxItems: 2 });
  await sync();
  write({ 'a.exe': '' });
  expect(await sync()).toMatchObject({
    removed: 0,
    errors: [expect.stringContaining('limit of 2'), expect.any(String)],
  });
  // Two files remain, which is within the limit, but `a.exe` can't be imported. That one failure
  // is enough to keep `y`.
  remove('y.md');
  expect(await sync()).toMatchObject({ removed: 0, failed: 1 });
  expect(bodies()).toEqual({ y: 'y', z: 'z' });
});

test('an HTTP service is paged, may not name local files, and is not believed to be empty when it makes no sense', async () => {
  let listing = (cursor: unknown): object =>
    cursor
      ? { items: [{ id: 'evil' }] }
      : { items: [{ id: 1, title: 'One', path: '/docs/', hash: 'h' }], nextCursor: 'next' };
  const { url } = await serve(async (req, res) => {
    const { op, cursor, id } = asRecord(await json(req));
    if (req.headers.authorization !== 'Bearer key') return sendJson(res, {}, 401);
    sendJson(res, op === 'list' ? listing(cursor) : id === 'evil' ? { path: 'secret.txt' } : { content: 'first' });
  });
  // `secret.txt` does exist in the workspace, so the failure of `evil` can't be put down to a
  // missing file.
  const { sync, bodies } = await following({ type: 'http', url, apiKey: 'key' }, { 'secret.txt': 'secret' });
  expect(await sync()).toMatchObject({ connector: 'http#0', created: 1, failed: 1 });

  // In turn: an error in place of a listing, an item without an `id`, an empty page that names a
  // next one each time, and a plain empty list. Each must give exactly one error and remove
  // nothing.
  for (const answer of [
    { error: 'busy' },
    { items: [{ key: 1 }] },
    { items: [], nextCursor: 'again' },
    { items: [] },
  ]) {
    listing = () => answer;
    expect(await sync()).toMatchObject({ removed: 0, errors: [expect.any(String)] });
  }
  expect(bodies()).toEqual({ docs: '', 'docs/One': 'first' });
});

test('an MCP server is synced through its result paths', async () => {
  const server = smallServer(`({ method, params }) => {
    if (method === 'tools/list') return { tools: [{ name: 'ls' }, { name: 'get' }] };
    if (method !== 'tools/call') return;
    const { cursor, id } = params.arguments;
    const page = cursor ? [{ key: 'b', title: 'B' }] : { rows: [{ key: 'a', title: 'A', mtime: '2026-01-02' }], next_cursor: 2 };
    return { content: [{ type: 'text', text: id ? 'text of ' + id : JSON.stringify(page) }] };
  }`);
  const config = withDefaults({
    mcp: { servers: { wiki: { ...server, sandbox: false } } },
    security: { workspaceRoot: process.cwd() },
  });
  const manager = createMcpManager({ config, logger: new NullLogger() });
  whenDone(() => manager.closeAll());
  await manager.start();
  const spec = {
    type: 'mcp',
    server: 'wiki',
    tools: { list: 'ls', fetch: 'get' },
    map: { items: '$.rows', id: '$.key' },
  };
  const { sync, bodies } = await following(spec, {}, { getMcp: () => manager });
  await sync();
  expect(bodies()).toEqual({ A: 'text of a', B: 'text of b' });
  // The server gives a date for `a` alone. An item listed with neither hash nor date is fetched
  // again, and still counts as skipped if staging finds nothing new in it.
  expect(await sync()).toMatchObject({ skipped: 2, errors: [] });
});

test('a program lists and fetches', async () => {
  const print = (text: string) => [process.execPath, '-p', 'process.argv[1]', text];
  const { sync, bodies } = await following({
    type: 'command',
    argv: print('[{"id":"n"}]'),
    fetchArgv: print('# Item {id}\nplain'),
  });
  await sync();
  // `{id}` became `n`, and since the listing gives no title, the heading names the entry. The line
  // break at the end comes from `-p`, which prints its result as a line.
  expect(bodies()).toEqual({ 'Item-n': 'plain\n' });
});
