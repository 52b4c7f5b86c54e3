import { createLinuxPlatform, createWin32Platform, type DesktopPlatform } from './driver/adapter.ts';
import { createDarwinPlatform } from './driver/darwin.ts';
import { createDesktopSessions } from './sessions.ts';

const ADAPTERS: Partial<Record<NodeJS.Platform, () => DesktopPlatform>> = {
  darwin: createDarwinPlatform,
  linux: createLinuxPlatform,
  win32: createWin32Platform,
};

export function desktopPlatformSupported(): boolean {
  return process.platform in ADAPTERS;
}

function createPlatform(): DesktopPlatform | undefined {
  return ADAPTERS[process.platform]?.();
}

export const hostPlatform = createPlatform();

/** There is one desktop, so all agents of a process share one driver and one target. */
export const sharedDesktopSessions = createDesktopSessions({ driverFactory: hostPlatform?.driverSpec });

let prewarmed = false;

/** Builds the driver in the background, where it needs building. Starting it might raise a permission prompt. */
export function prewarmDriver(platform: DesktopPlatform | undefined): void {
  if (prewarmed || !platform) return;
  prewarmed = true;
  const prepare = async () => platform.driverSpec().prepare?.();
  // The first real start tries again, and reports the failure to someone who wants to know.
  setTimeout(() => void prepare().catch(() => {})).unref();
}
