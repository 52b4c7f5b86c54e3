/*
 * Tests the file API over HTTP against a running server with its own workspace and home. `channel`
 * starts the server, fills the workspace and returns `call` along with shortcuts for status, names
 * and content. The tests plant files and links directly on disk, send requests, and then compare
 * both the answers and what is left on disk. Several use tables of requests that run in order,
 * where a later row may depend on an earlier one.
 */
import { hash } from 'node:crypto';
import { chmodSync, existsSync, lstatSync, readdirSync, readFileSync, statSync, symlinkSync } from 'node:fs';
import { request } from 'node:http';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { startServer, type ServerSetup } from '../../../../test/support/server.ts';
import type { FileListing, FileSearchLine } from '../../../common/file-api.ts';
import { parseJson } from '../../../common/json.ts';

/**
 * `files` maps paths relative to the workspace to their contents; `config` is handed to the server
 * as it is.
 */
async function channel(files: Record<string, string> = {}, config?: ServerSetup['config']) {
  const server = await startServer({ config });
  writeTree(server.workspace, files);

  /** `action` is the method, followed by the `op` when there is one. */
  async function call(action: string, path: string, { body, ...query }: Record<string, unknown> = {}) {
    // 'POST mkdir' gives the method POST and the op mkdir; a bare 'GET' leaves the op empty.
    const [method, op = ''] = action.split(' ');
    // Everything but `body` goes into the query, where numbers become text. A string body is sent
    // raw, which lets a test send broken JSON; other values are serialized, and without a body
    // none is sent.
    const answer = await server.fetch(`/api/files?${new URLSearchParams({ path, op, ...query }).toString()}`, {
      method,
      body: typeof body === 'string' ? body : JSON.stringify(body),
    });
    // The text is read once and parsed from there, so answers that are not JSON can be examined
    // too.
    const text = await answer.text();
    return { status: answer.status, headers: answer.headers, text, json: parseJson(text) };
  }

  const at = (path: string) => join(server.workspace, path);
  return {
    ...server,
    call,
    at,
    status: async (...args: Parameters<typeof call>) => (await call(...args)).status,
    // Keeps the order of the listing, so an exact comparison also checks the sorting.
    names: async (path: string) => ((await call('GET', path)).json as FileListing).entries.map(({ name }) => name),
    content: (path: string) => readFileSync(at(path), 'utf8'),
  };
}

test("a disk's refusal is told in the user's words, without the server's paths", async () => {
  const { call } = await channel();
  // 300 characters are more than the 255 that common file systems allow for a name. The exact
  // match shows that the answer has no further field that could carry a path.
  expect((await call('POST mkdir', 'x'.repeat(300))).json).toEqual({ error: 'This name is too long.' });
});

test('a listing puts folders first, describes links by their targets, and hides what is denied', async () => {
  const { call, at, names, home, paths, workspace } = await channel({
    'b.txt': 'bb',
    'A.txt': '',
    'z/1': '',
    '.hidden': '',
  });
  // Three kinds of link: one to a folder, one to nothing and one to the denied configuration file.
  symlinkSync('z', at('to-z'));
  symlinkSync('gone', at('broken'));
  symlinkSync(paths.config, at('to-config'));
  // The array has to match in length, so its five entries also prove that `broken` and `to-config`
  // are left out. The relative link `to-z` is told with its absolute target.
  expect((await call('GET', workspace)).json).toMatchObject({
    path: '.',
    entries: [
      { name: 'to-z', dir: true, size: 0, link: true, linkTarget: at('z') },
      { name: 'z', dir: true, link: false },
      { name: '.hidden' },
      { name: 'A.txt' },
      { name: 'b.txt', dir: false, size: 2 },
    ],
  });
  writeTree(home.dir, { '.ssh/id': 'key', 'letter.txt': '' });
  // The key folder planted above is missing from the listing, though other dotted names are shown.
  expect(await names('~')).toEqual(['.ostrel', 'letter.txt']);
  // A folder of the workspace with that name comes first, and can be moved away and back.
  writeTree(at('~'), { 'inside.txt': '' });
  expect(await names('~')).toEqual(['inside.txt']);
  expect(await call('PATCH', '~', { body: { to: 'tilde' } })).toMatchObject({ status: 200 });
  // The destination `~` has to mean the name in the workspace here, not the home folder.
  expect(await call('PATCH', 'tilde', { body: { to: '~' } })).toMatchObject({ status: 200, json: { path: '~' } });
  expect(await call('DELETE', '~')).toMatchObject({ status: 200 });
  expect(await names(dirname(paths.config))).not.toContain('config.json');
  // An absolute path inside the home comes back in its short form.
  expect((await call('GET', paths.apps)).json).toMatchObject({ path: '~/.ostrel/apps' });
  expect((await call('GET', '@computer')).json).toMatchObject({ path: '@computer', dir: true });
});

