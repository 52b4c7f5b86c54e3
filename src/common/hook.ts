import type { RunState } from './task.ts';

export const HOOK_ACTION_TYPES = ['exec', 'prompt', 'notify'] as const;
export const HOOK_REPEATS = ['always', 'once'] as const;

export const EXEC_TIMEOUT_DEFAULT_S = 30;
export const EXEC_TIMEOUT_MAX_S = 300;
export const COOLDOWN_MAX_S = 86_400;

type HookActionType = (typeof HOOK_ACTION_TYPES)[number];
type HookRepeat = (typeof HOOK_REPEATS)[number];
export type HookTrigger = 'event' | 'manual';
export type HookPayload = Record<string, unknown>;

/** `timeout` is in seconds; every action stores it, but only commands obey it. */
export type HookAction = { timeout: number } & (
  | { type: 'exec'; command: string; cwd?: string; network?: boolean }
  | { type: 'prompt'; prompt: string; inSession: boolean }
  | { type: 'notify'; body: string; title?: string }
);

export interface HookFilter {
  sessions?: string[];
  channel?: string;
  /** Run only on success (true) or only on failure (false). */
  ok?: boolean;
  taskId?: string;
  kb?: string;
}

export interface HookRun {
  at: number;
  ms: number;
  ok: boolean;
  summary: string;
  trigger: HookTrigger;
  sid: string;
}

export interface HookRecord extends RunState {
  id: string;
  name: string;
  event: HookEventName;
  enabled: boolean;
  /** A once-hook that an event has fired. */
  consumed: boolean;
  repeat: HookRepeat;
  action: HookAction;
  filter: HookFilter;
  /** Seconds between two runs. */
  cooldown: number;
  fired: number;
  /** Newest first. */
  history: HookRun[];
}

export interface HookEventDefinition {
  /** The names of the payload fields. */
  payload: readonly string[];
  actions: readonly HookActionType[];
  filters: readonly (keyof HookFilter)[];
  /** Whether a prompt action may continue the conversation that fired the event. */
  inSession: boolean;
}

export const HOOK_EVENT_NAMES = [
  'turn.end',
  'task.start',
  'task.end',
  'os.start',
  'os.stop',
  'knowledge.ingest.end',
  'knowledge.sync.end',
] as const;

export type HookEventName = (typeof HOOK_EVENT_NAMES)[number];

const usual = { actions: HOOK_ACTION_TYPES, inSession: false };

export const HOOK_EVENTS = Object.freeze<Record<HookEventName, HookEventDefinition>>({
  'turn.end': {
    ...usual,
    payload: ['sid', 'sessionTitle', 'channel', 'ok', 'aborted', 'error', 'iterations', 'summary', 'model'],
    filters: ['sessions', 'channel', 'ok'],
    inSession: true,
  },
  'task.start': { ...usual, payload: ['taskId', 'name', 'schedule', 'sid', 'trigger'], filters: ['taskId'] },
  'task.end': {
    ...usual,
    payload: ['taskId', 'name', 'schedule', 'sid', 'trigger', 'ok', 'ms', 'summary'],
    filters: ['taskId', 'ok'],
  },
  'os.start': { ...usual, payload: ['pid', 'version', 'restarted'], filters: [] },
  // No turn can run and no client can be notified while the server shuts down.
  'os.stop': { ...usual, payload: ['reason', 'pid'], filters: [], actions: ['exec'] },
  'knowledge.ingest.end': {
    ...usual,
    payload: ['kb', 'created', 'updated', 'skipped', 'failed', 'sid', 'channel'],
    filters: ['kb'],
  },
  'knowledge.sync.end': {
    ...usual,
    payload: ['kb', 'created', 'updated', 'skipped', 'removed', 'failed', 'sid', 'channel'],
    filters: ['kb'],
  },
});
