/*
 * Answers a request for the app list by refreshing the registry first, so the asker gets the
 * current apps.
 */
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { AppRegistry } from '../apps/registry.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';

/** The installed apps. */
export function appOps({ bus }: Core, apps: AppRegistry): OpHandlers {
  return {
    [WS_OPS.apps]: (conn) => bus.send(conn, { e: 'apps', apps: apps.refreshApps() }),
  };
}
