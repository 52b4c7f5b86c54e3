import { existsSync, readFileSync } from 'node:fs';
import type { Interaction, InteractionPatch } from '../../common/interaction.ts';
import type { LLMUsage } from '../../common/llm-usage.ts';
import type { Message } from '../../common/message/record.ts';
import { isRecord, jsonLine } from '../../common/json.ts';
import { isValidSessionId, sessionFile, type SessionPaths } from './files.ts';

/** What each meta entry is written with. Readers trust none of it: see `metaText`. */
export interface MetaValues {
  start: { model: string; workspaceRoot: string; channel: string };
  resume: MetaValues['start'];
  model: { model: string };
  workspace: { workspaceRoot: string; effective: string };
  knowledge: { ids: string[] };
  sourceApp: { id: string; title: string };
  title: { title: string };
  branch: { from: string; messageId: string };
}

/** The first write of an id is the whole request; later ones carry only what has changed. */
export type InteractionWrite = Interaction | (Partial<InteractionPatch> & { id: string; ts?: string });

export interface Compaction {
  summary: string;
  /** How many messages the summary stands for. */
  replaced: number;
  /** Whether the summary replaces the earlier one instead of continuing it. */
  replace: boolean;
}

export type EntryBody =
  | { type: 'meta'; key: string; value: unknown }
  | { type: 'message'; message: Message }
  | { type: 'interaction'; interaction: InteractionWrite }
  | ({ type: 'compaction' } & Partial<Compaction>)
  | { type: 'usage'; usage: LLMUsage };

/** One line of a session file. */
export type SessionEntry = EntryBody & { ts?: string };
export type EntryOf<Type extends SessionEntry['type']> = Extract<SessionEntry, { type: Type }>;

/** The text of a session file; null for an invalid id or a missing file. */
export function readSessionText(paths: SessionPaths, id: string): string | null {
  if (!isValidSessionId(id)) return null;
  const file = sessionFile(paths, id);
  return existsSync(file) ? readFileSync(file, 'utf8') : null;
}

/** The entries of a session file. A damaged line costs only itself; entries of unknown types pass through. */
export function parseEntries(text: string): SessionEntry[] {
  const entries: SessionEntry[] = [];
  for (const line of text.split('\n')) {
    if (!line) continue;
    try {
      const entry: unknown = JSON.parse(line);
      if (isEntry(entry)) entries.push(entry);
    } catch {
      // What a crash or a full disk left of an entry.
    }
  }
  return entries;
}

function isEntry(value: unknown): value is SessionEntry {
  if (!isRecord(value)) return false;
  switch (value.type) {
    case 'message':
      return isRecord(value.message) && Boolean(value.message.role);
    case 'interaction':
      return isRecord(value.interaction) && Boolean(value.interaction.id);
    case 'usage':
      return isRecord(value.usage);
    default:
      return true;
  }
}

export function entryLine(entry: SessionEntry): string {
  return jsonLine(entry);
}

export function isActivity({ type }: SessionEntry): boolean {
  return type === 'message' || type === 'compaction' || type === 'usage';
}

/** A text member of a stored value; '' when it is missing or of another type. */
export function metaText(value: unknown, member: string): string {
  const text = isRecord(value) ? value[member] : '';
  return typeof text === 'string' ? text : '';
}

/** Older files store the bare model id in place of a record. */
export function metaModel(value: unknown): string {
  return typeof value === 'string' ? value : metaText(value, 'model');
}

export function metaSourceApp(value: unknown): MetaValues['sourceApp'] {
  const id = metaText(value, 'id').trim();
  return { id, title: id && (metaText(value, 'title').trim() || id) };
}

export function summaryAfter(previous: string, { summary, replace }: Partial<Compaction>): string {
  return replace ? (summary ?? '') : [previous, summary].filter(Boolean).join('\n');
}

/** Merges a patch into the record of its id; later fields win. */
export function mergeInteraction(
  interactions: Map<string, Interaction>,
  patch: InteractionWrite,
  ts: string | undefined,
): Interaction {
  const earlier = interactions.get(patch.id);
  const merged = { ...earlier, ...patch, ts: ts || patch.ts || earlier?.ts || '' } as Interaction;
  interactions.set(patch.id, merged);
  return merged;
}

/** A message's text, trimmed. */
export function trimmedContent({ content }: Message): string {
  return typeof content === 'string' ? content.trim() : '';
}

/** Whether the user typed this: notices from sub-agents and other sessions arrive as user messages with a `source`. */
export function isQuestion(message: Message): boolean {
  return message.role === 'user' && !message.meta?.source;
}
