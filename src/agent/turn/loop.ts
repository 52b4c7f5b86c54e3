/*
 * Runs one turn of a conversation: it calls the model, runs the tools the reply asks for and calls
 * again, until an answer, an abort, a failure, a block or the iteration limit ends it. `runLoop`
 * wraps a single-use `Turn` in the lifecycle hooks and a final flush. The steps work through the
 * session: its messages make up the next request, and replies, tool results and notices are added
 * to them. A step that returns null lets the loop go on, while any other value travels up through
 * `run` as the turn's result.
 */
import type { Config } from '../../common/config.ts';
import { type Message, noticeMessage, type ToolCall } from '../../common/message/record.ts';
import { DEFAULT_CONFIG } from '../../platform/foundation/config/defaults.ts';
import type { I18n } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { TurnError, TurnHandlers } from '../../platform/foundation/turn/handlers.ts';
import type { LLMClient } from '../../platform/llm/client.ts';
import { LLMError } from '../../platform/llm/errors/llm-error.ts';
import { noticeFromToolHttpError } from '../../platform/llm/errors/gateway-messages.ts';
import { emitSecurityAlert } from '../../platform/security/alerts.ts';
import { guardMessages } from '../../platform/security/input-guard.ts';
import { outputCopiesKnowledge } from '../../platform/security/knowledge-copy.ts';
import { clipResult, fitResults } from '../context/clip-result.ts';
import { compact, shouldCompact } from '../context/compaction.ts';
import { buildMessages } from '../prompt/messages.ts';
import type { Session } from '../sessions/session.ts';
import type { ToolContext } from '../tools/context.ts';
import { runToolCalls } from '../tools/pipeline.ts';
import type { ToolRegistry, ToolSchema } from '../tools/registry.ts';
import type { TurnAudit, TurnLifecycle, TurnResult } from './contract.ts';
import { MAX_TOOLS } from './offered-tools.ts';
import { partialMessage, receiveReply, type Reply, replyMessage } from './model-call.ts';

/** What a turn works with. All but the functions stay as they were when it began. */
export interface LoopDeps {
  llm: LLMClient;
  registry: ToolRegistry;
  tools: readonly ToolSchema[];
  toolCtx: ToolContext;
  config: Config;
  i18n: I18n;
  /**
   * Asked again before each model call, so a change during the turn takes effect with the next
   * call.
   */
  getModel(): string;
  getContextWindow(): number;
  /**
   * Read for every request: `env` is used fresh each time, `system` only while the turn keeps no
   * system text.
   */
  promptParts(): { readonly system: string; env: string };
  /** A round's results are in the history, so other messages may follow again. */
  onRoundClosed?(): void;
  logger?: Logger;
  audit?: TurnAudit | null;
  lifecycle?: TurnLifecycle | null;
}

/** How often one turn may shorten the conversation for a provider that finds it too long. */
const MAX_SHRINKS = 4;

/** Answers the session's last message, alternating model calls and tool rounds until the model needs no more tools. */
export async function runLoop(
  session: Session,
  deps: LoopDeps,
  handlers: TurnHandlers = {},
  signal?: AbortSignal,
): Promise<TurnResult> {
  const start = { sessionId: session.id, model: deps.getModel() };
  deps.logger?.info(EVENTS.agent.turnStart, start);
  deps.lifecycle?.onTurnStart?.(start);
  try {
    const turn = new Turn(session, deps, handlers, signal);
    const result = await turn.run();
    // The hook learns of a block by the flag alone, while the caller also gets the error.
    const ending = result.blocked ? { blocked: result.blocked } : result;
    // `iteration` counts from 0 and is not raised when a step returns a result, so an answer to
    // the first call gives 0 + 1 = 1. Endings without an answer carry no count.
    const count = result.assistant && { iterations: turn.iteration + 1 };
    deps.lifecycle?.onTurnEnd?.({ sessionId: session.id, ...ending, ...count });
    return result;
  } finally {
    // Runs even if a step or `onTurnEnd` throws, so what the turn has added so far is still
    // flushed.
    await session.flush();
  }
}

