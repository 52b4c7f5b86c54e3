import { tDetected } from '../i18n/i18n.ts';

/** The code of a failure to open a sealed value with the key that it was stored beside. */
export const CONFIG_BACKUP_INVALID = 'CONFIG_BACKUP_INVALID';

export function configDamaged(cause?: unknown): Error {
  return new Error(tDetected('config.errors.configDamaged'), { cause });
}

export function backupInvalid(): Error {
  return new Error(tDetected('config.errors.configBackupInvalid'));
}
