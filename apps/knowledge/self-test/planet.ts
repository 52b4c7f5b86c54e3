/*
 * Checks the star map of a knowledge base without drawing it: placing, filtering, choosing and
 * colouring its nodes. One graph of four nodes and a single inferred edge is shared by the steps,
 * and none of them may change it. Scores are computed first, because the layouts need them, and
 * the positions that come out feed the edges and the nebula shells.
 */
import { parseColour, planetGroupColorMap, planetThemeOf } from '../planet/colours.ts';
import { filterPlanetGraph, planetNodeMatchesStyle } from '../planet/filters.ts';
import { arrange, PLANET_LAYOUTS, planetNebulaShells, planetYearOf } from '../planet/layouts.ts';
import { drawnEdges } from '../planet/lines.ts';
import { nodeKey, pickPlanetFill, type PlanetNode, planetScoreMap } from '../planet/model.ts';
import { planetFrameFit } from '../planet/view.ts';
import type { Suite } from './suite.ts';

const node = (path: string, fields: Partial<PlanetNode> = {}): PlanetNode => {
  // Id and title are the last part of the path, and the part before it acts as the group: two
  // nodes are in 'law', one each in 'regs' and 'other'.
  const id = path.split('/').at(-1) ?? '';
  const empty = { tags: [], summary: '', hasLinks: false, pinned: false, updatedAt: '2024-05-01', parentId: '' };
  return { kb: 'd', id, title: id, path, ...empty, ...fields };
};

export const selfTestPlanet: Suite = async ({ assert }) => {
  const nodes = ['law/a', 'law/a2', 'regs/b', 'other/c'].map((path) => node(path));
  const edges = [{ from: 'd/a', to: 'd/b', rel: 'parent', origin: 'inferred' }];
  const graph = { nodes, edges };
  const all = { origin: '', group: '', rel: '' };

  await assert.case('planet-module', () => {
    const scores = planetScoreMap(graph, []);
    for (const layout of PLANET_LAYOUTS) {
      const { positions } = arrange(layout, graph, scores);
      const isPlaced = nodes.every((star) => {
        // A node without a position becomes NaN, and NaN < 1.6 is false, so a forgotten node fails
        // the check just like one placed too far out.
        const { x = NaN, y = NaN, z = NaN } = positions.get(nodeKey(star)) ?? {};
        return Math.hypot(x, y, z) < 1.6;
      });
      assert.ok(isPlaced, layout);
      // Arranging twice must give the same places; otherwise the stars would jump whenever the map
      // is built again.
      assert.deepEqual(arrange(layout, graph, scores).positions, positions);
      assert.ok(drawnEdges(edges, positions, layout).length <= 1);
    }
    const [law] = planetNebulaShells(arrange('shell', graph, scores).positions);
    assert.equal(law?.n, 2);
    // With no date to go by, the year has to come from the title.
    assert.equal(planetYearOf({ title: '〔2021〕3号', updatedAt: '' }), 2021);

    assert.equal(filterPlanetGraph(graph, { ...all, group: 'law' }).nodes.length, 2);
    // A filter on edges also removes nodes left without one: no edge is 'manual', so nothing
    // remains, whereas 'parent' keeps the two ends of the single edge.
    assert.equal(filterPlanetGraph(graph, { ...all, origin: 'manual' }).nodes.length, 0);
    assert.equal(filterPlanetGraph(graph, { ...all, rel: 'parent' }).nodes.length, 2);
    // The search ignores case: 'A2' finds 'a2' and not 'a'.
    const style = { query: 'A2', lens: '', pending: new Set<string>() } as const;
    assert.equal(nodes.filter((star) => planetNodeMatchesStyle(star, style, new Set())).length, 1);
    // There is room for two of three. The pinned node comes first, then the one below a linked
    // parent, and the plain node is left out although it stands first in the list.
    const fill = pickPlanetFill([node('plain'), node('pinned', { pinned: true }), node('below', { parentId: 'p' })], {
      have: new Set(),
      terms: [],
      linkedParents: new Set(['p']),
      limit: 2,
    });
    assert.deepEqual(
      fill.map(({ id }) => id),
      ['pinned', 'below'],
    );

    assert.equal(planetThemeOf('nope').key, 'auto');
    // Eight groups of equal size: the seventh and eighth share a colour, so groups beyond the
    // palette end up on a common one.
    const colours = planetGroupColorMap(new Map([...'abcdefgh'].map((group) => [group, 1])));
    assert.equal(colours.get('g'), colours.get('h'));
    assert.deepEqual(parseColour('#fff'), parseColour('rgb(255, 255, 255)'));
    assert.ok(planetFrameFit(600, 100, 400).pull === 1);
  });
};
