import type { HookRecord } from '../../../common/hook.ts';
import { asList, asTrimmed, type JsonObject } from '../../../common/json.ts';
import { given } from './management.ts';

const RECORD_KEYS = ['name', 'event', 'enabled', 'repeat', 'cooldown'];
const ACTION_KEYS = ['type', 'command', 'cwd', 'network', 'prompt', 'inSession', 'title', 'body', 'timeout'];
const FILTER_KEYS = ['channel', 'taskId'];

/** The arguments that count as a change. */
export const PATCH_KEYS = [...RECORD_KEYS, 'once', ...ACTION_KEYS, 'sessions', 'result', ...FILTER_KEYS];

const OUTCOMES = new Map([
  ['ok', true],
  ['error', false],
]);

/** Turns the tool's flat arguments into the nested input of the store. `stored` supplies what the call leaves out. */
export function assembleHook(
  args: JsonObject,
  stored: HookRecord | null,
  resolveSession: (value: unknown) => string,
): JsonObject {
  return {
    ...stored,
    ...given(args, RECORD_KEYS),
    ...('once' in args && { repeat: args.once ? 'once' : 'always' }),
    action: { ...stored?.action, ...given(args, ACTION_KEYS) },
    filter: {
      ...stored?.filter,
      ...given(args, FILTER_KEYS),
      ...('sessions' in args && { sessions: asList(args.sessions).map(resolveSession) }),
      ...('result' in args && { ok: OUTCOMES.get(asTrimmed(args.result).toLowerCase()) }),
    },
  };
}
