import { join } from 'node:path';
import type { HookRecord, HookRun } from '../../common/hook.ts';
import type { JsonObject } from '../../common/json.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { asRecord } from '../../common/json.ts';
import { normalizeHook } from './hook-validation.ts';
import { createRecordFile } from './stores/record-file.ts';
import { disableIfFailing, neverRun, noteResult, noteStart, type RunResult } from './stores/run-state.ts';

const HISTORY_LIMIT = 20;

export type HookStore = ReturnType<typeof createHookStore>;
type HookResult = RunResult & Partial<Pick<HookRun, 'sid' | 'trigger' | 'ms'>>;

export function hookStoreForPaths(paths: Pick<Paths, 'web'>): HookStore {
  return createHookStore(join(paths.web, 'hooks.json'));
}

/** The hooks of one file, in the order they run. `upsert` and `remove` throw when the write fails. */
export function createHookStore(file: string) {
  const hooks = createRecordFile(file, 'hooks', reviveHook);
  return {
    file,
    list: hooks.list,
    get: hooks.get,
    remove: hooks.remove,

    /** Changes the hook that `input.id` names, else adds one. Throws `HookValidationError` for bad input. */
    upsert: (input: unknown): HookRecord => hooks.put(asRecord(input).id, (existing) => normalizeHook(input, existing)),

    /** The cooldown counts from here. */
    markStart: (id: string) => hooks.mark(id, noteStart),

    /** `consumed` says that this run has used up a once-hook, `disabled` that it was one failure too many. */
    markResult: (id: string, { ok, summary, cutOff, sid = '', trigger = 'event', ms = 0 }: HookResult) =>
      hooks.mark(id, (hook) => {
        noteResult(hook, { ok, summary, cutOff });
        hook.fired++;
        const run = { at: Date.now(), ms, ok, summary: hook.lastSummary, trigger, sid };
        hook.history = [run, ...hook.history].slice(0, HISTORY_LIMIT);

        const consumed = trigger === 'event' && hook.repeat === 'once' && hook.enabled;
        if (consumed) Object.assign(hook, { enabled: false, consumed });
        return { disabled: !cutOff && disableIfFailing(hook), consumed };
      }),
  };
}

/** A record written by hand may lack fields. What it has is kept, known to us or not. */
function reviveHook(stored: JsonObject): HookRecord {
  const hook: JsonObject = {
    id: '',
    name: '',
    enabled: true,
    consumed: false,
    repeat: 'always',
    cooldown: 0,
    ...neverRun(0),
    fired: 0,
    ...stored,
    action: asRecord(stored.action),
    filter: asRecord(stored.filter),
    history: Array.isArray(stored.history) ? stored.history : [],
  };
  // Event and action have no default: they are kept as written, so that the user can still correct them.
  return hook as unknown as HookRecord;
}
