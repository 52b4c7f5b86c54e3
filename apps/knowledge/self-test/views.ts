// Statistics, nebula, search and links, driven over bases in memory.

import { nextTick } from 'vue';
import { createKbApi } from '../data/knowledge-api.ts';
import { createLinkEdits } from '../links/edit-links.ts';
import { buildCloudOption } from '../statistics/word-cloud.ts';
import { createStandInBases, type StandInEntry } from './stand-in-base.ts';
import { openStandInWindow, type StandInWindow } from './stand-in-window.ts';
import type { Suite } from './suite.ts';

/**
 * `sea` has a folder with a tagged document in it and a document beside it; `land` is there to
 * switch to. Each window builds its own maps from this, so entries created or removed in one case
 * don't show up in the next.
 */
const BASES: Record<string, StandInEntry[]> = {
  sea: [{ id: 'law', modality: 'folder' }, { id: 'k1', parentId: 'law', tags: ['tide'] }, { id: 'k2' }],
  land: [{ id: 'k9' }],
};

/**
 * Gives the work a new window with the bases loaded and `sea` selected. The window is closed even
 * if a check fails, so its effects don't live on into later cases.
 */
async function inWindow(work: (window: StandInWindow) => Promise<void>): Promise<void> {
  const window = openStandInWindow(BASES);
  try {
    await window.browse.refreshKbs();
    await window.browse.selectKb('sea');
    await work(window);
  } finally {
    window.close();
  }
}

export const selfTestStatsApi: Suite = async ({ assert }) => {
  await assert.case('stats-api', () =>
    inWindow(async ({ statistics, browse, state }) => {
      await browse.setView('stats');
      await statistics.loadStats();
      assert.deepEqual([statistics.failed.value, statistics.loading.value], [false, false]);
      assert.equal(statistics.statHero.value.size.display, '0');
      await statistics.openDash();
      assert.ok(statistics.dashOn.value);
      await browse.setView('recent');
      // Lets Vue run what waits for the change of view before the dashboard is checked.
      await nextTick();
      assert.deepEqual([statistics.dashOn.value, state.view.value], [false, 'recent']);
    }),
  );

  await assert.case('stats-api-scope', () =>
    inWindow(async ({ statistics, browse, tool }) => {
      await statistics.openStatsFor({ under: 'law' }, 'Law');
      assert.deepEqual([statistics.statScopeValue.value, statistics.statScope.value?.title], ['u:law', 'Law']);
      await statistics.loadStats({ fresh: true });
      // Looks for the folder anywhere in the call, so the check doesn't depend on the name of the
      // argument.
      assert.ok(tool.reads.some((call) => call.action === 'stats' && JSON.stringify(call).includes('law')));
      // The scope belongs to an entry of `sea`, so it must not outlast the change of base.
      await browse.selectKb('land');
      assert.equal(statistics.statScope.value, null);
    }),
  );

  await assert.case('stats-api-paint-after-hold', () =>
    inWindow(async ({ statistics }) => {
      // Nothing may be drawn before the first load has ended.
      assert.deepEqual(Object.keys(statistics.pageCharts.value), []);
      await statistics.loadStats();
      assert.ok(Object.keys(statistics.pageCharts.value).length > 0);
    }),
  );

  await assert.case('stats-api-keep-charts', () =>
    inWindow(async ({ statistics }) => {
      await statistics.loadStats();
      const charts = statistics.pageCharts.value;
      await statistics.loadStats({ fresh: true });
      // Compares identity, not content: a new object with equal figures would fail here.
      assert.ok(statistics.pageCharts.value === charts, 'the same figures leave the charts as they are');
    }),
  );

  await assert.case('folder-other-click', () =>
    inWindow(async ({ statistics, browse }) => {
      // Starts from an open document, from which `openTop` has to lead to the list at the top of
      // the base.
      await browse.openEntry('k2');
      await statistics.openTop();
      assert.ok(browse.rootListed.value);
    }),
  );
};

