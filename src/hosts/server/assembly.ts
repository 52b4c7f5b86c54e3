/*
 * Joins the server's parts into one graph of objects around a shared `core`. Sessions sit in the
 * middle: turns, channels, messaging, hooks, tasks and knowledge take them or their slots, and the
 * wiring given to a session's agent leads its requests back to these same services. The order of
 * the declarations matters, as a `const` that is read before its line has run throws. Building the
 * graph also starts work of its own, such as the reclaiming of idle slots and the subscription to
 * job events.
 */
import type { JsonObject } from '../../common/json.ts';
import { createHooksTool } from '../../features/automation/hooks-tool.ts';
import { taskStoreForPaths } from '../../features/automation/task-store.ts';
import { sharedJobs } from '../../features/exec/jobs.ts';
import type { HarnessOptions } from '../../runtime/harness/options.ts';
import { createAccount } from './account/account.ts';
import { createBrowserLogins } from './account/browser-login.ts';
import { createQuickSetup } from './account/quick-setup.ts';
import { createAppTools } from './apps/app-tools.ts';
import { createServerMarket, marketState } from './apps/market.ts';
import { createAppPermissions } from './apps/permissions.ts';
import { createAppRegistry } from './apps/registry.ts';
import { startHooks } from './automation/hooks.ts';
import { startTasks } from './automation/tasks.ts';
import { createHotReload } from './config/hot-reload.ts';
import type { Core } from './core.ts';
import { createServerServices, serviceProcesses } from './extensions/app-services.ts';
import { createServerChannels, pluginHooks } from './extensions/channels.ts';
import { createServerKnowledge } from './extensions/knowledge.ts';
import { createServerMcp } from './extensions/mcp.ts';
import { createKnowledgeFiles } from './files/knowledge-files.ts';
import { createMountFetcher } from './files/mount-fetch.ts';
import { createChangeWatchers } from './files/watchers.ts';
import { createGate } from './http/gate.ts';
import { resolveNotices } from './http/notices.ts';
import { reclaimIdleSlots } from './sessions/idle-reclaim.ts';
import { createSessions } from './sessions/sessions.ts';
import type { SessionSlot } from './sessions/slot.ts';
import { sessionHooks, turnEndHook } from './sessions/wiring.ts';
import { createSpeech } from './speech/speech.ts';
import { createGlobalState, type GlobalState } from './state.ts';
import { agentBrowserProcess, searchBrowserProcess } from './system/browsers.ts';
import { createSystemInfo } from './system/info.ts';
import {
  createProcesses,
  desktopProcesses,
  jobProcesses,
  liveProcesses,
  subagentProcesses,
} from './system/processes.ts';
import { startRestarter } from './system/restart.ts';
import type { GetChannels } from './turns/im-channels.ts';
import { createMessaging } from './turns/messaging.ts';
import { createTurns } from './turns/turns.ts';
import { createAppVerifier } from './verify/verifier.ts';

/**
 * Follows the object returned below, so a service added there is part of this type without a
 * second declaration.
 */
export type Services = ReturnType<typeof assemble>;

