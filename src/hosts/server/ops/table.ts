/*
 * Merges the handlers of the single op modules into the one table from op name to handler. Each
 * factory is called once, when the table is built, and is handed just the services it works with,
 * so the handlers keep these for as long as the table lives. Sessions and their slots are shared
 * by many of the groups, which therefore see the same open sessions.
 */
import { sharedLiveStreams } from '../../../features/media/live-streams.ts';
import type { Services } from '../assembly.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { relayLiveStreams } from '../sessions/live-relay.ts';
import { accountOps } from './account-ops.ts';
import { appOps } from './app-ops.ts';
import { asrOps } from './asr-ops.ts';
import { appPackageOps } from './app-package-ops.ts';
import { configOps } from './config-ops.ts';
import { desktopOps } from './desktop-ops.ts';
import { invokeOps } from './invoke-ops.ts';
import { mcpOps } from './mcp-ops.ts';
import { marketOps } from './market-ops.ts';
import { modelOps } from './model-ops.ts';
import { mountOps } from './mount-ops.ts';
import { pluginOps } from './plugin-ops.ts';
import { serviceOps } from './service-ops.ts';
import { sessionHistoryOps } from './session-history-ops.ts';
import { sessionOps } from './session-ops.ts';
import { sessionReachOps } from './session-reach-ops.ts';
import { sessionReadOps } from './session-read-ops.ts';
import { sessionTitleOps } from './session-title-ops.ts';
import { skillOps } from './skill-ops.ts';
import { systemOps } from './system-ops.ts';
import { taskOps } from './task-ops.ts';
import { turnOps } from './turn-ops.ts';

/** Every op that the server answers. */
export function opTable(core: Core, services: Services): OpHandlers {
  // `permissions` is used in two ways: whole for the invoke ops, and as the bare function
  // `requestAppPerm` for the reach ops. That function is passed without its object, so it must not
  // depend on `this`.
  const { sessions, turns, permissions, tasks } = services;
  // In a spread, a later key silently replaces an equal earlier one, so an op name should belong
  // to one group. Two entries do not follow the factory pattern of the rest: the verifier brings a
  // finished table, and the live stream relay is also given the shared streams.
  return {
    ...turnOps(sessions, turns),
    ...sessionOps(core, sessions),
    ...sessionReadOps(core, sessions),
    ...sessionHistoryOps(core, sessions, turns),
    ...sessionTitleOps(core, sessions),
    ...sessionReachOps(core, sessions, permissions.requestAppPerm),
    ...modelOps(core, sessions),
    ...configOps(core, sessions.slots, services.state),
    ...accountOps(core, services),
    ...desktopOps(core, sessions.slots),
    ...appOps(core, services.apps),
    ...services.verifier.ops,
    ...appPackageOps(core, services.apps),
    ...marketOps(core, services.market, services.apps),
    ...invokeOps(core, services.appTools, permissions),
    ...serviceOps(services.serviceHost),
    ...mcpOps(core, services.mcp),
    ...pluginOps(core, services.pluginHost),
    ...skillOps(core),
    ...mountOps(core, sessions.slots, services.mounts),
    ...relayLiveStreams(core, sessions.slots, sharedLiveStreams),
    ...asrOps(core, services.speech, services.knowledge),
    ...taskOps(core, tasks),
    ...systemOps(core, services),
  };
}
