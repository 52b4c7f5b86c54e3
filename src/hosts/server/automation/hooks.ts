/*
 * Connects the hook engine to the server by giving it the actions it can take: a command, a prompt
 * in a session opened for it, a prompt queued into an open session, or a notification. The engine
 * calls back with results and changes, which go out as notices and `hooks` frames on the bus. A
 * hook's own turn runs inside an async context that holds its session, so a run requested from
 * within it can be recognised. Tools reach the engine through the registered runner until the
 * server closes.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import type { HookEventName, HookPayload, HookRecord } from '../../../common/hook.ts';
import { asText } from '../../../common/json.ts';
import {
  type ActionResult,
  createHookEngine,
  type HookEngine,
  type HookOutcome,
} from '../../../features/automation/hook-engine.ts';
import { hookRunPrompt, hookWakePrompt } from '../../../features/automation/hook-inputs.ts';
import { hookStoreForPaths } from '../../../features/automation/hook-store.ts';
import { setHookRunner } from '../../../features/automation/runners.ts';
import { notifyBody } from '../bus/bus.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import type { SessionSlot, WakeResult } from '../sessions/slot.ts';
import type { GetChannels } from '../turns/im-channels.ts';
import type { Turns } from '../turns/turns.ts';
import { createExecAction } from './exec-action.ts';

interface HookDeps {
  sessions: Sessions;
  turns: Turns;
  getChannels: GetChannels;
}

/** The server's hook engine, which is also lent to the tools of this process. */
export function startHooks(core: Core, { sessions: { slots, listing }, turns, getChannels }: HookDeps): HookEngine {
  const { paths, bus, settings, logger, lifetime } = core;
  const { t } = settings;
  const store = hookStoreForPaths(paths);
  /** Known to all that a hook's turn sets off: its tools, its sub-agents and the tasks it runs. */
  const enclosingHookSlot = new AsyncLocalStorage<SessionSlot>();

  function announce(title: string, body: string, { ok, sid }: Omit<ActionResult, 'summary'>): void {
    const meta = { sid, category: 'task', source: 'hook', priority: ok ? 'normal' : 'high' };
    bus.notifyAll(title, body, ok ? 'info' : 'error', meta);
  }

  function announceResult({ name }: HookRecord, result: ActionResult): void {
    // A blank summary gives an empty body, so a stock "done" or "failed" text stands in.
    const body = notifyBody(result.summary) || t(result.ok ? 'web.hookDone' : 'web.hookFailed');
    announce(t('web.hookNotifyTitle', { name }), body, result);
  }

  /** Whoever stops a hook's work has had enough of it, but a shutdown leaves it undone. */
  function resultOf({ ok, summary, sid, aborted }: WakeResult): ActionResult {
    // Both conditions are needed. An abort during shutdown becomes a failure marked `cutOff`,
    // while the same abort on a running server keeps the turn's own `ok` and `summary`.
    const cutOff = aborted && lifetime.closing;
    return cutOff ? { ok: false, summary: t('web.taskCutOff'), cutOff, sid } : { ok, summary, sid };
  }

  async function runHookTurn(hook: HookRecord, event: HookEventName, payload: HookPayload): Promise<ActionResult> {
    const slot = slots.openSlot('', { channel: `hook:${hook.id}` });
    try {
      const prompt = hookRunPrompt(t, hook, event, payload);
      // Everything awaited or started inside this call inherits the slot, which is how `runNow`
      // can tell that it was called from a hook's turn.
      const end = await enclosingHookSlot.run(slot, () => turns.runHeadlessTurn(slot, prompt, { source: 'hook' }));
      const result = resultOf({ ...end, sid: slot.sid });
      announceResult(hook, result);
      return result;
    } finally {
      // Runs after a failed turn too, so the session opened above is not left behind.
      await slots.closeUnwatched(slot.sid);
      listing.scheduleSessionsBroadcast();
    }
  }

  async function runHookWake(hook: HookRecord, event: HookEventName, payload: HookPayload): Promise<ActionResult> {
    const sid = asText(payload.sid);
    const slot = slots.get(sid);
    // The session may have gone since the event, which counts as a failed result and not as an
    // exception.
    if (!slot) return { ok: false, summary: t('hooks.err.sessionGone', { sid }) };
    const text = hookWakePrompt(t, hook, event, payload);
    // The wake is only queued here. The promise settles when the queue calls `done`, so the hook
    // counts as running until then.
    const end = await new Promise<WakeResult>((done) =>
      turns.enqueueWake(slot, { kind: 'hook', hookId: hook.id, hookName: hook.name, text, done }),
    );
    return resultOf(end);
  }

  /** Prompts report for themselves. A command is worth a notification only when it fails. */
  function onResult(hook: HookRecord, outcome: HookOutcome): void {
    if (!outcome.ok && hook.action.type === 'exec') announceResult(hook, outcome);
    if (outcome.disabled) announce(`⏸ ${hook.name}`, t('web.hookAutoDisabled'), outcome);
  }

  function notifyChanged(): void {
    // Reads `engine`, which is assigned further down, so this must not be called before
    // `createHookEngine` has returned.
    bus.broadcastAll({ e: 'hooks', items: store.list(), runningId: engine.runningId });
  }

  const engine = createHookEngine({
    store,
    logger,
    getT: () => t,
    onChange: notifyChanged,
    onResult,
    actions: {
      exec: createExecAction(core),
      prompt: runHookTurn,
      promptInSession: runHookWake,
      notify(_hook, _event, { sid }, { title, body }) {
        announce(title, notifyBody(body), { ok: true, sid: asText(sid) });
        // The channels are pushed to in the background, so the action ends without waiting for
        // them.
        lifetime.background(() => getChannels().push(title, notifyBody(body)));
      },
    },
  });

  /** Prompts in new sessions run one at a time, so one that another waits for would never start. */
  const runNow: HookEngine['runNow'] = async (id, options) => {
    const action = store.get(id)?.action;
    // A prompt with `inSession` still counts as new when the payload names no session: `sid` "s1"
    // gives false, a missing `sid` gives true.
    const inNewSession = action?.type === 'prompt' && !(action.inSession && asText(options?.payload?.sid));
    // Outside a hook's turn there is no stored slot and the check passes. Work that outlives its
    // turn still carries the slot, but is let through once that is no longer busy.
    if (inNewSession && enclosingHookSlot.getStore()?.busy) throw new Error(t('hooks.err.nestedPrompt', { id }));
    return engine.runNow(id, options);
  };

  // Lends the guarded `runNow`. The engine returned below keeps its own, without the check for
  // nesting.
  setHookRunner({ isBusy: () => engine.busy, runningId: () => engine.runningId, runNow, notifyChanged });
  lifetime.onClose(() => setHookRunner(null));
  return engine;
}
