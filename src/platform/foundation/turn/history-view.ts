import { HISTORY_PAGE, type HistoryPage, type HistoryRow, historyViewCountsRow } from '../../../common/history/rows.ts';
import type { Interaction } from '../../../common/interaction.ts';
import type { Message } from '../../../common/message/record.ts';
import type { I18n } from '../i18n/i18n.ts';
import { answerDetails, timestampOf, toolCallView, toolResultView } from './message-view.ts';

/** As a session folds it from its file: a patch whose first write was lost has neither kind nor text. */
type StoredInteraction = Partial<Interaction>;

export interface HistoryOptions {
  sessionChannel?: string;
  /** Without it, tool calls have no titles. */
  i18n?: I18n;
  interactions?: ReadonlyMap<string, StoredInteraction> | readonly StoredInteraction[];
}

export interface PageOptions extends HistoryOptions {
  limit?: number;
  /** The page ends before this position; it wins over `before`. */
  beforeCursor?: number | string | null;
  /** The page ends before the row with this id. */
  before?: string;
  /** The page starts at the row with this id, however long that makes it. */
  until?: string;
  /** The rows that a client shows. They come back as they are, with their place in the whole history. */
  window?: HistoryRow[] | null;
}

function messageRow(message: Message, { sessionChannel = '', i18n }: HistoryOptions): HistoryRow | null {
  const { id, content, meta } = message;
  const time = timestampOf(message);
  const interrupted = meta?.interrupted && { interrupted: true as const };
  switch (message.role) {
    case 'user': {
      const channel = message.channel || sessionChannel;
      return { role: 'user', id, content, time, channel, ...(meta?.source && { source: meta.source }) };
    }
    case 'assistant': {
      const toolCalls = (message.toolCalls ?? []).map((call) => toolCallView(call, i18n?.t));
      return { role: 'assistant', id, content, time, ...answerDetails(message), toolCalls, ...interrupted };
    }
    case 'tool': {
      const result = toolResultView({ id: message.toolCallId, name: message.name }, message);
      return { role: 'tool', id, ...result, time, ...interrupted };
    }
    case 'notice':
      return { role: 'notice', id, type: meta?.noticeType || 'error', text: content ?? '', time };
    case 'citations':
      return historyViewCountsRow(message) ? { role: 'citations', id, items: message.items, time } : null;
    default:
      return null;
  }
}

function interactionRow(interaction: StoredInteraction): HistoryRow | null {
  const { id, status = 'pending', ts: time = '' } = interaction;
  if (!id) return null;
  switch (interaction.kind) {
    case 'confirm': {
      const { text = '', resolution } = interaction;
      return { role: 'confirm', id, text, status, time, ...(resolution && { resolution }) };
    }
    case 'clarify': {
      const { request = {}, resolution } = interaction;
      return { role: 'clarify', id, request, status, time, ...(resolution && { resolution }) };
    }
    default:
      return null;
  }
}

/** Rows without a time go last. */
function byTime(a: HistoryRow, b: HistoryRow): number {
  if (a.time === b.time) return 0;
  if (!a.time || !b.time) return a.time ? -1 : 1;
  return a.time < b.time ? -1 : 1;
}

/** The last `limit` rows of a conversation, as clients receive it. */
export function historyView(
  messages: readonly Message[],
  limit = HISTORY_PAGE,
  options: HistoryOptions = {},
): HistoryRow[] {
  const interactions = [...(options.interactions?.values() ?? [])];
  const rows = [...messages.map((message) => messageRow(message, options)), ...interactions.map(interactionRow)].filter(
    (row) => row !== null,
  );
  // Messages alone keep their order, so that results stay beside their calls even when clocks disagree.
  if (interactions.length > 0) rows.sort(byTime);
  return rows.slice(-limit);
}

function pageFrom(start: number, history: HistoryRow[]): HistoryPage {
  const hasOlder = start > 0;
  return { history, hasOlder, hasMore: hasOlder, beforeCursor: hasOlder ? start : null };
}

/** A window is placed by its first row that the history knows, or else at the end. */
function windowStart(rows: HistoryRow[], window: HistoryRow[]): number {
  const positions = new Map(rows.map(({ id }, position) => [id, position] as const).toReversed());
  for (const [offset, { id }] of window.entries()) {
    const position = id ? positions.get(id) : undefined;
    if (position !== undefined) return position - offset;
  }
  return rows.length - window.length;
}

/** -1 when `before` names no row. */
function pageEnd(rows: HistoryRow[], { beforeCursor, before }: PageOptions): number {
  const cursor = beforeCursor == null || beforeCursor === '' ? NaN : Number(beforeCursor);
  if (Number.isInteger(cursor) && cursor >= 0 && cursor <= rows.length) return cursor;
  return before ? rows.findIndex(({ id }) => id === before) : rows.length;
}

/** One page of the rows of `historyView`. */
export function historyViewPage(messages: readonly Message[], options: PageOptions = {}): HistoryPage {
  const { limit, until, window } = options;
  const rows = historyView(messages, Infinity, options);
  if (window) return pageFrom(windowStart(rows, window), window);

  const end = pageEnd(rows, options);
  const size = Math.max(1, Math.floor(limit || HISTORY_PAGE));
  const start = until ? rows.findIndex(({ id }) => id === until) : Math.max(0, end - size);
  return start < 0 || start >= end ? pageFrom(0, []) : pageFrom(start, rows.slice(start, end));
}
