/*
 * Gives sessions, apps and uploads their way into the knowledge bases. If the shared service is in
 * use, all of them go through one client, which is created on demand and kept. Otherwise the apps'
 * runtime gets a kernel of its own, and uploads are reported through that runtime. `client` and
 * `appKernel` hold this state, and changes that the service announces are broadcast to the
 * connected clients.
 */
import type { Config } from '../../../common/config.ts';
import { errorMessage } from '../../../common/errors.ts';
import {
  createKnowledgeClient,
  type KnowledgeClient,
  shouldUseKnowledgeService,
} from '../../../features/knowledge/client.ts';
import type { KnowledgeDeps } from '../../../features/knowledge/kernel-api.ts';
import { createKnowledge, type KnowledgeKernel } from '../../../features/knowledge/kernel.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { AppTools } from '../apps/app-tools.ts';
import type { Core } from '../core.ts';
import type { AssetReceiver } from '../files/knowledge-files.ts';
import type { Slots } from '../sessions/slots.ts';
import type { ProcessSource } from '../system/processes.ts';

interface Neighbours extends Pick<KnowledgeDeps, 'getMcp' | 'onEvent'> {
  appTools: AppTools;
  slots: Slots;
  /** Keeps the file watcher from repeating what the service has announced. */
  noteKnowledgeReport: (kb: string) => void;
}

/** The one knowledge service that all sessions and apps share. Without it, each has a kernel of its own. */
export function createServerKnowledge(
  core: Core,
  { appTools, slots, getMcp, onEvent, noteKnowledgeReport }: Neighbours,
) {
  const { paths, logger, settings, bus, lifetime } = core;
  let client: KnowledgeClient | undefined;
  let appKernel: KnowledgeKernel | undefined;

  function startClient(): KnowledgeClient {
    const getBoundKbs = (sessionId: string) => slots.table.get(sessionId)?.harness.knowledgeBound ?? [];
    const started = createKnowledgeClient({ paths, config: settings.config, logger, getMcp, onEvent, getBoundKbs });
    started.onChanged(({ kb = '', kind, indexQueue }) => {
      // A report without a base has nothing to note for the watcher, but is still broadcast.
      if (kb) noteKnowledgeReport(kb);
      bus.broadcastAll({ e: 'knowledge_changed', kb, kind: kind ?? 'entry', indexQueue });
    });
    return started;
  }

  /** The first call starts the service. */
  function getKnowledgeClient(): KnowledgeClient | undefined {
    if (!shouldUseKnowledgeService(settings.config, { desktop: core.desktopProfile ? true : undefined }))
      return undefined;
    // During shutdown no new client may come up, while one that exists is still returned.
    if (!lifetime.closing) client ??= startClient();
    return client;
  }

  appTools.addSource({
    lend({ llm, security }) {
      const shared = getKnowledgeClient();
      // Cleared first, so that a kernel from an earlier runtime is not used when this one gets
      // none.
      appKernel = undefined;
      // The shared tool goes out without a `release`, because other users still need the client
      // when this runtime ends. With neither service nor knowledge enabled there are no tools.
      if (shared || !settings.config.knowledge.enabled) return { tools: shared ? [shared.tool] : [] };
      appKernel = createKnowledge(paths, settings.config, logger, { llm, security, getMcp, onEvent });
      return { tools: [appKernel.tool], release: appKernel.close };
    },
  });

  const processes: ProcessSource = (t) => {
    const service = getKnowledgeClient();
    if (!service) return [];
    const { childPid: pid, stop, restart } = service;
    const names = { title: t('web.proc.knowledge'), role: t('web.proc.knowledgeRole') };
    // A `childPid` of 0 means that no process runs: the entry is then `idle` with a null pid and
    // cannot be stopped, yet restart stays on offer.
    const control = { canStop: pid > 0, stop, canRestart: true, restart };
    return [
      { id: 'knowledge', kind: 'runtime', ...names, pid: pid || null, status: pid ? 'running' : 'idle', ...control },
    ];
  };

  /** The apps' runtime is there whether or not a session is open, and keeps its kernel until the work ends. */
  const viaAppKernel: AssetReceiver = {
    // The kernel is looked up inside the callback, as it is `lend` that sets it. If the runtime
    // got none, the call does nothing.
    noteAssetWritten: (abs) => appTools.withAppRuntime('knowledge', async () => appKernel?.noteAssetWritten(abs)),
  };

  return {
    getKnowledgeClient,
    processes,
    knowledgeForAssetWrite: (): AssetReceiver => getKnowledgeClient() ?? viaAppKernel,

    reloadKnowledge(this: void, config: Config): void {
      // Uses `client` directly, since going through `getKnowledgeClient` could start a service
      // just to reload it. A failure is logged and does not reach the caller.
      client
        ?.reload(config)
        .catch((error: unknown) => logger.warn(EVENTS.knowledge.serviceError, { error: errorMessage(error) }));
    },

    close: async () => client?.close(),
  };
}
