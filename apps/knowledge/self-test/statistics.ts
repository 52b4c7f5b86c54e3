/*
 * Checks the helpers that turn statistics into scopes, keys and chart options. The cases pass in
 * plain figures and draw no chart.
 */
import { buildCoverageOption, buildTagsOption, valueAxisScale } from '../statistics/chart-options.ts';
import { dashChartSkin } from '../statistics/chart-skin.ts';
import { statChartsKey } from '../statistics/charts-key.ts';
import { buildTreeOption, formatShare } from '../statistics/folder-ring.ts';
import { statScopeKey, statScopeOf } from '../statistics/scope.ts';
import { activityView, indexCoverage } from '../statistics/series.ts';
import type { Suite } from './suite.ts';

export const selfTestStats: Suite = async ({ assert }) => {
  await assert.case('stats-activity', () => {
    // The part before the colon says how the entry is meant: `u:` gives `under`, and `e:` in the
    // next check stands for `entryId`.
    assert.deepEqual([statScopeOf('u:k_0'), statScopeOf('')], [{ under: 'k_0' }, null]);
    assert.equal(statScopeKey({ entryId: 'k_1' }), 'e:k_1');
    // The key must stay short however large the figures are: 10,000 characters go in, fewer than
    // 400 come out.
    assert.ok(statChartsKey({ stats: { tags: 'x'.repeat(10_000) } }).length < 400);
    assert.equal(activityView({ totals: { views: 2 } }).any, true);
  });

  await assert.case('stats-module', () => {
    // The ticks count thousands: 12,043 is about 12.04, so the axis ends at 15 and its name says
    // ×1,000.
    assert.deepEqual(valueAxisScale(12_043).ticks, [0, 5, 10, 15]);
    assert.equal(buildTagsOption([{ name: 'a', count: 12_043 }]).xAxis.name, '×1,000');
    const coverage = indexCoverage({ store: { entries: 10 }, index: [{ type: 'bm25', entries: 8 }] });
    assert.equal(coverage.ratio, 0.8);
    const gauge = buildCoverageOption(coverage, { indexed: 'i', pending: 'p', stale: 's' });
    assert.ok(dashChartSkin(gauge) !== gauge);
  });

  await assert.case('folder-slices', () => {
    // 0.09 of 100 is 0.09%, too little for one decimal, so it shows as below 0.1% and not as zero.
    assert.deepEqual([formatShare(60, 100), formatShare(0.09, 100)], ['60.0%', '<0.1%']);
    assert.equal(buildTreeOption([]), null);
  });
};
