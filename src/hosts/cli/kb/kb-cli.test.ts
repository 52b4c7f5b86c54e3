/*
 * Runs the `kb` commands through `runKbCli` on temporary data roots and checks their exit code,
 * printed text and effect on disk. `administered` opens a base in a kernel of its own and gives a
 * command bound to the same data root, so the tests can prepare entries through the store, run a
 * command, and then look through a kernel that was open all the while. Imports into a second home
 * are read back by a new kernel, and `contents` makes the two bases comparable.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, globSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { bareKernel, testKernel } from '../../../../test/support/knowledge.ts';
import { needs } from '../../../../test/support/needs.ts';
import { packBody } from '../../../common/board/body/body.ts';
import type { KnowledgeKernel } from '../../../features/knowledge/kernel.ts';
import { withDefaults } from '../../../platform/foundation/config/defaults.ts';
import { createI18n } from '../../../platform/foundation/i18n/i18n.ts';
import { NullLogger } from '../../../platform/foundation/log/logger.ts';
import { getPaths } from '../../../platform/foundation/paths.ts';
import { runKbCli } from './kb-cli.ts';

/** The command for one data root; paths start at `workspace`. */
function commandFor(dataRoot: string, workspace: string) {
  const config = withDefaults({
    ui: { language: 'en' },
    knowledge: { defaultKb: '' },
    security: { workspaceRoot: workspace },
  });
  // Each call collects its own text, so an expectation never sees the output of an earlier
  // command.
  return async (...argv: string[]) => {
    let text = '';
    const stdout = { write: (more: string) => (text += more) };
    const code = await runKbCli({
      config,
      paths: getPaths(dataRoot),
      logger: new NullLogger(),
      i18n: createI18n('en'),
      argv,
      stdout,
    });
    return { code, text };
  };
}

async function administered() {
  const base = await testKernel();
  const workspace = tempDir();
  // The command receives the data root but not this kernel, so an import has to reach a base that
  // is already open here.
  const { store } = await base.kernel.requireRuntime(base.kb);
  return { ...base, store, workspace, cli: commandFor(base.dataRoot, workspace) };
}

/** All that a package carries, in tree order. */
async function contents(kernel: KnowledgeKernel, kb: string) {
  const { store } = await kernel.requireRuntime(kb);
  // Walks down from the top, plain children before embedded ones, and keeps the order of siblings
  // so that a lost order fails the comparison. Folder dates are blanked, which leaves them out of
  // what must survive.
  const below = (parent: string): object[] =>
    [false, true]
      .flatMap((embedded) => store.children?.(parent, { embedded }) ?? [])
      .map(({ id }) => ({
        ...store.getEntry(id),
        ...(store.getMeta(id)?.modality === 'folder' && { createdAt: '', updatedAt: '' }),
        files: store.listAssets(id).map(({ path }) => readFileSync(path, 'hex')),
        children: below(id),
      }));
  // A tag's creation time is left out of the comparison too.
  return { entries: below(''), tags: store.listTags().map(({ createdAt, ...tag }) => tag) };
}

