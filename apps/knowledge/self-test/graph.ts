/*
 * Checks how links between entries are read and drawn. One small graph around 'd/a' is sorted into
 * rows, reduced to chips and turned into chart options, so the three views can be compared on the
 * same edges. The second half works on note text: finding links by id, retitling them, and telling
 * whether a body links to a given entry.
 */
import type { GraphEdge, GraphNode } from '../../../src/common/knowledge/graph.ts';
import { readRelated } from '../links/read-chips.ts';
import { buildRelatedOption, edgeLineStyle } from '../links/related-chart.ts';
import { classifyRelatedRows } from '../links/related-rows.ts';
import { bodyHasWikiLink, retitleWikiLinks, wikiIdSpans, wikiLinkSpans } from '../links/wiki-spans.ts';
import type { Suite } from './suite.ts';

/**
 * Ids of two lengths, so the link patterns are tried on both.
 */
const [SHORT, LONG] = ['k_0123456789', `k_${'a'.repeat(26)}`];

const node = (id: string, dist: number, fields: Partial<GraphNode> = {}): GraphNode => {
  return { kb: 'd', id, dist, title: id.toUpperCase(), path: '', tags: [], missing: false, ...fields };
};
const edge = (from: string, to: string, fields: Partial<GraphEdge> = {}): GraphEdge => {
  return { from, to, rel: 'related', origin: 'manual', via: '', note: '', ...fields };
};

export const selfTestGraph: Suite = async ({ assert }) => {
  await assert.case('graph-module', () => {
    const graph = {
      nodes: [node('a', 0), node('b', 1, { path: 'b.md', title: '<i>B' }), node('gone', 1, { missing: true })],
      edges: [edge('d/a', 'd/b', { rel: 'parent', origin: 'inferred' }), edge('d/a', 'd/gone'), edge('d/c', 'd/a')],
    };
    // The relations declared by the entry itself outrank the graph: b is expected as 'amends
    // manual', not as the inferred parent. An empty rel falls back to 'related', and the bare id
    // 'b' is read within the same base.
    const rows = classifyRelatedRows(graph, 'd/a', [
      { to: 'b', rel: 'amends' },
      { to: 'd/gone', rel: '' },
    ]);
    const shown = [...rows.out, ...rows.in, ...rows.missing].map(({ id, rel, origin }) => `${id} ${rel} ${origin}`);
    assert.deepEqual(shown, ['b amends manual', 'c related manual', 'gone related manual']);
    // Chips leave out the missing target and the incoming link from c.
    const { chips } = readRelated(graph, 'd/a', []);
    assert.deepEqual(
      chips.map(({ id }) => id),
      ['b'],
    );

    const option = buildRelatedOption(graph, 'd/a', { labels: { path: 'Path' } });
    const [series] = option.series;
    // Three edges go in and two links come out; an edge to an entry without a node has nothing to
    // attach to.
    assert.deepEqual([series?.layout, series?.data[0]?.symbolSize, series?.links.length], ['none', 36, 2]);
    const tip = option.tooltip.formatter;
    // Tooltips are HTML, so the title's own tags must arrive escaped.
    assert.equal(tip({ dataType: 'node', data: series?.data[1] ?? {} }), '<b>&lt;i&gt;B</b><br>Path: b.md<br>1');
    assert.match(tip({ dataType: 'edge', data: series?.links[0] ?? {} }), /^A → &lt;i&gt;B<br>/);
    const path = { layout: 'force', highlightPath: new Set(['d/a', 'd/b']), dimOthers: true } as const;
    assert.equal(buildRelatedOption(graph, 'd/a', path).series[0]?.links[0]?.lineStyle.opacity, 0.95);
    const types = ['inferred', 'declared', 'manual'].map((origin) => edgeLineStyle('related', origin).type);
    assert.deepEqual(types, ['dashed', 'dotted', 'solid']);

    // Only the first link points to the LONG id. '[[Old]]' has the same words but no id, and the
    // callback returns undefined for the SHORT id, so both keep their text.
    const titled = `[[${LONG}|Old]] and [[Old]] and [[d/${SHORT}|Old]] and [[${SHORT}|Kept]]`;
    const retitled = retitleWikiLinks(titled, (id) => (id === LONG ? 'New' : undefined));
    assert.equal(retitled, titled.replace('|Old', '|New'));
    // The span starts after 'x[[', at 3, and also covers the bar, which is why it is one longer
    // than the id.
    assert.deepEqual(wikiIdSpans(`x[[${SHORT}|T]]`), [{ index: 3, length: SHORT.length + 1 }]);
    // A link by title and one that is never closed are skipped; the '#part' and the label are not
    // taken into the id.
    const text = `[[${SHORT}]] [[Title]] [[d/${LONG}#part|T]] [[${SHORT}`;
    assert.deepEqual(
      wikiLinkSpans(text).map(({ index, kb, id }) => [index, kb, id]),
      [
        [0, '', SHORT],
        [text.indexOf('[[d/'), 'd', LONG],
      ],
    );
    assert.ok(bodyHasWikiLink('see [[d/k2]]', 'd', 'k2') && !bodyHasWikiLink('see [[d/k2]]', 'd', 'k3'));
  });
};
