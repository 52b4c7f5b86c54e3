/*
 * Condenses the entries of a session into the one row that the index keeps for it.
 * `summarizeEntries` folds a whole list into an empty row, while `applyEntryToSummary` can also
 * advance an existing row by a single entry. Entries must come in the order they were written,
 * since some members keep the first value seen and others the last.
 */
import type { SessionSummary } from '../../common/session-summary.ts';
import { isActivity, metaModel, metaSourceApp, metaText, type SessionEntry, trimmedContent } from './entries.ts';
import { normalizeSessionTitle } from './title.ts';

/** A complete index row from whatever was stored for it; without a stored value, an empty one. */
export function summaryOf(id: string, stored?: { messageCount?: unknown }): SessionSummary {
  const text = (member: keyof SessionSummary) => metaText(stored, member);
  return {
    id,
    model: text('model'),
    channel: text('channel'),
    title: text('title'),
    messageCount: Number(stored?.messageCount) || 0,
    startTime: text('startTime'),
    lastTime: text('lastTime'),
    lastUserMessage: text('lastUserMessage'),
    workspaceRoot: text('workspaceRoot'),
    appId: text('appId'),
    appTitle: text('appTitle'),
  };
}

/** Folds one entry into an index row, in place, and returns the row. */
export function applyEntryToSummary(row: SessionSummary, entry: SessionEntry): SessionSummary {
  if (entry.ts) {
    // The first dated entry of any kind sets the start, but only activity moves `lastTime`.
    row.startTime ||= entry.ts;
    if (isActivity(entry)) row.lastTime = entry.ts;
  }
  if (entry.type === 'meta') applyMeta(row, entry.key, entry.value);
  if (entry.type === 'message') {
    row.messageCount++;
    // A blank message still counts, but the earlier text stays.
    if (entry.message.role === 'user') row.lastUserMessage = trimmedContent(entry.message) || row.lastUserMessage;
  }
  return row;
}

export function summarizeEntries(id: string, entries: readonly SessionEntry[]): SessionSummary {
  return entries.reduce(applyEntryToSummary, summaryOf(id));
}

/** A session without activity is dated by its file. */
export function datedByFile(row: SessionSummary, mtime: Date | undefined): SessionSummary {
  // `startTime` falls back on the `lastTime` just worked out, so a row with neither gets the
  // file's time for both.
  const lastTime = row.lastTime || (mtime?.toISOString() ?? '');
  return { ...row, lastTime, startTime: row.startTime || lastTime };
}

function applyMeta(row: SessionSummary, key: string, value: unknown): void {
  if (key === 'start' || key === 'model') row.model = metaModel(value) || row.model;
  if (key === 'start' || key === 'resume') {
    // The first channel stays, while the workspace follows the newest entry that names one.
    row.channel ||= metaText(value, 'channel');
    row.workspaceRoot = metaText(value, 'workspaceRoot') || row.workspaceRoot;
  } else if (key === 'workspace') {
    // `effective` goes first because `workspaceRoot` holds the override here, which is empty on a
    // return to the global workspace.
    row.workspaceRoot = metaText(value, 'effective') || metaText(value, 'workspaceRoot') || row.workspaceRoot;
  } else if (key === 'title') {
    // No fallback to the old title: an empty one clears it.
    row.title = normalizeSessionTitle(metaText(value, 'title'));
  } else if (key === 'sourceApp' && !row.appId) {
    ({ id: row.appId, title: row.appTitle } = metaSourceApp(value));
  }
}
