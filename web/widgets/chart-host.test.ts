/*
 * Checks how short series types are rewritten, and how bursts of resize calls are joined, under
 * fake timers.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { coalesceChartResize, rewriteEchartsCustomSeries } from './chart-host.ts';

test('only the short forms become custom series, and a renderer of their own stays', () => {
  const series = [{ type: 'bar' }, null, { type: 'violin' }, { type: 'stage', renderItem: 'mine' }];
  expect(rewriteEchartsCustomSeries({ series }).series).toEqual([
    { type: 'bar' },
    null,
    { type: 'custom', renderItem: 'violin' },
    { type: 'custom', renderItem: 'mine' },
  ]);
});

test('a burst of resizes runs once, and a cancelled one never', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const resize = vi.fn();
  const schedule = coalesceChartResize(resize);
  // Each call restarts the wait of 80 ms. After 79 and 79 nothing has run, the 80 lets the third
  // timer fire, and the fourth is still pending when `cancel` removes it.
  for (const quiet of [79, 79, 80, 0]) {
    schedule();
    vi.advanceTimersByTime(quiet);
  }
  schedule.cancel();
  vi.runAllTimers();
  expect(resize).toHaveBeenCalledOnce();
});
