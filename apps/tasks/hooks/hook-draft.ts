import {
  EXEC_TIMEOUT_DEFAULT_S,
  HOOK_EVENTS,
  type HookAction,
  type HookEventDefinition,
  type HookEventName,
  type HookFilter,
  type HookRecord,
} from '../../../src/common/hook.ts';

export type HookType = HookAction['type'];
type FilterName = keyof HookFilter;

/** A hook as the fields of a form. Each event and action reads its own, and the others keep what they had. */
export interface HookDraft {
  /** Empty for a new hook. */
  id: string;
  name: string;
  event: HookEventName;
  once: boolean;
  type: HookType;
  command: string;
  cwd: string;
  network: boolean;
  prompt: string;
  inSession: boolean;
  title: string;
  body: string;
  /** Seconds, as entered. */
  timeout: number | string;
  cooldown: number | string;
  scope: 'all' | 'pick';
  sessions: string[];
  result: 'any' | 'ok' | 'error';
  channel: string;
  taskId: string;
  enabled: boolean;
}

export const blankDraft = (): HookDraft => ({
  id: '',
  name: '',
  event: 'turn.end',
  once: false,
  type: 'prompt',
  command: '',
  cwd: '',
  network: false,
  prompt: '',
  inSession: false,
  title: '',
  body: '',
  timeout: EXEC_TIMEOUT_DEFAULT_S,
  cooldown: 0,
  scope: 'all',
  sessions: [],
  result: 'any',
  channel: '',
  taskId: '',
  enabled: true,
});

export function draftOf({ id, name, event, repeat, action, filter, cooldown, enabled }: HookRecord): HookDraft {
  const { sessions = [], ok, channel = '', taskId = '' } = filter;
  return {
    ...blankDraft(),
    ...action,
    id,
    name,
    event,
    cooldown,
    enabled,
    once: repeat === 'once',
    // Hooks from before the switch may reach the network.
    network: action.type !== 'exec' || action.network !== false,
    scope: sessions.length > 0 ? 'pick' : 'all',
    sessions: [...sessions],
    result: ok === undefined ? 'any' : ok ? 'ok' : 'error',
    channel,
    taskId,
  };
}

export const eventDefinition = (event: HookEventName): HookEventDefinition => HOOK_EVENTS[event];
export const typeAllowed = ({ event }: HookDraft, type: HookType) => eventDefinition(event).actions.includes(type);
export const hasFilter = ({ event }: HookDraft, name: FilterName) => eventDefinition(event).filters.includes(name);

/** Drops what the newly chosen event doesn't have. */
export function onEventChange(draft: HookDraft): void {
  const { actions, inSession } = eventDefinition(draft.event);
  if (!actions.includes(draft.type)) draft.type = actions[0] ?? 'exec';
  if (!inSession) draft.inSession = false;
  if (hasFilter(draft, 'sessions')) return;
  draft.scope = 'all';
  draft.sessions = [];
}

/** Whether the text without which the action does nothing is there. */
export const isComplete = ({ type, command, prompt, body }: HookDraft): boolean =>
  ({ exec: command, prompt, notify: body })[type].trim() !== '';

/** What the agent's `hooks` tool takes to store the hook. */
export function saveArguments(draft: HookDraft): Record<string, unknown> {
  const { id, name, event, once, type, command, cwd, network, prompt, inSession, title, body, enabled } = draft;
  const actions = {
    exec: { command, cwd, network },
    prompt: { prompt, inSession: inSession && eventDefinition(event).inSession },
    notify: { title, body },
  };
  return {
    ...(id ? { action: 'update', id } : { action: 'add' }),
    name,
    event,
    once,
    type,
    ...actions[type],
    timeout: Number(draft.timeout) || EXEC_TIMEOUT_DEFAULT_S,
    cooldown: Number(draft.cooldown) || 0,
    enabled,
    sessions: hasFilter(draft, 'sessions') && draft.scope === 'pick' ? [...draft.sessions] : [],
    channel: hasFilter(draft, 'channel') ? draft.channel : '',
    result: hasFilter(draft, 'ok') ? draft.result : 'any',
    taskId: hasFilter(draft, 'taskId') ? draft.taskId : '',
  };
}
