// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { store } from '../store.ts';
import { openCtxMenu } from './context-menu.ts';
import { hoverMenuItem, keepCtxSub, runMenuItem } from './interaction.ts';

test('a submenu survives the pointer crossing another row on its way in, but not its staying there', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const [parent, plain] = [{ label: 'Sort', children: [{ label: 'By name' }] }, { label: 'Copy' }];
  openCtxMenu(null, [parent, plain]);

  hoverMenuItem(parent, 0);
  hoverMenuItem(plain, 1);
  // After 200 ms the grace of 220 ms has not run out, so the close is still pending and can be
  // cancelled.
  vi.advanceTimersByTime(200);
  keepCtxSub();
  vi.advanceTimersByTime(1000);
  expect(store.ctxMenu?.openSub).toBe(0);

  // This hover starts a new timer that nothing cancels, so it fires at 220 ms and sets `openSub`
  // to -1.
  hoverMenuItem(plain, 1);
  vi.advanceTimersByTime(220);
  expect(store.ctxMenu?.openSub).toBe(-1);
});

test.each([true, false])('the menu is still open during the action only for a gesture row (%s)', (gesture) => {
  let wasOpen;
  // The action itself records whether the menu was open, as both kinds of row leave it closed
  // afterwards.
  const row = { label: 'Upload', gesture, fn: () => (wasOpen = store.ctxMenu !== null) };
  openCtxMenu(null, [row]);
  runMenuItem(row, 0);
  expect([wasOpen, store.ctxMenu]).toEqual([gesture, null]);
});
