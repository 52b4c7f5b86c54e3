// The host's answers to what its service asks.
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { KnowledgeDeps } from '../kernel-api.ts';
import { type HostLine, LIFECYCLE_HOOKS, type ServiceLine } from './protocol.ts';

export type HostServices = Pick<KnowledgeDeps, 'getMcp' | 'getBoundKbs' | 'lifecycle'>;

async function answer(op: string, args: JsonObject, { getMcp, getBoundKbs, lifecycle }: HostServices, t: Translate) {
  // The session id comes off the pipe untyped, so it is turned into text first; a host without
  // `getBoundKbs` is not called at all.
  if (op === 'getBoundKbs') return asList(await getBoundKbs?.(asText(args.sessionId)));
  if (op === 'mcp.callTool') {
    const mcp = getMcp?.();
    // Thrown and not returned, so that `handleParent` turns it into a parent-err.
    if (!mcp?.callTool) throw new Error(t('knowledge.noMcp'));
    return mcp.callTool(asText(args.server), asText(args.tool), asRecord(args.args));
  }
  if (!op.startsWith('lifecycle.')) throw new Error(`unknown parent op: ${op}`);
  // Comparing with the listed hooks keeps other property names away from `lifecycle`:
  // `lifecycle.toString` finds no name here.
  const name = LIFECYCLE_HOOKS.find((hook) => op === `lifecycle.${hook}`);
  const hook = name && lifecycle?.[name];
  // A hook that is absent or not listed gives undefined, hence a parent-ok without data.
  // `Reflect.apply` keeps `lifecycle` as `this`.
  return hook && Reflect.apply(hook, lifecycle, [args]);
}

/** Never fails: the service waits for an answer without a time limit. */
export async function handleParent(
  { id, op, args = {} }: Extract<ServiceLine, { t: 'parent' }>,
  host: HostServices,
  t: Translate,
  reply: (line: HostLine) => unknown,
): Promise<void> {
  try {
    // The await must stay inside the try, or a rejected call would leave the service without its
    // answer.
    reply({ t: 'parent-ok', id, data: await answer(op, args, host, t) });
  } catch (error) {
    reply({ t: 'parent-err', id, error: errorMessage(error) });
  }
}
