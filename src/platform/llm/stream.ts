import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { errorMessage, isAbortError } from '../../common/errors.ts';
import { isUiOnly, type RequestMessage, userMessage } from '../../common/message/record.ts';
import { sanitizeToolSequence } from '../../common/message/tool-sequence.ts';
import type { Translate } from '../foundation/i18n/i18n.ts';
import { EVENTS } from '../foundation/log/events.ts';
import { expandHome } from '../foundation/paths.ts';
import { Adaptation } from './adaptation.ts';
import { modelApiMap, modelMaxOutput, modelReasoningMap } from './catalog/lookups.ts';
import { LLMError } from './errors/llm-error.ts';
import { downgradeImageMessages, messagesHaveImages } from './image-downgrade.ts';
import { openLessons } from './lessons.ts';
import type { ModelMessage } from './providers/adapter.ts';
import { pickEffort } from './reasoning.ts';
import { candidateModels, resolveModel, type ResolvedModel } from './resolve-model.ts';
import { createTracer } from './tracer.ts';
import { withShortCallIds } from './short-call-ids.ts';
import type { LLMChunk, LLMConfig, LLMLogger, LLMRequest } from './types.ts';
import { tellToolsInWords } from './without-tools.ts';

const MAX_RETRIES = 2;
/** The longest wait that a provider's "retry after" can ask for. */
const LONGEST_WAIT_MS = 60_000;
/** A shorter wait is over before anybody could read about it. */
const WORTH_TELLING_MS = 1000;

const backoffMs = (failedAttempt: number) => Math.min(8000, 300 * 2 ** failedAttempt) + Math.floor(Math.random() * 200);

const isRetriable = (error: unknown) => error instanceof LLMError && error.retriable;

interface Attempt {
  model: string;
  attempt: number;
}

interface BegunAnswer extends Attempt {
  /** The chunks up to the first that the model said something with. */
  opening: LLMChunk[];
  rest: AsyncGenerator<LLMChunk, void>;
  adaptation: Adaptation;
}

interface StreamSettings {
  config: LLMConfig;
  logger: LLMLogger;
  t: Translate;
  cacheRoot?: string;
}

