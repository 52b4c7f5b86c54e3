import { rmSync, statSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import { daysBefore } from '../../../common/time.ts';
import { namesIn } from '../file-probe.ts';
import { checkpointFile } from './checkpoints.ts';
import { compactDay, dayOfLogFile } from './log-files.ts';

const DEFAULT_RETENTION_DAYS = 30;

export interface PurgeResult {
  deleted: string[];
  freedBytes: number;
}

/** Deletes, with their checkpoints, the logs whose names date them more than `retentionDays` back. */
export function purgeOldLogs(dir = '', retentionDays = DEFAULT_RETENTION_DAYS): PurgeResult {
  const days = Math.max(1, Number(retentionDays) || DEFAULT_RETENTION_DAYS);
  const cutoff = compactDay(daysBefore(days));
  const result: PurgeResult = { deleted: [], freedBytes: 0 };
  for (const name of namesIn(dir)) {
    const day = dayOfLogFile(name);
    if (!day || day >= cutoff) continue;
    try {
      const file = join(dir, name);
      const { size } = statSync(file);
      unlinkSync(file);
      result.deleted.push(name);
      result.freedBytes += size;
      rmSync(checkpointFile(dir, name), { force: true });
    } catch {
      // One file that cannot go is no reason to keep the others.
    }
  }
  return result;
}