test('reads may leave the roots; writes may not, by any road', async () => {
  const { status, call, at, paths, home } = await channel({ 'a.txt': 'a' });
  const outside = writeTree(tempDir(), { 'o.txt': 'o' });
  writeTree(home.dir, { '.ssh/id': 'key' });
  // `out` leads to an outside folder, `dangling` to an outside file that does not exist yet, and
  // `keys` to a denied folder.
  symlinkSync(outside, at('out'));
  symlinkSync(join(outside, 'new.txt'), at('dangling'));
  symlinkSync(join(home.dir, '.ssh'), at('keys'));

  expect((await call('GET', 'out')).json).toMatchObject({ viaSymlink: true, symlinkTarget: outside });
  // The same outside folder can be read but not written, whether by its absolute path or through
  // `out`. Writing to `dangling` would create the file behind it. `x/../a.txt` is allowed because
  // it ends inside the workspace, although there is no `x`.
  const cases: [string, string, number][] = [
    ['GET', join(outside, 'o.txt'), 200],
    ['GET', 'x/../a.txt', 200],
    ['GET', '../a.txt', 403],
    ['GET', 'keys/id', 403],
    ['GET', paths.config, 403],
    ['GET', '~/.ostrel/../config.json', 403],
    ['GET', '~/.ostrel/', 400],
    ['GET', 'a\0.txt', 400],
    ['GET', 'gone', 404],
    ['PUT', join(outside, 'new.txt'), 403],
    ['PUT', 'out/new.txt', 403],
    ['PUT', 'dangling', 403],
    ['PUT', '.', 400],
    ['PUT', '@computer', 403],
    ['DELETE', outside, 403],
    ['POST mkdir', 'out/new', 403],
    ['GET check', outside, 403],
    ['GET search', '@computer', 400],
    ['GET stat', '@computer', 405],
    ['GET sign', 'a.txt', 404],
    ['POST', 'a.txt', 405],
    ['POST reveal', 'a.txt', 200],
  ];
  // Action and path are compared along with the status, so that a failure names its row.
  for (const [action, path, expected] of cases)
    expect([action, path, await status(action, path)]).toEqual([action, path, expected]);
  // The statuses alone would not show a write that happened before the refusal.
  expect(readdirSync(outside)).toEqual(['o.txt']);
});