/** Builds the server's services, each from those above it. Only callbacks, which run later, look further down. */
export function assemble(core: Core) {
  const { paths, logger, settings, lifetime } = core;
  // A function, as turns need the channels and the channels are built from the turns. It may be
  // called only once `pluginHost` has been assigned.
  const getChannels: GetChannels = () => pluginHost;

  const gate = createGate(core);
  const notices = resolveNotices();
  const apps = createAppRegistry(core);
  const market = createServerMarket(core);
  const appTools = createAppTools(core);
  const mcp = createServerMcp(core, appTools);
  const permissions = createAppPermissions(core);
  // Reads `slots` from further down, so the service host must not ask while it is being built.
  const isOpen = (sid: string): boolean => slots.table.has(sid);
  const serviceHost = createServerServices(core, { apps, appTools, isOpen, ...permissions });
  const verifier = createAppVerifier(core, apps);
  const watchers = createChangeWatchers(core);
  const mounts = createMountFetcher(core);
  const speech = createSpeech(core);
  const refreshApps = () => apps.refreshApps();

  // Account and global state need each other: the account announces itself through the state, and
  // the state reads the account. The arrow puts off the lookup of `state` until something has
  // changed.
  const account = createAccount(core, () => state.broadcastState());
  // The callback collects the values anew at each call. `apps.list` is a getter over a variable
  // that a refresh replaces, so a copy taken here would stay at the empty list from before the
  // first scan.
  const state: GlobalState = createGlobalState(core, () => ({
    apps: apps.list,
    account: account.state,
    market: marketState(market),
    notices: [...notices.keys()],
  }));
  // `state.broadcastState` is passed as a value here, which works only because `state` already
  // exists.
  const applyLlmSetup = createQuickSetup(core, account, state.broadcastState);
  const logins = createBrowserLogins(core, applyLlmSetup);
  const hotReload = createHotReload(core, {
    reloadMcp: mcp.reload,
    // Wrapped, unlike `mcp.reload`, because `bases` and `pluginHost` are assigned only further
    // down.
    reloadKnowledge: (config): void => bases.reloadKnowledge(config),
    reloadPlugins: (): Promise<void> => pluginHost.reload(),
    refreshApps,
    broadcastState: state.broadcastState,
    refreshKessamAccount: account.refreshKessamAccount,
  });

  // One store for both the sessions and the task runner.
  const store = taskStoreForPaths(paths);
  // `harnessWiring` is a hoisted function declaration, so it can be named before its text. Its
  // body reads `bases`, `hooks` and `restarter`, so no harness may be wired before those are
  // assigned.
  const sessions = createSessions(core, store, harnessWiring);
  const { slots } = sessions;
  const turns = createTurns(core, sessions, { requestAppPerm: permissions.requestAppPerm, refreshApps, getChannels });
  const pluginHost = createServerChannels(core, slots, turns);
  const messaging = createMessaging(core, { sessions, turns, getChannels });

  const hooks = startHooks(core, { sessions, turns, getChannels });
  // The hooks tool is made for each borrower, with that borrower's language.
  appTools.addSource({
    lend: ({ i18n }) => ({ tools: [createHooksTool(paths, { getI18n: () => i18n })] }),
  });
  // The result of `emit` is dropped, so whoever reports the event learns nothing of how its hooks
  // went.
  const onKnowledgeEvent = (name: string, payload: JsonObject) => void hooks.emit(name, payload);
  const bases = createServerKnowledge(core, {
    appTools,
    slots,
    getMcp: mcp.getManager,
    onEvent: onKnowledgeEvent,
    noteKnowledgeReport: (kb) => watchers.noteKnowledgeReport(kb),
  });
  const knowledge = createKnowledgeFiles(core, bases.knowledgeForAssetWrite);
  // Tasks ask about the restarter, which itself takes the tasks, hence the late lookup. Where
  // `startRestarter` gives undefined, no restart is ever queued.
  const restartQueued = (): boolean => restarter !== undefined && (restarter.pending || restarter.executing);
  const tasks = startTasks(core, { store, sessions, runner: turns, hooks, getChannels, restartQueued });
  const restarter = startRestarter(core, { slots, tasks, hooks });

  const processes = createProcesses(logger, settings.t, [
    jobProcesses,
    liveProcesses,
    desktopProcesses,
    subagentProcesses(slots),
    serviceProcesses(serviceHost),
    bases.processes,
    mcp.processes,
    speech.processes,
    agentBrowserProcess,
    searchBrowserProcess,
    verifier.processes,
  ]);
  const info = createSystemInfo(core, {
    sessions,
    tasks,
    processes,
    restarter,
    // Scans the disk at each call, unlike the `apps.list` of the global state, and neither stores
    // nor announces what it finds.
    getApps: () => apps.getApps(),
    listServices: serviceHost.list,
    listPlugins: pluginHost.list,
    mcpStatusList: mcp.mcpStatusList,
  });

  /** What the agent of one session can ask of the server. */
  function harnessWiring(ownSlot: () => SessionSlot | undefined): Partial<HarnessOptions> {
    // `ownSlot` is asked at the time of each call and may give undefined, which the callbacks
    // below allow for. The knowledge client, by contrast, is fetched once, when the wiring is
    // made.
    return {
      externalMcp: mcp,
      knowledgeProvider: bases.getKnowledgeClient(),
      lifecycle: turnEndHook(core, hooks, ownSlot),
      hooks: {
        ...sessionHooks(core, sessions, { ownSlot, refreshApps }),
        ...pluginHooks(core, pluginHost),
        messaging,
        appVerify: (app, opts) => verifier.requestAppVerify(ownSlot(), app, opts),
        // Without a slot the answer is false, and no mount is tried.
        async resolveMissingPath(abs) {
          const slot = ownSlot();
          return slot !== undefined && mounts.resolveMountPath(slot, abs);
        },
        // Only a subagent that nobody awaits queues a wake for its session.
        onSubagentSettled(snap, { awaited }) {
          const slot = ownSlot();
          if (slot && !awaited) turns.enqueueWake(slot, { kind: 'subagent', snap });
        },
        onKnowledgeEvent,
        ...(restarter && {
          // `source` stands before the spread, so a source in the request wins over 'tool'.
          // Without a restarter the spread adds nothing, and the agent gets neither of these two
          // hooks.
          requestRestart: (request) => restarter.request({ source: 'tool', ...request }),
          restartStatus: () => restarter.status(),
        }),
      },
    };
  }

  reclaimIdleSlots(core, sessions);
  // The jobs are shared by the whole process, so the subscription is given up on close and does
  // not outlive this server.
  lifetime.onClose(
    sharedJobs.subscribe((event) => {
      // Jobs that end during the shutdown must not set off further broadcasts or turns.
      if (lifetime.closing) return;
      lifetime.background(info.broadcastRuntime);
      turns.onJobEvent(event);
    }),
  );

  return {
    gate,
    notices,
    apps,
    market,
    appTools,
    mcp,
    serviceHost,
    pluginHost,
    verifier,
    permissions,
    watchers,
    mounts,
    speech,
    bases,
    knowledge,
    account,
    applyLlmSetup,
    logins,
    state,
    hotReload,
    sessions,
    turns,
    messaging,
    hooks,
    tasks,
    restarter,
    processes,
    info,
  };
}
