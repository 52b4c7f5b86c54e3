/*
 * Exercises the store through its public operations, on real SQLite files in temporary
 * directories. Each test opens its own base with `openStore` and fills it with `add`, which uses
 * the id as title so that expected paths can be read straight from the ids. Where age matters,
 * `advance` moves the date forward, and a hook puts it back after the test. The last group opens
 * one base from several stores and from child processes, to check what they see of each other's
 * writes.
 */
import { execFile } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import type { EntryInput } from '../../../common/knowledge/entry.ts';
import { plainText } from '../../../common/knowledge/plain-text.ts';
import { QUEUED_BODY_ZH } from '../../../common/knowledge/queued-text.ts';
import { extractWikiLinks } from '../../../common/knowledge/wiki-links.ts';
import { DAY_MS } from '../../../common/time.ts';
import { countLiveEntries, readKbConfig, readonlyKbOfPath, resolveAssetPath } from '../base-files.ts';
import { validateProvider } from '../contracts.ts';
import { blobPath } from './blob-files.ts';
import { evenRanks, rankBetween } from './ranks.ts';
import { createSqliteStore, type StoreOptions } from './sqlite-store.ts';

/**
 * Passing the directory of an open store gives a second store on the same base. The close is tied
 * to the running test, so this must be called from within one.
 */
function openStore(dir = tempDir(), options?: StoreOptions) {
  const store = createSqliteStore({ dir, options });
  onTestFinished(store.close);
  /** The title is the id too. */
  const add = (id: string, parentId = '', fields: EntryInput = {}) =>
    store.putEntry({ id, title: id, ...fields }, { parentId }).entry;
  return { store, add, dir };
}

const ids = (items: { id: string }[]) => items.map(({ id }) => id);
/**
 * Mocks dates only, so real timers keep running. The date then stands still until the next call,
 * and successive calls add up.
 */
const advance = (ms: number) => vi.setSystemTime(Date.now() + ms);
afterEach(() => vi.useRealTimers());

// `toString` is a name that every plain object inherits; the check must still report it as an
// unknown kind.
test('the store keeps the contract, and a provider that does not is told what it lacks', () => {
  expect(validateProvider('store', openStore().store)).toEqual({ ok: true, missing: [] });
  expect(validateProvider('retriever', { index() {} }).missing).toEqual([
    'remove',
    'search',
    'reindex',
    'capabilities',
  ]);
  expect(validateProvider('toString', {}).missing).toEqual(['unknown kind: toString']);
});

