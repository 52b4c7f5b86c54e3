// What the app rests on when all its parts are together: the shell's services, its own tables and texts.

import { mergeKbStats } from '../statistics/merge-stats.ts';
import { buildAskSuggestions } from '../ask/suggestions.ts';
import { mergeAskMentions, scopeToMention } from '../ask/mentions.ts';
import { NAV_VIEWS } from '../browsing/menus.ts';
import { knowledgeChangePlan, strongerPlan } from '../browsing/rules/change-plan.ts';
import { createNavStack } from '../browsing/rules/nav-stack.ts';
import { entryTab, filterTab, folderTab, neighbours, nextViewKey, pinTab, tabPayload } from '../browsing/rules/tabs.ts';
import { createKbApi } from '../data/knowledge-api.ts';
import { classifyRelatedRows } from '../links/related-rows.ts';
import { PLANET_THEMES } from '../planet/colours.ts';
import { sliceGalleryItems } from '../search/gallery.ts';
import { buildCoverageOption } from '../statistics/chart-options.ts';
import { DASH_CHART_COLORS } from '../statistics/chart-skin.ts';
import { buildStatHero } from '../statistics/hero.ts';
import { indexCoverage, padMonths } from '../statistics/series.ts';
import { createTr, L, type TextKey } from '../texts/dictionary.ts';
import { createDispose } from '../window/dispose.ts';
import { deferredPort, lateRef } from '../window/late-binding.ts';
import { DEFAULT_VIEW } from '../window/views.ts';
import type { WindowSuite } from './suite.ts';

/** What a screen calls something by, in both languages. */
const texts = (...keys: TextKey[]) => keys.map((key) => [L.en[key], L['zh-CN'][key]]);

/**
 * Each case is awaited before the next one starts, so cases that use the same `os` and `mock`
 * don't run into each other.
 */
