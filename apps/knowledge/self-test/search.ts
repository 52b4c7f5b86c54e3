/*
 * Checks the helpers behind search: labels and snippets of hits, highlighting, merging and
 * grouping, stored preferences and title suggestions. Each case passes small literals straight to
 * a helper and compares the result, so no window or base has to be opened. The cases share no data
 * and could run in any order.
 */
import { parseExpandTerms } from '../search/expansion.ts';
import { highlightSegments } from '../search/highlight.ts';
import { groupSearchHits, hitMeta, hitSnippet, mergeHitsById, searchSourceCounts } from '../search/hits.ts';
import { normalizeSearchPrefs } from '../search/search-prefs.ts';
import { buildTitleSearchSuggestions } from '../search/suggestions.ts';
import type { Suite } from './suite.ts';

export const selfTestSearch: Suite = async ({ assert }) => {
  await assert.case('hit-meta', () => {
    // The heading's last part repeats the title, and the label falls back to the folder of the
    // path.
    assert.equal(hitMeta({ title: '安装', heading: '简介 › 安装', path: 'guide/x.md' }), 'guide');
    assert.equal(hitMeta({ title: 'A', heading: 'Part', path: 'a.md' }, { kbTitle: 'Sea' }), 'Sea · Part');
    // A snippet that only repeats the title and an ellipsis adds nothing and becomes empty; others
    // are trimmed.
    assert.deepEqual(
      [hitSnippet({ title: 'Tides', snippet: 'Tides…' }), hitSnippet({ snippet: ' Noon ' })],
      ['', 'Noon'],
    );
  });

  await assert.case('highlight-segments', () => {
    const marked = highlightSegments('High water', 'wat').filter(({ m }) => m);
    assert.deepEqual(marked, [{ t: 'wat', m: true }]);
    // An empty query still gives the whole text as one unmarked segment, so no text is lost.
    assert.deepEqual(highlightSegments('High water', ''), [{ t: 'High water', m: false }]);
  });

  await assert.case('search-hits', () => {
    assert.deepEqual(parseExpandTerms('内蒙 | 内蒙古 | Inner Mongolia', '内蒙'), ['内蒙', '内蒙古', 'Inner Mongolia']);
    // Of 12 hits in total 8 came by keyword, which leaves 12 - 8 = 4 for `ai`.
    assert.deepEqual(searchSourceCounts(8, 12), { total: 12, keyword: 8, ai: 4 });
    // An unknown mode falls back to 'hybrid', while the valid `ai: false` must survive.
    assert.deepEqual(normalizeSearchPrefs({ mode: 'nope', ai: false }), { ai: false, mode: 'hybrid', preview: false });
    const hits = mergeHitsById([
      [{ id: 'a', score: 1 }],
      [
        { id: 'a', score: 3 },
        { id: 'b', score: 2 },
      ],
    ]);
    // `a` is in both lists and stays one hit, with the higher score of 1 and 3.
    assert.deepEqual(hits, [
      { id: 'a', score: 3 },
      { id: 'b', score: 2 },
    ]);
  });

  await assert.case('group-search-hits', () => {
    const images = ['a', 'b'].map((id) => ({ id, attachments: [`${id}.png`] }));
    const blocks = groupSearchHits([{ id: 'text' }, ...images]);
    assert.deepEqual(
      blocks.map(({ kind }) => kind),
      ['hit', 'gallery'],
    );
  });

  await assert.case('title-search-suggestions', () => {
    const entries = [{ id: 'e1', title: '安装说明', parent: 'guide' }];
    const parents = [{ id: 'g1', title: '安装指南' }];
    // The prefix of an id tells where a row comes from: the typed text, the history, a parent or
    // an entry.
    const rows = buildTitleSearchSuggestions({ q: '安', history: ['安装'], entries, parents });
    assert.deepEqual(
      rows.map(({ id }) => id),
      ['typed', 'hist:安装', 'under:g1', 'entry:e1'],
    );
  });
};