test('a link is renamed, trashed, brought back and removed as what it is, wherever it leads', async () => {
  const { status, at, names, home } = await channel({ 'd/a.txt': 'a', 'b.txt': '' });
  const outside = writeTree(tempDir(), { 'o.txt': 'o' });
  writeTree(home.dir, { '.ssh/id': 'key' });
  symlinkSync(outside, at('out'));
  // Its target is relative, so in another folder the link points to nothing.
  symlinkSync('a.txt', at('d/relative'));
  symlinkSync(join(home.dir, '.ssh'), at('keys'));
  // The order counts: `out` becomes `away` before that is deleted, and `d/relative` goes to the
  // trash and back while its target is missing there. A path that passes through a link is
  // refused, yet the link itself may be moved. `keys` may not even be deleted, since it leads to a
  // denied folder.
  const cases: [string, string, string, number][] = [
    ['PATCH', 'b.txt', 'out', 409],
    ['PATCH', 'out/o.txt', 'o.txt', 403],
    ['PATCH', 'b.txt', 'out/b.txt', 403],
    ['DELETE', 'out/o.txt', '', 403],
    ['DELETE', 'keys', '', 403],
    ['PATCH', 'out', 'away', 200],
    ['PATCH', 'd/relative', 'trash/relative', 200],
    ['PATCH', 'trash/relative', 'd/relative', 200],
    ['DELETE', 'away', '', 200],
  ];
  for (const [action, path, to, expected] of cases)
    expect([action, path, await status(action, path, { body: { to } })]).toEqual([action, path, expected]);
  // Deleting `away` took the link alone; the folder behind it still has its file.
  expect([await names('d'), readdirSync(outside)]).toEqual([['a.txt', 'relative'], ['o.txt']]);
});

test('the configuration can close the data root, and forbid opening files on a remote server', async () => {
  const { status, paths } = await channel(
    { 'a.txt': '' },
    { security: { allowOstrelHome: false }, web: { remote: true } },
  );
  writeTree(paths.root, { 'uploads/a': '', 'web/wallpapers/w': '' });
  const asked = ['~/.ostrel', '~/.ostrel/web', paths.sessions, '~/.ostrel/uploads', '~/.ostrel/web/wallpapers/w'];
  // The data root, its web folder and the sessions are closed, while uploads and wallpapers stay
  // readable. `Promise.all` keeps the order of `asked`, so the statuses line up.
  expect(await Promise.all(asked.map((path) => status('GET', path)))).toEqual([403, 403, 403, 200, 200]);
  // This refusal comes from `web.remote`; the file itself lies in the workspace.
  expect(await status('POST open', 'a.txt')).toBe(403);
});

test("a session's own workspace is the root of its requests", async () => {
  const { call, server } = await channel();
  const own = tempDir();
  const { sid, harness } = server.openSlot();
  harness.setWorkspace(own);
  // The `sid` in the query selects the session, so the relative path lands in `own` and not in the
  // server's workspace.
  await call('PUT', 'a.txt', { sid, body: 'a' });
  expect(readdirSync(own)).toEqual(['a.txt']);
});

test('a download is named safely, and metadata counts what it should', async () => {
  const { call } = await channel({ 'd/报告 "1".MD': 'hello', 'd/.hidden': '12', 'd/sub/x': '123' });
  const disposition = async (query: Record<string, string>) =>
    (await call('GET', 'd/报告 "1".MD', query)).headers.get('content-disposition');
  // The plain name is for clients that know only ASCII: both Chinese characters become underscores
  // and double quotes become single ones. The second form carries the exact name in
  // percent-encoded UTF-8.
  const encoded = `filename="__ '1'.MD"; filename*=UTF-8''%E6%8A%A5%E5%91%8A%20%221%22.MD`;
  // A wished name counts only for a download, and one with line breaks is dropped in favour of the
  // file's own.
  expect(await disposition({ name: 'ignored' })).toBe(`inline; ${encoded}`);
  expect(await disposition({ dl: '1', name: 'a\r\nb' })).toBe(`attachment; ${encoded}`);
  // Both kinds of slash separate folders, and just the last part is kept.
  expect(await disposition({ dl: '1', name: '..\\up/b.md' })).toBe(
    `attachment; filename="b.md"; filename*=UTF-8''b.md`,
  );

  // The size 5 is that of the visible file directly in `d`. The info below counts deeper and
  // includes hidden files: 5 + 2 + 3 = 10.
  expect((await call('GET stat', 'd')).json).toMatchObject({ name: 'd', dir: true, size: 5, link: false });
  expect((await call('GET info', 'd')).json).toMatchObject({ kind: 'folder', folders: 1, files: 3, totalSize: 10 });
  expect((await call('GET info', 'd/报告 "1".MD')).json).toMatchObject({ kind: 'md', size: 5 });
});

