import { spawnSync } from 'node:child_process';
import { win32 } from 'node:path';

/** Ends a process and all below it by force. `taskkill` is named in full, so that no search path can supply it. */
export function killWindowsMxcTree(pid: number | undefined): void {
  if (pid === undefined || !Number.isInteger(pid) || pid <= 0) return;
  const taskkill = win32.join(process.env.SystemRoot || 'C:\\Windows', 'System32', 'taskkill.exe');
  spawnSync(taskkill, ['/PID', String(pid), '/T', '/F'], { stdio: 'ignore', timeout: 5000, windowsHide: true });
}
