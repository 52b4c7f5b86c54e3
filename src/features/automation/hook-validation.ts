/*
 * Turns loose input into a hook record fit to store, or throws a HookValidationError whose code
 * names the first rule broken. The event is settled first, because the action and the filter are
 * both checked against that event's entry in HOOK_EVENTS. Choices and required texts are refused
 * when wrong, while numbers are brought into range and a missing name is made from the action.
 * Nothing is stored here; the finished record goes back to the caller.
 */
import {
  COOLDOWN_MAX_S,
  EXEC_TIMEOUT_DEFAULT_S,
  EXEC_TIMEOUT_MAX_S,
  HOOK_ACTION_TYPES,
  HOOK_EVENT_NAMES,
  HOOK_EVENTS,
  HOOK_REPEATS,
  type HookAction,
  type HookEventName,
  type HookFilter,
  type HookRecord,
} from '../../common/hook.ts';
import { genId } from '../../common/ids.ts';
import { asTrimmed, isOneOf } from '../../common/json.ts';
import { asRecord } from '../../common/json.ts';
import { idsOf, nameOf, wholeNumberOf } from './stores/input.ts';
import { neverRun } from './stores/run-state.ts';

export type HookErrorCode =
  | 'eventInvalid'
  | 'repeatInvalid'
  | 'typeInvalid'
  | 'actionNotAllowed'
  | 'commandRequired'
  | 'promptRequired'
  | 'inSessionOnlyTurnEnd'
  | 'bodyRequired'
  | 'sessionsOnlyTurnEnd';

/** Shown as the text `hooks.err.<code>`, with `detail` for its placeholders. */
export class HookValidationError extends Error {
  override readonly name = 'HookValidationError';
  readonly code: HookErrorCode;
  readonly detail: Record<string, string>;

  constructor(code: HookErrorCode, detail: Record<string, string> = {}) {
    super(code);
    this.code = code;
    this.detail = detail;
  }
}

/** The hook to store for some input; `existing` is the hook that it updates. Run state is never taken from input. */
export function normalizeHook(input: unknown, existing: HookRecord | null = null): HookRecord {
  const fields = asRecord(input);
  const event = asTrimmed(fields.event);
  if (!isOneOf(HOOK_EVENT_NAMES, event)) throw new HookValidationError('eventInvalid', { event });
  // No repeat means 'always', but an unknown word such as 'twice' is refused, not replaced by that
  // default.
  const repeat = asTrimmed(fields.repeat).toLowerCase() || 'always';
  if (!isOneOf(HOOK_REPEATS, repeat)) throw new HookValidationError('repeatInvalid', { repeat });

  // Action and filter are built from the input alone, so an update that leaves the filter out
  // clears it. Only the network choice is carried over from the stored action.
  const action = withNetworkDefault(normalizeAction(event, fields.action), existing?.action);
  const filter = normalizeFilter(event, fields.filter);
  const base = existing ?? { id: genId('hook'), ...neverRun(Date.now()), fired: 0, consumed: false, history: [] };
  const enabled = fields.enabled !== false;
  // The spread comes first so that the checked fields win over stored ones. Saving a hook as
  // enabled clears `consumed`, which makes a used-up one ready again; saved as disabled, it keeps
  // the mark.
  return {
    ...base,
    name: nameOf(fields.name, workOf(action)),
    event,
    enabled,
    consumed: !enabled && base.consumed,
    repeat,
    action,
    filter,
    cooldown: wholeNumberOf(fields.cooldown, { min: 0, max: COOLDOWN_MAX_S, fallback: 0 }),
  };
}

export function normalizeAction(event: HookEventName, input: unknown): HookAction {
  const fields = asRecord(input);
  const type = asTrimmed(fields.type).toLowerCase();
  if (!isOneOf(HOOK_ACTION_TYPES, type)) throw new HookValidationError('typeInvalid', { type });
  if (!HOOK_EVENTS[event].actions.includes(type)) throw new HookValidationError('actionNotAllowed', { event, type });
  // Null converts to 0 and is raised to 1, whereas undefined and 'abc' are no number and give the
  // default. 12.9 becomes 12.
  const timeout = wholeNumberOf(fields.timeout, { min: 1, max: EXEC_TIMEOUT_MAX_S, fallback: EXEC_TIMEOUT_DEFAULT_S });

  // The thrown code is put together from the field name, so each field here needs its own entry in
  // HookErrorCode.
  const required = (field: 'command' | 'prompt' | 'body') => {
    const text = asTrimmed(fields[field]);
    if (!text) throw new HookValidationError(`${field}Required`);
    return text;
  };

  switch (type) {
    case 'exec': {
      const { network } = fields;
      const cwd = asTrimmed(fields.cwd);
      const command = required('command');
      return { type, timeout, command, ...(cwd && { cwd }), ...(typeof network === 'boolean' && { network }) };
    }
    case 'prompt': {
      const prompt = required('prompt');
      const inSession = fields.inSession === true;
      if (inSession && !HOOK_EVENTS[event].inSession) throw new HookValidationError('inSessionOnlyTurnEnd', { event });
      return { type, timeout, prompt, inSession };
    }
    case 'notify': {
      const title = asTrimmed(fields.title);
      return { type, timeout, body: required('body'), ...(title && { title }) };
    }
  }
}

/** Keys that the event does not know are dropped; only a list of sessions, which is surely meant, is refused. */
export function normalizeFilter(event: HookEventName, input: unknown): HookFilter {
  const fields = asRecord(input);
  const allowed = HOOK_EVENTS[event].filters;
  const filter: HookFilter = {};

  const sessions = idsOf(fields.sessions);
  if (sessions.length > 0) {
    if (!allowed.includes('sessions')) throw new HookValidationError('sessionsOnlyTurnEnd', { event });
    filter.sessions = sessions;
  }
  for (const key of ['channel', 'taskId', 'kb'] as const) {
    const value = asTrimmed(fields[key]);
    if (value && allowed.includes(key)) filter[key] = value;
  }
  // Tested by type, since false is a real choice here and must not be dropped like an empty text.
  if (typeof fields.ok === 'boolean' && allowed.includes('ok')) filter.ok = fields.ok;
  return filter;
}

/** A new command gets no network. One stored before the switch existed has always had it, and stays without the field. */
function withNetworkDefault(action: HookAction, stored: HookAction | undefined): HookAction {
  if (action.type !== 'exec' || action.network !== undefined) return action;
  if (stored?.type !== 'exec') return { ...action, network: false };
  // A stored true or false is carried over. With neither, the field stays absent and must not
  // become false, which would take the network from an old command.
  return stored.network === undefined ? action : { ...action, network: stored.network === true };
}

function workOf(action: HookAction): string {
  if (action.type === 'exec') return action.command;
  return action.type === 'prompt' ? action.prompt : action.body;
}
