/*
 * Imports files, folders, pasted texts, addresses and uploads through a kernel, then checks the
 * entries that result. An import runs in two steps: `ingest` stages entries at once, and
 * `flushIndex` waits for the text extraction behind it. Several tests act between the two, to show
 * what an edit, a rename or a lost file does to an entry whose text is still to come. The others
 * cover duplicates, index files, the host's hooks, index writes and damaged documents.
 */
import { readFileSync, rmSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { importingKernel } from '../../../../test/support/knowledge-import.ts';
import { serve } from '../../../../test/support/loopback.ts';
import { asList, asRecord } from '../../../common/json.ts';
import { writeZip } from '../../../platform/foundation/zip/write-zip.ts';

test('a folder becomes a tree whose index files are the text of their folders', async () => {
  const { run, bodies, store } = await importingKernel({
    'in/README.md': 'top',
    'in/a/index.md': '# a\n\nabout a',
    'in/a/readme.txt': 'second index',
    'in/a/x.md': '# Real title\n\nx',
    'in/setup.exe': '',
    'in/.git/config': '',
    'in/node_modules/m.js': '',
  });
  const { summary, results } = await run('ingest', { path: 'in', tags: 'one, two' });
  // `README.md`, `a/readme.txt` and `a/x.md` make the 3 created entries. `a/index.md` counts as
  // updated, because its text goes into the document already made for folder `a`, and that
  // document itself is not counted. `setup.exe` is the failure, while `.git` and `node_modules`
  // leave no result at all. Queued is 3 + 1 = 4.
  expect(summary).toEqual({ created: 3, updated: 1, skipped: 0, failed: 1, queued: 4 });
  expect(results).toContainEqual({
    status: 'failed',
    source: 'setup.exe',
    error: expect.stringContaining('installer'),
  });
  expect(bodies()).toEqual({ README: 'top', a: 'about a', 'a/readme': 'second index', 'a/Real-title': 'x' });
  expect(store.findByPath('README')).toMatchObject({
    tags: ['one', 'two'],
    attachments: ['README.md'],
    extractor: 'text',
  });
  // The glob matches `README.md`, `a/index.md` and `a/x.md`. Their records from the first run
  // still have the same hash, so all 3 are skipped and nothing is queued again.
  expect((await run('ingest', { dir: 'in', glob: '**/*.md' })).summary).toMatchObject({ skipped: 3, queued: 0 });
});

test('the same bytes, text or address are stored once, until their entry goes or changes', async () => {
  // The server answers any path with HTML, so `report.pdf` below becomes a page titled by its
  // `<title>`, whatever its address ends in.
  const { url } = await serve((_req, res) =>
    res.setHeader('content-type', 'text/html').end('<title>Page</title>hello'),
  );
  const files = { 'in/a.txt': 'same', 'copy.txt': 'same' };
  const { kernel, kb, run, write, bodies, store } = await importingKernel(files, {
    config: { knowledge: { ingest: { externalTools: false } } },
  });
  const others = { content: '# Pasted\n\ntext', url: `${url}/report.pdf` };
  await run('ingest', { dir: 'in', ...others });
  expect(bodies()).toEqual({ a: 'same', Pasted: 'text', Page: `> Source: ${others.url}\n\nhello` });
  // `copy.txt` holds the bytes of `in/a.txt`, and the text and address have the digests recorded
  // by the first run, which makes 3 skipped.
  expect((await run('ingest', { path: 'copy.txt', ...others })).summary).toMatchObject({ skipped: 3, created: 0 });

  // Once `a` holds other bytes, the record of 'same' no longer counts as live, so `copy.txt` gets
  // an entry. Likewise the pasted text comes back after its entry has been removed.
  write({ 'in/a.txt': 'edited' });
  await run('ingest', { dir: 'in' });
  await kernel.removeEntry(kb, store.findByPath('Pasted')?.id ?? '');
  await run('ingest', { path: 'copy.txt', content: others.content });
  expect(bodies()).toMatchObject({ a: 'edited', copy: 'same', Pasted: 'text' });
});

test('empty files are no copies of one another', async () => {
  const { run, bodies } = await importingKernel({ 'a.txt': '', 'b.txt': '' });
  // An empty file's key also carries its parent and name, so `a.txt` and `b.txt` differ despite
  // their equal digest. The repeated `b.txt` meets its own key and adds no third entry.
  for (const path of ['a.txt', 'b.txt', 'b.txt']) await run('ingest', { path });
  expect(Object.keys(bodies())).toEqual(['a', 'b']);
});

test('a file that is attached to two documents is an entry of each', async () => {
  const { kernel, kb, run } = await importingKernel({ 'photo.txt': 'same' });
  const boards = [await kernel.addEntry(kb, { title: 'One' }), await kernel.addEntry(kb, { title: 'Two' })];
  // The parents are One, Two and Two again. The key of an embedded file includes its parent, so
  // only the third run finds a record to skip on.
  const parents = [...boards.map(({ id }) => id), boards[1]?.id];
  const summaries: unknown[] = [];
  for (const parent of parents) {
    summaries.push((await run('ingest', { path: 'photo.txt', parent, embedded: true })).summary);
  }
  expect(summaries).toMatchObject([{ created: 1 }, { created: 1 }, { skipped: 1 }]);
  // Without `embedded` the key has no owner, so neither attached copy stands in for the file and a
  // separate entry is made.
  expect((await run('ingest', { path: 'photo.txt' })).summary).toMatchObject({ created: 1 });
});

test('a file that is overwritten before its text is extracted is imported as it was', async () => {
  const { kernel, kb, store, write, bodies } = await importingKernel({ 'a.md': 'first', Makefile: 'all:' });
  for (const path of ['a.md', 'Makefile']) await kernel.ingest({ kb, path });
  // Staging has already copied both files into the store and queued those copies, so overwriting
  // the originals can't reach the extraction.
  write({ 'a.md': 'second', Makefile: 'none:' });
  await kernel.flushIndex(kb);
  expect(bodies()).toEqual({ a: 'first', Makefile: '```makefile\nall:\n```' });
  expect(readFileSync(store.getAsset(store.findByPath('a')?.id ?? '', 'a.md') ?? '', 'utf8')).toBe('first');
});

test('what the user writes while the text is being extracted stays', async () => {
  // Holds the conversion open until `resolve` is called, so that the edit surely falls between its
  // start and its end.
  const converting = Promise.withResolvers<void>();
  const runCommand = vi.fn(() => converting.promise.then(() => ({ ok: true, stdout: 'extracted', error: '' })));
  const { kernel, kb, store } = await importingKernel({ 'a.docx': 'x' }, { deps: { runCommand } });
  await kernel.ingest({ kb, path: 'a.docx' });
  // Waits until the converter has been called. An edit made earlier would precede the extraction
  // rather than overlap it.
  await expect.poll(() => runCommand.mock.calls.length).toBe(1);
  const id = store.findByPath('a')?.id ?? '';
  await kernel.updateEntry(kb, id, { body: 'my own words' });
  converting.resolve();
  await kernel.flushIndex(kb);
  // The `pandoc` extractor proves that the extraction did finish and was recorded; the body alone
  // was left to the user.
  expect(store.getEntry(id)).toMatchObject({ body: 'my own words', extractor: 'pandoc' });
});

test('an entry that is renamed while its text is being extracted keeps its new name and its one file', async () => {
  const converting = Promise.withResolvers<void>();
  const runCommand = vi.fn(() => converting.promise.then(() => ({ ok: true, stdout: 'extracted', error: '' })));
  const { kernel, kb, store, bodies } = await importingKernel({ 'a.docx': 'x' }, { deps: { runCommand } });
  await kernel.ingest({ kb, path: 'a.docx' });
  await expect.poll(() => runCommand.mock.calls.length).toBe(1);
  await kernel.updateEntry(kb, store.findByPath('a')?.id ?? '', { title: 'new' });
  converting.resolve();
  await kernel.flushIndex(kb);
  expect(bodies()).toEqual({ new: 'extracted' });
  // A single attachment under the new name shows that the extraction did not put the file back
  // under `a.docx`.
  expect(store.allEntries().flatMap(({ attachments }) => attachments)).toEqual(['new.docx']);
});

test('notes and texts are found while a conversion goes on, and a search tells of it', async () => {
  const converting = Promise.withResolvers<void>();
  const runCommand = vi.fn(() => converting.promise.then(() => ({ ok: true, stdout: 'dredging plan', error: '' })));
  const files = { 'a.docx': 'x', 'b.docx': 'y', 'c.txt': 'dredging notes' };
  const { kernel, kb, add, workspace } = await importingKernel(files, { deps: { runCommand } });
  await kernel.ingest({ kb, dir: workspace });
  await add('mine', 'about dredging');
  const titles = async () => {
    const { hits, waiting } = await kernel.search({ query: 'dredging' });
    // Gives the sorted titles followed by the number still waiting: 2 while both `.docx` files are
    // held, then undefined when none is left.
    return [...hits.map(({ title }) => title).sort(), waiting];
  };
  // On a busy machine a search may end before the notes are indexed.
  await expect.poll(titles).toEqual(['c', 'mine', 2]);
  converting.resolve();
  await kernel.flushIndex(kb);
  expect(await titles()).toEqual(['a', 'b', 'c', 'mine', undefined]);
});

// The user's `a` serves as the folder's document, but as its body isn't empty the index file gets
// an entry below it. For the second upload, `up` and `up/deep` are found by title under their
// parents, so neither is made twice.
test("an index file leaves the user's document of the folder's name alone; uploads reuse their folders", async () => {
  const { add, run, bodies, store } = await importingKernel({ 'in/a/readme.md': 'theirs', '1.txt': '1', '2.txt': '2' });
  await add('a', 'mine');
  await run('ingest', { dir: 'in' });
  for (const path of ['1.txt', '2.txt']) await run('ingest', { path, dirPath: 'up/deep' });
  expect(bodies()).toEqual({
    a: 'mine',
    'a/readme': 'theirs',
    up: '',
    'up/deep': '',
    'up/deep/1': '1',
    'up/deep/2': '2',
  });
  expect(store.findByPath('up')?.modality).toBe('folder');
});

test('the host may refuse or thin out an import, hears of its end, and can abort it', async () => {
  const files = Object.fromEntries(Array.from({ length: 52 }, (_, n) => [`in/${n}.txt`, `note ${n}`]));
  const [beforeIngest, onEvent] = [vi.fn(), vi.fn()];
  const { kernel, kb, workspace } = await importingKernel(files, { deps: { lifecycle: { beforeIngest }, onEvent } });
  await expect(kernel.ingest({ kb })).rejects.toThrow('Nothing to import');
  await expect(kernel.ingest({ kb, path: 'missing' })).rejects.toThrow('does not exist');
  // Applies to the next call alone. Otherwise the mock returns undefined, which lets all sources
  // in.
  beforeIngest.mockReturnValueOnce({ allow: false, reason: 'Not today' });
  await expect(kernel.ingest({ kb, dir: 'in' })).rejects.toThrow('Not today');

  const abort = new AbortController();
  // Progress is reported after a source has been staged, so aborting on the first report leaves
  // exactly one created entry. The end event is still sent.
  await kernel.ingest({ kb, dir: 'in' }, { signal: abort.signal, emitDelta: () => abort.abort(), sessionId: 's' });
  expect(onEvent).toHaveBeenLastCalledWith('knowledge.ingest.end', expect.objectContaining({ created: 1, sid: 's' }));

  beforeIngest.mockReturnValueOnce({ skip: [`${workspace}/in/7.txt`] });
  const lines = (await kernel.ingest({ kb, dir: 'in' }, { format: 'text' })).content.split('\n');
  // Leaving out `7.txt` gives 52 - 1 = 51 results. The text has 1 summary line, 50 result lines
  // and 1 line saying that 50 of 51 are shown, which happens to equal the number of files.
  expect(lines).toHaveLength(52);
  expect(lines.at(-1)).toMatch(/50.*51/);
});

test('a run of text files shares its index writes, and is found even when the last of them fails', async () => {
  const notes = Object.fromEntries(Array.from({ length: 30 }, (_, n) => [`in/${n}.md`, `narwhal number${n}`]));
  const { kernel, kb, workspace, store } = await importingKernel({ ...notes, 'in/z.md': 'gone before its turn' });
  const calls = vi.spyOn(kernel.db, 'call');
  await kernel.ingest({ kb, dir: `${workspace}/in` });
  // Removes the stored copy, from which the text is extracted, so that this one job fails after
  // its entry has been staged.
  rmSync(store.getAsset(store.findByPath('z')?.id ?? '', 'z.md') ?? '');
  expect(await kernel.flushIndex(kb)).toMatchObject({ failed: 1 });
  // One write per note would take at least 30 calls, so fewer than 25 means that notes were
  // written together.
  expect(calls.mock.calls.filter((call: unknown[]) => call.includes('fts.index')).length).toBeLessThan(25);
  expect((await kernel.search({ query: 'narwhal', top_n: 50 })).hits).toHaveLength(30);
});

test('a damaged document is stored, and the import says that it has no text', async () => {
  const whole = writeZip([{ path: 'word/document.xml', data: 'x'.repeat(5000) }]);
  // A fixed formula gives the same bytes on each run, so the outcome can't vary as it could with
  // random data.
  const noise = Buffer.from(Array.from({ length: 3000 }, (_, at) => (at * 7919) % 251));
  // The first 60 bytes of the archive lack its end, which makes `cut.docx` unreadable as a zip.
  // `data.txt` drops one byte of the noise, because with equal bytes one of the two files would be
  // skipped as a duplicate.
  const files = {
    'cut.docx': whole.subarray(0, 60),
    'noise.xlsx': noise,
    'data.txt': noise.subarray(1),
  };
  const { kernel, kb, run, bodies, workspace, write } = await importingKernel(files);
  const { results } = await run('ingest', { dir: '.' });
  const damaged = asList(results)
    .map(asRecord)
    .filter(({ error }) => error);
  // Damage is told by `error` beside a normal `created` status. `data.txt` ends up without text
  // too, but reports no error.
  expect(damaged.map(({ source, status }) => [source, status])).toEqual([
    ['cut.docx', 'created'],
    ['noise.xlsx', 'created'],
  ]);
  expect(bodies()).toEqual({ cut: '', noise: '', data: '' });

  await kernel.createKb({ id: kb, source: { dir: workspace } });
  write({ 'late.pptx': '\0\x01\x02' });
  const errors = [expect.stringMatching(/^late.pptx: The file is damaged/)];
  // A sync likewise counts the damaged file as created, not failed, and puts the reason among its
  // errors.
  expect((await run('sync')).report).toMatchObject([{ created: 1, failed: 0, errors }]);
});
