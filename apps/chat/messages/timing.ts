import type { Translate } from '../../../web/app-kit/shell.ts';
import { isSameDay } from '../../../web/app-kit/times.ts';
import type { ChatItem } from '../../../web/chat/turn/items.ts';
import { isAnswer } from '../log/fold-mask.ts';

/** Three lists as long as the list of items. */
export interface ReplyMeta {
  /** No answer follows this reply within its question. */
  tail: boolean[];
  /** When the question was asked. */
  ask: string[];
  /** When the message before was written, which is when the model call for this one began. */
  prev: string[];
}

export function replyMetaOf(items: readonly ChatItem[]): ReplyMeta {
  const meta: ReplyMeta = { tail: items.map(() => false), ask: [], prev: [] };
  let [ask, prev] = ['', ''];
  for (const item of items) {
    if (item.kind === 'user') ask = item.time || ask;
    meta.ask.push(ask);
    meta.prev.push(prev);
    if (item.kind === 'user' || item.kind === 'assistant') prev = item.time || prev;
  }
  items.reduceRight((answered, item, index) => {
    meta.tail[index] = item.kind === 'assistant' && !answered;
    return item.kind !== 'user' && (answered || isAnswer(item));
  }, false);
  return meta;
}

/** Whole seconds, and at least 1 for any time that has passed; 0 when none has, or a time is missing. */
export function replyDurationSec(start = '', end = ''): number {
  const ms = Date.parse(end) - Date.parse(start);
  return ms > 0 ? Math.max(1, Math.round(ms / 1000)) : 0;
}

export function formatDurationSec(seconds: number, t: Translate): string {
  const total = Math.max(0, Math.round(seconds) || 0);
  const units = [
    ['roundUsageHour', Math.floor(total / 3600)],
    ['roundUsageMin', Math.floor((total % 3600) / 60)],
    ['roundUsageSec', total % 60],
  ] as const;
  const said = units.filter(([, n]) => n > 0).map(([key, n]) => t(key, { n }));
  return said.join(t('roundUsageJoin')) || t('roundUsageSec', { n: 0 });
}

/** Empty when no time lies between the two. */
export function durationLabel(start: string | undefined, end: string | undefined, t: Translate): string {
  const seconds = replyDurationSec(start, end);
  return seconds > 0 ? formatDurationSec(seconds, t) : '';
}

/** The time of day to the second, after month and day unless it is today's. */
export function replyClockLabel(iso: string, locale: string, now = new Date()): string {
  const time = new Date(iso);
  if (Number.isNaN(+time)) return '';
  const day = !isSameDay(time, now) && ({ month: 'numeric', day: 'numeric' } as const);
  return time.toLocaleString(locale, {
    ...day,
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
    hourCycle: 'h23',
  });
}

export function replyTokPerSec(outputTokens: number, seconds: number): number {
  const speed = outputTokens > 0 && seconds > 0 ? outputTokens / seconds : 0;
  return speed >= 10 ? Math.round(speed) : Math.round(speed * 10) / 10;
}
