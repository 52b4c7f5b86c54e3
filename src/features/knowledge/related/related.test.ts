/*
 * Checks the graph features through a test kernel: entries go in, and the edges that `related`
 * gives back are compared. Each test builds its own kernel, and where `via` is set, the signals
 * left out add no edges. Tests that rely on tags or similar text flush the index between adding
 * and asking; those with wiki links alone do not. The last test works on the stored edges
 * directly.
 */
import { expect, test } from 'vitest';
import { testKernel } from '../../../../test/support/knowledge.ts';
import type { RelatedGraph } from '../../../common/knowledge/graph.ts';

/** Each edge as `From>To via`. */
function drawn({ nodes, edges }: RelatedGraph): string[] {
  const titles = new Map(nodes.map(({ kb, id, title }) => [`${kb}/${id}`, title || '?']));
  return edges.map(({ from, to, via }) => `${titles.get(from)}>${titles.get(to)} ${via}`).sort();
}

test('edges come from wiki links, shared tags, mentions and similar text, the strongest signal first', async () => {
  const related = { via: ['wiki', 'tag', 'mention', 'bm25'] };
  const { kernel, kb, add } = await testKernel({ config: { knowledge: { related } } });
  await add('Linked', '', { tags: ['a', 'b', 'c'] });
  // Two of four distinct tags are shared with S: 2 / (3 + 3 - 2) = 0.5, which just reaches the
  // threshold.
  await add('Near', '', { tags: ['a', 'b', 'd'] });
  // Two of six are shared: 2 / (3 + 5 - 2) = 0.33, too little for an edge.
  await add('Far', '', { tags: ['a', 'b', 'd', 'e', 'f'] });
  await add('Pilotage');
  await add('Twin', 'zebra quartz');
  await kernel.flushIndex(kb);
  const { id } = await add('S', '[[Linked]] [[Nowhere]] Pilotage zebra quartz', { tags: ['a', 'b', 'c'] });
  await kernel.flushIndex(kb);

  const graph = await kernel.related(kb, id, { walk: 'out' });
  expect(drawn(graph)).toEqual(expect.arrayContaining(['S>? wiki', 'S>Linked wiki', 'S>Near tag', 'S>Twin bm25']));
  expect(drawn(graph).filter((edge) => /Pilotage|Far/.test(edge))).toEqual([expect.stringMatching(/^S>Pilotage/)]);
  // This is Near. Linked shares three tags with S, but the wiki link found it first and keeps the
  // credit.
  expect(graph.edges.find(({ via }) => via === 'tag')).toMatchObject({ score: 0.5, note: 'a, b' });
});

test('an edit that leaves the text alone leaves the edges to similar entries too', async () => {
  const { kernel, kb, add } = await testKernel();
  const [other] = [await add('Other'), await add('Twin', 'zebra quartz')];
  await kernel.flushIndex(kb);
  const { id } = await add('S', 'zebra quartz');
  // No change, a flag, and a manual link to another entry; none touches the title or body that
  // Twin is matched on.
  for (const change of [{}, { pinned: true }, { links: [other.id] }]) {
    await kernel.updateEntry(kb, id, change);
    await kernel.flushIndex(kb);
    expect(drawn(await kernel.related(kb, id, { walk: 'out' }))).toContain('S>Twin bm25');
  }
});

test('dismissals and suggestions outlive a rebuild, and a removed entry takes its edges along', async () => {
  const { kernel, kb, add } = await testKernel({ config: { knowledge: { related: { via: ['tag'] } } } });
  const [a, b, c] = [
    await add('A', '', { tags: ['x', 'y'] }),
    await add('B', '', { tags: ['x', 'y'] }),
    await add('C'),
  ];
  await kernel.flushIndex(kb);
  async function edgesOfB() {
    await kernel.reindex(kb);
    await kernel.flushIndex(kb);
    return drawn(await kernel.related(kb, b.id, { walk: 'out' }));
  }

  // A is both dismissed and suggested, and the dismissal has to win, although A shares both tags
  // with B, a score of 2 / (2 + 2 - 2) = 1.
  await kernel.updateEntry(kb, b.id, { dismissLinks: [a.id], inferredLinks: [{ to: `${kb}/${a.id}` }, { to: c.id }] });
  expect(await edgesOfB()).toEqual(['B>C llm']);
  // Lifting a dismissal does not count as a change of the entry, yet A is back after the next
  // rebuild.
  expect((await kernel.updateEntry(kb, b.id, { undismissLinks: [a.id] })).changed).toBe(false);
  await kernel.removeEntry(kb, c.id);
  expect(await edgesOfB()).toEqual(['B>A tag']);
});

