import { readSessionMeta } from '../../../agent/sessions/readers.ts';
import { sessionDisplayTitle } from '../../../agent/sessions/title.ts';
import type { SessionListItem } from '../../../common/session-summary.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { SessionApi } from '../session-api.ts';

const TASK_CHANNEL = 'task:';
const LOOKUP_ROWS = 9999;

export function listItem(api: SessionApi, row: SessionListItem, t: Translate) {
  const { id, title, channel, model, messageCount, lastTime, lastUserMessage } = row;
  const displayTitle = sessionDisplayTitle({ title, lastUserMessage, defaultTitle: t('session.defaultTitle') });
  const task = taskOf(api, channel);
  return {
    id,
    title,
    displayTitle,
    channel,
    model,
    messageCount,
    lastTime,
    lastUserMessage,
    ...task,
    ...activityOf(api, row),
  };
}

/** The current session, as it stands in memory. */
export function currentInfo(api: SessionApi, t: Translate) {
  const { id, session, model, meta, contextPct, busy } = api.getCurrent();
  const { title, channel, messages, summary } = session;
  const lastUserMessage = rowOf(api, id)?.lastUserMessage || session.lastUserMessageText();
  return {
    id,
    title,
    displayTitle: session.displayTitle(lastUserMessage, t('session.defaultTitle')),
    channel,
    model: model || session.model,
    messageCount: messages.length,
    turnCount: messages.filter(({ role }) => role === 'user').length,
    startTime: meta?.startTime ?? '',
    lastTime: meta?.lastTime ?? '',
    lastUserMessage,
    hasSummary: summary.trim() !== '',
    compactionCount: meta?.compactionCount ?? 0,
    contextPct,
    busy,
    ...taskOf(api, channel),
  };
}

/** Another session, as it stands on disk; null when there is none. */
export function storedInfo(api: SessionApi, id: string, t: Translate) {
  const row = rowOf(api, id);
  const meta = row && readSessionMeta(api.getPaths(), id);
  if (!row || !meta) return null;
  const { model, lastUserMessage } = row;
  const title = row.title || meta.title;
  const channel = row.channel || meta.channel;
  const { busy, status } = activityOf(api, row);
  return {
    id,
    title,
    displayTitle: sessionDisplayTitle({ title, lastUserMessage, defaultTitle: t('session.defaultTitle') }),
    channel,
    model,
    messageCount: meta.messageCount,
    turnCount: meta.turnCount,
    startTime: meta.startTime,
    lastTime: meta.lastTime,
    lastUserMessage,
    hasSummary: meta.hasSummary,
    compactionCount: meta.compactionCount,
    busy,
    status,
    ...taskOf(api, channel),
  };
}

function rowOf(api: SessionApi, id: string): SessionListItem | undefined {
  return api.listSummaries(LOOKUP_ROWS).find((row) => row.id === id);
}

function activityOf(api: SessionApi, row: SessionListItem): { status: string; busy: boolean } {
  const { status, busy = false } = api.enrichListItem?.(row) ?? {};
  return { status: status || (row.locked ? 'locked' : 'idle'), busy };
}

function taskOf(api: SessionApi, channel: string): { taskId: string; taskName: string } {
  const taskId = channel.startsWith(TASK_CHANNEL) ? channel.slice(TASK_CHANNEL.length) : '';
  return { taskId, taskName: (taskId && api.getTaskNames?.()[taskId]) || '' };
}
