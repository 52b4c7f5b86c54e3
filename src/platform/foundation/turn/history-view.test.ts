/*
 * Checks how stored messages and interactions become the rows that clients show, and how pages are
 * cut from those rows. Most tests use one-letter ids, so that a list of rows can be compared as a
 * short string.
 */
import { expect, test } from 'vitest';
import { type HistoryRow, historyViewCountsRow } from '../../../common/history/rows.ts';
import {
  assistantMessage,
  citationsMessage,
  noticeMessage,
  systemMessage,
  toolMessage,
  userMessage,
} from '../../../common/message/record.ts';
import { sanitizeToolSequence } from '../../../common/message/tool-sequence.ts';
import { historyView, historyViewPage, type PageOptions } from './history-view.ts';

const question = (id: string, timestamp = 'T') => userMessage(id, { id, meta: { timestamp } });
const ids = (rows: HistoryRow[]) => rows.map(({ id }) => id).join('');

// The system message and the empty citations give no row, and the separate `prompt` does not leak
// into the user's. `historyViewCountsRow` must pick as many messages as there are rows.
test('what people can see gives a row, and the row test agrees', () => {
  const messages = [
    systemMessage('Rules'),
    userMessage('Hi', { meta: { source: 'message', prompt: 'for the model only' } }),
    assistantMessage('', [{ id: 'c', name: 'grep' }], { meta: { interrupted: true } }),
    toolMessage({ toolCallId: 'c', name: 'grep', content: 'none', isError: true, meta: { interrupted: true } }),
    noticeMessage('Failed'),
    citationsMessage([]),
  ];
  const rows = historyView(messages, 200, { sessionChannel: 'web' });
  expect(rows.map(({ id, time, ...row }) => row)).toStrictEqual([
    { role: 'user', content: 'Hi', channel: 'web', source: 'message' },
    { role: 'assistant', content: '', toolCalls: [{ id: 'c', name: 'grep', preview: '{}' }], interrupted: true },
    { role: 'tool', callId: 'c', name: 'grep', ok: false, preview: 'none', interrupted: true },
    { role: 'notice', type: 'error', text: 'Failed' },
  ]);
  expect(messages.filter(historyViewCountsRow)).toHaveLength(rows.length);
});

// `sanitizeToolSequence` supplies the result that the call lacks, and that result must show as
// failed.
test('a call that a crash cut off has not succeeded', () => {
  const cutOff = sanitizeToolSequence([assistantMessage('', [{ id: 'c', name: 'exec' }])]);
  expect(historyView(cutOff)).toMatchObject([{}, { role: 'tool', callId: 'c', ok: false }]);
});

test('rows are sorted by time only when there are interactions', () => {
  const messages = [question('a', ''), question('b', 'T2'), question('c', 'T1')];
  // `lost` has no kind and so gives no row.
  const interactions = new Map([
    ['i', { kind: 'confirm' as const, id: 'i', ts: 'T1' }],
    ['lost', { id: 'lost', ts: 'T0' }],
  ]);
  expect(ids(historyView(messages))).toBe('abc');
  // `c` and `i` share T1 and keep their order, messages first; `a` has no time and goes last. The
  // limit applies after sorting, which leaves `ba`.
  expect(ids(historyView(messages, 200, { interactions }))).toBe('ciba');
  expect(ids(historyView(messages, 2, { interactions }))).toBe('ba');
});

const windowOf = (letters: string) => historyView(Array.from(letters, (id) => question(id)));

// Six rows and a limit of 2 unless a case overrides it: limit 0 means the default size, and -3 is
// raised to 1. Cursors that are fractional or beyond the end are ignored, so `before` or the end
// decides.
test.each<[PageOptions, string, number | null]>([
  [{}, 'ef', 4],
  [{ limit: 0 }, 'abcdef', null],
  [{ limit: -3 }, 'f', 5],
  [{ beforeCursor: '3', before: 'f' }, 'bc', 1],
  [{ beforeCursor: 0 }, '', null],
  [{ beforeCursor: 1.5, before: 'c' }, 'ab', null],
  [{ beforeCursor: 7 }, 'ef', 4],
  [{ before: 'unknown' }, '', null],
  [{ beforeCursor: 5, until: 'b' }, 'bcde', 1],
  [{ beforeCursor: 2, until: 'c' }, '', null],
  [{ until: 'unknown' }, '', null],
  [{ window: windowOf('xde') }, 'xde', 2],
  [{ window: windowOf('xa') }, 'xa', null],
  [{ window: windowOf('xy') }, 'xy', 4],
])('paging finds its place (%#)', (options, shown, beforeCursor) => {
  const { history, ...place } = historyViewPage(
    Array.from('abcdef', (id) => question(id)),
    { limit: 2, ...options },
  );
  expect(ids(history)).toBe(shown);
  expect(place).toEqual({ beforeCursor, hasOlder: beforeCursor !== null, hasMore: beforeCursor !== null });
});
