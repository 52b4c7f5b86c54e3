import type { Services } from '../assembly.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { sessionHistoryOps } from './session-history-ops.ts';
import { sessionOps } from './session-ops.ts';
import { sessionReachOps } from './session-reach-ops.ts';
import { sessionReadOps } from './session-read-ops.ts';
import { sessionTitleOps } from './session-title-ops.ts';
import { systemOps } from './system-ops.ts';
import { taskOps } from './task-ops.ts';
import { turnOps } from './turn-ops.ts';

/** Every op that the server answers. */
export function opTable(core: Core, services: Services): OpHandlers {
  const { sessions, turns, permissions, tasks } = services;
  return {
    ...turnOps(sessions, turns),
    ...sessionOps(core, sessions),
    ...sessionReadOps(core, sessions),
    ...sessionHistoryOps(core, sessions, turns),
    ...sessionTitleOps(core, sessions),
    ...sessionReachOps(core, sessions, permissions.requestAppPerm),
    ...taskOps(core, tasks),
    ...systemOps(core, services),
  };
}
