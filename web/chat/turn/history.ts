/*
 * Turns stored history rows into chat items and appends them to a list, the transcript's own
 * unless the caller names another. Replies, tool calls and tool results are handed to the
 * transcript along with that list, while the other roles become items right here. Rows are taken
 * strictly in the order given, and cards come out with the outcome that was stored for them.
 */
import type { HistoryRow } from '../../../src/common/history/rows.ts';
import { clarifyCard, confirmCard, interactionResolved } from './cards.ts';
import { buildClarifyReview } from './clarify.ts';
import type { ChatItem } from './items.ts';
import type { Transcript } from './transcript.ts';

export interface IngestTarget {
  dest?: ChatItem[];
  /** False for older pages, whose plans are long over. */
  applyPlan?: boolean;
}

export interface RowWording {
  /** Of user messages that name none. */
  channel: string;
  noticeText(raw: string): string;
  /** Shown for a question that was left open. */
  noAnswer: string;
  /** Shown where a turn was stopped. */
  interrupted: string;
}

/** Appends the items of stored rows, oldest first. */
export function ingestRows(
  transcript: Transcript,
  rows: readonly HistoryRow[],
  { channel, noticeText, noAnswer, interrupted }: RowWording,
  { dest = transcript.items, applyPlan = true }: IngestTarget = {},
): void {
  // `unfinished` makes endsUnfinished hold although the type is 'info', as long as nothing but
  // citations or plan steps follows.
  const markStop = () => dest.push({ kind: 'notice', type: 'info', text: interrupted, time: '', unfinished: true });
  for (const row of rows) {
    const { id, time } = row;
    switch (row.role) {
      case 'user': {
        const { content, source } = row;
        dest.push({ kind: 'user', id, content, time, channel: row.channel || channel, ...(source && { source }) });
        break;
      }
      case 'assistant':
        transcript.addReply(row, dest);
        transcript.addToolCalls(row.toolCalls ?? [], {}, dest);
        if (row.interrupted) markStop();
        break;
      case 'tool':
        transcript.completeTool(row, { dest, applyPlan });
        if (row.interrupted) markStop();
        break;
      case 'notice':
        // A notice stored without a type becomes an error, which endsUnfinished also takes for an
        // unfinished turn.
        dest.push({ kind: 'notice', type: row.type || 'error', text: noticeText(row.text), time });
        break;
      case 'citations':
        if (row.items.length > 0) dest.push({ kind: 'citations', items: row.items, open: false });
        break;
      case 'confirm':
        // The spread comes first, since confirmCard sets `resolved` to empty and would otherwise
        // reopen the card.
        dest.push({ ...confirmCard(row), time, resolved: interactionResolved(row) });
        break;
      case 'clarify': {
        // Only a resolved row with a list of items has answers to show; a skipped or expired card
        // gets an empty review.
        const answers = row.status === 'resolved' && Array.isArray(row.resolution?.items) ? row.resolution : null;
        const review = answers ? buildClarifyReview(row.request, answers, noAnswer) : [];
        dest.push({ ...clarifyCard(row), time, review, resolved: interactionResolved(row) });
        break;
      }
    }
  }
}
