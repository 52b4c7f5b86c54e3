/*
 * Exercises the bridge with real worker threads and SQLite files, from failing calls and a
 * worker's death to a schema upgrade and the edge operations. Each test opens its own bridge, and
 * mostly judges the workers by the replies that come back. Calls within a test build on one
 * another, so their order matters.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { daysBefore } from '../../../common/time.ts';
import { Connection } from '../sqlite/connection.ts';
import type { GroupedEdges } from '../sqlite/edges.ts';
import { createDbBridge } from './bridge.ts';

/**
 * Nothing creates the file here; the worker does so when it first opens it. Closing again after a
 * test has closed the bridge finds no workers left to stop.
 */
function openBridge() {
  const file = join(tempDir(), 'index', 'file.sqlite');
  const db = createDbBridge();
  onTestFinished(db.close);
  return { db, file };
}

/**
 * Keeps the order of groups and edges, so the expectations check ranking as well as membership.
 */
const arrows = (groups: GroupedEdges) => groups.flatMap(([from, edges]) => edges.map(({ to }) => `${from}>${to}`));

test('a bad call fails alone, and a closed bridge takes none', async () => {
  const { db, file } = openBridge();
  await expect(db.call('search' as 'kb', file, 'db.open')).rejects.toThrow('unknown db role: search');
  expect(db.roles()).toEqual([]);
  await expect(db.call('vec', file, 'fts.clear' as 'vec.clear')).rejects.toThrow('unknown op: fts.clear');
  await expect(db.call('vec', '', 'db.open')).rejects.toThrow('db file required');
  // A function cannot be cloned, so `postMessage` throws on this side, and the call must still
  // leave the pending map.
  await expect(db.call('vec', file, 'db.open', () => {})).rejects.toThrow('could not be cloned');
  expect(await db.call('vec', file, 'db.open')).toMatchObject({ created: true });
  // Reporting `created` clears the file's `fresh` flag, so only the first `db.open` says true.
  expect(await db.call('vec', file, 'db.open')).toMatchObject({ created: false });
  expect(await db.call('vec', file, 'kv.get', { k: 'schema_version' })).toBe('1');
  await db.close();
  await expect(db.call('vec', file, 'db.open')).rejects.toThrow('knowledge db bridge closed');
});

test('a worker that ends is replaced', async () => {
  const { db, file } = openBridge();
  await db.call('kb', file, 'kv.set', { k: 'kept', v: 1 });
  await db.call('kb', '', '__shutdown' as 'db.close');
  // The slot goes with the worker's exit event, which may come after the reply, hence the polling.
  await expect.poll(() => db.roles()).toEqual([]);
  expect(await db.call('kb', file, 'kv.get', { k: 'kept' })).toBe('1');
});

test('an older full-text file gains its missing column', async () => {
  const { db, file } = openBridge();
  // An open file is returned without being set up again, so it must be closed for the later
  // `db.open` to add the column.
  await db.call('kb', file, 'db.close');
  const old = new Connection(file);
  onTestFinished(() => old.close());
  old.exec('ALTER TABLE entry_index DROP COLUMN text_hash');
  await db.call('kb', file, 'db.open');
  expect(old.has("pragma_table_info('entry_index') WHERE name = 'text_hash'")).toBe(true);
});

test('related edges are merged, ranked, counted and removed', async () => {
  const { db, file } = openBridge();
  const merged = await db.call('kb', file, 'rel.merge', {
    pairs: [
      ['a', [{ to: 'c', origin: 'declared' }, { to: 'no' }, { to: 'b', via: 'found' }]],
      ['d', [{ to: 'kb/b', rel: 'amends', ts: daysBefore(8) }, { to: 'KB/xb' }]],
    ],
    kept: [
      [
        'a',
        [
          { to: 'b', via: 'llm' },
          { to: 'e', via: 'llm' },
        ],
      ],
    ],
    dismissed: [['a', 'no']],
  });
  // `no` was dismissed, and `b`, both found and kept, appears once.
  expect(arrows(merged)).toEqual(['a>c', 'a>b', 'a>e', 'd>kb/b', 'd>KB/xb']);
  expect(await db.call('kb', file, 'rel.all')).toEqual(merged);
  expect(await db.call('kb', file, 'rel.stats')).toEqual({
    declaredLinkCount: 1,
    inferredLinkCount: 4,
    inferredNew: 3,
  });
  // `a>b` also points at `b`, but it is no `amends` edge.
  expect(arrows(await db.call('kb', file, 'rel.touching', { ids: ['x'], refs: ['b', 'kb/b'], rel: 'amends' }))).toEqual(
    ['d>kb/b'],
  );

  const top = await db.call('kb', file, 'rel.top', { kb: 'kb', limit: 3, pin: ['kb/e'] });
  // The six nodes are a to e and `KB/xb`, since `kb/b` is `b`; five are the base's own. The two
  // pairs span three nodes, the pinned `e` among them.
  expect({ ...top, pairs: arrows(top.pairs) }).toEqual({ pairs: ['a>c', 'a>e'], edges: 5, nodes: 6, own: 5 });
  expect(await db.call('kb', file, 'rel.top', { kb: 'kb', allow: [] })).toEqual({
    pairs: [],
    edges: 0,
    nodes: 0,
    own: 0,
  });

  expect(await db.call('kb', file, 'rel.removeMentions', { id: 'b' })).toBe(2);
  // Nothing points at `a`, so the count is 0, yet its own outgoing edges are gone too, as the next
  // check shows.
  expect(await db.call('kb', file, 'rel.removeMentions', { id: 'a', kb: 'kb' })).toBe(0);
  expect(arrows(await db.call('kb', file, 'rel.outboundMany', { froms: ['a', 'd'] }))).toEqual(['d>KB/xb']);
});
