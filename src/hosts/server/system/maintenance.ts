/*
 * Checks logs and disk space at the start and then hourly, and listens for failed writes in
 * between. Two variables in the closure hold back repeated notices, one for low space and one for
 * writes.
 */
import { errorMessage } from '../../../common/errors.ts';
import { setWriteErrorHandler } from '../../../platform/foundation/json-file.ts';
import { runMaintenanceCheck } from '../../../platform/foundation/maintenance.ts';
import type { Core } from '../core.ts';

const MAINTENANCE_MS = 60 * 60_000;
/** A full disk fails every write; one notification a minute says as much. */
const WRITE_ALARM_MS = 60_000;

const DISK_ALARM = { category: 'system', priority: 'high', source: 'disk' };

/** Purges old logs now and then, and tells the user when the disk runs low or refuses a write. */
export function startMaintenance({ paths, settings, bus, logger, lifetime }: Core): void {
  const { t } = settings;
  let warnedOfSpace = false;
  let lastWriteAlarm = 0;

  function performMaintenanceCheck(): void {
    const { retentionDays } = settings.config.logging;
    const { purge, disk } = runMaintenanceCheck({ logsDir: paths.logs, ostrelRoot: paths.root, retentionDays });
    if (purge.deleted.length > 0)
      logger.info('maintenance.log_purge', { deleted: purge.deleted.length, freedBytes: purge.freedBytes });

    if (!disk.ok && !warnedOfSpace) {
      const freeMb = Math.max(0, Math.floor((disk.freeBytes ?? 0) / 1024 ** 2));
      bus.notifyAll(t('web.diskLowTitle'), t('web.diskLowBody', { freeMb }), 'error', DISK_ALARM);
    }
    // Set anew by each check, so low, low, fine, low gives two notices: at the first and at the
    // last.
    warnedOfSpace = !disk.ok;
  }

  lifetime.background(performMaintenanceCheck);
  lifetime.every(MAINTENANCE_MS, performMaintenanceCheck);

  setWriteErrorHandler((error, { file }) => {
    // A failure within a minute of the last notice is passed over. As the time starts from 0, the
    // first failure gets through.
    if (Date.now() - lastWriteAlarm < WRITE_ALARM_MS) return;
    lastWriteAlarm = Date.now();
    bus.notifyAll(
      t('web.writeFailedTitle'),
      t('web.writeFailedBody', { file, error: errorMessage(error) }),
      'error',
      DISK_ALARM,
    );
  });
  // Otherwise the handler would outlive this server and go on using its bus.
  lifetime.onClose(() => setWriteErrorHandler(null));
}
