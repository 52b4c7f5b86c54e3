import type { Interaction } from '../../common/interaction.ts';
import { isPlainObject } from '../../common/json.ts';
import type { LLMUsage } from '../../common/llm-usage.ts';
import type { Message } from '../../common/message/record.ts';
import {
  type EntryOf,
  mergeInteraction,
  metaModel,
  metaSourceApp,
  metaText,
  type SessionEntry,
  summaryAfter,
} from './entries.ts';
import { normalizeSessionTitle } from './title.ts';

const COUNTERS = ['promptTokens', 'completionTokens', 'totalTokens', 'cachedTokens'] as const;

export type UsageTotals = Record<(typeof COUNTERS)[number], number>;

/** The state of a session that its file restores. */
export class SessionRecord {
  model = '';
  /** The channel that created the session: "web", "cli", "task:<id>" and so on. */
  channel = '';
  /** The explicit title; empty when there is none. */
  title = '';
  /** The app that started the session. */
  sourceAppId = '';
  sourceAppTitle = '';
  /** The model's context. Compaction trims it; the file keeps everything. */
  messages: Message[] = [];
  /** Stands for the messages that compaction trimmed. */
  summary = '';
  usage: UsageTotals = { promptTokens: 0, completionTokens: 0, totalTokens: 0, cachedTokens: 0 };
  /** What the last model call measured; null after a compaction. */
  lastUsage: LLMUsage | null = null;
  /** The effective workspace. */
  workspaceRoot = '';
  /** This session's own workspace; empty means the global one. */
  workspaceOverride = '';
  /** Ids of the bound knowledge bases. */
  knowledge: string[] = [];
  /** Approvals and clarifications, kept for the history view and never sent to a model. */
  interactions = new Map<string, Interaction>();
}

/** Replays a file's entries over the given starting values. `history` is every message, trimmed or not. */
export function replayEntries(
  entries: readonly SessionEntry[],
  start: Pick<SessionRecord, 'model' | 'channel' | 'workspaceRoot'>,
): { record: SessionRecord; history: Message[] } {
  const record = Object.assign(new SessionRecord(), start);
  const history: Message[] = [];
  let trimmed = 0;
  for (const entry of entries) {
    switch (entry.type) {
      case 'meta':
        replayMeta(record, entry);
        break;
      case 'message':
        history.push(completed(entry, record.model));
        break;
      case 'interaction':
        mergeInteraction(record.interactions, entry.interaction, entry.ts);
        break;
      case 'compaction':
        record.summary = summaryAfter(record.summary, entry);
        record.lastUsage = null;
        trimmed = Math.min(history.length, trimmed + Math.max(0, entry.replaced || 0));
        break;
      case 'usage':
        countUsage(record, entry.usage);
        break;
    }
  }
  record.messages = history.slice(trimmed);
  return { record, history };
}

export function countUsage(record: SessionRecord, usage: LLMUsage): void {
  for (const counter of COUNTERS) record.usage[counter] += Number(usage[counter]) || 0;
  record.lastUsage = usage;
}

/** The entry's message with the time it was stored at, when it carries none of its own. */
export function timedMessage({ message, ts }: EntryOf<'message'>): Message {
  return message.meta?.timestamp || !ts ? message : { ...message, meta: { ...message.meta, timestamp: ts } };
}

/** An answer stored without its model was given by the model that the session ran on at that point. */
function completed(entry: EntryOf<'message'>, model: string): Message {
  const message = timedMessage(entry);
  if (message.role !== 'assistant' || metaText(message.meta, 'model').trim()) return message;
  return { ...message, meta: { ...message.meta, model } };
}

function replayMeta(record: SessionRecord, { key, value }: EntryOf<'meta'>): void {
  if (key === 'start') {
    record.model = metaText(value, 'model') || record.model;
    record.channel = metaText(value, 'channel') || record.channel;
    record.workspaceRoot = metaText(value, 'workspaceRoot') || record.workspaceRoot;
  } else if (key === 'title') {
    record.title = normalizeSessionTitle(metaText(value, 'title'));
  } else if (key === 'model') {
    record.model = metaModel(value) || record.model;
  } else if (key === 'workspace') {
    record.workspaceOverride = metaText(value, 'workspaceRoot');
    record.workspaceRoot = metaText(value, 'effective') || record.workspaceRoot;
  } else if (key === 'knowledge') {
    record.knowledge = isPlainObject(value) && Array.isArray(value.ids) ? value.ids.map(String) : [];
  } else if (key === 'sourceApp' && !record.sourceAppId) {
    ({ id: record.sourceAppId, title: record.sourceAppTitle } = metaSourceApp(value));
  }
}
