import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { errorMessage } from '../../common/errors.ts';
import { HOOK_ACTION_TYPES, type HookRecord } from '../../common/hook.ts';
import { asTrimmed, type JsonObject } from '../../common/json.ts';
import type { MessageKey, Translate } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import type { HookStore } from './hook-store.ts';
import { HookValidationError } from './hook-validation.ts';
import { getHookRunner, type HookRunner } from './runners.ts';
import { assembleHook, PATCH_KEYS } from './tools/hook-assembly.ts';
import { EVENT_CATALOGUE, eventList, hookDetail, hookList, hookView } from './tools/hook-views.ts';
import { actionName, answering, asJson, findRecord } from './tools/management.ts';

export interface HookActionOptions {
  t: Translate;
  /** The process's runner unless given. */
  runner?: HookRunner | null;
  logger?: Logger;
  /** Who asks, for the log. */
  source?: string;
  /** The session that "current" stands for. */
  sessionId?: string;
  /** Answer in JSON unless the call asks for text. */
  structured?: boolean;
}

/** Carries out one action on the hooks, for any channel. Every failure is an error result. */
export function handleHooksAction(
  store: HookStore,
  requested: string,
  args: JsonObject,
  { t, runner, logger, source = 'tool', sessionId = '', structured = false }: HookActionOptions,
): Promise<ToolResult> {
  const action = actionName(requested);
  const host = runner ?? getHookRunner();
  const json = args.format === 'json' || (structured && args.format !== 'text');
  const find = () => findRecord('hooks', store, args, t);
  const answer = (data: unknown, text: string): ToolResult => (json ? { content: asJson(data), data } : ok(text));

  function resolveSession(value: unknown): string {
    if (asTrimmed(value) !== 'current') return asTrimmed(value);
    if (!sessionId) throw new Error(t('hooks.noCurrentSession'));
    return sessionId;
  }

  function log({ id, name, event, action: { type }, enabled }: HookRecord): void {
    logger?.info(EVENTS.hook.mutate, { action, source, id, name, event, type, enabled });
  }

  function announce(hook: HookRecord): void {
    log(hook);
    try {
      host?.notifyChanged?.();
    } catch {
      // The change is stored; clients see it at their next refresh.
    }
  }

  function save(input: object, done: 'added' | 'updated' | 'enabled' | 'disabled'): ToolResult {
    const hook = store.upsert(input);
    announce(hook);
    const { id, name, event } = hook;
    return answer(hookView(hook), t(`hooks.${done}`, { id, name, event }));
  }

  function remove(hook: HookRecord): ToolResult {
    const { id, name } = hook;
    store.remove(id);
    announce(hook);
    return { content: t('hooks.removed', { id, name }), ...(json && { data: { removed: id } }) };
  }

  async function run(hook: HookRecord): Promise<ToolResult> {
    if (!host?.runNow) return fail(t('hooks.webRequired'));
    log(hook);
    const { id, name } = hook;
    const sid = resolveSession(args.sid);
    const running = host.runNow(id, { payload: sid ? { sid } : {} });
    if (sid && sid === sessionId && hook.action.type === 'prompt' && hook.action.inSession) {
      // Its turn starts when the caller's has ended, so waiting for it here would never end. The hook's history tells.
      running.catch((error: unknown) => logger?.warn(EVENTS.hook.warn, { hookId: id, error: errorMessage(error) }));
      return answer({ id, queued: true }, t('hooks.runQueued', { id, name }));
    }
    const outcome = await running;
    const content = t(outcome.ok ? 'hooks.runDone' : 'hooks.runFailed', { id, name, summary: outcome.summary ?? '' });
    if (json) return { content, data: { ...outcome, id } };
    return outcome.ok ? ok(content) : fail(content);
  }

  function perform(): ToolResult | Promise<ToolResult> {
    switch (action) {
      case 'events':
        return answer({ events: EVENT_CATALOGUE, actionTypes: HOOK_ACTION_TYPES }, eventList(t));
      case 'list': {
        const hooks = store.list();
        return answer({ hooks: hooks.map(hookView), runningId: host?.runningId?.() ?? null }, hookList(hooks, t));
      }
      case 'get': {
        const hook = find();
        return answer(hookView(hook), hookDetail(hook, t));
      }
      case 'add':
        return save(assembleHook(args, null, resolveSession), 'added');
      case 'update': {
        const hook = find();
        if (!PATCH_KEYS.some((key) => Object.hasOwn(args, key))) return fail(t('hooks.nothingToUpdate'));
        return save(assembleHook(args, hook, resolveSession), 'updated');
      }
      case 'remove':
        return remove(find());
      case 'enable':
      case 'disable':
        return save({ ...find(), enabled: action === 'enable' }, `${action}d`);
      case 'run':
        return run(find());
      default:
        return fail(t('hooks.usage'));
    }
  }

  return answering(perform, (error) =>
    error instanceof HookValidationError
      ? t(`hooks.err.${error.code}` as MessageKey, error.detail)
      : errorMessage(error),
  );
}
