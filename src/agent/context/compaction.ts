import type { Config } from '../../common/config.ts';
import { errorMessage } from '../../common/errors.ts';
import { isUiOnly, type Message, systemMessage, userMessage } from '../../common/message/record.ts';
import { clip } from '../../common/shorten.ts';
import { estimateTokens } from '../../common/token-count.ts';
import { type I18n, tEnglish, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { LLMClient } from '../../platform/llm/client.ts';
import { LLMError } from '../../platform/llm/errors/llm-error.ts';
import { lines, paragraphs, section, takeSections } from '../prompt/sections.ts';
import { isQuestion } from '../sessions/entries.ts';
import type { Session } from '../sessions/session.ts';
import { estimatePromptTokens } from './breakdown.ts';
import { clipMiddle } from './clip-result.ts';
import { countedText } from './message-size.ts';

export const DEFAULT_CONTEXT_WINDOW = 256_000;
const DEFAULT_THRESHOLD = 0.75;
const DEFAULT_KEEP_RATIO = 0.1;
const MIN_KEEP = 1;
/** The share of the window that a question and all after it may fill and still be kept together. */
const LARGEST_KEPT = 0.4;
const PER_MESSAGE_CHARS = 4000;
const PER_CALL_CHARS = 1000;
/** The share of the window that one summary request fills with what is to be summarised. */
const SUMMARISED_AT_ONCE = 0.5;
/** In tokens. A model that refuses this much cannot be helped. */
const SMALLEST_PART = 500;
const CURRENT_REQUEST = 'current_request';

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
  /** Does without the model when it gives no summary, since the conversation cannot go on as it is. */
  force?: boolean;
}

export function shouldCompact(session: Session, config: Config, { contextWindow }: { contextWindow: number }): boolean {
  const threshold = config.memory.compactThreshold ?? DEFAULT_THRESHOLD;
  return session.usedContextTokens() > effectiveWindow(contextWindow, config) * threshold;
}

/** Folds the older messages into the session's running summary. Unless it is done, the session stays as it was. */
export async function compact(session: Session, deps: CompactDeps): Promise<CompactOutcome> {
  const { config, logger } = deps;
  const { t } = deps.i18n;
  const window = effectiveWindow(deps.contextWindow, config);
  // Pictures and some scripts take far more tokens than their estimate says, so a full context counts as measured.
  const isFull = shouldCompact(session, config, { contextWindow: window });
  const scale = isFull ? Math.min(1, session.estimatedTokens() / session.usedContextTokens()) : 1;
  const keepRatio = config.memory.keepRecentRatio ?? DEFAULT_KEEP_RATIO;
  const split = splitIndex(session.messages, window * scale * keepRatio, window * scale * LARGEST_KEPT);
  if (split === 0) return { status: 'nothing' };

  const firstKept = session.messages[split];
  const older = session.messages.slice(0, split);
  // What the agent is still working on must not depend on how well it was summarised.
  const asksAnew = session.messages.slice(split).some(isQuestion);
  const request = asksAnew ? '' : requestUnderWay(session.summary, older, window);
  const transcript = transcriptOf(older, t);
  let summary = '';
  let failure = t('compaction.emptySummary');
  try {
    summary = await summarize(session.summary, transcript, window * SUMMARISED_AT_ONCE, deps);
  } catch (error) {
    failure = errorMessage(error);
    logger?.warn(EVENTS.memory.compress, { error: failure, skipped: !deps.force });
  }
  if (!summary && deps.force && !deps.signal?.aborted) {
    summary = clipMiddle(paragraphs(session.summary, transcript.join('\n')), window, t);
  }
  if (!summary) return { status: 'failed', error: failure };

  // While the model wrote, messages may have been appended, or another compaction may have finished.
  const replaced = session.messages.findIndex(({ id }) => id === firstKept?.id);
  if (replaced <= 0) return { status: 'nothing' };

  session.summary = paragraphs(summary, request);
  session.replaceRecent(session.messages.slice(replaced));
  session.addCompaction({ summary: session.summary, replaced, replace: true });
  logger?.info(EVENTS.memory.compress, { replaced });
  return { status: 'done', replaced };
}

