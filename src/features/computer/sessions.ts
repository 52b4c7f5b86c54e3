import { join } from 'node:path';
import type { Config } from '../../common/config.ts';
import { keepDriver, type KeeperOptions } from './driver/keeper.ts';
import { createTarget } from './driver/target.ts';

export type GetDesktopConfig = () => Partial<Config['desktop']>;

export type DesktopSessions = ReturnType<typeof createDesktopSessions>;

/** The one owner of a driver process, and of the references into the application that it works on. */
export function createDesktopSessions({
  getConfig = () => ({}),
  ...options
}: KeeperOptions & { getConfig?: GetDesktopConfig } = {}) {
  const { forgetHandles, countRefs, ...target } = createTarget();
  const { driverStatus, ...keeper } = keepDriver(options, {
    idleTimeoutMs: () => getConfig().idleTimeoutMs ?? 300_000,
    onDriverGone: forgetHandles,
  });

  return {
    ...keeper,
    ...target,
    setGetConfig: (getter: GetDesktopConfig) => void (getConfig = getter),
    artifactRoot: (workspace: string) => join(workspace, getConfig().artifactDir || 'desktop'),
    status() {
      const { pid, ...driver } = driverStatus();
      return { platform: process.platform, ...driver, targetApp: target.getTarget() || null, refs: countRefs(), pid };
    },
  };
}
