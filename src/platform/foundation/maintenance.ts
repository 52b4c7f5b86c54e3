import { statfsSync } from 'node:fs';
import { purgeOldLogs, type PurgeResult } from './log/purge.ts';

export const DISK_WARN_BYTES = 500 * 1024 * 1024;

export interface DiskSpace {
  ok: boolean;
  /** What an unprivileged user can still write; null when the volume does not say. */
  freeBytes: number | null;
}

export interface MaintenanceOptions {
  logsDir: string;
  ostrelRoot?: string;
  retentionDays?: number;
}

/** Whether the volume that holds `path` has room. Space that cannot be measured raises no warning. */
export function checkDiskSpace(path: string): DiskSpace {
  try {
    const { bavail, bsize } = statfsSync(path);
    const freeBytes = bavail * bsize;
    return { ok: freeBytes >= DISK_WARN_BYTES, freeBytes };
  } catch {
    return { ok: true, freeBytes: null };
  }
}

/** The housekeeping of a long-running back end: purges old logs, then looks at the free space. */
export function runMaintenanceCheck({ logsDir, ostrelRoot, retentionDays }: MaintenanceOptions): {
  purge: PurgeResult;
  disk: DiskSpace;
} {
  return { purge: purgeOldLogs(logsDir, retentionDays), disk: checkDiskSpace(ostrelRoot || logsDir) };
}
