/*
 * Builds the short texts of a session row, a line of time and channel and a tooltip for a locked
 * session, with one helper formatting the times of both.
 */
import { chanLabel } from '../../../../web/app-kit/channels.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import { isSameDay } from '../../../../web/app-kit/times.ts';
import type { SideItem } from '../state.ts';

/** Another process holds the session, so it can only be looked at. */
export const sideReadonly = (item: SideItem) => item.status === 'locked';

function sideTime(iso: string | undefined, locale: string): string {
  // A missing value gives an invalid date and so an empty text, which the row's line drops and the
  // tooltip shows as "?".
  const time = new Date(iso ?? '');
  if (Number.isNaN(time.getTime())) return '';
  // Today's times show hour and minute alone.
  const date = isSameDay(time, new Date()) ? {} : ({ month: 'numeric', day: 'numeric' } as const);
  return time.toLocaleString(locale, { ...date, hour: '2-digit', minute: '2-digit' });
}

export function sideItemMeta({ lastTime, channel }: SideItem, { t, locale }: Shell): string {
  return [sideTime(lastTime, locale()), chanLabel(channel, t)].filter(Boolean).join(' · ');
}

export function sideLockTip({ lock, workspace }: SideItem, { t, locale }: Shell): string {
  return t('sessionLockedTip', {
    pid: lock?.pid || '?',
    host: lock?.hostname || '?',
    dir: lock?.workspaceRoot || workspace || '?',
    time: sideTime(lock?.startedAt, locale()) || '?',
  });
}