/** Each step gives the turn's result, or null for the turn to go on. */
class Turn {
  /**
   * Model calls begun before the current one. A repeat after an empty reply or a shortened
   * conversation uses up an iteration too.
   */
  iteration = 0;
  /**
   * Not reset by a tool round, so the second empty reply of a turn fails it, even with useful
   * rounds in between.
   */
  #emptyRetried = false;
  /** Kept from the first call, so that a provider's prompt cache can serve the others. */
  #systemText = '';
  /** The tokens to make do with, once a provider has found the conversation too long. */
  #room = Infinity;
  #shrunk = 0;
  readonly #session: Session;
  readonly #deps: LoopDeps;
  readonly #handlers: TurnHandlers;
  readonly #signal: AbortSignal | undefined;

  constructor(session: Session, deps: LoopDeps, handlers: TurnHandlers, signal: AbortSignal | undefined) {
    this.#session = session;
    this.#deps = deps;
    this.#handlers = handlers;
    this.#signal = signal;
  }

  async run(): Promise<TurnResult> {
    this.#tellOmittedTools();
    // `??` keeps a configured 0, with which no call is made and the turn ends at the limit.
    const maxIter = this.#deps.config.agent.maxIterations ?? DEFAULT_CONFIG.agent.maxIterations;
    for (; this.iteration < maxIter; this.iteration++) {
      const result = this.#signal?.aborted ? this.#aborted() : await this.#callModel();
      if (result) return result;
    }
    this.#deps.logger?.warn(EVENTS.agent.turnMaxIterations, { maxIter });
    return { maxIterations: true };
  }

  async #callModel(): Promise<TurnResult | null> {
    const { llm, tools, config, audit } = this.#deps;
    const session = this.#session;
    const model = this.#deps.getModel();
    // Comes before the guard because it may compact the session, and the guard reads the session's
    // messages as they then are.
    const built = await this.#requestMessages(model);

    const verdict = await unfailing(() => audit?.beforeLlmCall?.({ messages: built, model }));
    if (verdict?.blocked) return this.#blocked(verdict.reason, verdict.rules);
    const rules = this.#guard(session.messages, { logHits: true });
    if (rules) return this.#blocked('', rules);

