/*
 * Runs a harness's turns and decides what enters the session's message list, and when. A turn
 * prepares the session, stores the question, runs the model loop on it, then records citations and
 * perhaps starts filling in a title. The shared `currentConfirm` ties the functions together: it
 * marks the harness as busy, carries questions asked from outside the loop, and tells an injected
 * message whether it may have to wait. Waiting messages enter the session when a round closes or,
 * at the latest, when the turn ends.
 */
import { withLeadNotes } from '../../agent/prompt/messages.ts';
import { createToolContext } from '../../agent/tools/context.ts';
import type { TurnResult } from '../../agent/turn/contract.ts';
import { type LoopDeps, runLoop } from '../../agent/turn/loop.ts';
import { offeredTools } from '../../agent/turn/offered-tools.ts';
import { assistantMessage, type UserMessage, userMessage } from '../../common/message/record.ts';
import { oneAtATime } from '../../platform/foundation/one-at-a-time.ts';
import type { Confirm, TurnHandlers } from '../../platform/foundation/turn/handlers.ts';
import { ensureDailyModelCatalog } from '../../platform/llm/catalog/refresh.ts';
import { fillEmptyTitleIfNeeded, recordCitations } from './after-turn.ts';
import type { AgentHarness, TurnOptions } from './contract.ts';
import { createInstructionQuestions } from './instruction-questions.ts';
import type { HarnessOptions } from './options.ts';
import type { PromptSource } from './prompt-source.ts';
import { createSessionReset } from './session-reset.ts';
import type { SkillShelf } from './skill-shelf.ts';

interface TurnSources {
  prompts: Pick<PromptSource, 'promptParts' | 'withheld'>;
  shelf: Pick<SkillShelf, 'onTurnStart'>;
}