test('a base survives export and import into another home, as a folder and as a ZIP file', async (context) => {
  needs(context, 'unzip');
  const { kernel, kb, add, store, cli, workspace } = await administered();
  // The blank first line, the CRLF ending and the colon and quotes in the summary would each
  // change if the package were written or parsed carelessly.
  const plan = await add('Plan', '\nwalrus 预算\r\n', {
    tags: ['a/b'],
    icon: '📌',
    summary: 'x: "y"',
    pinned: true,
    official: { issuer: '局' },
  });
  // This child's title collides with the file for its parent's own text, hence `Plan/index (2).md`
  // below.
  await add('index', 'a child called index', { links: [{ to: plan.id, rel: 'related', note: 'a, b' }] }, plan.id);
  await add('Notes', '---\nown: front matter\n---\ntext');
  // Differs from `Notes` only by case, which a file system may not tell apart, so its file gets a
  // number.
  const twin = await add('notes', 'twin');
  await add('Empty', '', { modality: 'folder', color: 'red' });
  const board = await add('Board', packBody({ doc: { nodes: [], edges: [] } }), { modality: 'canvas' });
  await add('Pinned', 'on the board', { embedded: true }, board.id);
  // These two bytes are not valid UTF-8, so an attachment handled as text would not come back the
  // same.
  store.putAsset(twin.id, '图.png', new Uint8Array([0, 255]));
  store.upsertTag({ name: 'unused', color: 'blue', aliases: ['spare'] });
  // Puts the twin out of creation order, next to a title that a parser could take for a number.
  await kernel.moveEntry(kb, twin.id, { before: (await add('2024', 'numeric title')).id });

  await cli('export', kb, '--out', 'folder');
  expect(globSync('**/*.*', { cwd: join(workspace, 'folder') })).toEqual(
    expect.arrayContaining([
      'Plan/index.md',
      'Plan/index (2).md',
      'Board/board.canvas',
      'Board/Pinned.md',
      'notes (2).assets/图.png',
      'notes (2).md',
    ]),
  );
  await cli('export', kb, '--zip');
  execFileSync('unzip', ['-t', join(workspace, 'knowledge-export/notes.zip')]);

  for (const source of ['folder', 'knowledge-export/notes.zip']) {
    // A new home for each source, so that nothing from the first import can help the second.
    const dataRoot = tempDir();
    expect((await commandFor(dataRoot, workspace)('import', source)).text).toMatch(/^Imported notes .*indexed: 7/);
    const other = bareKernel({ dataRoot }).kernel;
    expect(await contents(other, kb)).toEqual(await contents(kernel, kb));
    expect((await other.search({ query: 'walrus' })).hits).toMatchObject([{ id: plan.id }]);
  }

  store.putAsset(plan.id, '.env', 'x');
  // The store accepts the hidden file, but the export refuses it, and no ZIP file may be left
  // behind.
  await expect(cli('export', kb, '--out', 'refused', '--zip')).rejects.toThrow('unsafe path Plan/index.assets/.env');
  expect(existsSync(join(workspace, 'refused.zip'))).toBe(false);
});

test('a plain folder replaces a base only by force, and a kernel that has it open then finds the new text', async () => {
  const { kernel, kb, add, store, cli, workspace } = await administered();
  await add('Old', 'walrus');
  // Puts `walrus` into the index first; otherwise the empty search at the end would prove nothing.
  await kernel.flushIndex(kb);
  // Gives two files the same id, as happens when a note is copied. Both must still arrive as
  // entries of their own.
  const copied = (text: string) => `---\nid: k_0123456789\n---\n${text}`;
  const files = {
    'a/README.md': 'about',
    'a/index.md': 'again',
    'a/b/c.md': copied('# Title\n\npenguin'),
    'd.txt': copied('d'),
    '.hidden/x.md': '',
    'e.png': '',
  };
  writeTree(join(workspace, 'Notes'), files);

  // The folder name `Notes` becomes the id `notes`, which is taken.
  await expect(cli('import', 'Notes')).rejects.toThrow('knowledge base exists: notes');
  await cli('import', 'Notes', '--force');
  // `README.md` adds no entry beside its folder, while `index.md` does. The heading names `c.md`,
  // `d.txt` keeps its file name, and the hidden folder and the image are passed over.
  expect(
    store
      .allEntries()
      .map(({ path }) => path)
      .sort(),
  ).toEqual(['a', 'a/b', 'a/b/Title', 'a/index', 'd']);
  expect((await kernel.search({ query: 'penguin' })).hits).toHaveLength(1);
  expect((await kernel.search({ query: 'walrus' })).hits).toEqual([]);
});

// The last package fails partway, after a valid folder entry. Its `../x.md` does exist beside the
// package, so the refusal comes from the path leading outside, not from an absent file.
test.each([
  [{ format: 'ostrel-knowledge', version: 2 }, 'says version 2'],
  [{ format: 'ostrel-knowledge', version: 3, kb: { id: '中文' } }, 'invalid kb id: '],
  [
    { format: 'ostrel-knowledge', version: 3, entries: [{ id: 'f', modality: 'folder' }, { file: '../x.md' }] },
    'missing file in export: ../x.md',
  ],
])('the package %j is refused and leaves nothing', async (manifest, message) => {
  const [dataRoot, workspace] = [
    tempDir(),
    writeTree(tempDir(), { 'pkg/manifest.json': JSON.stringify(manifest), 'x.md': '' }),
  ];
  await expect(commandFor(dataRoot, workspace)('import', 'pkg')).rejects.toThrow(message);
  expect(existsSync(join(dataRoot, 'knowledge/pkg'))).toBe(false);
});

// The message gives the full path, which shows that relative paths start at the workspace.
test('importing a path that is not there says where it was looked for', async () => {
  const workspace = tempDir();
  await expect(commandFor(tempDir(), workspace)('import', 'gone')).rejects.toThrow(
    `There is no folder or ZIP file at ${join(workspace, 'gone')}`,
  );
});

