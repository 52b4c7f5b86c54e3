import { channelCategory } from '../../../../src/common/session-channel.ts';
import type { MessageKey } from '../../../../web/core/i18n/translate.ts';
import { chanLabel, isSameDay } from '../../messages/labels.ts';
import type { Shell, Translate } from '../../window/shell.ts';
import type { SideItem } from '../state.ts';

/** The categories of channels, in the order of the filter chips. */
const CATEGORIES = new Map<string, { icon: string; label?: MessageKey }>([
  ['web', { icon: 'globe', label: 'chWeb' }],
  ['cli', { icon: 'terminal' }],
  ['task', { icon: 'clock', label: 'chTask' }],
  ['subagent', { icon: 'chatDots', label: 'chSubagent' }],
  ['wechat', { icon: 'wechat', label: 'chWechat' }],
  ['feishu', { icon: 'feishu', label: 'chFeishu' }],
  ['telegram', { icon: 'telegram', label: 'chTelegram' }],
  ['slack', { icon: 'slack', label: 'chSlack' }],
  ['wecom', { icon: 'wecom', label: 'chWecom' }],
  ['plugin', { icon: 'plug' }],
]);

export const sideChannels = [...CATEGORIES.keys()];

export function sideCatLabel(id: string, t: Translate): string {
  const label = CATEGORIES.get(id)?.label;
  return label ? t(label) : id === 'cli' ? 'CLI' : id;
}

export const sideCatIcon = (id: string) => CATEGORIES.get(id)?.icon ?? 'globe';

export const sideChanIcon = (channel: string) => sideCatIcon(channelCategory(channel));

/** Another process holds the session, so it can only be looked at. */
export const sideReadonly = (item: SideItem) => item.status === 'locked';

function sideTime(iso: string | undefined, locale: string): string {
  const time = new Date(iso ?? '');
  if (Number.isNaN(time.getTime())) return '';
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
