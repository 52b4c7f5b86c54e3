import { parseExpandTerms } from '../search/expansion.ts';
import { groupSearchHits, hitMeta, searchSourceCounts } from '../search/hits.ts';
import { normalizeSearchPrefs } from '../search/search-prefs.ts';
import { buildTitleSearchSuggestions } from '../search/suggestions.ts';
import { buildCloudOption } from '../statistics/word-cloud.ts';
import type { Suite } from './suite.ts';

export const selfTestSearch: Suite = async ({ assert }) => {
  await assert.case('search-hits', () => {
    assert.deepEqual(parseExpandTerms('内蒙 | 内蒙古 | Inner Mongolia', '内蒙'), ['内蒙', '内蒙古', 'Inner Mongolia']);
    assert.deepEqual(searchSourceCounts(8, 12), { total: 12, keyword: 8, ai: 4 });
    assert.deepEqual(normalizeSearchPrefs({ mode: 'nope', ai: false }), { ai: false, mode: 'hybrid', preview: false });
    assert.equal(hitMeta({ title: '安装', heading: '简介 › 安装', path: 'guide/x.md' }), 'guide');
    const images = ['a', 'b'].map((id) => ({ id, attachments: [`${id}.png`] }));
    assert.equal(groupSearchHits(images).length, 1);
  });

  await assert.case('title-search-suggestions', () => {
    const entries = [{ id: 'e1', title: '安装说明', parent: 'guide' }];
    const parents = [{ id: 'g1', title: '安装指南' }];
    const rows = buildTitleSearchSuggestions({ q: '安', history: ['安装'], entries, parents });
    assert.deepEqual(
      rows.map(({ id }) => id),
      ['typed', 'hist:安装', 'under:g1', 'entry:e1'],
    );
  });

  await assert.case('cloud-option', () => {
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
};
