/*
 * Checks the keyword retriever against a real index file in a temporary directory, with no part of
 * the database mocked. Cases that need an index call `openRetriever`; a second call with the same
 * directory gives a separate bridge to the same file, which plays the other user of the base. The
 * first cases cover search, skipped writes and pinyin. The later ones overlap, fail or kill a
 * rebuild, some from inside the entry source, because `reindex` pulls entries in groups and so
 * runs the generator's code between two writes. The last case runs `batches` alone.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { CANVAS_MARK } from '../../../common/board/marker.ts';
import { createDbBridge } from '../index/bridge.ts';
import { KB_DB_FILE } from '../index/schema.ts';
import { createBm25Retriever } from './bm25.ts';
import { batches } from './handover.ts';

function openRetriever(dir = tempDir()) {
  const db = createDbBridge();
  onTestFinished(db.close);
  const retriever = createBm25Retriever({ dir, db });
  // Leaving `allow` out means no limit, while an empty array is truthy and becomes an empty set
  // that permits nothing.
  const find = async (query: string, allow?: string[]) =>
    (await retriever.search({ query, allow: allow && new Set(allow) })).map(({ id }) => id);
  const rewrite = async (token: string) =>
    (await retriever.pinyinExpand([token])).tokens[0]?.candidates.map(({ text }) => text);
  return { retriever, find, rewrite, db, dir };
}

/**
 * The number is a word of its own in the body, so a search for `119` finds just `n119`.
 */
const notes = (count: number, word: string) =>
  Array.from({ length: count }, (_, n) => ({ id: `n${n}`, body: `${word} ${n}` }));

test('English and Chinese are found, and a hit cuts its passage out of the body', async () => {
  const { retriever, find } = openRetriever();
  // Each section is long enough to become a chunk of its own, so the chunk index equals the
  // section number. Only section 33 holds the rare word.
  const sections = Array.from(
    { length: 40 },
    (_, n) => `## Part ${n}\n${'filler '.repeat(90)}${n === 33 ? 'lighthouse' : ''}`,
  );
  const body = sections.join('\n');
  await retriever.indexBatch([
    { id: 'long', title: 'Almanac', body },
    { id: 'zh', body: '企业知识库的建设需要长期投入。' },
    { id: 'head', title: 'Harbour', tags: ['c++'], summary: 'say "ahoy"' },
    { id: 'board', body: `sticky note\n${CANVAS_MARK}\n{"hidden":1}` },
  ]);
  const [hit] = await retriever.search({ query: 'the Lighthouse' });
  expect(hit).toMatchObject({ id: 'long', chunkIdx: 33, heading: 'Part 33' });
  // Offset and length count from the start of the whole body. The trim drops the newline that
  // `join` put between two sections.
  expect(body.slice(hit?.offset).slice(0, hit?.length).trim()).toBe(sections[33]);
  // The quote and the `OR *` must not act as query syntax, and `hidden` stands behind the canvas
  // mark, where text is not indexed. `Promise.all` keeps the results in the order of the queries.
  const queries = ['almanac', '知识库', 'AHOY" OR *', 'sticky', 'hidden', 'the'];
  expect(await Promise.all(queries.map((query) => find(query)))).toEqual([
    ['long'],
    ['zh'],
    ['head'],
    ['board'],
    [],
    [],
  ]);
  expect([await find('harbour sticky', ['board']), await find('harbour', [])]).toEqual([['board'], []]);
});

