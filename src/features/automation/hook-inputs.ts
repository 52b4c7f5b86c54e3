import type { HookAction, HookEventName, HookPayload, HookRecord } from '../../common/hook.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { asText } from '../../common/json.ts';

// What a hook's action is given when it runs: its payload, its texts and its network mode.

const SAMPLE_TASK = { taskId: '', name: '', schedule: '', sid: '', trigger: 'manual' };
const SAMPLE_IMPORT = { kb: '', created: 0, updated: 0, skipped: 0, failed: 0, sid: '', channel: 'web' };

const SAMPLES: Record<HookEventName, HookPayload> = {
  'turn.end': {
    sid: '',
    sessionTitle: '',
    channel: 'web',
    ok: true,
    aborted: false,
    error: '',
    iterations: 1,
    summary: '',
    model: '',
  },
  'task.start': SAMPLE_TASK,
  'task.end': { ...SAMPLE_TASK, ok: true, ms: 0, summary: '' },
  'os.start': { pid: process.pid, version: '', restarted: false },
  'os.stop': { reason: 'manual', pid: process.pid },
  'knowledge.ingest.end': SAMPLE_IMPORT,
  'knowledge.sync.end': { ...SAMPLE_IMPORT, removed: 0 },
};

/** An empty payload in the event's shape, for manual runs. */
export function sampleHookPayload(event: HookEventName): HookPayload {
  return { manual: true, ...SAMPLES[event] };
}

/** `{name}` is the hook's name, so the name in a task's payload moves to `{taskName}`. */
export function hookTemplateVars(
  { name }: Pick<HookRecord, 'name'>,
  event: HookEventName,
  payload: HookPayload = {},
): HookPayload {
  return { ...payload, taskName: payload.name, name, hook: name, event };
}

/** Fills every `{key}`; an unknown key leaves nothing, and records and lists appear as JSON. */
export function renderHookTemplate(template: string, vars: HookPayload): string {
  return template.replace(/\{(\w+)\}/g, (_, key: string) => {
    const value = Object.hasOwn(vars, key) ? vars[key] : undefined;
    return typeof value === 'object' && value !== null ? JSON.stringify(value) : asText(value);
  });
}

type PromptHook = Pick<HookRecord, 'name' | 'action'>;

/** The prompt of a hook that runs in a session of its own. */
export function hookRunPrompt(t: Translate, hook: PromptHook, event: HookEventName, payload?: HookPayload): string {
  return promptWith(t('web.hookRunPreamble', { name: hook.name, event }), hook.action, payload);
}

/** The prompt of a hook that continues the conversation that fired it. */
export function hookWakePrompt(t: Translate, hook: PromptHook, _event: HookEventName, payload?: HookPayload): string {
  return promptWith(t('web.hookWakePreamble', { name: hook.name }), hook.action, payload);
}

/** A command stored without the `network` switch dates from before it, and keeps its access. */
export function hookExecNetwork(action: HookAction): 'outbound' | false {
  return action.type === 'exec' && (action.network ?? true) === true && 'outbound';
}

function promptWith(preamble: string, action: HookAction, payload: HookPayload = {}): string {
  const prompt = action.type === 'prompt' ? action.prompt : '';
  return [preamble, prompt, '', '<hook_event>', JSON.stringify(payload, null, 2), '</hook_event>'].join('\n');
}