function effectiveWindow(contextWindow: number, config: Config): number {
  return contextWindow > 0 ? contextWindow : config.agent.contextWindow || DEFAULT_CONTEXT_WINDOW;
}

/**
 * Where the kept messages begin; 0 when nothing can go. As a rule that is a question, but within a turn that has grown
 * too long it is the beginning of a tool round.
 */
function splitIndex(messages: readonly Message[], budget: number, largest: number): number {
  let tokens = 0;
  const tokensFrom = messages.map(() => 0);
  for (let index = messages.length - 1; index >= 0; index--) {
    tokens += estimateTokens(countedText(messages[index]!));
    tokensFrom[index] = tokens;
  }
  const newest = messages.length - MIN_KEEP;
  const firstFitting = tokensFrom.findIndex((count, index) => count <= budget || index >= newest);
  const reachable = messages.slice(0, firstFitting + 1);
  const question = reachable.findLastIndex(({ role }) => role === 'user');
  if (question > 0 && (tokensFrom[question] ?? 0) <= largest) return question;
  const round = reachable.findLastIndex(
    ({ role }, index) => role === 'assistant' && messages[index - 1]?.role === 'tool',
  );
  return Math.max(0, question, round);
}

/** The user's last request in full, or nearly so when it is huge. */
function requestUnderWay(priorSummary: string, older: readonly Message[], window: number): string {
  const question = older.findLast(isQuestion);
  if (!question) return takeSections(priorSummary, CURRENT_REQUEST).sections.at(-1) ?? '';
  return section(CURRENT_REQUEST, clipMiddle(wordsOf(question), window, tEnglish));
}

/** What the model was given of a message. */
function wordsOf({ content, meta }: Message): string {
  return meta?.prompt || (content ?? '');
}

/** What is gone through of the user's words is gone for good, so they stand in full; the rest is clipped. */
function transcriptOf(messages: readonly Message[], t: Translate): string[] {
  return messages
    .filter((message) => !isUiOnly(message))
    .map((message) => {
      if (message.role === 'user') return `user: ${wordsOf(message)}`;
      const calls = message.role === 'assistant' ? (message.toolCalls ?? []) : [];
      const told = calls.map(
        ({ name, arguments: args }) => `${name} ${clip(JSON.stringify(args ?? {}), PER_CALL_CHARS)}`,
      );
      const called = told.length > 0 ? t('compaction.toolCalls', { calls: told.join('; ') }) : '';
      return `${message.role}: ${clipMiddle(message.content ?? '', PER_MESSAGE_CHARS, t)}${called}`;
    });
}

/** Has the model summarise the transcript, in as many steps as it takes for each to fit the model. */
async function summarize(prior: string, transcript: string[], room: number, deps: CompactDeps): Promise<string> {
  const { llm, model, signal } = deps;
  const { t } = deps.i18n;
  let summary = prior;
  for (const part of inParts(transcript, room)) {
    const body = paragraphs(
      summary && lines(t('compaction.priorSummary'), summary),
      lines(t('compaction.newHistory'), part.join('\n')),
    );
    const messages = [systemMessage(t('compaction.systemPrompt')), userMessage(body)];
    try {
      summary = (await llm.gather({ model, messages, signal })).text.trim();
    } catch (error) {
      const isTooLong = error instanceof LLMError && error.tooLong;
      if (!isTooLong || room < SMALLEST_PART) throw error;
      summary = await summarize(summary, part, room / 2, deps);
    }
    if (!summary) return '';
  }
  return summary;
}

/** Cuts the transcript into parts of at most `room` tokens, and an entry that is larger into pieces. */
function inParts(transcript: readonly string[], room: number): string[][] {
  const parts: string[][] = [[]];
  let tokens = 0;
  for (const entry of transcript) {
    const size = estimatePromptTokens(entry);
    const pieces = Math.ceil(size / room);
    const length = Math.ceil(entry.length / Math.max(1, pieces));
    for (let piece = 0; piece < pieces; piece++) {
      tokens += size / pieces;
      if (tokens > room && parts.at(-1)!.length > 0) {
        parts.push([]);
        tokens = size / pieces;
      }
      parts.at(-1)!.push(entry.slice(piece * length, (piece + 1) * length));
    }
  }
  return parts;
}