describe('entries', () => {
  // Without a translator the store returns message keys as they are, which is why the title is
  // `knowledge.untitled`.
  test('are created with defaults, and written again only when something differs', () => {
    const { store } = openStore();
    const links = [{ to: 'x', rel: 'amends', note: 'why' }];
    const { entry } = store.putEntry({ body: 'text', tags: ['b', 'a/c'], links, official: { issuer: '市政府' } });
    expect(entry).toMatchObject({
      title: 'knowledge.untitled',
      format: 'md',
      tags: ['b', 'a/c'],
      links,
      official: { issuer: '市政府' },
    });
    // With a second gone by, a needless write would show up as a different `updatedAt`.
    advance(1000);
    expect(store.putEntry({ ...entry })).toEqual({ entry, created: false, changed: false });

    const folder = store.putEntry({ title: 'My folder', modality: 'folder' }).entry;
    // The parent is named by path here, and is found although case and hyphen differ from
    // `My-folder`. A move changes the path but not `updatedAt`.
    const moved = store.putEntry({ id: entry.id }, { parentId: 'my folder' }).entry;
    expect(moved).toMatchObject({
      parentId: folder.id,
      path: 'My-folder/knowledge.untitled',
      updatedAt: entry.updatedAt,
    });
    // Neither the unchanged save nor the move left a revision.
    expect(store.listHistory(entry.id)).toEqual([]);
    expect(() => store.putEntry({ id: '../x' })).toThrow('knowledge.badId');
  });

  test('link by id where a title is unique, or unique among siblings', () => {
    const { add } = openStore();
    add('dir');
    add('p1', '', { title: 'Plan' });
    // The title matches whatever its case and the written text stays as the label. An anchor or a
    // label already given is kept, and an unknown title is left alone.
    expect(add('a', '', { body: '[[plan]] [[Plan#x|y]] [[None]]' }).body).toBe('[[p1|plan]] [[p1#x|y]] [[None]]');
    // Inside a table row the bar of a link is escaped, or it would split the cell. The link and
    // plain text readers have to understand that form too.
    const row = add('r', '', { body: '| [[Plan]] | b |' }).body;
    expect([row, extractWikiLinks(row), plainText(row)]).toEqual(['| [[p1\\|Plan]] | b |', ['p1'], 'Plan b']);
    // From here two entries share the title: `p1` at the top and `p2` in `dir`. `b` has `p2` as
    // sibling and links to it; `c` has neither beside it, so its link stays unresolved.
    add('p2', 'dir', { title: 'PLAN' });
    expect(add('b', 'dir', { body: '[[Plan]]' }).body).toBe('[[p2|Plan]]');
    expect(add('c', 'a', { body: '[[Plan]]' }).body).toBe('[[Plan]]');
  });

  test('keep one revision for a burst of saves, prune the unnamed and can go back', () => {
    const { store, add } = openStore(tempDir(), { history: { keep: 2 } });
    const bodies = () => store.listHistory('a').map(({ ts }) => store.getRevision('a', ts).body);
    // Saving 2 keeps revision 1. Saving 3 falls within the same ten minutes and adds none, so 2 is
    // never kept.
    for (const body of ['1', '2', '3']) add('a', '', { body });
    expect(bodies()).toEqual(['1']);
    const { ts } = store.labelRevision('a', store.listHistory('a')[0]?.ts ?? '', 'first');
    for (const body of ['4', '5', '6']) {
      // Eleven minutes exceed the default burst window of 600,000 ms, so each of these saves keeps
      // the body it replaces: 3, 4 and 5.
      advance(11 * 60_000);
      add('a', '', { body });
    }
    // The limit of 2 applies to unnamed revisions only: 3 is pruned, while the labelled 1 stays
    // and is listed first.
    expect(bodies()).toEqual(['1', '5', '4']);
    // Going back first keeps the current body, 6, even though no time has passed since the last
    // save. That pushes out 4.
    expect(store.restore('a', ts).entry.body).toBe('1');
    expect(bodies()).toEqual(['1', '6', '5']);
    expect(store.getRevision('a', ts).text).toMatch(/^---\nid: a\ntitle: a\ntags: \[\]\n.*---\n1\n$/s);
  });

  test('go to the trash as a batch, and come back or are purged', () => {
    const { store, add } = openStore();
    // Each pair is an id and its parent, giving the chain a, b, c; the first has no parent.
    for (const [id, parent] of ['a', 'b a', 'c b'].map((pair) => pair.split(' '))) add(id ?? '', parent);
    add('pic', 'a', { embedded: true });
    // All four entries go, but the listing of the trash leaves out the embedded `pic`.
    expect(store.removeEntry('a').removed).toHaveLength(4);
    expect(store.listTrash().map(({ path }) => path)).toEqual(['a', 'a/b', 'a/b/c']);
    // `b` went along with `a`, so it cannot be purged by itself.
    expect(store.purge('b')).toEqual({ purged: 0 });
    // The parent of `c` is still in the trash, so `c` comes back at the top level. Restoring `a`
    // then brings the three that are left.
    expect(store.restoreTrash('c').path).toBe('c');
    expect(store.restoreTrash('a').restored.sort()).toEqual(['a', 'b', 'pic']);
    expect(store.getMeta('b')?.path).toBe('a/b');

    store.removeEntry('a');
    expect(store.purgeExpiredTrash()).toBe(0);
    // One day more than the default retention of 30. The count of 2 is `a` and `b`; `pic` is not
    // counted, yet it is gone as well.
    advance(31 * DAY_MS);
    expect(store.purgeExpiredTrash()).toBe(2);
    expect(() => store.restoreTrash('pic')).toThrow('knowledge.trashNotFound');
  });
});