test('a backup is a working base, and a check finds stray and missing files', async () => {
  const { kernel, kb, add, store, workspace, cli, root } = await administered();
  const { id } = await add('Plan', 'text');
  const restored = tempDir();
  // Lies where a data root keeps its bases, so `check` can use the copy directly, without an
  // import.
  const copy = join(restored, 'knowledge', kb);
  const blob = store.putAsset(id, 'a.txt', 'attached');
  expect((await cli('backup', kb, copy)).text).toContain('attachment files: 1');
  await expect(cli('backup', kb, copy)).rejects.toThrow('backup target exists');
  expect(await commandFor(restored, restored)('check', kb)).toMatchObject({ code: 0 });

  // It also comes back by an import, over what is there by then.
  store.putEntry({ id, body: 'later' });
  // The edit above and this removal give the second backup one older version and one trashed
  // entry, both counted after the imports.
  const { id: removed } = await add('Old');
  store.removeEntry(removed);
  await cli('backup', kb, join(workspace, 'backup'));
  // Added after the backup, so the forced import must make it disappear.
  await add('Newer');
  await expect(cli('import', 'backup')).rejects.toThrow('--force');
  await cli('import', 'backup', '--force');
  expect((await cli('import', 'backup', '--id', 'twin')).text).toContain(
    'Imported twin (files: 1; entries indexed: 1)',
  );
  const twin = (await kernel.requireRuntime('twin')).store;
  for (const base of [store, twin]) {
    expect(base.allEntries().map(({ title }) => title)).toEqual(['Plan']);
    expect(readFileSync(base.getAsset(id, 'a.txt') ?? '', 'utf8')).toBe('attached');
    expect([base.listHistory(id).length, base.listTrash().length]).toEqual([1, 1]);
  }
  // The new id replaces the one stored in the backup, but the title is kept.
  expect(twin.getConfig?.()).toMatchObject({ id: 'twin', title: 'Notes' });
  // A base without entries or attachments must make the same round trip.
  await kernel.createKb({ id: 'bare' });
  await cli('backup', 'bare', join(workspace, 'bare'));
  expect(await cli('import', 'bare', '--id', 'bare-twin')).toMatchObject({ code: 0 });
  await expect(cli('import', tempDir())).rejects.toThrow('nothing to import');

  // Removing the attachment's file leaves an entry that refers to nothing, and the stray file is
  // one that no entry refers to. The check lists strays first, as the pattern expects.
  rmSync(blob);
  writeTree(join(root, kb), { 'blobs/stray': '' });
  expect(await cli('check', kb)).toEqual({ code: 2, text: expect.stringMatching(/blobs\/stray\n.*a\.txt of k_/) });
});

test('bases and entries are listed, found, printed and retitled', async () => {
  const { kb, add, store, cli } = await administered();
  // The inner `add` runs first and supplies the parent, so `Draft` lies under `Year`.
  await add('Draft', '# Annual report\n\ntext', {}, (await add('Year')).id);
  await add('Sums', '# Sheet1\n1', { format: 'xlsx', modality: 'document' });
  // The rows share one base and run in order, so the one that changes titles comes last. In
  // `export --zip notes` the flag takes the id as its value, which leaves no base and gives the
  // usage text. `constructor` exists on every plain object, so a careless lookup would take it for
  // a command.
  for (const [argv, code, text] of [
    [[], 0, 'notes  Notes (entries: 3; keyword)'],
    [['ls'], 0, 'entries: 3'],
    [['find', 'NOT'], 0, 'knowledge/notes'],
    [['find', 'x'], 1, 'No knowledge base'],
    [['get', kb, '--path', '/Year/Draft.md'], 0, ' · Year/Draft\n---'],
    [['get', kb, 'k_none'], 1, 'No such entry'],
    [['reindex', kb], 0, '"bm25"'],
    [['plugins'], 0, 'No plugins'],
    [['export', '--zip', kb], 1, 'Usage'],
    [['constructor'], 1, 'Usage'],
    [['normalize-titles', kb], 0, '[B]'],
    [['normalize-titles', kb, '--apply'], 0, 'changed: 1'],
  ] as const) {
    expect(await cli(...argv), argv.join(' ')).toEqual({ code, text: expect.stringContaining(text) });
  }
  // Applying the titles moved the heading out of the body. `Sums` also begins with one, but just
  // one change is expected, so it keeps its title.
  expect(store.getEntry(store.findByTitle('Annual report')?.id ?? '')?.body).toBe('text');
});
