import type { AssistantItem, UserItem } from '../../../web/chat/turn/items.ts';
import type { MessageKey } from '../../../web/core/i18n/translate.ts';
import type { Shell, Translate } from '../window/shell.ts';

const NAMED_CHANNELS = new Map<string, MessageKey>([
  ['ostrel', 'chOstrel'],
  ['plugin:wechat-rorevur', 'chWechat'],
  ['plugin:feishu', 'chFeishu'],
  ['plugin:telegram', 'chTelegram'],
  ['plugin:slack', 'chSlack'],
  ['plugin:wecom', 'chWecom'],
]);

export function chanLabel(channel: string, t: Translate): string {
  const named = NAMED_CHANNELS.get(channel);
  if (named) return t(named);
  if (channel.startsWith('plugin:')) return channel.slice('plugin:'.length);
  if (channel === 'cli') return 'CLI';
  const [family] = channel.split(':');
  return t(family === 'subagent' ? 'chSubagent' : family === 'task' ? 'chTask' : 'chWeb');
}

export function isSameDay(a: Date, b: Date): boolean {
  return a.toDateString() === b.toDateString();
}

/** The time to the second when it is today's, and otherwise the date with hour and minute. */
export function fmtTime(iso: string | undefined, locale: string, now = new Date()): string {
  if (!iso) return '—';
  const time = new Date(iso);
  const clock = { hour: '2-digit', minute: '2-digit' } as const;
  return isSameDay(time, now)
    ? time.toLocaleTimeString(locale, { ...clock, second: '2-digit' })
    : time.toLocaleString(locale, { year: 'numeric', month: 'numeric', day: 'numeric', ...clock });
}

/** When a message was written, and where. */
export function msgHint(item: UserItem | AssistantItem, sessionChannel: string, { t, locale }: Shell): string {
  const channel = item.kind === 'assistant' ? 'ostrel' : item.channel || sessionChannel;
  return [item.time && fmtTime(item.time, locale()), chanLabel(channel, t)].filter(Boolean).join(' · ');
}