/** Builds the client's `stream`. The `llm` and `agent` settings and the catalogue are read anew for every attempt. */
export function createStream({ config, logger, t, cacheRoot }: StreamSettings) {
  const trace = createTracer(config, logger);
  const workspace = expandHome(config.security?.workspaceRoot || process.cwd());
  const downgradeDir = join(workspace, 'uploads', 'downgraded');
  const lessons = openLessons(cacheRoot);

  function callAdapter(
    model: string,
    resolved: ResolvedModel,
    conversation: readonly ModelMessage[],
    request: LLMRequest,
    { adjustments, refusedTools, maxOutput }: Adaptation,
  ): AsyncGenerator<LLMChunk, void> {
    const { providerName, modelId, conf, fn } = resolved;
    const { signal, sessionId } = request;
    const effort = pickEffort(model, request.effort, {
      thinkingEffort: config.agent?.thinkingEffort,
      reasoningMap: modelReasoningMap(cacheRoot),
    });
    const thinking = config.agent?.thinking === 'on';
    const endpoint = { providerName, baseURL: conf.baseURL, apiKey: conf.apiKey, model: modelId };
    const offered = request.tools?.filter(({ name }) => !refusedTools.has(name));
    const tools = adjustments.has('noTools') ? undefined : offered;

    let messages = [...conversation];
    if (adjustments.has('noImages')) messages = downgradeImageMessages(messages, { dir: downgradeDir, t, logger });
    if (adjustments.has('noTools')) messages = tellToolsInWords(messages);
    if (adjustments.has('shortCallIds')) messages = messages.map(withShortCallIds);
    if (adjustments.has('noSystemRole')) messages = messages.map(asUserMessage);
    const fitted = { adjustments, maxOutput, messages, tools };
    return fn({ ...endpoint, ...fitted, signal, sessionId, thinking, effort, trace, t });
  }

  /** Logs a failed attempt. An abort is no failure, whatever its reason, and is thrown on instead. */
  function noteFailure(error: unknown, attempt: Attempt, produced: boolean, signal?: AbortSignal): void {
    if (isAbortError(error)) throw error;
    signal?.throwIfAborted();
    logger.warn(EVENTS.llm.error, { ...attempt, retriable: isRetriable(error), produced, error: errorMessage(error) });
  }

  /** Waits as long as the provider asks, or a little longer after each failure. */
  async function* waitAfter(error: unknown, attempt: number, signal?: AbortSignal): AsyncGenerator<LLMChunk, void> {
    const asked = error instanceof LLMError ? error.retryAfterMs : undefined;
    const ms = Math.min(asked ?? backoffMs(attempt), LONGEST_WAIT_MS);
    if (ms >= WORTH_TELLING_MS) {
      yield { type: 'notice', kind: 'wait', text: t('llm.waiting', { seconds: Math.ceil(ms / 1000) }) };
    }
    await delay(ms, undefined, { signal }).catch((aborted: unknown) => {
      signal?.throwIfAborted();
      throw aborted;
    });
  }

  /** Tries one model until it begins to answer, changing what its server refuses. */
  async function* beginWith(
    model: string,
    resolved: ResolvedModel,
    conversation: readonly ModelMessage[],
    request: LLMRequest,
  ): AsyncGenerator<LLMChunk, BegunAnswer> {
    const limitsOutput = resolved.type === 'anthropic';
    const known = limitsOutput ? modelMaxOutput(model, cacheRoot) : 0;
    const adaptation = new Adaptation(lessons, model, resolved.conf.baseURL ?? '', known);
    const tools = request.tools?.map(({ name }) => name) ?? [];
    const refused = { hasImages: messagesHaveImages(conversation), tools, limitsOutput };
    for (let attempt = 0; ;) {
      logger.info(EVENTS.llm.request, { model, attempt });
      try {
        const chunks = callAdapter(model, resolved, conversation, request, adaptation);
        const opening = await readOpening(chunks);
        const { adjustments: learned, refusedTools } = adaptation.settle();
        if (refusedTools.length > 0) {
          const text = t('llm.refusedTools', { model, names: refusedTools.join(', ') });
          opening.unshift({ type: 'notice', kind: 'info', text });
        }
        if (learned.includes('noImages')) logger.info(EVENTS.llm.imageDowngrade, { model });
        if (learned.includes('noTools')) {
          opening.unshift({ type: 'notice', kind: 'info', text: t('llm.withoutTools', { model }) });
        }
        return { model, attempt, opening, rest: chunks, adaptation };
      } catch (error) {
        noteFailure(error, { model, attempt }, false, request.signal);
        const failure = adaptation.answerTo(error, { ...refused, isLastAttempt: attempt === MAX_RETRIES });
        if (failure === null) continue;
        if (!isRetriable(failure) || attempt === MAX_RETRIES) throw failure;
        logger.info(EVENTS.llm.retry, { model, attempt });
        yield* waitAfter(failure, attempt, request.signal);
        attempt++;
      }
    }
  }

  /** Tries the candidates until one begins to answer. Later there is no retry: it would not continue what was said. */
  async function* beginAnswer(request: LLMRequest): AsyncGenerator<LLMChunk, BegunAnswer> {
    const conversation = sanitizeToolSequence(request.messages)
      .filter((message) => !isUiOnly(message))
      .filter(saysSomething)
      .map(wellFormed);

    let lastError: unknown = new Error('LLM 调用失败');
    for (const model of candidateModels(config, request)) {
      try {
        const resolved = resolveModel(config, model, modelApiMap(cacheRoot));
        return yield* beginWith(model, resolved, conversation, request);
      } catch (error) {
        if (isAbortError(error)) throw error;
        request.signal?.throwIfAborted();
        lastError = error;
        // The conversation can be shortened, and is then better served by the model that was meant.
        if (error instanceof LLMError && error.tooLong) break;
      }
    }
    throw lastError;
  }

  return async function* stream(request: LLMRequest): AsyncGenerator<LLMChunk, void> {
    const { opening, rest, adaptation, ...attempt } = yield* beginAnswer(request);
    try {
      for (const chunk of opening) {
        adaptation.noteTaken(chunk);
        yield chunk;
      }
      for await (const chunk of rest) {
        adaptation.noteTaken(chunk);
        yield chunk;
      }
      logger.info(EVENTS.llm.response, { model: attempt.model });
    } catch (error) {
      noteFailure(error, attempt, true, request.signal);
      throw error;
    } finally {
      // Closes the connection of a consumer that left early.
      await rest.return();
    }
  };
}

/** Reads until the model says something. Usage alone is no beginning: an overloaded provider may yet refuse. */
async function readOpening(chunks: AsyncGenerator<LLMChunk, void>): Promise<LLMChunk[]> {
  const opening: LLMChunk[] = [];
  for (;;) {
    const { done, value } = await chunks.next();
    if (done) return opening;
    opening.push(value);
    if (value.type !== 'usage') return opening;
  }
}

/** Servers refuse an answer without text and calls, and old sessions may hold some. */
function saysSomething(message: ModelMessage): boolean {
  return message.role !== 'assistant' || Boolean(message.toolCalls?.length) || message.content.trim() !== '';
}

function asUserMessage(message: ModelMessage): ModelMessage {
  return message.role === 'system' ? userMessage(message.content) : message;
}

/** Clipping a text can halve a surrogate pair, and providers reject a request that carries the half. */
function wellFormed<M extends RequestMessage>(message: M): M {
  const { content } = message;
  return typeof content !== 'string' || content.isWellFormed()
    ? message
    : { ...message, content: content.toWellFormed() };
}
