import { errorMessage } from '../../common/errors.ts';
import { asRecord } from '../../common/json.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

const SQLITE_FULL = 13;

function isDiskFull(error: unknown): boolean {
  const { code, errcode } = asRecord(error);
  return code === 'ENOSPC' || errcode === SQLITE_FULL;
}

/** The kernel's failures are already worded for the user, but for those that the system words itself. */
export const failureText = (error: unknown, t: Translate): string =>
  isDiskFull(error) ? t('web.fileDiskFull') : errorMessage(error);
