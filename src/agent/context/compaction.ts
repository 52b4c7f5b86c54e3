import type { Config } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { type Message, systemMessage, userMessage } from '../../common/message/record.ts';
import { estimateTokens } from '../../common/token-count.ts';
import type { I18n, Translate } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { LLMClient } from '../../platform/llm/client.ts';
import { lines, paragraphs } from '../prompt/sections.ts';
import type { Session } from '../sessions/session.ts';
import { countedText } from './message-size.ts';

export const DEFAULT_CONTEXT_WINDOW = 256_000;
const DEFAULT_THRESHOLD = 0.75;
const DEFAULT_KEEP_RATIO = 0.1;
const MIN_KEEP = 1;
const PER_MESSAGE_CHARS = 4000;

export type CompactOutcome =
  | { status: 'done'; replaced: number }
  | { status: 'nothing' }
  | { status: 'failed'; error: string };

export interface CompactDeps {
  llm: Pick<LLMClient, 'gather'>;
  model: string;
  config: Config;
  contextWindow: number;
  i18n: I18n;
  logger?: Logger;
  signal?: AbortSignal;
}

export function shouldCompact(session: Session, config: Config, { contextWindow }: { contextWindow: number }): boolean {
  const threshold = config.memory.compactThreshold ?? DEFAULT_THRESHOLD;
  return session.usedContextTokens() > effectiveWindow(contextWindow, config) * threshold;
}

/** Folds the older messages into the session's running summary. Unless it is done, the session stays as it was. */
export async function compact(session: Session, deps: CompactDeps): Promise<CompactOutcome> {
  const { llm, model, config, logger, signal } = deps;
  const { t } = deps.i18n;
  const budget = effectiveWindow(deps.contextWindow, config) * (config.memory.keepRecentRatio ?? DEFAULT_KEEP_RATIO);
  const split = session.messages.length > MIN_KEEP + 2 ? splitIndex(session.messages, Math.max(0, budget)) : 0;
  if (split === 0) return { status: 'nothing' };

  const firstKeptId = session.messages[split]?.id;
  const request = summaryRequest(session.summary, session.messages.slice(0, split), t);
  let summary: string;
  try {
    summary = (await llm.gather({ model, messages: request, signal })).text.trim();
  } catch (error) {
    logger?.warn(EVENTS.memory.compress, { error: errorMessage(error), skipped: true });
    return { status: 'failed', error: errorMessage(error) };
  }
  if (!summary) return { status: 'failed', error: t('compaction.emptySummary') };

  // While the model wrote, messages may have been appended, or another compaction may have finished.
  const replaced = session.messages.findIndex(({ id }) => id === firstKeptId);
  if (replaced <= 0) return { status: 'nothing' };

  session.summary = summary;
  session.replaceRecent(session.messages.slice(replaced));
  session.addCompaction({ summary, replaced, replace: true });
  logger?.info(EVENTS.memory.compress, { replaced });
  return { status: 'done', replaced };
}

function effectiveWindow(contextWindow: number, config: Config): number {
  return contextWindow > 0 ? contextWindow : config.agent.contextWindow || DEFAULT_CONTEXT_WINDOW;
}

/** Where the kept messages begin, which providers require to be a user message; 0 when nothing can go. */
function splitIndex(messages: readonly Message[], budget: number): number {
  let tokens = 0;
  const lastTooOld = messages.findLastIndex((message, index) => {
    tokens += estimateTokens(countedText(message));
    return tokens > budget && messages.length - 1 - index >= MIN_KEEP;
  });
  return Math.max(
    0,
    messages.slice(0, lastTooOld + 2).findLastIndex(({ role }) => role === 'user'),
  );
}

function summaryRequest(priorSummary: string, older: readonly Message[], t: Translate): Message[] {
  const transcript = older.map((message) => {
    const names = message.role === 'assistant' && message.toolCalls?.map(({ name }) => name).join(',');
    const calls = names ? t('compaction.toolCalls', { names }) : '';
    return `${message.role}: ${(message.content ?? '').slice(0, PER_MESSAGE_CHARS)}${calls}`;
  });
  const body = paragraphs(
    priorSummary && lines(t('compaction.priorSummary'), priorSummary),
    lines(t('compaction.newHistory'), transcript.join('\n')),
  );
  return [systemMessage(t('compaction.systemPrompt')), userMessage(body)];
}