test('only changed text is indexed again, and keywords follow every write', async () => {
  const { retriever, find } = openRetriever();
  await retriever.indexBatch([
    { id: 'a', body: 'apple pear' },
    { id: 'b', body: 'apple plum' },
  ]);
  // Entry `a` has the same text but now brings a hash. It counts as skipped, yet its hash must be
  // stored, as `indexedIds` shows below; `b` gives none and gets an empty one.
  const again = await retriever.indexBatch([
    { id: 'a', body: 'apple pear', contentHash: 'h' },
    { id: 'b', body: 'apple fig' },
  ]);
  expect(again).toEqual({ indexed: 1, skipped: 1, chunks: 1, changedIds: ['b'] });
  expect(await retriever.indexedIds()).toEqual(
    new Map([
      ['a', 'h'],
      ['b', ''],
    ]),
  );
  expect(await find('plum')).toEqual([]);
  // `apple` stands in both entries. `fig` and `pear` tie at one, and `fig` comes first, so a limit
  // of two cuts off `pear`.
  expect(await retriever.topTerms(2)).toEqual([
    { term: 'apple', count: 2 },
    { term: 'fig', count: 1 },
  ]);
  expect(await retriever.similar({ id: 'a' })).toMatchObject([{ id: 'b' }]);
  // An entry is not similar to itself, so nothing is left when it is the only one allowed.
  expect(await retriever.similar({ id: 'a', allow: new Set(['a']) })).toEqual([]);
  // The unknown id is ignored and not counted.
  expect(await retriever.removeMany(['b', 'never'])).toBe(1);
  expect(await retriever.stats()).toMatchObject({
    entries: 1,
    topTerms: [
      { term: 'apple', count: 1 },
      { term: 'pear', count: 1 },
    ],
  });
});

test('pinyin and initials become the words that the base holds now', async () => {
  const { retriever, rewrite, dir } = openRetriever();
  await retriever.indexBatch([
    { id: 'a', body: '我们的企业知识库需要长期维护。 change' },
    { id: 'b', body: '嫦娥 change' },
  ]);
  // Full pinyin, initials, and a mix of a character with an unfinished syllable all lead to the
  // same word.
  for (const token of ['zhishiku', 'zsk', '知shik']) expect(await rewrite(token)).toEqual(['知识库']);
  // `change` also spells 嫦娥 in pinyin, but the base holds it as a word, so it must get no
  // candidates.
  expect(await rewrite('change')).toEqual([]);

  // Overwriting `a` removes the last 知识库 from the base, so `zsk` must stop giving it.
  await retriever.index({ id: 'a', body: '重庆' });
  expect([await rewrite('chongqing'), await rewrite('zsk')]).toEqual([['重庆'], []]);
  // This write goes through another bridge, so the first retriever may learn of the word a little
  // later; hence the poll.
  await openRetriever(dir).retriever.index({ id: 'c', body: '银行' });
  await expect.poll(() => rewrite('yinhang')).toEqual(['银行']);
});

test.each([true, false])(
  'a rebuild (through a side file: %s) replaces the index and keeps the edges',
  async (shadow) => {
    const { retriever, find, db, dir } = openRetriever();
    const file = join(dir, KB_DB_FILE);
    // The second bridge searches before the rebuild, so it already has the old index open and must
    // notice the replacement.
    const other = openRetriever(dir);
    await retriever.index({ id: 'old', body: 'stale' });
    // The edge lies in the same file as the index. Its source is not among the rebuilt entries,
    // and still it has to survive.
    await db.call('kb', file, 'rel.put', { from: 'old', edges: [{ to: 'x' }] });
    expect(await other.find('stale')).toEqual(['old']);

    expect(await retriever.reindex(notes(120, 'fresh'), { shadow })).toEqual({ entries: 120, chunks: 120 });
    for (const search of [find, other.find])
      expect([await search('stale'), await search('119')]).toEqual([[], ['n119']]);
    expect(await db.call('kb', file, 'rel.fromIds')).toEqual(['old']);
    // An ordinary write after the rebuild must reach the new index and replace the entry's old
    // text there, so that `n119` comes back once.
    expect(await retriever.index({ id: 'n119', body: 'edited' })).toBe(1);
    expect(await find('119 edited')).toEqual(['n119']);
  },
);

test('a write that arrives while a rebuild is copied in is kept', async () => {
  const { retriever, find, db, dir } = openRetriever();
  const file = join(dir, KB_DB_FILE);
  await db.call('kb', file, 'fts.rebuild.begin');
  // The three calls start without waiting for each other. The rebuilt index is empty, so if the
  // copy simply overwrote the live one, `late` would be lost, because `index` writes to the live
  // index and not to the side file.
  await Promise.all([
    db.call('kb', file, 'fts.rebuild.commit'),
    retriever.index({ id: 'late', body: 'late' }),
    find('late'),
  ]);
  expect(await find('late')).toEqual(['late']);
  // The first commit ended the rebuild, and another needs a new begin.
  await expect(db.call('kb', file, 'fts.rebuild.commit')).rejects.toThrow('fts rebuild not started');
});

