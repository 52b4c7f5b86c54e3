/*
 * Takes one raw call from the agent or an app, checks it, and turns it into a tool result. A call
 * first waits for the kernel, then passes the checks on action, target and retired arguments, and
 * then goes either to a kernel extension, which answers for itself, or to a handler from the
 * table, whose data and text are put into the envelope. Handlers report trouble by throwing, and
 * the exported function turns that into a failed result.
 */
import { fail, type ToolResult } from '../../../agent/tools/result.ts';
import { asRecord, asText, isOneOf, type JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { failureText } from '../failure-text.ts';
import type { ExtensionName } from '../kernel-api.ts';
import { type Action, COMBOS, KNOWLEDGE_ACTIONS, resolveTarget } from './actions.ts';
import { baseStats, listBases, reindexBase, removeBase, saveBase } from './bases.ts';
import type { Call, Handler, ToolApi } from './call.ts';
import { createEntry, moveEntry, removeEntry, updateEntry } from './entry-writes.ts';
import { getEntry, listEntries } from './entry-reads.ts';
import { envelopeFor } from './envelope.ts';
import { relatedInBase, relatedToEntry } from './graphs.ts';
import type { KnowledgeArgs } from './parameters.ts';
import { searchEntries } from './search.ts';
import { history, tags, trash } from './tags-history-trash.ts';

/**
 * One handler for each pair of action and target in COMBOS, leaving out the actions that
 * extensions serve.
 */
type Handlers = { [A in Exclude<Action, ExtensionName>]: Record<(typeof COMBOS)[A][number], Handler> };

/**
 * `satisfies` makes the compiler demand a handler for each pair that COMBOS allows, so a new pair
 * there fails to compile until it is added here. The wider declared type lets `run` look up a
 * target that is a plain string.
 */
const HANDLERS: Record<keyof Handlers, Partial<Record<string, Handler>>> = {
  list: { kb: listBases, entry: listEntries, tag: tags.list, history: history.list, trash: trash.list },
  get: { kb: baseStats, entry: getEntry, history: history.get },
  create: { kb: saveBase, entry: createEntry, tag: tags.save },
  update: { kb: saveBase, entry: updateEntry, tag: tags.save, history: history.label },
  remove: { kb: removeBase, entry: removeEntry, tag: tags.remove },
  move: { entry: moveEntry },
  restore: { history: history.restore, trash: trash.restore },
  purge: { trash: trash.purge },
  search: { entry: searchEntries },
  related: { entry: relatedToEntry, kb: relatedInBase },
  reindex: { kb: reindexBase },
  stats: { kb: baseStats },
} satisfies Handlers;

const EXTENSIONS = ['ingest', 'sync', 'enrich', 'batch'] as const;

async function run(given: JsonObject, ctx: Call['ctx'], api: ToolApi, t: Translate): Promise<ToolResult> {
  // The pipeline has checked the call against the schema.
  const args = given as KnowledgeArgs;
  const { action, target } = resolveTarget(given);
  if (!api.enabled) return fail(t('knowledge.disabled'));
  // This has to come before COMBOS is indexed, as an unknown action would find no list of targets
  // there.
  if (!isOneOf(KNOWLEDGE_ACTIONS, action)) return fail(t('knowledge.unknownAction', { action }));
  const targets: readonly string[] = COMBOS[action];
  // A restore without a target resolves to "entry", which is not among "history" and "trash", so
  // it is refused here with the valid targets named.
  if (!targets.includes(target)) return fail(t('knowledge.badCombo', { action, target, targets: targets.join('|') }));
  // `folder` is refused at the top level and inside `filter` and `select`, even when its value is
  // null or empty. Ignoring it would quietly widen the call to more entries than the caller meant.
  const namesFolder = [args, args.filter, args.select].some((holder) => asRecord(holder).folder !== undefined);
  if (namesFolder) return fail(t('knowledge.folderRemoved'));

  // An explicit format wins; otherwise a caller that wants structured output gets JSON and the
  // rest get text.
  const envelope = envelopeFor(args.format ?? (ctx.structuredOutput ? 'json' : 'text'));
  // Extensions get the arguments as they came and the envelope, but not `need`, so they check
  // their own mandatory arguments.
  if (isOneOf(EXTENSIONS, action)) return api.extensions[action](given, ctx, envelope);

  function need(param: keyof KnowledgeArgs): string {
    const value = asText(args[param]).trim();
    if (!value) throw new Error(t('knowledge.paramRequired', { param }));
    return value;
  }
  const answer = await HANDLERS[action][target]?.({ args, ctx, api, t, need });
  return answer ? envelope.ok(answer.data, answer.text) : fail(t('knowledge.notAvailable', { action }));
}

/** Never throws. */
export async function runKnowledgeCall(
  args: JsonObject = {},
  ctx: Call['ctx'] = {},
  api: ToolApi,
  t: Translate,
): Promise<ToolResult> {
  try {
    await api.ready();
    // The `await` matters: without it a rejected promise would leave this function past the
    // `catch`.
    return await run(args, ctx, api, t);
  } catch (error) {
    return fail(failureText(error, t));
  }
}