/** Runs a harness's turns, one at a time. */
export function createTurns(harness: AgentHarness, options: HarnessOptions, { prompts, shelf }: TurnSources) {
  const { paths, logger, hooks, audit, lifecycle, subagentBrief, channel = 'cli' } = options;
  // An omitted channel counts as 'cli', so it gets the session reset too; other channels never do.
  const maybeResetSession = channel === 'cli' ? createSessionReset(harness) : undefined;
  /** Messages that arrived between a round's tool calls and their results, where they would break the pairing. */
  const held: UserMessage[] = [];
  /** Set exactly while a turn runs. */
  let currentConfirm: Confirm | null = null;
  // Carries an aborted turn over to the next one, whose question is then marked as interrupted. It
  // is cleared once that question has been dealt with.
  let interruptFollowup = false;
  const askAboutInstructions = createInstructionQuestions(harness);

  function assertIdle(): void {
    if (currentConfirm) throw new Error(harness.i18n.t('harness.busy', { phase: 'turn' }));
  }

  // Nothing is awaited before the loop starts: callers count on the question being stored when this call returns.
  async function runTurn(
    userText: string,
    handlers: TurnHandlers = {},
    signal?: AbortSignal,
    turnOptions: TurnOptions = {},
  ): Promise<TurnResult> {
    // Throws before the `try`, so a refused call never reaches the `finally` that would clear the
    // running turn's state.
    assertIdle();
    // A turn and its parallel sub-agents ask in order, so that a yes can only answer the question that is showing.
    const inLine = oneAtATime();
    const confirm: Confirm = (question, asked) =>
      inLine(() => {
        // While the question waited its turn, whoever asked it may have been stopped.
        const moot = currentConfirm !== confirm || signal?.aborted || asked?.signal?.aborted;
        // A moot question, a missing handler and a handler without an answer all count as no.
        return !moot && (handlers.confirm?.(question, asked) ?? false);
      });
    // No await lies between the idle check and this line, so two calls cannot both get through.
    currentConfirm = confirm;
    const killChildren = () => harness.supervisor.dispose();
    // An already aborted signal fires no further event, so the listener alone would miss it.
    if (signal?.aborted) killChildren();
    signal?.addEventListener('abort', killChildren);
    try {
      if (!subagentBrief && !options.frozenConfig) catchUp(handlers);
      shelf.onTurnStart();
      maybeResetSession?.();
      harness.session.reconcile();
      // With `reuseLastUser` the loop answers the message already stored, and `userText` is not
      // added.
      if (!turnOptions.reuseLastUser) appendQuestion(userText, turnOptions);
      interruptFollowup = false;
      const asksUser = !subagentBrief && !turnOptions.userMeta?.source;
      // Comes after the question is stored, so this wait does not break what callers count on.
      // Sub-agents and turns whose metadata names a source skip it.
      if (asksUser) await askAboutInstructions(prompts.withheld(), confirm, signal);

      const result = await runLoop(harness.session, loopDeps(handlers, confirm, signal), handlers, signal);
      await conclude(result, handlers);
      return result;
    } finally {
      signal?.removeEventListener('abort', killChildren);
      currentConfirm = null;
      // Catches messages still held when the loop throws or stops before its round closes.
      releaseHeld();
    }
  }

  /** Follows the configuration file, and once a day the providers' model lists. */
  function catchUp(handlers: TurnHandlers): void {
    // The refresh is not awaited, so a slow provider cannot delay the turn.
    if (options.catalogRefresh !== false) {
      ensureDailyModelCatalog(harness.config, { cacheRoot: paths.cache, configPath: paths.config })
        .then((result) => 'refreshed' in result && hooks?.onModelCatalogRefreshed?.(result))
        // Yesterday's catalogue serves until the next attempt.
        .catch(() => {});
    }
    // A configuration error is reported to the handler but does not stop the turn.
    const { error } = harness.reloadConfig();
    if (error) handlers.onError?.(new Error(error));
  }

  function appendQuestion(text: string, { messageId, userMeta, modelPrompt, onUserMessage }: TurnOptions): void {
    const { session } = harness;
    const { t } = harness.i18n;
    // A last message from the user means the earlier question got no answer. The placeholder keeps
    // two user messages from standing in a row.
    if (session.messages.at(-1)?.role === 'user') {
      session.addMessage(assistantMessage(t('harness.interruptedPlaceholder'), [], { meta: { interrupted: true } }));
    }
    const meta = { ...userMeta, ...(interruptFollowup && { interrupted: true }) };
    // A blank `modelPrompt` falls back to the text. The session keeps what the user wrote as the
    // message, and the model's wording goes into `meta.prompt` only if it differs.
    const prompt = withLeadNotes(modelPrompt?.trim() || text, meta, t);
    const record = { ...(messageId && { id: messageId }), meta: prompt === text ? meta : { ...meta, prompt } };
    const message = session.addMessage(userMessage(text, record));
    onUserMessage?.(message);
  }

  // Called after `catchUp`, so `llm` and `config` are read after the reload and stay fixed for
  // this turn. The getters read the harness anew at each call.
  function loopDeps(handlers: TurnHandlers, confirm: Confirm, signal: AbortSignal | undefined): LoopDeps {
    const { llm, registry, config, i18n, security, session } = harness;
    const { offered, omitted } = offeredTools(registry.schemas(), session.messages);
    const toolCtx = createToolContext({
      security,
      logger,
      signal,
      confirm,
      clarify: handlers.clarify?.bind(handlers),
      i18n,
      llm,
      getConfig: () => harness.config,
      getPaths: () => paths,
      resolveMissingPath: hooks?.resolveMissingPath,
      messaging: hooks?.messaging,
      sessionId: session.id,
      channel: session.channel || channel,
      audit,
      kbPrints: [],
      omittedTools: omitted,
    });
    return {
      llm,
      registry,
      tools: offered,
      toolCtx,
      config,
      i18n,
      getModel: () => harness.model,
      getContextWindow: harness.resolveContextWindow,
      promptParts: prompts.promptParts,
      onRoundClosed: releaseHeld,
      logger,
      audit,
      lifecycle,
    };
  }

  // Citations are recorded for aborted and failed turns too, as long as the loop returns. A title
  // is tried only after a turn that ended well, and is not awaited, so the result does not wait
  // for it.
  async function conclude(result: TurnResult, handlers: TurnHandlers): Promise<void> {
    const citations = await recordCitations(harness);
    if (citations.length > 0) {
      result.citations = citations;
      handlers.onCitations?.(citations);
    }
    if (result.aborted) interruptFollowup = true;
    else if (!result.error && !subagentBrief) void fillEmptyTitleIfNeeded(harness, hooks);
  }

  // Adds a message without starting a turn. Blank text yields null and stores nothing.
  function injectMessage(text: string, { channel: from }: { channel?: string } = {}): UserMessage | null {
    if (!text.trim()) return null;
    const message = userMessage(text, { meta: { source: 'message' }, ...(from && { channel: from }) });
    const last = harness.session.messages.at(-1);
    if (currentConfirm && last?.role === 'assistant' && last.toolCalls) held.push(message);
    else harness.session.addMessage(message);
    return message;
  }

  function releaseHeld(): void {
    // `splice(0)` empties the list as it reads it, so each message is added once, in order of
    // arrival, and a call with nothing held does nothing.
    for (const message of held.splice(0)) harness.session.addMessage(message);
  }

  // Null means that no turn is running, which differs from a no. During a turn the question joins
  // the same line as the turn's own.
  const askUser: Confirm = (...question) => currentConfirm?.(...question) ?? null;

  return { runTurn, injectMessage, assertIdle, askUser, isRunning: () => currentConfirm !== null };
}
