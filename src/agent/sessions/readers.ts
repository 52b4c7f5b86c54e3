/*
 * Turns the text of one session file into plain data. A single walk over the parsed entries builds
 * the messages and the merged interactions, and the navigation is computed from both; the two
 * message readers only narrow that result. The short description takes a separate path, through
 * the summary code and the compaction entries. Nothing is kept here between calls.
 */
import type { Interaction } from '../../common/interaction.ts';
import type { Message } from '../../common/message/record.ts';
import type { SessionFileMeta } from '../../common/session-summary.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { mergeInteraction, parseEntries, readSessionText, summaryAfter } from './entries.ts';
import { sessionFile, type SessionPaths } from './files.ts';
import { type Navigation, navigationOf } from './navigation.ts';
import { timedMessage } from './replay.ts';
import { datedByFile, summarizeEntries } from './summary.ts';

// Read-only views of a session file: no lock, no write, no index.

export interface SessionOnDisk extends Navigation {
  /** The full history, neither trimmed by compaction nor repaired. */
  messages: Message[];
  interactions: Interaction[];
  bytes: number;
}

/** With `expirePending`, unanswered questions read as expired, since no live prompt can answer them. */
export function readSessionDisk(paths: SessionPaths, id: string, { expirePending = true } = {}): SessionOnDisk {
  // A session without a file reads as an empty history of 0 bytes, whereas readSessionMeta returns
  // null for it.
  const text = readSessionText(paths, id) ?? '';
  const messages: Message[] = [];
  const byId = new Map<string, Interaction>();
  for (const entry of parseEntries(text)) {
    if (entry.type === 'message') messages.push(timedMessage(entry));
    // Entries come in file order, so a question and its later answer merge under one id and count
    // as one row.
    if (entry.type === 'interaction') mergeInteraction(byId, entry.interaction, entry.ts);
  }
  const interactions = [...byId.values()];
  for (const interaction of interactions) {
    // Changes the parsed object alone; the file still says pending.
    if (expirePending && interaction.status === 'pending') interaction.status = 'expired';
  }
  // Counts UTF-8 bytes, not characters: "é" adds 2.
  return { messages, interactions, ...navigationOf(messages, interactions), bytes: Buffer.byteLength(text) };
}

export function readSessionMessages(paths: SessionPaths, id: string): Message[] {
  return readSessionDisk(paths, id).messages;
}

/** Every message in the user's role, notices included. */
export function listUserMessages(paths: SessionPaths, id: string): { id: string; time: string; content: string }[] {
  return readSessionMessages(paths, id)
    .filter((message) => message.role === 'user')
    .map((message) => ({ id: message.id ?? '', time: message.meta?.timestamp ?? '', content: message.content ?? '' }));
}

export function readSessionMeta(paths: SessionPaths, id: string): SessionFileMeta | null {
  const sid = id.trim();
  const text = readSessionText(paths, sid);
  if (text === null) return null;

  const entries = parseEntries(text);
  // The file may vanish between the read and the probe; the row is then dated without a file time.
  const row = datedByFile(summarizeEntries(sid, entries), probe(sessionFile(paths, sid))?.mtime);
  const compactions = entries.filter((entry) => entry.type === 'compaction');
  // Folds the compactions in file order with the same function as replayEntries, so both arrive at
  // the same summary.
  const summary = compactions.reduce(summaryAfter, '');
  return {
    sid,
    title: row.title,
    channel: row.channel,
    startTime: row.startTime,
    lastTime: row.lastTime,
    messageCount: row.messageCount,
    turnCount: entries.filter((entry) => entry.type === 'message' && entry.message.role === 'user').length,
    summary,
    compactionCount: compactions.filter((entry) => entry.summary).length,
    hasSummary: summary.trim() !== '',
  };
}