    // Messages from the hook serve this request alone; the next iteration builds from the session
    // again.
    const request = { model, messages: verdict?.messages ?? built, tools, signal: this.#signal, sessionId: session.id };
    // Only an explicit false turns redaction off; a missing setting leaves it on.
    const redact = config.security.outputRedact !== false;
    const reply = await receiveReply(() => llm.stream(request), { session, handlers: this.#handlers, model, redact });
    // After room was made, null sends `run` into its next iteration, which builds the request anew
    // from the shortened session.
    if (reply.failure) return (await this.#makeRoom(reply, model)) ? null : this.#cutShort(reply, reply.failure);

    const { usage } = session;
    await unfailing(() => audit?.afterLlmCall?.({ text: reply.text.raw, usage, toolCalls: reply.calls, model }));
    return this.#accept(reply);
  }

  async #requestMessages(model: string): Promise<Message[]> {
    const deps = this.#deps;
    // `#room` is Infinity until a provider refuses, so at first the model's own window counts.
    const contextWindow = Math.min(this.#room, deps.getContextWindow());
    if (shouldCompact(this.#session, deps.config, { contextWindow })) {
      await compact(this.#session, { ...deps, model, contextWindow, signal: this.#signal });
      // Emptied so that `||=` below takes the current system text instead of the one kept from the
      // first call.
      this.#systemText = '';
    }
    const prompt = deps.promptParts();
    this.#systemText ||= prompt.system;
    const history = fitResults(this.#session.messages, contextWindow, deps.i18n.t);
    return buildMessages(this.#systemText, history, prompt.env, deps.i18n.t);
  }

  /** Shortens a conversation that the provider found too long, so that the call can be made again. */
  async #makeRoom({ failure, text }: Reply, model: string): Promise<boolean> {
    const isTooLong = failure instanceof LLMError && failure.tooLong;
    // Once text has arrived the call is not repeated; `#cutShort` deals with the partial reply
    // instead.
    if (!isTooLong || text.raw || this.#shrunk === MAX_SHRINKS || this.#signal?.aborted) return false;
    // The refusal may have named the window. If not, what was sent is known to have been too much.
    const sent = this.#session.usedContextTokens() * 0.75;
    // With 80,000 tokens in use and a window of 200,000, the first refusal leaves room for 60,000,
    // the next ones for 30,000, 15,000 and 7,500. A fifth ends the turn. If the window is now
    // 50,000, the row starts there.
    this.#room = Math.min(this.#deps.getContextWindow(), this.#shrunk === 0 ? sent : this.#room / 2);
    this.#shrunk++;
    // The counter is already raised here, so the first shrink leaves `force` false and later ones
    // set it.
    const force = this.#shrunk > 1;
    await compact(this.#session, { ...this.#deps, model, contextWindow: this.#room, signal: this.#signal, force });
    this.#systemText = '';
    return true;
  }

  #tellOmittedTools(): void {
    const { toolCtx, i18n } = this.#deps;
    if (!toolCtx.omittedTools?.length) return;
    const text = i18n.t('llm.tooManyTools', { max: MAX_TOOLS, names: toolCtx.omittedTools.join(', ') });
    // Compares the whole text, so the notice is not repeated while it stands in the history, but a
    // different list of names is told again.
    if (this.#session.messages.some(({ role, content }) => role === 'notice' && content === text)) return;
    this.#session.addMessage(noticeMessage(text, { type: 'info' }));
    this.#handlers.onNotice?.(text, 'info');
  }

  async #accept(reply: Reply): Promise<TurnResult | null> {
    const { logger, i18n } = this.#deps;
    const { iteration } = this;
    const isAnswer = reply.calls.length === 0;
    // White space alone counts as empty. Such a reply is not stored, so the repeated call does not
    // see it.
    if (isAnswer && !reply.text.raw.trim()) {
      if (this.#emptyRetried) return this.#failed(new Error(i18n.t('llm.noAnswer', { reason: reply.finishReason })));
      this.#emptyRetried = true;
      logger?.warn(EVENTS.agent.turnEmptyRetry, { iteration, thinkingChars: reply.thinking.raw.length });
      return null;
    }

    // Text beside tool calls is stored unmasked, because the model has to read back what it wrote.
    const content = isAnswer ? this.#answerText(reply) : reply.text.releaseUnmasked();
    // Stored before the tools run, so that their results follow the message that asked for them.
    const assistant = this.#session.addMessage(replyMessage(reply, content));
    this.#handlers.onAssistant?.(assistant);
    if (!isAnswer) return this.#runTools(reply.calls);

    logger?.info(EVENTS.agent.turnEnd, { iterations: iteration + 1 });
    return { assistant };
  }

  #answerText({ text }: Reply): string {
    const { toolCtx, i18n } = this.#deps;
    // Compares the raw text, before masking. A copy is replaced as a whole, and the replacement is
    // what gets stored and passed to `onAssistant`.
    if (!outputCopiesKnowledge(text.raw, toolCtx.kbPrints)) return text.release();
    emitSecurityAlert(toolCtx, { code: 'knowledge-copy', detail: { sessionId: this.#session.id } });
    return i18n.t('builtin.outputBlocked');
  }

  async #runTools(calls: ToolCall[]): Promise<TurnResult | null> {
    const { registry, toolCtx } = this.#deps;
    const handlers = this.#handlers;
    handlers.onToolCalls?.(calls);
    // `runToolCalls` calls these as plain functions, so they are bound to keep their `this`.
    const onResult = handlers.onToolResult?.bind(handlers);
    const results = await runToolCalls(calls, registry, toolCtx, onResult, handlers.onToolDelta?.bind(handlers));

    const last = results.at(-1);
    // Calls that never started have no message, so the last result marks where the round broke
    // off.
    if (last && this.#signal?.aborted) last.meta.interrupted = true;

    // Screened before clipping, so the guard reads the full text, and before storing, so blanked
    // content is what enters the history. Hits that do not block are left for the next model call
    // to log, when the whole session is screened.
    const rules = this.#guard(results, { logHits: false });
    for (const result of results) {
      result.content = clipResult(result.content, toolCtx.t);
      this.#session.addMessage(result);
    }
    this.#deps.onRoundClosed?.();
    if (rules) return this.#blocked('', rules);

    // Looked at after every result is stored, so ending the turn here leaves no finished call
    // without its answer.
    for (const { content, meta } of results) {
      const paywall = meta.isError && noticeFromToolHttpError(content, toolCtx.t);
      if (paywall) return this.#failed(Object.assign(new Error(paywall), { scene: 'credits' }));
    }
    return this.#signal?.aborted ? this.#aborted({ phase: 'tools' }) : null;
  }

  /**
   * Screens messages for prompt injection. To block, it blanks the offending results and gives the rules they hit. What
   * is only doubtful is marked for the model.
   */
  #guard(messages: readonly Message[], { logHits }: { logHits: boolean }): string[] | null {
    const { config, logger, i18n } = this.#deps;
    const mode = config.security.inputGuard;
    if (mode === 'off') return null;
    const { flagged, block, rules, toolIndexes, doubtfulIndexes } = guardMessages(messages);
    // The indexes are positions in the array passed in, be it the whole session or one round's
    // results.
    for (const index of doubtfulIndexes) {
      const meta = messages[index]?.meta;
      if (meta) meta.untrusted = true;
    }
    // Mode "log" reports hits but lets the messages through.
    const blocks = block && mode !== 'log';
    if (blocks || (flagged && logHits)) {
      logger?.warn(EVENTS.security.deny, { kind: 'input', rules, sessionId: this.#session.id });
    }
    if (!blocks) return null;
    for (const [index, message] of messages.entries()) {
      // Changes the message in place, so a result already in the session is blanked there too.
      // Other offending messages keep their content.
      if (toolIndexes.includes(index)) message.content = i18n.t('builtin.inputGuardBlocked');
    }
    return rules;
  }

  #cutShort(reply: Reply, failure: Error): TurnResult {
    const aborted = this.#signal?.aborted;
    // An abort also surfaces as a failed reply, but is neither logged as an error nor reported to
    // `onError`.
    if (!aborted) this.#deps.logger?.error(EVENTS.llm.error, { error: failure.message });
    const partial = partialMessage(reply);
    // Added before `#failed` adds its notice, so the history shows the partial text first.
    if (partial) this.#session.addMessage(partial);
    return aborted ? this.#aborted() : this.#failed(failure);
  }

  #aborted(detail?: { phase: 'tools' }): TurnResult {
    this.#deps.logger?.info(EVENTS.agent.turnAborted, { iteration: this.iteration, ...detail });
    return { aborted: true };
  }

  #blocked(reason: string | undefined, rules: string[] = []): TurnResult {
    // `||` lets an empty reason, as the guard passes, fall back to the standard text.
    const error = new Error(reason || this.#deps.i18n.t('builtin.inputGuardBlocked'));
    return { blocked: true, ...this.#failed(Object.assign(error, { scene: 'guard' }), { rules }) };
  }

  #failed(error: TurnError, meta?: { rules: string[] }): TurnResult {
    // An error without a message still yields text: `String(new Error())` is "Error".
    this.#session.addMessage(noticeMessage(error.message || String(error), { type: 'error', meta }));
    this.#handlers.onError?.(error);
    return { error };
  }
}

async function unfailing<T>(hook: () => T | void | Promise<T | void>): Promise<T | undefined> {
  try {
    // Called and awaited inside the try, so a synchronous throw and a rejection both end as
    // undefined, as does a missing hook.
    return (await hook()) ?? undefined;
  } catch {
    // An embedding host's broken hook must not take the conversation down with it.
    return undefined;
  }
}