test('a rebuild survives someone else opening the base meanwhile', async () => {
  const { retriever, find, dir } = openRetriever();
  const other = openRetriever(dir);
  async function* entries() {
    for (const note of notes(120, 'fresh')) {
      // `n70` is in the second group of 50, so the first group already lies in the side file when
      // the other bridge opens the base. That opening clears leftover side files, but must spare
      // one in use.
      if (note.id === 'n70') await other.find('anything');
      yield note;
    }
  }
  await retriever.reindex(entries());
  expect([await find('10'), await other.find('119')]).toEqual([['n10'], ['n119']]);
});

test('a rebuild is not harmed by another process that opens the index, or rebuilds it too', async () => {
  const { retriever, find, dir } = openRetriever();
  const other = openRetriever(dir);
  let second: Promise<unknown> | undefined;
  async function* entries() {
    yield* notes(60, 'first');
    await other.find('anything');
    expect(readdirSync(dir)).toContain(`${KB_DB_FILE}.rebuild`);
    // Started but not awaited: this rebuild has to wait for the first, which cannot end before
    // this generator returns. Awaiting it here would deadlock.
    second = other.retriever.reindex(notes(1, 'second'));
    await other.find('anything');
  }
  expect(await retriever.reindex(entries())).toMatchObject({ entries: 60 });
  await second;
  // The second rebuild finishes last and holds a single entry. Any `first` note still in the index
  // would show up as a further hit.
  expect(await find('first second')).toEqual(['n0']);
});

test('a rebuild that waits for another ends with its index, and does not bring a removed folder back', async () => {
  const { retriever, dir } = openRetriever();
  // Begun and never committed, so the rebuild below is held up at its own begin.
  await openRetriever(dir).db.call('kb', join(dir, KB_DB_FILE), 'fts.rebuild.begin');
  // `catch` is attached at once, so the rejection is handled when `close` causes it, and its text
  // can be compared later.
  const waiting = retriever.reindex(notes(1, 'late')).catch(String);
  await retriever.close();
  rmSync(dir, { recursive: true });
  expect([await waiting, existsSync(dir)]).toEqual([expect.stringContaining('closed before'), false]);
});

test('a rebuild that fails or is killed leaves the previous index whole', async () => {
  const { retriever, find, dir } = openRetriever();
  const sideFiles = () => readdirSync(dir).filter((name) => name.includes('.rebuild'));
  await retriever.index({ id: 'old', body: 'kept' });
  // The last entry repeats the id `n0`. It falls into the second group, so the failure comes after
  // 50 entries have been written to the side file.
  await expect(retriever.reindex([...notes(60, 'new'), ...notes(1, 'twice')])).rejects.toThrow('UNIQUE');
  expect([await find('kept new'), sideFiles()]).toEqual([['old'], []]);
  await retriever.close();

  // The child dies when its source runs out: two groups of 50 are written, the last 20 entries
  // still wait in `batches`, and no commit has been sent. SIGKILL cannot be caught, so no abort
  // runs either.
  const script = `
    import { createBm25Retriever } from ${JSON.stringify(new URL('bm25.ts', import.meta.url).href)};
    await createBm25Retriever({ dir: process.argv[1] }).reindex(function* () {
      for (let n = 0; n < 120; n++) yield { id: 'n' + n, body: 'new' };
      process.kill(process.pid, 'SIGKILL');
    }());`;
  await once(spawn(process.execPath, ['--input-type=module', '-e', script, dir]), 'exit');
  expect(sideFiles()).not.toEqual([]);
  // The order matters: the search opens the index again after the `close` above, which removes the
  // leftover, and only then is the directory listed.
  expect([await find('kept new'), sideFiles()]).toEqual([['old'], []]);
});

test('long texts go to the index few at a time, and short ones together', async () => {
  const entries = [5, 5, 5, ...Array.from({ length: 60 }, () => 0)].map((millions) => ({
    body: 'x'.repeat(millions * 1_000_000),
  }));
  // Two texts of 5 million characters pass the limit of 8 million and leave together. The third
  // goes with 49 empty ones to reach 50 entries, and 11 remain.
  expect(await Array.fromAsync(batches(entries), ({ length }) => length)).toEqual([2, 50, 11]);
});