export const selfTestPlanetApi: Suite = async ({ assert }) => {
  await assert.case('planet-api', () =>
    inWindow(async ({ planet, state }) => {
      await planet.openPlanet({ lens: 'gaps' });
      await planet.loadPlanetGraph();
      const ids = planet.planetGraph.value.nodes.map(({ id }) => id);
      assert.deepEqual(
        [state.view.value, planet.planetLens.value, ids.toSorted()],
        ['planet', 'gaps', ['k1', 'k2', 'law']],
      );
      // The focus is given as base and id, while the node has the bare id.
      await planet.loadPlanetFocus('sea/k1');
      assert.equal(planet.planetHud.value?.node.id, 'k1');
      planet.clearSelection();
      assert.equal(planet.planetHud.value, null);
    }),
  );

  await assert.case('planet-api: 加载 look 期间切走要复位 planetLoading', () =>
    inWindow(async ({ planet, browse }) => {
      // Not awaited, so that the view changes while the planet is still loading. When the load
      // ends, it must leave neither a loading state nor nodes behind.
      const opening = planet.openPlanet();
      await browse.setView('recent');
      await opening;
      await nextTick();
      assert.deepEqual([planet.planetLoading.value, planet.planetGraph.value.nodes.length], [false, 0]);
    }),
  );
};

export const selfTestSearchApi: Suite = async ({ assert }) => {
  await assert.case('cloud-option', () => {
    // The term of a single character is left out of the cloud, although all three have the same
    // count.
    const terms = ['安装', '文', 'node'].map((term) => ({ term, count: 2 }));
    const [series] = buildCloudOption(terms, { palette: ['#111', '#222', '#333', '#444'] }).series;
    assert.deepEqual(
      series?.data.map(({ value }) => value),
      [
        ['安装', 2],
        ['node', 2],
      ],
    );
  });

  await assert.case('search-api', () =>
    inWindow(async ({ search, state, tool }) => {
      search.setSearchAi(false);
      // The spaces are trimmed before the query reaches the state, the results and the history.
      await search.searchFor(' tide ');
      assert.deepEqual([state.view.value, search.q.value, search.searchInfo.value?.q], ['search', 'tide', 'tide']);
      assert.deepEqual(search.searchHistory.value, ['tide']);
      // The filter alone must start another search; the case doesn't call `searchFor` again before
      // it counts.
      search.toggleSearchTag('tide');
      await nextTick();
      assert.ok(tool.reads.filter(({ action }) => action === 'search').length > 1, 'a filter counts at once');
      search.clearQuery();
      assert.equal(search.searchInfo.value, null);
      // The query is emptied while the answer is on its way, so the late answer must be dropped.
      const answer = search.searchFor('tide');
      search.q.value = '';
      await answer;
      assert.equal(search.searchInfo.value, null, 'a search that was given up shows nothing');
    }),
  );
};

/**
 * Needs no window: the link edits run on an api that has nothing but `invoke`.
 */
export const selfTestRelatedApi: Suite = ({ assert }) =>
  assert.case('related-api', async () => {
    const bases = createStandInBases(BASES);
    const links = createLinkEdits(createKbApi({ invoke: bases.invoke } as never));
    assert.ok(await links.add('sea', 'k1', { to: 'k2' }));
    // `k2` and `sea/k2` mean the same document within `sea`, so the second link is refused.
    assert.ok(!(await links.add('sea', 'k1', { to: 'sea/k2' })), 'there is one link to a document');
    assert.ok(!(await links.add('sea', 'k1', { to: 'k1' })), 'none leads to the document itself');
    await links.retype('sea', 'k1', 'sea/k2', 'parent');
    // The change carries the whole list of links and not just the one that differs.
    assert.deepEqual(bases.changes.at(-1)?.links, [{ to: 'sea/k2', rel: 'parent' }]);
    await links.remove('sea', 'k1', 'sea/k2');
    assert.deepEqual(bases.changes.at(-1)?.links, []);
    // `k1` has no link of its own to `k3`, so there is nothing to take out of its list; the
    // removal is sent as a dismissal.
    await links.remove('sea', 'k1', 'sea/k3');
    assert.deepEqual(bases.changes.at(-1)?.dismissLinks, ['sea/k3']);
  });