export const selfTestWindow: WindowSuite = async ({ assert, os, mock }) => {
  await assert.case('storage-roundtrip', async () => {
    await os.storage.set('docs:fav', ['k_1']);
    assert.deepEqual(await os.storage.get('docs:fav', []), ['k_1']);
  });

  await assert.case('tree-selection-ui', () => {
    // The list mixes kinds of tabs, two bases and one entry id that occurs in both, with a scroll
    // position below zero and an unsaved mark, so that the checks below have something to sort
    // out.
    const tabs = [
      entryTab('red', 'k1', { title: 'One', scrollTop: -3, path: '/one.md', unsaved: true }),
      folderTab('red', 'k2', 'Two'),
      pinTab('red', 'stats'),
      entryTab('blue', 'k1'),
      filterTab('red', { recursive: true, tags: ['sea'] }, 'sea'),
    ];
    // The key tells tabs apart, so it has to hold the base: `k1` gives `red/k1` and `blue/k1`. A
    // pinned view has no base in its key.
    assert.deepEqual(
      tabs.map(({ key }) => key),
      ['red/k1', 'folder:red:k2', 'pin:stats', 'blue/k1', 'list:red:sea'],
    );
    // What is kept of the first tab: the scroll position of -3 has become 0, and neither its path
    // nor its unsaved mark is there.
    const row = { key: 'red/k1', kbId: 'red', id: 'k1', title: 'One', scrollTop: 0 };
    const pinned = { key: 'pin:stats', kbId: 'red', id: '', title: '', scrollTop: 0, kind: 'stats' };
    // Only entries and pins of the base `red` are kept. The active tab is a folder, which isn't
    // among them, so `active` is empty rather than a key that leads nowhere.
    assert.deepEqual(tabPayload(tabs, 'folder:red:k2', 'red'), { active: '', tabs: [row, pinned] });
    // With `pin:stats` and `blue/k1` going away, what stands to the right of the active tab comes
    // first, then what stands to the left, the nearest before the farther ones.
    const next = neighbours(tabs, new Set(['pin:stats', 'blue/k1']), 'pin:stats').map(({ key }) => key);
    assert.deepEqual(next, ['list:red:sea', 'folder:red:k2', 'red/k1']);
    // The first view has the bare name and counts as number one, so after `canvas` and `canvas#2`
    // comes 3.
    assert.equal(nextViewKey([{ key: 'canvas' }, { key: 'canvas#2' }], 'canvas'), 'canvas#3');
  });

  await assert.case('invoke-envelope', async () => {
    const tag = { name: 'x', icon: 'star', description: '', count: 1 };
    const hit = { ref: 'docs/k_1#0', id: 'k_1', title: 'A', cite: { kb: 'docs', id: 'k_1', chunkIdx: 0 } };
    const asked: string[] = [];
    // The answer is looked up by action and target. Without a target the `filter` leaves no
    // trailing space, so a search is found under plain `search`.
    mock.invoke('knowledge', ({ action, target }) => {
      asked.push([action, target].filter(Boolean).join(' '));
      const data = {
        'list kb': { kbs: [{ id: 'docs', title: 'Docs', entries: 1, visibility: 'normal' }] },
        'list tag': { tags: [tag] },
        search: { hits: [hit], mode: 'keyword', degraded: true },
      }[asked.at(-1) ?? ''];
      // A request that isn't in the table still succeeds, with empty data. A wrong request
      // therefore shows in the checks of the results or of `asked`, not as an error here.
      return { ok: true, text: '', data: data ?? {} };
    });
    const api = createKbApi(os);
    assert.equal((await api.listKbs())[0]?.id, 'docs');
    // `inv` hands out the data without its envelope: `tags` is read directly, not through `data`.
    assert.equal((await api.inv({ action: 'list', target: 'tag', kb: 'docs' })).tags[0]?.icon, 'star');
    assert.equal((await api.search('docs', 'a', 'keyword')).hits[0]?.cite?.kb, 'docs');
    // This holds the order and the number of requests: one for each call, with none repeated or
    // added.
    assert.deepEqual(asked, ['list kb', 'list tag', 'search']);
  });

  await assert.case('pick-context-on-entry', () => {
    // The same function sets and reads: with an argument it stores the context, without one it
    // returns it, and null clears it.
    os.pick.context({ kb: 'docs', id: 'k_1', title: 'A' });
    assert.deepEqual(os.pick.context(), { kb: 'docs', id: 'k_1', title: 'A' });
    os.pick.context(null);
    assert.equal(os.pick.context(), null);
  });

  await assert.case('ask-session', async () => {
    // `ref` is made up of the base, the id and the chunk number, and the answer below cites the
    // source by the same text.
    const citation = { ref: 'docs/k_1#0', kb: 'docs', id: 'k_1', chunkIdx: 0, title: 'A', path: '', snippet: 'Noon' };
    const { turn } = os.WS_EVENTS;
    mock.ask((prompt, options) => {
      // The scope has to reach the model in the prompt, although the user is shown the shorter
      // `echo`.
      assert.match(prompt, /kb=docs/);
      const { onEvent } = options as { onEvent(event: object): void };
      onEvent({ e: turn.turnStart, sid: 's1' });
      onEvent({ e: turn.delta, kind: 'text', text: 'At noon' });
      onEvent({ e: turn.assistant, message: { id: 'm1', role: 'assistant', content: 'At noon [docs/k_1#0]' } });
      onEvent({ e: turn.turnEnd, citations: [citation] });
      return { sid: 's1', text: 'At noon', files: [], tools: [] };
    });
    const session = os.chat.createSession({});
    try {
      await session.ask('When? (kb=docs)', { echo: 'When?' });
      // The piece of text and the finished message belong to one answer, so there is one assistant
      // item, not two. The citations from the end of the turn are an item of their own.
      assert.deepEqual(
        session.items.map(({ kind }) => kind),
        ['user', 'assistant', 'citations'],
      );
      const [question, , sources] = session.items;
      // The check of `kind` narrows the type. On another kind the expression is false or
      // undefined, so the comparison fails instead of reading a field that isn't there.
      assert.equal(question?.kind === 'user' && question.content, 'When?');
      assert.equal(sources?.kind === 'citations' && sources.items[0]?.kb, 'docs');
    } finally {
      // The session is let go even when a check above throws.
      session.dispose();
    }
  });

  await assert.case('search-page-ui', () => {
    // Both languages must have the same keys. Sorting makes the order in which they are written
    // irrelevant.
    assert.deepEqual(Object.keys(L.en).toSorted(), Object.keys(L['zh-CN']).toSorted());
    assert.ok(
      Object.values(L).every((language) => Object.values(language).every(Boolean)),
      'no text is empty',
    );
    // With `false` the list is cut to the limit, here three items to two. With `true` the limit
    // doesn't count: both items stay although it is 1.
    assert.deepEqual(
      [sliceGalleryItems([1, 2, 3], false, 2), sliceGalleryItems([1, 2], true, 1)],
      [
        [1, 2],
        [1, 2],
      ],
    );
  });

  await assert.case('official-preview', () => {
    assert.deepEqual(texts('chatPlaceRight', 'chatPlaceCenter', 'paperA4'), [
      ['Right', '右侧'],
      ['Middle', '中间'],
      ['A4', 'A4'],
    ]);
  });

  await assert.case('chart-helpers', () => {
    // Noon in the middle of a month is in September in every time zone, so the expected months
    // don't depend on where this runs.
    const september = new Date('2026-09-15T12:00:00Z');
    // Three months that end with the current one; those without a value are filled with 0.
    assert.deepEqual(
      padMonths({ '2026-08': 3 }, 3, september).map(({ month, value }) => `${month} ${value}`),
      ['2026-07 0', '2026-08 3', '2026-09 0'],
    );
    // Three is the least number of months, not the most: older data moves the start back to
    // January instead of being cut off.
    assert.equal(padMonths({ '2026-01': 1 }, 3, september)[0]?.month, '2026-01');
    const index = [{ type: 'bm25', entries: 3, chunks: 9, pending: 1 }];
    // 3 of 4 entries are indexed, which is 0.75. The cast lets the sample have just the fields
    // that count here.
    const coverage = indexCoverage({ store: { entries: 4 }, index } as never);
    assert.equal(coverage.ratio, 0.75);
    assert.match(
      JSON.stringify(buildCoverageOption(coverage, { indexed: 'i', pending: 'p', stale: 's' })),
      /liquidFill/,
    );
    const figures = { store: { entries: 10, untagged: 4, isolated: 1 }, query: { total: 20, zeroHits: 5 } };
    // This label returns its variables as JSON, so a figure that is handed to a label can be found
    // in the resulting text.
    const label = (vars: object) => JSON.stringify(vars);
    const labels = { tagsN: label, ready: () => '', pendingN: label, failedN: label, tidySub: label, zeroSub: label };
    const hero = buildStatHero({ ...figures, index: [{ entries: 8 }] } as never, labels);
    // 8 of 10 entries are indexed, hence 80%. `tidy` counts the 4 untagged entries and doesn't add
    // the isolated one.
    assert.deepEqual([hero.size.value, hero.health.display, hero.tidy.value], [10, '80%', 4]);
    // 5 of 20 searches found nothing, which is 25 percent.
    assert.match(hero.search.sub, /25/);
    assert.ok(DASH_CHART_COLORS.includes('#e8c36a') && PLANET_THEMES.length > 1);
    assert.deepEqual(texts('navPlanet', 'planet'), [
      ['Nebula', '星云'],
      ['Knowledge nebula', '知识星云'],
    ]);
  });

  await assert.case('classify-related-rows', () => {
    const node = (id: string, missing = false) => ({ kb: 'd', id, dist: 1, title: id, path: '', tags: [], missing });
    const edge = (from: string, to: string, rel = 'related') => ({
      from,
      to,
      rel,
      origin: 'declared',
      via: '',
      note: '',
    });
    const nodes = [node('k1'), node('k2'), node('k3'), node('gone', true)];
    // Seen from `d/k1`: one edge goes out, one comes in, and one goes out to a node that is
    // missing.
    const edges = [edge('d/k1', 'd/k2'), edge('d/k3', 'd/k1', 'parent'), edge('d/k1', 'd/gone')];
    const own = [{ to: 'd/k2', rel: 'related' }];
    const rows = classifyRelatedRows({ nodes, edges }, 'd/k1', own);
    // The edge to `k2` is also in `own`, which turns its origin from `declared` into `manual`. A
    // missing target has its own group and isn't listed under `out` as well.
    assert.deepEqual(
      [rows.out, rows.in, rows.missing].map((group) => group.map(({ id, rel, origin }) => `${id} ${rel} ${origin}`)),
      [['k2 related manual'], ['k3 parent declared'], ['gone related declared']],
    );
  });

  await assert.case('ask-scope-lead', () => {
    const scope = { kind: 'entry', id: 'k_1', title: 'Tides' };
    assert.equal(scopeToMention(scope, 'sea')?.id, 'k_1');
    // The scope alone makes one mention, even when none was chosen by hand.
    assert.equal(mergeAskMentions([], scope, 'sea').length, 1);
    assert.deepEqual(texts('importPaper'), [['Import to paper', '导入纸张']]);
  });

  await assert.case('assembly-host', () => {
    // Hands back what was thrown so that its message can be checked, or undefined when nothing was
    // thrown.
    const failure = (action: () => unknown): unknown => {
      try {
        action();
      } catch (error) {
        return error;
      }
      return undefined;
    };

    const [chinese, english] = [{ lang: 'zh-CN' }, { lang: 'en' }] as const;
    // A copy that can be written to, because the language is changed further down.
    const first: { lang: string } = { ...chinese };
    const trOf = (os: { lang: string }) => createTr(os as Parameters<typeof createTr>[0]);
    const [tr, other] = [trOf(first), trOf(english)];
    assert.equal(tr('saved'), L['zh-CN'].saved);
    assert.equal(other('saved'), L.en.saved);
    // The language is read at each call, not once when `tr` is made; otherwise this change would
    // have no effect.
    first.lang = 'ja';
    assert.equal(tr('saved'), L.en.saved, 'a language without texts falls back to English');

    const port = deferredPort<{ selectKb(): string }>('browse');
    // Reading too early throws, and the message names both the port and the member, which leads to
    // the place that was bound too late.
    assert.match(
      failure(() => port.read('selectKb')),
      /"browse\.selectKb" used before bind/,
    );
    port.bind({ selectKb: () => 'kb' });
    assert.equal(port.read('selectKb')(), 'kb');
    // A second bind throws rather than replacing the first, so those who have already read a
    // member don't end up with different versions.
    assert.match(
      failure(() => port.bind({ selectKb: () => '' })),
      /bound twice/,
    );

    const ref = lateRef<string>('fileItems');
    const cell = { value: 'e1' };
    assert.match(
      failure(() => ref.value),
      /"fileItems" used before bind/,
    );
    // An object without a `value` is refused. The failed attempt doesn't count as a bind, or the
    // proper one below would throw.
    assert.match(
      failure(() => ref.bind({} as typeof cell)),
      /bind empty/,
    );
    ref.bind(cell);
    assert.equal(ref.value, 'e1');
    // The reference passes writes on to the cell it was bound to; it holds no copy.
    ref.value = 'e2';
    assert.equal(cell.value, 'e2');
    assert.match(
      failure(() => ref.bind(cell)),
      /bound twice/,
    );

    // Clean-up runs in reverse order, so what was added last goes first. An undefined entry is
    // skipped, and the second `run` does nothing.
    const ran: string[] = [];
    const dispose = createDispose();
    dispose.add(() => ran.push('first'));
    dispose.add(undefined);
    dispose.add(() => ran.push('last'));
    dispose.run();
    dispose.run();
    assert.deepEqual(ran, ['last', 'first']);
  });

  await assert.case('default-nav', () => {
    const views = NAV_VIEWS.map(([view]) => view);
    assert.equal(DEFAULT_VIEW, 'browse');
    assert.deepEqual(views.slice(0, 2), ['stats', 'planet']);
    assert.deepEqual(views.slice(2, 7), ['recent', 'favorites', 'personas', 'tags', 'trash']);
    const shown = { kbId: 'red', view: 'browse' } as const;
    const plan = (kind: string, kb = 'red') => knowledgeChangePlan({ e: 'x', kind, kb }, shown);
    assert.equal(knowledgeChangePlan(null, shown), 'all');
    // A changed entry reloads the tree only when its base is the one on screen; for another base
    // the list of bases is enough. A kind that isn't known falls back to `list`.
    assert.deepEqual(
      [plan('entry'), plan('entry', 'blue'), plan('index'), plan('other')],
      ['tree', 'kbs', 'index', 'list'],
    );
    // Of two plans the one that reloads more has to win, whichever came first: `tree` outranks
    // `kbs`.
    assert.equal(strongerPlan('kbs', plan('entry')), 'tree');
    const history = createNavStack();
    const [root, folder] = [{ view: 'browse' }, { view: 'browse', parent: 'k1' }] as const;
    // The second push differs from the first in its tab alone. That isn't a new place, so it is
    // refused and adds no step.
    assert.deepEqual(
      [history.push(root), history.push({ ...root, tab: 'content' }), history.push(folder)],
      [true, false, true],
    );
    // Going back from the first place gives null and doesn't move, so the step forward still
    // reaches the folder.
    assert.deepEqual([history.back(), history.back(), history.forward()], [root, null, folder]);
    history.back();
    // A push after going back drops what lay ahead, here the folder.
    history.push({ view: 'recent' });
    assert.deepEqual([history.canForward(), history.canBack()], [false, true]);
    history.push(folder);
    history.push({ view: 'recent' });
    // The history is now root, recent, folder, recent. Without the folder two equal places would
    // stand side by side; they become one, so a single step back reaches the root.
    history.forget(new Set(['k1']));
    assert.deepEqual([history.canForward(), history.back(), history.back()], [false, root, null]);

    // The queue starts from zeros, and `waiting` comes last so that it can replace some of them.
    const base = (id: string, entries: number, hot: [string, number][], waiting: object) => ({
      kb: { id, title: id },
      store: { entries, tags: [{ name: 'x', count: entries }], months: { '2026-01': 1 } },
      hotQueries: hot.map(([query, count]) => ({ query, count })),
      indexQueue: { pending: 0, running: 0, failed: 0, items: [], ...waiting },
    });
    const merged = mergeKbStats([
      base('a', 2, [['foo', 3]], { pending: 1 }),
      base(
        'b',
        3,
        [
          ['foo', 1],
          ['bar', 4],
        ],
        { running: 1 },
      ),
    ] as never);
    // The entries add up to 2 + 3 = 5. `foo` has 3 and 1, which is 4 in all and as many as `bar`,
    // yet `bar` is expected first: the order of equals matters here.
    assert.deepEqual([merged.store.entries, merged.hotQueries[0]?.query], [5, 'bar']);
    assert.deepEqual([merged.indexQueue.pending, merged.indexQueue.running], [1, 1]);
  });

  await assert.case('ask-suggestions', () => {
    const sources = {
      hot: [{ query: 'tax' }, { query: 'a question that is much too long for a chip' }, { query: ' TAX ' }],
      pinnedTitles: ['', 'The harbour master of Lisbon'],
      hasEntries: true,
      starters: ['What is new?', 'And then?'],
      pinTemplate: 'Sum up {title}',
    };
    // The long question is left out, ` TAX ` counts as a repeat of `tax`, the empty title is
    // skipped and the other one is shortened. Of the starters only the first is used.
    assert.deepEqual(buildAskSuggestions(sources), ['tax', 'Sum up The harbour…', 'What is new?']);
    // Hidden questions are compared without regard to case or outer spaces. The gap isn't filled
    // with the second starter.
    assert.deepEqual(buildAskSuggestions({ ...sources, hidden: ['Tax '] }), ['Sum up The harbour…', 'What is new?']);
    // Without entries there is nothing to ask about, so even the starters are dropped.
    assert.deepEqual(buildAskSuggestions({ ...sources, hasEntries: false }), []);
    assert.match(L.en.askPhEmpty, /Import first/);
    assert.match(L['zh-CN'].askPhEmpty, /先导入/);
  });
};