test('chunks are written at their offsets', async () => {
  const { call, status, content } = await channel();
  // A file has to be begun at offset 0; that first chunk also creates the folder.
  expect(await status('PUT', 'new/a.txt', { offset: 3, body: 'x' })).toBe(404);
  await call('PUT', 'new/a.txt', { offset: 0, body: 'abc' });
  // The file has 3 bytes, so 4 would leave a gap. The others are negative, not written in plain
  // digits, or too large for an exact integer.
  for (const offset of [4, -1, '1e1', '9'.repeat(20)])
    expect(await status('PUT', 'new/a.txt', { offset, body: 'x' })).toBe(400);
  await call('PUT', 'new/a.txt', { offset: 3, body: 'def' });
  // Writing inside the file replaces one byte and cuts nothing off: `abcdef` becomes `aBcdef`,
  // still 6 bytes.
  expect((await call('PUT', 'new/a.txt', { offset: 1, complete: 1, body: 'B' })).json).toEqual({
    ok: true,
    path: 'new/a.txt',
    size: 6,
  });
  expect(content('new/a.txt')).toBe('aBcdef');
});

test('a save goes through a link and keeps the mode; one that fails leaves the old file', async () => {
  const { call, status, at, content, origin, token, workspace } = await channel(
    { 'run.sh': 'old' },
    { web: { maxUploadMb: 1, uploadChunkMb: 1 } },
  );
  // Write permission for the group is what a usual umask takes from a new file, so this mode
  // survives only if the save restores it.
  chmodSync(at('run.sh'), 0o775);
  symlinkSync('run.sh', at('link'));
  await call('PUT', 'link', { body: 'new' });
  // The content arrives in the target with its mode kept, and the link is still a link.
  expect([content('run.sh'), statSync(at('run.sh')).mode & 0o777, lstatSync(at('link')).isSymbolicLink()]).toEqual([
    'new',
    0o775,
    true,
  ]);

  // One byte over the limit of 1 MB. The server may close the connection while the body is still
  // being sent, in which case the client sees an error and no 413.
  expect(await status('PUT', 'run.sh', { body: 'x'.repeat(1024 * 1024 + 1) }).catch(() => 'cut')).toBeOneOf([
    413,
    'cut',
  ]);

  // A raw request can be left unfinished. The empty error handler absorbs the failure that
  // `destroy` causes.
  const broken = request(`${origin}/api/files?path=run.sh&token=${token}`, { method: 'PUT' }).on('error', () => {});
  broken.write('half');
  // The third entry is the unfinished upload, so the save has begun but has not touched `run.sh`.
  await vi.waitFor(() => expect(readdirSync(workspace)).toHaveLength(3));
  broken.destroy();
  // After the break the partial file has to disappear, and the old content must still be there.
  await vi.waitFor(() => expect(readdirSync(workspace)).toEqual(['link', 'run.sh']));
  expect(content('run.sh')).toBe('new');
});

