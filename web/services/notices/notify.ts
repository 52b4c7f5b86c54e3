/*
 * Takes in notices and keeps the store's toasts, inbox, preferences and unread count in step. A
 * notice is classified, dropped if muted, then put in either list or both under one id. The unread
 * count is stored, not derived, so whatever changes the inbox or the preferences has to call the
 * recount afterwards.
 */
import type { NoticeOptions, NotifPrefs, Toast } from '../../core/records/notice.ts';
import { store } from '../../core/store.ts';
import { classifyNotice } from './classify.ts';

const TOAST_MS = 4200;
const INBOX_MAX = 100;

let noticeCount = 0;

/** Tells the user something: in a toast, in the notification centre, or both. Returns its id, unless it is muted. */
export function notify(title: string, body?: string | null, given?: NoticeOptions | null): string | undefined {
  const options = given ?? {};
  const kind = classifyNotice(options);
  const source = options.source ?? '';
  const { mutedCategories, mutedSources, toastEnabled } = store.notifPrefs;
  if (mutedCategories.includes(kind.category) || (source && mutedSources.includes(source))) return undefined;

  const { sid, taskId, timeout = TOAST_MS } = options;
  const notice: Toast = { id: `n-${++noticeCount}`, title, body: String(body ?? ''), type: kind.type, sid, taskId };

  if (toastEnabled && kind.channel !== 'inbox') {
    store.toasts.push(notice);
    // A timeout of 0 sets no timer, so the toast stays until it is dismissed.
    if (timeout) setTimeout(() => dismissToast(notice.id), timeout);
  }
  if (kind.channel !== 'toast') {
    const now = new Date();
    const stamp = { createdAt: now.toISOString(), time: now.toLocaleTimeString() };
    store.notifications.unshift({ ...notice, ...kind, ...stamp, source, read: false, expanded: false });
    // New entries go in at the front, so cutting from index 100 drops the oldest.
    store.notifications.splice(INBOX_MAX);
    recountUnread();
  }
  return notice.id;
}

/**
 * A timer may fire after a click has removed the toast; without the index check, splice(-1, 1)
 * would then take the last toast instead.
 */
export function dismissToast(id: string | undefined): void {
  const index = store.toasts.findIndex((toast) => toast.id === id);
  if (index >= 0) store.toasts.splice(index, 1);
}

/** A click dismisses a toast, unless it was meant for a link in it. */
export function onToastClick(toast: Toast, { target }: Event): void {
  if (!(target instanceof Element && target.closest('a'))) dismissToast(toast.id);
}

export function setNotifPrefs(changes: Partial<NotifPrefs>): void {
  const prefs = { ...store.notifPrefs, ...changes };
  // The lists are copied so that the store shares no array with the caller.
  store.notifPrefs = { ...prefs, mutedCategories: [...prefs.mutedCategories], mutedSources: [...prefs.mutedSources] };
  recountUnread();
}

export function recountUnread(): void {
  const { unreadIncludeLow } = store.notifPrefs;
  const unread = store.notifications.filter((entry) => !entry.read && (unreadIncludeLow || entry.priority !== 'low'));
  store.notifUnread = unread.length;
}
