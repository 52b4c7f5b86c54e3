/*
 * Serves the system information and carries out the actions that stop or restart jobs, services,
 * subagents, processes and the server itself. A request's fields are first made into plain text
 * and a strict boolean, then its action name picks a function from a map. Each function returns an
 * outcome with `ok` and, on failure, a localized error. The reply repeats the action name, and a
 * success also sends fresh runtime information to the clients.
 */
import { asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { SystemActionName, SystemActionResult } from '../../../common/protocol/payloads/system.ts';
import type { ControlResult } from '../../../platform/foundation/process/registry.ts';
import type { WebRestarter } from '../../../platform/foundation/restart/restarter.ts';
import type { OpHandlers, OpRequest } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { SystemInfo } from '../system/info.ts';
import type { Processes } from '../system/processes.ts';

type Outcome = Omit<SystemActionResult, 'action'>;
/**
 * Each action receives the same target and picks the fields it needs.
 */
type Action = (target: { id: string; name: string; parentSid: string; force: boolean }) => Outcome | Promise<Outcome>;

interface SystemDeps {
  info: SystemInfo;
  processes: Processes;
  restarter: WebRestarter | undefined;
}

/** What the system app shows, and what it can stop and restart. */
export function systemOps({ bus, settings: { t } }: Core, { info, processes, restarter }: SystemDeps): OpHandlers {
  // For entries addressed by a prefixed key. `stopped` is echoed on success; any failure is told
  // as `error`, whatever its cause.
  async function stop(entry: string, stopped: Partial<Outcome>, error: string): Promise<Outcome> {
    return (await processes.stop(entry)).ok ? { ok: true, ...stopped } : { ok: false, error };
  }

  // Checks run from the specific to the general: the result's own error text, then an unknown id,
  // and what is left means that the process does not support the operation.
  function controlled(result: ControlResult, id: string, unsupported: string): Outcome {
    if (result.ok) return result;
    if ('error' in result) return { ok: false, error: result.error };
    return { ok: false, error: 'notFound' in result ? t('web.systemProcessNotFound', { id }) : unsupported };
  }

  // The name comes from the client. A Map finds nothing for a word like "constructor", which a
  // plain object would inherit. `satisfies` makes the compiler demand an entry for each
  // SystemActionName.
  const actions = new Map<string, Action>(
    Object.entries({
      kill_job: ({ id }) => stop(`job:${id}`, { id }, t('web.systemJobNotFound', { id })),
      stop_service: ({ name }) => stop(`app:${name}`, { name }, t('web.systemServiceNotFound', { name })),
      // Subagent 7 of session abc has the key `subagent:abc:7`, so the id alone would not find it.
      kill_subagent: ({ id, parentSid }) =>
        stop(`subagent:${parentSid}:${id}`, { id, parentSid }, t('web.systemSubagentNotFound', { id })),
      stop_process: async ({ id }) => controlled(await processes.stop(id), id, t('web.systemProcessNoStop', { id })),
      restart_process: async ({ id }) =>
        controlled(await processes.restart(id), id, t('web.systemProcessNoRestart', { id })),
      // Without a restarter the optional call gives undefined, and the refusal takes its place.
      restart: ({ force }) =>
        restarter?.request({ force, reason: 'system', source: 'system' }) ?? {
          ok: false,
          error: t('web.systemRestartUnsupported'),
        },
    } satisfies Record<SystemActionName, Action>),
  );

  async function handleSystemAction(msg: OpRequest<'system_action'>): Promise<SystemActionResult> {
    const action = asText(msg.action);
    // Has to come before the action, which looks its target up among the known processes.
    processes.syncRegisteredProcesses();
    const target = {
      id: asText(msg.id),
      name: asText(msg.name),
      parentSid: asText(msg.parentSid),
      force: msg.force === true,
    };
    // An unknown action gives undefined here and becomes an error outcome below, not an exception.
    const outcome = await actions.get(action)?.(target);
    return { action, ...(outcome ?? { ok: false, error: t('web.systemActionUnknown', { action }) }) };
  }

  return {
    [WS_OPS.systemInfo](conn, msg) {
      if (msg.scope === 'runtime')
        bus.reply(conn, msg, { e: 'system_info', scope: 'runtime', ...info.buildRuntimeBlock() });
      else bus.reply(conn, msg, { e: 'system_info', scope: 'full', ...info.buildSystemInfoPayload() });
    },

    async [WS_OPS.systemAction](conn, msg) {
      const result = await handleSystemAction(msg);
      // The caller gets its answer before the broadcast, which a failed action does not cause.
      bus.reply(conn, msg, { e: 'system_action', ...result });
      if (result.ok) info.broadcastRuntime();
    },
  };
}