describe('the tree', () => {
  test('has keys between keys', () => {
    // Each pair is a lower and an upper key, and a missing side leaves that end open. Neighbours
    // such as a and b leave no single character between them, so the key grows to `aV`.
    const between = ['|', 'V|', '|V', 'a|b', 'z|', 'V0|V1'].map((pair) =>
      rankBetween(...(pair.split('|') as [string, string])),
    );
    expect(between).toEqual(['V', 'k', 'F', 'aV', 'zV', 'V0V']);
    // 0 is the lowest digit, so no key sorts after `A` and before `A0`.
    expect(() => rankBetween('A', 'A0')).toThrow('rankBetween: no room');
    // Two digits of base 62 give 3844 values, and three keys cut them into quarters of 961. As 961
    // = 15 × 62 + 31, the first key is digit 15, F, followed by digit 31, V.
    expect(evenRanks(3)).toEqual(['FV', 'V0', 'kV']);
  });

  test('keeps its order through any number of moves, and refuses a cycle', () => {
    const { store, add } = openStore();
    let order = ['a', 'b', 'c'].map((id) => add(id).id);
    // Every move squeezes the last entry in before the first, which uses up the room at that end.
    // The length check below shows that the keys do not grow with the number of moves.
    for (let move = 0; move < 200; move++) {
      const [first = '', second = '', last = ''] = order;
      order = store.moveEntry(last, { before: first }).order;
      expect(order).toEqual([last, first, second]);
    }
    expect(store.children().every(({ rank }) => rank.length <= 32)).toBe(true);
    // The unknown `x` is skipped, and `a`, which the list does not name, goes to the end.
    expect(store.setOrder('', ['c', 'x', 'b']).order).toEqual(['c', 'b', 'a']);
    store.moveEntry('b', { parentId: 'a' });
    expect(() => store.moveEntry('a', { parentId: 'a/b' })).toThrow('knowledge.parentIntoSelf');
    // The new parent exists but the anchor does not. The path checked next shows that no half of
    // the move was kept.
    expect(() => store.moveEntry('c', { parentId: 'a', after: 'x' })).toThrow('knowledge.reorderAnchorMissing');
    expect(store.getMeta('c')?.path).toBe('c');
    // Two top entries now answer to the path `A`, so a path below it cannot tell which parent is
    // meant.
    add('twin', '', { title: 'A' });
    expect(() => store.findByPath('A/b.md')).toThrow('knowledge.parentAmbiguous');
  });

  test('is listed whole, pruned, or a page of a large level at a time', () => {
    const { store, add } = openStore();
    add('top');
    // 101 children, one more than a page of 100 holds.
    for (let n = 100; n <= 200; n++) add(`n${n}`, 'top');
    add('leaf', 'n200');
    add('pic', 'n200', { embedded: true });
    // The 102 descendants are the 101 children and `leaf`; the embedded `pic` does not count.
    expect(store.listTree('', { depth: 1 }).children).toMatchObject([
      { childCount: 101, descendants: 102, children: [] },
    ]);
    expect(store.listTree('top', { depth: 1 }).children).toHaveLength(100);
    expect(store.listTree('top', { depth: 1, offset: 100 })).toMatchObject({
      childCount: 101,
      children: [{ id: 'n200', childCount: 1 }],
    });
    // Choosing ids keeps their ancestors, so `n200` appears as the way to `leaf`. `pic` is left
    // out even when asked for.
    expect(store.listTree('top', { ids: ['leaf', 'pic'] }).children).toMatchObject([
      { id: 'n200', children: [{ id: 'leaf' }] },
    ]);
    expect(ids(store.ancestors('leaf'))).toEqual(['top', 'n200']);
  });
});

