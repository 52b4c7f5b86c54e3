// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { freshCore } from '../../../test/support/browser/shell-core.ts';
import type { NoticeOptions } from '../../core/records/notice.ts';
import { store } from '../../core/store.ts';
import { isLongNoticeBody, openNoticeSession, toggleAppNoticesMuted, toggleToasts } from './centre.ts';
import { classifyNotice } from './classify.ts';
import { notify, setNotifPrefs } from './notify.ts';

/**
 * Replaced before each test, so that no test sees the store of another.
 */
let core: ReturnType<typeof freshCore>;

// Vitest runs the returned function after each test, which brings the real timers back.
beforeEach(() => {
  vi.useFakeTimers();
  core = freshCore();
  return () => vi.useRealTimers();
});

test.each<[NoticeOptions, string]>([
  [{ type: 'ok' }, 'success app low toast'],
  [{ type: 'warning' }, 'warn app normal both'],
  [{ type: 'error' }, 'error app high both'],
  [{ type: 'toString', channel: 'pigeon' }, 'info app low toast'],
  [{ source: 'cron' }, 'info task normal both'],
  [{ fromServer: true, sid: 's' }, 'info task normal both'],
  [{ fromServer: true }, 'info system normal both'],
])('%j is %s', (options, expected) => {
  // The words join in the order in which classifyNotice lists its properties, so reordering them
  // there breaks these rows.
  expect(Object.values(classifyNotice(options)).join(' ')).toBe(expected);
});

test('toasts go in their own time, and the inbox keeps the latest hundred', () => {
  const lasting = notify('working', '', { timeout: 0 });
  // Errors reach both toasts and inbox and count as unread; without a type these would be low app
  // notices, shown only as toasts. After 101 of them, '1' has dropped off the end.
  for (let n = 1; n <= 101; n++) notify(`${n}`, '', { type: 'error' });
  vi.advanceTimersByTime(4200);
  expect(store.toasts).toMatchObject([{ id: lasting }]);
  expect([store.notifications[0]?.title, store.notifications.at(-1)?.title, store.notifUnread]).toEqual([
    '101',
    '2',
    100,
  ]);
});

test('the preferences decide what is shown, kept and counted', () => {
  // An app notice without a type has low priority, which is not counted until unreadIncludeLow is
  // set.
  notify('quiet', '', { channel: 'inbox' });
  expect(store.notifUnread).toBe(0);
  setNotifPrefs({ unreadIncludeLow: true });
  toggleAppNoticesMuted();
  toggleToasts();
  expect(notify('muted', '', { type: 'error' })).toBeUndefined();
  // A disk notice falls under 'system', so muting 'app' lets it through, but with toasts off it
  // reaches only the inbox. With 'quiet' that makes two unread.
  notify('disk', '', { source: 'disk' });
  expect([store.toasts.length, store.notifUnread]).toEqual([0, 2]);
});

test("a task's notice opens its latest run, and stays unread while there is none", async () => {
  notify('ran', '', { taskId: 't' });
  store.notifications.forEach(openNoticeSession);
  expect([store.windows, store.notifUnread]).toEqual([[], 1]);

  // Both sessions belong to the task, and the first in the list is the one opened.
  await core.receive('sessions', { items: ['new', 'old'].map((id) => ({ id, channel: 'task:t' })) });
  store.notifications.forEach(openNoticeSession);
  expect([store.windows[0]?.options.sid, store.notifUnread]).toEqual(['new', 0]);
});

test('a body is long above 160 characters or from five line breaks', () => {
  // In turn: 160 characters in five lines, 161 characters in one line, and six lines of only five
  // characters.
  const bodies = ['\n'.repeat(4).padEnd(160), ''.padEnd(161), '\n'.repeat(5)];
  expect(bodies.map(isLongNoticeBody)).toEqual([false, true, true]);
});
