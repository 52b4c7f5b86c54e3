import type { DangerLevel } from '../../../agent/tools/audit.ts';
import { withDetails } from '../../../agent/tools/describe.ts';
import { fail, type ToolResult } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asTrimmed, type JsonObject } from '../../../common/json.ts';
import type { RunState } from '../../../common/task.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../../platform/foundation/tool-traits.ts';

// What the `tasks` and `hooks` tools have in common.

type Area = 'tasks' | 'hooks';

export const CHANGING_ACTIONS = ['add', 'update', 'remove', 'enable', 'disable', 'run'] as const;

export const actionName = (action: unknown) => asTrimmed(action).toLowerCase();

export function dangerOfAction({ action }: { action?: unknown }): DangerLevel {
  return CHANGING_ACTIONS.some((name) => name === actionName(action)) ? 'confirm' : 'safe';
}

const TITLE_KEYS = { tasks: 'tools.describeTasks', hooks: 'tools.describeHooks' } as const;
const DESCRIBED_FIELDS = ['schedule', 'event', 'command', 'cwd', 'network', 'prompt', 'title', 'body'];

for (const area of Object.keys(TITLE_KEYS)) {
  defineTraits(area, { described: ['action', 'id', 'name', 'type', ...DESCRIBED_FIELDS] });
}

/** The approval question for a change: which task or hook it is, and what that will then do unattended. */
export function describeChange(
  area: Area,
  store: { get(id: string): { name: string } | null | undefined },
  args: JsonObject,
  t: Translate,
): string | undefined {
  const action = CHANGING_ACTIONS.find((name) => name === actionName(args.action));
  if (!action) return undefined;
  const id = asTrimmed(args.id);
  const name = id ? (store.get(id)?.name ?? id) : args.name;
  return withDetails(t(TITLE_KEYS[area], { verb: t(`tools.verb.${action}`) }), {
    name,
    ...given(args, DESCRIBED_FIELDS),
  });
}

/** The record that a call's `id` names. Throws the text to answer with when there is none. */
export function findRecord<Found>(
  area: Area,
  store: { get(id: string): Found | null | undefined },
  args: JsonObject,
  t: Translate,
): Found {
  const id = asTrimmed(args.id);
  if (!id) throw new Error(t(`${area}.idRequired`));
  const record = store.get(id);
  if (!record) throw new Error(t(`${area}.notFound`, { id }));
  return record;
}

/** Those of `keys` that the call carries, whatever their values. */
export function given(args: JsonObject, keys: readonly string[]): JsonObject {
  return Object.fromEntries(keys.filter((key) => Object.hasOwn(args, key)).map((key) => [key, args[key]]));
}

/** Whatever `work` throws, a refusal or a failed write, becomes an error result. */
export async function answering(
  work: () => ToolResult | Promise<ToolResult>,
  explain: (error: unknown) => string = errorMessage,
): Promise<ToolResult> {
  try {
    return await work();
  } catch (error) {
    return fail(explain(error));
  }
}

export const asJson = (data: unknown) => JSON.stringify(data, null, 2);

export const localTime = (at: number) => new Date(at).toLocaleString();

export function lastRunText(area: Area, { lastRun, lastStatus }: RunState, t: Translate): string {
  return lastRun ? `${lastStatus || '-'} @ ${localTime(lastRun)}` : t(`${area}.lastNever`);
}

export function runStateOf({ createdAt, lastRun, lastStatus, lastSummary, failCount }: RunState): RunState {
  return { createdAt, lastRun, lastStatus, lastSummary, failCount };
}