test('a save that expects the content it knew is refused when there is another', async () => {
  const { fetch, call, content } = await channel({ 'a.txt': 'first' });
  // Uses `fetch` directly, because `call` cannot set headers.
  const put = (path: string, body: string, tag: string) =>
    fetch(`/api/files?path=${path}`, { method: 'PUT', body, headers: { 'If-Match': tag } });
  const known = (await call('GET', 'a.txt')).headers.get('etag') ?? '';
  const saved = await put('a.txt', 'mine', known);
  // The tag from a save equals that of a later read, so an editor can save again without reading
  // first.
  expect(saved.headers.get('etag')).toBe((await call('GET', 'a.txt')).headers.get('etag'));
  expect([(await put('a.txt', 'too late', known)).status, content('a.txt')]).toEqual([412, 'mine']);
  // A file that has gone holds no other content that could be lost, so the old tag does not stop
  // the save.
  expect([(await put('gone.txt', 'again', known)).status, content('gone.txt')]).toEqual([200, 'again']);

  const now = saved.headers.get('etag') ?? '';
  // Both saves carry a valid tag when they are sent. One must win and the other must see its
  // result, so checking and replacing may not overlap.
  const atOnce = await Promise.all(['one', 'two'].map((body) => put('a.txt', body, now)));
  expect(atOnce.map(({ status }) => status)).toEqual(expect.arrayContaining([200, 412]));
  expect(content('a.txt')).toBe(atOnce[0]?.ok ? 'one' : 'two');
});

test('content that is there already is found by its digest', async () => {
  const { call, status } = await channel({ 'a.txt': 'same', 'uploads/other.txt': 'diff', 'uploads/twin.txt': 'same' });
  // The digest is in upper case to show that case does not matter; 4 is the length of `same`.
  const same = { sha256: hash('sha256', 'same').toUpperCase(), size: 4 };
  expect((await call('GET check', 'a.txt', same)).json).toEqual({ match: true, path: 'a.txt' });
  // Without a scope only the given path is compared, and a folder has no content to match. With
  // the scope, the twin is found under its other name, and `other.txt` of equal size is passed
  // over.
  expect((await call('GET check', '.', same)).json).toEqual({ match: false });
  expect((await call('GET check', '.', { ...same, scope: 'uploads' })).json).toEqual({
    match: true,
    path: 'uploads/twin.txt',
  });
  expect(await status('GET check', 'a.txt', { ...same, size: '' })).toBe(400);
});

test('moves and copies keep both, overwrite or refuse, as asked', async () => {
  const { call, status, names, content } = await channel({ 'a.tar.gz': 'a', '.env': '', 'docs/1': '1', 'old/2': '2' });
  // Each file is copied onto itself with both options set, and `keepBoth` has to win over
  // `overwrite`.
  for (const path of ['a.tar.gz', 'a.tar.gz', '.env'])
    await call('POST copy', path, { body: { to: path, keepBoth: true, overwrite: true } });
  // The addition goes before the last extension, so `a.tar.gz` gives `a.tar copy.gz`, then `a.tar
  // copy 2.gz`. The leading dot of `.env` does not begin an extension.
  expect(await names('.')).toEqual(expect.arrayContaining(['.env copy', 'a.tar copy.gz', 'a.tar copy 2.gz']));

  expect(await status('PATCH', 'docs', { body: { to: 'old' } })).toBe(409);
  // The body is broken JSON on purpose; the next one parses, but its `to` is not text.
  expect(await status('PATCH', 'docs', { body: '{' })).toBe(400);
  expect(await status('PATCH', 'docs', { body: { to: 7 } })).toBe(400);
  // Overwriting replaces the folder and does not merge it: later only `1` is found, and `2` is
  // gone.
  expect((await call('PATCH', 'docs', { body: { to: 'old', overwrite: true } })).json).toEqual({
    ok: true,
    path: 'old',
  });
  // The missing parents `x` and `y` are created on the way.
  await call('PATCH', 'old', { body: { to: 'x/y/z' } });
  expect([await names('x/y/z'), content('x/y/z/1')]).toEqual([['1'], '1']);
  expect([await status('DELETE', 'x'), await status('DELETE', 'x')]).toEqual([200, 404]);
  // No temporary entries may remain from the replacements above.
  expect((await names('.')).filter((name) => name.endsWith('.tmp'))).toEqual([]);
});