describe('tags', () => {
  // Each row gives the old name, the new name and the tags expected for `a`, `A / b`, `a/b/b` and
  // `c/b`. Only a leading part is replaced: renaming `a/b` to `a` turns `a/b/b` into `a/b`, and
  // `c/b` never changes. The new name may already be in use, or differ only in case.
  test.each([
    ['a', 'x/y', ['x/y', 'x/y/b', 'x/y/b/b', 'c/b']],
    ['a', 'c', ['c', 'c/b', 'c/b/b', 'c/b']],
    ['a/b', 'a', ['a', 'a', 'a/b', 'c/b']],
    ['a', 'A', ['A', 'A/b', 'A/b/b', 'c/b']],
  ])('renaming %s to %s takes every entry along', (from, to, expected) => {
    const { store, add } = openStore();
    const entries = ['a', 'A / b', 'a/b/b', 'c/b'].map((tag, n) => add(`e${n}`, '', { tags: [tag] }));
    store.renameTag(from, to);
    expect(entries.flatMap(({ id }) => store.getMeta(id)?.tags)).toEqual(expected);
  });

  test('are declared, counted and protected while in use', () => {
    const { store, add } = openStore();
    add('e', '', { tags: ['abc'] });
    // Spaces around the levels and brackets around the icon are dropped, as is the empty alias,
    // and the number becomes text.
    expect(store.upsertTag({ name: ' a /b/', icon: '< star >', aliases: ['', 1] })).toMatchObject({
      name: 'a/b',
      icon: 'star',
      aliases: ['1'],
    });
    // An update that names only the colour must leave the icon as it was.
    store.upsertTag({ name: 'a/b', color: 'red' });
    // `abc` was never declared; it is listed because an entry uses it.
    expect(store.listTags()).toMatchObject([
      { name: 'a/b', icon: 'star', count: 0 },
      { name: 'abc', icon: 'rocket', count: 1 },
    ]);
    expect(() => store.renameTag('a', 'a/b/c/d')).toThrow('knowledge.badTag');
    expect(() => store.removeTag('abc')).toThrow('knowledge.tagInUse');
    expect(store.removeTag('abc', { strip: true }).affected).toBe(1);
    expect(store.getMeta('e')?.tags).toEqual([]);
  });
});

describe('attachments', () => {
  test('are stored once, and swept a day after nothing refers to them', () => {
    const { store, add, dir } = openStore();
    add('a');
    add('b');
    // Holds the same bytes as the text below, so both ways of storing must give one blob.
    const source = join(writeTree(tempDir(), { file: 'shared' }), 'file');
    // Only the last part of the name counts: the attachment is read back as `x.PNG` further down.
    const shared = store.putAsset('a', '../x.PNG', 'shared');
    expect(store.putAsset('b', 'y.png', { path: source })).toBe(shared);
    // The second `z` takes the place of the first, whose blob then has nothing referring to it.
    const replaced = store.putAsset('a', 'z', 'old');
    const current = store.putAsset('a', 'z', 'new');
    // A well-formed blob path that no attachment knows, relative to the base's directory.
    const stray = blobPath('', { blob: 'f'.repeat(64), ext: 'pdf' });
    writeTree(dir, { [stray]: 'left by a crash' });
    // `b` is deleted outright, but `a` still refers to the shared blob, so that one must survive
    // the sweep.
    store.removeEntry('b', { trash: false });
    const present = () => [shared, current, replaced, join(dir, stray)].map(existsSync);

    // Too early: blobs without a reference get a day of grace.
    store.purgeExpiredTrash();
    expect(present()).toEqual([true, true, true, true]);
    advance(DAY_MS + 1000);
    store.purgeExpiredTrash();
    expect(present()).toEqual([true, true, false, false]);
    expect(readFileSync(store.getAsset('a', 'x.PNG') ?? '', 'utf8')).toBe('shared');
    // Renaming onto a name already taken is refused.
    expect(store.renameAsset('a', 'z', 'x.PNG')).toBe(false);
    expect(readdirSync(join(dir, 'tmp'))).toEqual([]);
  });

  test('and the settings of a base can be reached without opening it', () => {
    const root = tempDir();
    const { store, add, dir } = openStore(join(root, 'kb'));
    add('doc', '', { format: 'docx' });
    const blob = store.putAsset('doc', 'new.docx', 'bytes');
    // The name asked for does not exist, but its extension matches the entry's document. With
    // another extension nothing is found.
    expect(resolveAssetPath(root, join(dir, 'assets/doc/old.docx'))).toBe(blob);
    expect(resolveAssetPath(root, join(dir, 'assets/doc/old.pdf'))).toBeNull();
    expect([readKbConfig(dir), readKbConfig(root), countLiveEntries(dir)]).toEqual([null, null, 1]);
    store.setConfig({ visibility: 'readonly' });
    // Only a path inside the base gives its name; the root itself and a path that climbs out of
    // the root give none.
    expect([blob, root, `${root}/../kb`].map((path) => readonlyKbOfPath(root, path))).toEqual(['kb', '', '']);
  });
});

