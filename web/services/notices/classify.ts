/*
 * Turns a sender's loose options into a definite type, category, priority and channel. Each step
 * feeds the next: type and category imply the priority, and category and priority imply the
 * channel. A recognised value from the sender replaces the implied one, and an unknown one is
 * ignored.
 */
import {
  type InboxEntry,
  NOTICE_CATEGORIES,
  NOTICE_CHANNELS,
  NOTICE_PRIORITIES,
  type NoticeCategory,
  type NoticeOptions,
  type NoticePriority,
  type NoticeType,
} from '../../core/records/notice.ts';

/**
 * In a Map a type such as 'toString' finds nothing, where a plain object would give an inherited
 * member.
 */
const TYPES = new Map<unknown, NoticeType>([
  ['success', 'success'],
  ['ok', 'success'],
  ['warn', 'warn'],
  ['warning', 'warn'],
  ['error', 'error'],
]);

export type NoticeClass = Pick<InboxEntry, 'type' | 'category' | 'priority' | 'channel'>;

/** Fills in what the sender left open. An app's good news is only a toast; all else is kept in the inbox as well. */
export function classifyNotice(options: NoticeOptions): NoticeClass {
  const type = TYPES.get(options.type) ?? 'info';
  const category = oneOf(NOTICE_CATEGORIES, options.category) ?? impliedCategory(options);
  const priority = oneOf(NOTICE_PRIORITIES, options.priority) ?? impliedPriority(type, category);
  const fleeting = category === 'app' && priority === 'low';
  const channel = oneOf(NOTICE_CHANNELS, options.channel) ?? (fleeting ? 'toast' : 'both');
  return { type, category, priority, channel };
}

/**
 * The order decides: a taskId with source 'disk' still gives 'task'.
 */
function impliedCategory({ sid, taskId, source, fromServer }: NoticeOptions): NoticeCategory {
  if (taskId || source === 'cron' || source === 'job') return 'task';
  if (source === 'disk' || source === 'restart') return 'system';
  if (fromServer) return sid ? 'task' : 'system';
  return 'app';
}

function impliedPriority(type: NoticeType, category: NoticeCategory): NoticePriority {
  if (type === 'error') return 'high';
  return category === 'app' && type !== 'warn' ? 'low' : 'normal';
}

function oneOf<Word>(words: readonly Word[], given: unknown): Word | undefined {
  return words.find((word) => word === given);
}