test('no transfer destroys a root, its own source or what the browser may not see', async () => {
  const { status, call, at, content, paths, names } = await channel({ 'docs/in/1': '1' });
  writeTree(paths.root, { 'run/web.json': '{}', 'run/other': '' });
  // A second name for `docs`, with which a comparison of the written paths alone could be
  // deceived.
  symlinkSync('docs', at('alias'));
  // Rows with 400 aim at a root or at a source and target that contain each other, some of them
  // through `alias`. Rows with 403 touch the folder that holds the hidden `web.json`.
  const cases: [string, string, string, number][] = [
    ['PATCH', 'docs', '.', 400],
    ['POST copy', 'docs', '~/.ostrel', 400],
    ['PATCH', '.', 'moved', 400],
    ['POST copy', '~/.ostrel', 'copied', 400],
    ['PATCH', 'docs', 'docs/in/deeper', 400],
    ['PATCH', 'docs/in', 'docs', 400],
    ['POST copy', 'docs/in/1', 'docs', 400],
    ['PATCH', 'alias/in', 'docs', 400],
    ['PATCH', 'alias', 'docs', 400],
    ['POST copy', 'docs', 'alias/inside', 400],
    ['PATCH', '~/.ostrel/run', 'exposed', 403],
    ['POST copy', 'docs', '~/.ostrel/run', 403],
    ['DELETE', '~/.ostrel/run', '', 403],
    ['DELETE', '.', '', 400],
  ];
  for (const [action, path, to, expected] of cases) {
    // `overwrite` is on throughout, so no row is refused merely because its target exists.
    expect([action, path, to, await status(action, path, { body: { to, overwrite: true } })]).toEqual([
      action,
      path,
      to,
      expected,
    ]);
  }
  expect([await names('.'), content('docs/in/1'), existsSync(join(paths.run, 'web.json'))]).toEqual([
    ['alias', 'docs'],
    '1',
    true,
  ]);

  // Copying this folder is allowed where moving it was not, but the denied file is left out of the
  // copy.
  await call('POST copy', '~/.ostrel/run', { body: { to: 'copy' } });
  expect(readdirSync(at('copy'))).toEqual(['other']);
});

test('a search streams its matches in batches, and enters neither links nor denied folders', async () => {
  const { call, at, home } = await channel({ 'd/Note1': '', 'd/notes/note2': '', 'd/notes/note3': '', 'd/other': '' });
  // Points to its own folder, so a search that followed it would never come to an end.
  symlinkSync('.', at('d/note-loop'));
  async function search(path: string, query: object) {
    // The blanks and capitals in the query must not matter. The answer holds one JSON value on
    // each line; matches give the paths, and the last line gives the totals.
    const lines = (await call('GET search', path, { q: ' NOTE ', ...query })).text
      .trim()
      .split('\n')
      .map(parseJson) as FileSearchLine[];
    return { paths: lines.flatMap((line) => (line.type === 'match' ? line.entry.path : [])), end: lines.at(-1) };
  }

  const all = await search('d', {});
  // Sorted here because the order of the matches is not part of the promise.
  expect(all.paths.toSorted()).toEqual(['d/Note1', 'd/note-loop', 'd/notes', 'd/notes/note2', 'd/notes/note3']);
  // Six entries are looked at, the link among them, and all but `other` match.
  expect(all.end).toEqual({ type: 'done', truncated: false, scanned: 6, matches: 5, skipped: 0 });
  // Skipping 2 and taking 2 gives the third and fourth match of the full run; the fifth remains,
  // hence `truncated`. This needs the same order in both runs.
  expect(await search('d', { limit: 2, skip: 2 })).toMatchObject({
    paths: all.paths.slice(2, 4),
    end: { truncated: true, skipped: 2 },
  });

  writeTree(home.dir, { '.ssh/note': '' });
  // The planted `note` would match by its name, so its absence shows that the folder was not
  // entered.
  expect((await search('~/', {})).paths.filter((path) => path.includes('.ssh'))).toEqual([]);
});