describe('queries', () => {
  test('filter, sort, page and count', () => {
    const { store, add } = openStore();
    add('z', '', { tags: ['t'], pinned: true, body: '\u00a0' });
    // Puts `z` outside the seven days of `recent7`, which leaves 2.
    advance(8 * DAY_MS);
    add('b', 'z', { tags: ['t/sub'], links: ['z'], body: `${QUEUED_BODY_ZH} ` });
    add('a', 'z', { embedded: true, body: ' \t\n' });
    store.putAsset('b', 'scan.pdf', 'x');

    expect(ids(store.listEntries().items)).toEqual(['z', 'a', 'b']);
    expect(ids(store.listEntries({ parentId: 'z', recursive: false, filter: () => true }).items)).toEqual(['b', 'a']);
    // The total is counted before the offset is applied, and `childCount` ignores the embedded
    // `a`.
    expect(store.listEntries({ sort: 'updated', embedded: false, offset: 1 })).toMatchObject({
      total: 2,
      items: [{ id: 'z', childCount: 1 }],
    });
    // A tag also matches the tags below it, so `b` qualifies through `t/sub`. `z` has the tag but
    // no slash in its path.
    expect(store.matchIds({ tags: ['t'], filter: ({ path }) => path.includes('/') })).toEqual(new Set(['b']));
    expect(store.matchIds({ tags: ['t'], tagsExact: true })).toEqual(new Set(['z']));
    // A batch of 2 makes three entries cross a batch boundary.
    expect([...store.iterEntries({ batch: 2 })].map(({ bodyEmpty }) => bodyEmpty)).toEqual([true, false, false]);
    expect(store.stats()).toMatchObject({
      entries: 3,
      pinned: 1,
      tagged: 2,
      isolated: 2,
      attachmentCount: 1,
      recent7: 2,
    });
    expect(store.stats(Date.now(), { entryIds: ['b'] }).tags).toEqual([{ name: 't/sub', count: 1 }]);
    // `z` and `a` have no manual link and `a` is taken off as linked, leaving 1. An empty list of
    // ids means no entries, not all.
    expect([
      store.countIsolated({ linkedFrom: ['a'] }),
      store.countUnindexed(),
      store.countUnindexed({ entryIds: [] }),
    ]).toEqual([1, 1, 0]);
    expect([store.listUnindexedPdfIds(), store.listUnindexedSheetIds(), store.listLegacyStoreOnlyImageIds()]).toEqual([
      ['b'],
      [],
      [],
    ]);
  });

  test('of the side tables keep what an index cannot rebuild', () => {
    const { store } = openStore();
    // The last edge has no target and is skipped. `k_1` and `kx1` differ only where `_` would act
    // as a wildcard in a LIKE pattern, so removing the first must not take the second.
    store.putLlmEdges('a', [{ to: 'kb/k_1' }, { to: 'kb/kx1', score: 0 }, { to: 'no' }, {}]);
    store.removeLlmMentions('k_1');
    // The first call also drops the model's edge to `no`, which is why one edge remains below.
    expect([store.setDismissed('a', 'no', true), store.setDismissed('a', 'no', true)]).toEqual([true, false]);
    expect(store.listLlmEdges().get('a')).toMatchObject([{ to: 'kb/kx1', score: 0.5, via: 'llm' }]);
    expect(store.listDismissed(['a'])).toMatchObject([{ from: 'a', to: 'no' }]);
    store.putExternal({ connector: 'c', externalId: 'x', entryId: 'a', ts: 'then' });
    // Strict equality would fail on an `mtime` key set to undefined.
    expect(store.listExternal()).toStrictEqual([
      { connector: 'c', externalId: 'x', entryId: 'a', hash: '', path: '', ts: 'then' },
    ]);
  });
});

