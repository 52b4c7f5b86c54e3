// What the service's kernel needs of the host: MCP, the sessions' bound bases and an embedder's hooks.
import { asTexts, type JsonObject } from '../../../common/json.ts';
import type { KnowledgeDeps, KnowledgeLifecycle } from '../kernel-api.ts';
import { type HostLine, LIFECYCLE_HOOKS, type ServiceLine } from './protocol.ts';

export type HostLink = ReturnType<typeof createHostLink>;

/**
 * A random fraction can have fewer than six base-36 digits; the padding keeps the last part at
 * six.
 */
const parentCallId = () => `p_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;

export function createHostLink(send: (line: ServiceLine) => void) {
  // Calls that wait for the host, by id. An entry stays until `settle` gets the line with that id.
  const open = new Map<string, PromiseWithResolvers<unknown>>();
  const boundLists = new Map<string, string[]>();

  /** Without a time limit: the host answers every one. */
  function parentCall(op: string, args: JsonObject): Promise<unknown> {
    const id = parentCallId();
    const answer = Promise.withResolvers<unknown>();
    open.set(id, answer);
    send({ t: 'parent', id, op, args });
    return answer.promise;
  }

  const deps: KnowledgeDeps = {
    getMcp: () => ({ callTool: (server, tool, args) => parentCall('mcp.callTool', { server, tool, args }) }),
    // A remembered list is given at once, without a round trip. Otherwise the host is asked, and a
    // failed call counts as no bound bases. That answer is not kept: only `rememberBound` fills
    // the map.
    getBoundKbs: (sessionId) =>
      boundLists.get(sessionId) ?? parentCall('getBoundKbs', { sessionId }).then(asTexts, () => []),
    onEvent: (name, payload) => send({ t: 'event', name, payload }),
  };
  // Each hook becomes a call to the host under its own name, with the record as arguments.
  const lifecycle: KnowledgeLifecycle = Object.fromEntries(
    LIFECYCLE_HOOKS.map((hook) => [hook, (record: JsonObject) => parentCall(`lifecycle.${hook}`, record)]),
  );

  return {
    deps,
    lifecycle,
    rememberBound: (sessionId: string, bound: string[]) => void boundLists.set(sessionId, bound),

    // The id is removed before the promise settles, so a second answer, or one with an unknown id,
    // does nothing.
    settle(line: Extract<HostLine, { t: 'parent-ok' | 'parent-err' }>): void {
      const answer = open.get(line.id);
      open.delete(line.id);
      if (line.t === 'parent-ok') answer?.resolve(line.data);
      else answer?.reject(new Error(line.error || 'parent call failed'));
    },
  };
}
