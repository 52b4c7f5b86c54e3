import { errorMessage } from '../../../common/errors.ts';
import { EXEC_TIMEOUT_DEFAULT_S, type HookEventName, type HookPayload, type HookRecord } from '../../../common/hook.ts';
import { asText } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { hookTemplateVars, renderHookTemplate } from '../hook-inputs.ts';

const PROMPT_QUEUE_LIMIT = 8;

export interface ActionResult {
  ok: boolean;
  summary: string;
  /** The session that ran it. */
  sid?: string;
  /** The program was closed in the middle, which says nothing against the hook. */
  cutOff?: boolean;
}

interface ExecSpec {
  command: string;
  /** Empty when the hook names none. */
  cwd: string;
  timeoutMs: number;
  env: Record<string, string>;
  payload: HookPayload;
}

type Action = (hook: HookRecord, event: HookEventName, payload: HookPayload) => Promise<ActionResult>;

/** What a host can do for a hook. A hook whose action is missing here fails. */
export interface HookActions {
  exec?: (hook: HookRecord, payload: HookPayload, spec: ExecSpec) => Promise<ActionResult>;
  /** An unattended turn in a new session. */
  prompt?: Action;
  /** A continuation of the session that the payload names. */
  promptInSession?: Action;
  notify?: (
    hook: HookRecord,
    event: HookEventName,
    payload: HookPayload,
    rendered: { title: string; body: string },
  ) => ActionResult | void;
}

const failure = (summary: string): ActionResult => ({ ok: false, summary });

function envFor({ id, name }: HookRecord, event: HookEventName): Record<string, string> {
  return { OSTREL_HOOK_ID: id, OSTREL_HOOK_NAME: name, OSTREL_HOOK_EVENT: event };
}

/** Gives the function that carries out a hook's action. It reports every failure as a result. */
export function createActionRunner(
  { exec, prompt, promptInSession, notify }: HookActions,
  getT: () => Translate,
): Action {
  /** The running prompt and those behind it: prompts in new sessions run one at a time. */
  let promptsInLine = 0;
  let lastPrompt: Promise<unknown> = Promise.resolve();

  function inLine(run: () => Promise<ActionResult>): Promise<ActionResult> | ActionResult {
    if (promptsInLine > PROMPT_QUEUE_LIMIT) return failure(getT()('hooks.err.queueFull'));
    promptsInLine++;
    const result = lastPrompt.then(run).finally(() => promptsInLine--);
    // Whoever queued a prompt hears of its failure; the line only waits for its end.
    lastPrompt = result.catch(() => {});
    return result;
  }

  async function execute(hook: HookRecord, event: HookEventName, payload: HookPayload): Promise<ActionResult> {
    const t = getT();
    const { action } = hook;
    const unavailable = failure(t('hooks.err.actionUnavailable'));
    switch (action.type) {
      case 'exec': {
        const timeoutMs = (action.timeout || EXEC_TIMEOUT_DEFAULT_S) * 1000;
        const spec = { command: action.command, cwd: action.cwd ?? '', timeoutMs, env: envFor(hook, event), payload };
        return exec?.(hook, payload, spec) ?? unavailable;
      }
      case 'notify': {
        if (!notify) return unavailable;
        const vars = hookTemplateVars(hook, event, payload);
        const title = action.title
          ? renderHookTemplate(action.title, vars)
          : t('web.hookNotifyTitle', { name: hook.name });
        const body = renderHookTemplate(action.body, vars);
        return notify(hook, event, payload, { title, body }) ?? { ok: true, summary: body };
      }
      case 'prompt':
        if (action.inSession && asText(payload.sid) && promptInSession) return promptInSession(hook, event, payload);
        return prompt ? inLine(() => prompt(hook, event, payload)) : unavailable;
      default:
        return failure(t('hooks.err.typeInvalid', { type: asText(hook.action.type) }));
    }
  }

  return (...run) => execute(...run).catch((error: unknown) => failure(errorMessage(error)));
}