test('a walk crosses bases, keeps to its direction and depth, and ends a path at a cycle', async () => {
  const { kernel, kb, add } = await testKernel({ config: { knowledge: { related: { via: ['wiki'] } } } });
  const old = await add('Old', '', { links: [{ to: 'New' }] });
  const middle = await add('Middle', `[[${old.id}]]`);
  const { id } = await add('New', '', { links: [{ to: middle.id, rel: 'amends' }] });
  await kernel.createKb({ id: 'other' });
  await kernel.addEntry('other', { title: 'Outside', body: `[[${kb}/${middle.id}]]` });

  // The depth is cut to 4. Old links back to New, but a path does not enter its start again, so it
  // ends at Old.
  const { paths } = await kernel.related(kb, id, { depth: 9, paths: true });
  expect(paths).toMatchObject([
    { rel: 'amends', note: 'New → Middle → Old', nodes: [{}, { via: 'user' }, { via: 'wiki' }] },
  ]);
  expect(drawn(await kernel.related(kb, old.id, { walk: 'in' }))).toEqual(['Middle>Old wiki']);
  expect(drawn(await kernel.related(kb, old.id, { walk: 'in', depth: 2 }))).toContain('Outside>Middle wiki');
  // The wiki edge from Middle to Old is of another kind, so the walk stops after one hop.
  expect(drawn(await kernel.related(kb, id, { depth: 3, rel: 'amends' }))).toEqual(['New>Middle user']);
  expect((await kernel.related(kb)).nodes.find(({ dist }) => dist === 2)?.title).toBe('Outside');
});

test('a base’s graph is cut to its best-connected nodes, and says how large the whole is', async () => {
  const { kernel, kb, add } = await testKernel({ config: { knowledge: { related: { via: ['wiki'] } } } });
  const hub = await add('Hub');
  for (let n = 0; n < 6; n++) await add(`Spoke ${n}`, '[[Hub]]');
  await add('Fan', '', { links: [hub.id] });
  await add('Alone');

  const top = await kernel.related(kb, '', { limit: 3 });
  // The manual link pins Fan and Hub, which leaves one of three places for a Spoke; which one is
  // not fixed.
  expect(drawn(top)).toEqual(['Fan>Hub user', expect.stringMatching(/^Spoke/)]);
  expect(top).toMatchObject({ isolated: 1, truncated: { nodes: 8, edges: 7 } });
  expect(drawn(await kernel.related(kb, '', { limit: 3, include: 'manual' }))).toEqual(['Fan>Hub user']);
  expect(await kernel.related(kb, '', { limit: 3, tag: 'none' })).toEqual({ nodes: [], edges: [], isolated: 9 });
  expect(await kernel.stats(kb)).toMatchObject({ store: { manualLinkCount: 1, declaredLinkCount: 6, isolated: 2 } });
});

test('the stored edges are read and removed by their source', async () => {
  const { kernel, kb } = await testKernel();
  const { related } = await kernel.requireRuntime(kb);
  expect(await related.putOutbound('a', [{ to: 'b' }, { note: 'no target' }])).toEqual([{ to: 'b' }]);
  await related.putOutbound('b', [{ to: 'c' }]);
  // A source asked for twice is answered once, and one without edges has no key.
  expect([...(await related.outboundMany(['b', 'b', 'c'])).keys()]).toEqual(['b']);
  await related.removeFrom('b');
  // Removal goes by source: the edge from `a` stays although it points to `b`.
  expect([...(await related.allOutbound())]).toMatchObject([['a', [{ to: 'b', rel: 'related' }]]]);
  related.dismiss('a', 'b');
  expect([related.isDismissed('a', 'b'), related.dismissList()]).toMatchObject([true, [{ from: 'a', to: 'b' }]]);
});