describe('sharing a base', () => {
  test('nested transactions commit and announce once, or leave nothing', () => {
    const { store, add } = openStore();
    const watcher = vi.fn();
    store.watch(watcher);
    // Each `add` is a write of its own, yet the watcher hears of the whole once.
    store.withLock(() => [add('a'), add('b')]);
    // The missing parent makes the second write fail, which must also undo the new title and the
    // new tag of the first.
    const failing = () => store.withLock(() => [add('a', '', { title: 'new', tags: ['t'] }), add('c', 'nowhere')]);
    expect(failing).toThrow('knowledge.parentNotFound');
    expect([watcher.mock.calls.length, store.metaVersion, store.getMeta('a')?.path, store.resolveTags(['t'])]).toEqual([
      1,
      1,
      'a',
      [],
    ]);
  });

  test("another store's move is seen, also by the next write", () => {
    const { store, add, dir } = openStore();
    add('a');
    add('b');
    // Read before the other store's move, so whatever was loaded here is out of date afterwards.
    store.allEntries();
    openStore(dir).store.moveEntry('b', { parentId: 'a' });
    // The cycle exists only through the other store's move, and no read comes between, so the
    // write itself has to notice it.
    expect(() => store.moveEntry('a', { parentId: 'b' })).toThrow('knowledge.parentIntoSelf');
    expect(store.allEntries().map(({ path }) => path)).toEqual(['a', 'a/b']);
  });

  test('opening deletes only the temporary files of dead processes', () => {
    // The name starts with a process id. The parent process is certain to be running; the other
    // number is far above the ids that systems normally hand out.
    const live = `${process.ppid}.t_1`;
    const { dir } = openStore(writeTree(tempDir(), { [`tmp/${live}`]: '', 'tmp/2147483646.t_1': '' }));
    expect(readdirSync(join(dir, 'tmp'))).toEqual([live]);
  });

  test('processes that open new databases at the same moment all succeed', async () => {
    const root = tempDir();
    // Absolute URLs, because a script passed by `-e` has no file of its own to resolve imports
    // against.
    const module = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);
    // Each round waits for the next multiple of 150 ms on the clock, which the processes share, so
    // they reach the same new directory together. Without a script path, `argv[1]` is the root
    // passed at the end.
    const script = `
      import { createSqliteStore } from ${module('sqlite-store.ts')};
      import { openKbRegistry } from ${module('registry.ts')};
      import { createStatsDb } from ${module('stats-db.ts')};
      import { openFile } from ${module('../index/files.ts')};
      for (let n = 0; n < 12; n++) {
        await new Promise((go) => setTimeout(go, 150 - (Date.now() % 150)));
        const dir = process.argv[1] + '/' + n;
        createSqliteStore({ dir }).putEntry({ title: 'note' });
        openKbRegistry(dir), createStatsDb({ dir }), openFile('kb', dir + '/s'), openFile('vec', dir + '/v');
      }`;
    const run = () => promisify(execFile)(process.execPath, ['--input-type=module', '-e', script, root]);
    // A child that exits with an error rejects its promise and so fails the test.
    await Promise.all([run(), run(), run(), run()]);
    // The last of the twelve bases holds one note from each of the four processes.
    expect(countLiveEntries(join(root, '11'))).toBe(4);
  });
});
