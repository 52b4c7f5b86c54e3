import { errorMessage } from '../../common/errors.ts';
import {
  HOOK_EVENT_NAMES,
  type HookEventName,
  type HookPayload,
  type HookRecord,
  type HookTrigger,
} from '../../common/hook.ts';
import { asText, isOneOf } from '../../common/json.ts';
import { preview } from '../../common/shorten.ts';
import { tEnglish, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { waitAtMost } from '../../platform/foundation/waiting.ts';
import { type ActionResult, createActionRunner, type HookActions } from './engine/actions.ts';
import { sampleHookPayload } from './hook-inputs.ts';
import type { HookStore } from './hook-store.ts';

export type { ActionResult, HookActions };

/** How long a shutdown waits for all `os.stop` hooks together. */
export const STOP_BUDGET_MS = 5000;
const LOGGED_SUMMARY_CHARS = 220;

export interface HookOutcome {
  ok: boolean;
  summary: string;
  /** This failure has switched the hook off. */
  disabled: boolean;
  /** This run has used up a once-hook. */
  consumed: boolean;
}

export interface HookEngineOptions {
  store: HookStore;
  actions?: HookActions;
  logger?: Logger;
  getT?: () => Translate;
  /** Called when a run starts and when it ends. */
  onChange?: () => void;
  onResult?: (hook: HookRecord, outcome: HookOutcome) => void;
  now?: () => number;
}

export interface HookEngine {
  /**
   * Runs the matching hooks one after another and gives their ids. With `awaitAll` it waits for them, but no longer
   * than a positive `budgetMs`; hooks that are still running then go on. Never fails.
   */
  emit(event: string, payload?: HookPayload, options?: { awaitAll?: boolean; budgetMs?: number }): Promise<string[]>;
  /** Runs a hook whatever its filters say, also a disabled one. */
  runNow(
    this: void,
    id: string,
    options?: { payload?: HookPayload },
  ): Promise<{ ok: boolean; summary: string; ms: number }>;
  /** A run is in progress, or a prompt waits for its turn. */
  readonly busy: boolean;
  readonly runningId: string | null;
}

export function matchHook(hook: HookRecord, event: string, payload: HookPayload, now: number): boolean {
  const { sessions, channel, ok, taskId, kb } = hook.filter;
  return (
    hook.enabled &&
    hook.event === event &&
    (!sessions?.length || sessions.includes(asText(payload.sid))) &&
    asText(payload.channel).startsWith(asText(channel).replace(/(?<!\*)\*+$/, '')) &&
    (typeof ok !== 'boolean' || ok === payload.ok) &&
    (!taskId || taskId === asText(payload.taskId)) &&
    (!kb || kb === asText(payload.kb)) &&
    // Not for ever when the clock was ahead at the last run, and has been set right.
    !(hook.cooldown > 0 && hook.lastRun > 0 && Math.abs(now - hook.lastRun) < hook.cooldown * 1000)
  );
}

export function createHookEngine(options: HookEngineOptions): HookEngine {
  const { store, actions = {}, logger, getT = () => tEnglish, onChange, onResult, now = Date.now } = options;
  const runAction = createActionRunner(actions, getT);
  let active = 0;
  let runningId: string | null = null;
  /** Once-hooks that an event has fired; the store marks them as consumed only when their run has ended. */
  const spent = new Set<string>();

  async function runOne(hook: HookRecord, event: HookEventName, payload: HookPayload, trigger: HookTrigger) {
    const startedAt = now();
    const facts = {
      hookId: hook.id,
      name: hook.name,
      event,
      type: hook.action.type,
      trigger,
      sid: asText(payload.sid),
    };
    let result: ActionResult;
    active++;
    runningId = hook.id;
    try {
      store.markStart(hook.id);
      onChange?.();
      logger?.info(EVENTS.hook.runStart, facts);
      result = await runAction(hook, event, payload);
    } finally {
      active--;
      if (runningId === hook.id) runningId = null;
    }

    const { ok, summary, cutOff } = result;
    const ms = now() - startedAt;
    const marked = store.markResult(hook.id, { ok, summary, cutOff, sid: result.sid || facts.sid, trigger, ms });
    const { disabled = false, consumed = false } = marked ?? {};
    logger?.info(EVENTS.hook.runEnd, {
      ...facts,
      ok,
      ms,
      summaryPreview: preview(summary, LOGGED_SUMMARY_CHARS),
      disabled,
      consumed,
    });
    onChange?.();
    onResult?.(store.get(hook.id) ?? hook, { ok, summary, disabled, consumed });
    return { ok, summary, ms };
  }

  async function runInOrder(hooks: HookRecord[], event: HookEventName, payload: HookPayload): Promise<void> {
    for (const hook of hooks) {
      await runOne(hook, event, payload, 'event').catch((error: unknown) => {
        logger?.warn(EVENTS.hook.warn, { hookId: hook.id, event, error: errorMessage(error) });
      });
      spent.delete(hook.id);
    }
  }

  function matching(event: HookEventName, payload: HookPayload): HookRecord[] {
    const time = now();
    try {
      return store.list().filter((hook) => matchHook(hook, event, payload, time) && !spent.has(hook.id));
    } catch (error) {
      logger?.warn(EVENTS.hook.warn, { event, error: errorMessage(error) });
      return [];
    }
  }

  return {
    async emit(event, payload = {}, { awaitAll = false, budgetMs = 0 } = {}) {
      if (!isOneOf(HOOK_EVENT_NAMES, event)) return [];
      const hooks = matching(event, payload);
      for (const { id, repeat } of hooks) if (repeat === 'once') spent.add(id);
      const sequence = runInOrder(hooks, event, payload);
      if (awaitAll) await waitAtMost(sequence, budgetMs);
      return hooks.map(({ id }) => id);
    },

    async runNow(id, { payload } = {}) {
      const hook = store.get(id);
      if (!hook) throw new Error(getT()('hooks.notFound', { id }));
      return runOne(hook, hook.event, { ...sampleHookPayload(hook.event), ...payload }, 'manual');
    },

    get busy() {
      return active > 0;
    },
    get runningId() {
      return runningId;
    },
  };
}
