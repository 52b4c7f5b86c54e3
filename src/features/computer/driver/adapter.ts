/*
 * Gathers what each operating system supplies around the driver: the command that starts it and a
 * way to take a picture. Linux and Windows run a bundled script through an interpreter and share
 * one capture, which asks the driver itself.
 */
import { assetFile } from '../../../platform/foundation/install-tree.ts';
import type { DriverSpec, Rpc } from './protocol.ts';

interface Shot {
  /** Empty for the whole screen. */
  app: string;
  path: string;
  signal?: AbortSignal;
}

/** What differs between operating systems outside the driver itself. */
export interface DesktopPlatform {
  driverSpec(): DriverSpec;
  /** Writes a JPEG. */
  captureShot(sessions: { rpc: Rpc }, shot: Shot): Promise<{ path: string }>;
}

/**
 * The path that the driver reports wins, and the requested one is used when it reports none.
 */
const captureShot: DesktopPlatform['captureShot'] = async ({ rpc }, { app, path, signal }) => ({
  path: (await rpc('screenshot', { app, path }, { signal, timeoutMs: 30_000 })).path || path,
});

export function createLinuxPlatform(): DesktopPlatform {
  const script = assetFile('features/computer/assets/linux-driver.py');
  return { driverSpec: () => ({ command: 'python3', args: [script] }), captureShot };
}

export function createWin32Platform(): DesktopPlatform {
  const script = assetFile('features/computer/assets/win32-driver.ps1');
  const flags = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File'];
  return { driverSpec: () => ({ command: 'powershell.exe', args: [...flags, script] }), captureShot };
}
