// What the notification centre shows and what its controls do. The menu bar draws it.

import { type MessageKey, t } from '../../core/i18n/translate.ts';
import type { InboxEntry, NoticeCategory, Toast } from '../../core/records/notice.ts';
import { store } from '../../core/store.ts';
import { openWindow } from '../../core/windows/open.ts';
import { recountUnread, setNotifPrefs } from './notify.ts';

const SHORT_BODY = { characters: 160, lines: 5 };

const FILTER_LABELS = {
  all: 'notifFilterAll',
  system: 'notifCatSystem',
  task: 'notifCatTask',
  plugin: 'notifCatPlugin',
  app: 'notifCatApp',
} satisfies Record<NoticeCategory | 'all', MessageKey>;

export function notifCategoryLabel(category: NoticeCategory | 'all'): string {
  return t(FILTER_LABELS[category]);
}

/**
 * With 'all' this is the store's own array, not a copy, so sorting or splicing the result would
 * change the inbox itself.
 */
export function filteredNotifications(): InboxEntry[] {
  const { notifications, notifFilter } = store;
  return notifFilter === 'all' ? notifications : notifications.filter((entry) => entry.category === notifFilter);
}

/** Whether a body is shown clamped, with a control to expand it. */
export function isLongNoticeBody(body: string): boolean {
  // Both limits still count as short, and four line breaks make five lines, so a body turns long
  // at the fifth break.
  return body.length > SHORT_BODY.characters || body.split('\n').length > SHORT_BODY.lines;
}

/**
 * The entry is changed in place, so it has to be the object held in the store, and the stored
 * unread count must be refreshed after it.
 */
export function markNotificationRead(entry: InboxEntry): void {
  entry.read = true;
  recountUnread();
}

export function markAllNotificationsRead(): void {
  for (const entry of store.notifications) entry.read = true;
  recountUnread();
}

export function dismissNotification({ id }: Pick<InboxEntry, 'id'>): void {
  store.notifications = store.notifications.filter((entry) => entry.id !== id);
  recountUnread();
}

export function clearNotifications(): void {
  store.notifications = [];
  recountUnread();
}

/**
 * Muting stops later notices only, since notify checks it before storing; entries already in the
 * inbox stay.
 */
export function toggleAppNoticesMuted(): void {
  const muted = store.notifPrefs.mutedCategories;
  setNotifPrefs({
    mutedCategories: muted.includes('app') ? muted.filter((name) => name !== 'app') : [...muted, 'app'],
  });
}

export function toggleToasts(): void {
  setNotifPrefs({ toastEnabled: !store.notifPrefs.toastEnabled });
}

/** The session that a notice is about; for a scheduled task, its latest run. */
export function noticeSessionId({ sid, taskId }: Toast): string | undefined {
  // The notice's own session wins over its task. For a task the first match is taken, so "latest"
  // depends on the sessions being listed newest first.
  if (sid) return sid;
  return taskId ? store.sessions.find((session) => session.channel === `task:${taskId}`)?.id : undefined;
}

export function openNoticeSession(entry: InboxEntry): void {
  const sid = noticeSessionId(entry);
  // Without a session nothing changes: the entry stays unread and the centre stays open.
  if (!sid) return;
  markNotificationRead(entry);
  store.notifOpen = false;
  openWindow('chat', { sid });
}
