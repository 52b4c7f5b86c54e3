import { localDayKey, twoDigits } from '../../../../src/common/time.ts';

/** Date and time for the name of a file or document: "2026-03-08 14.05.33". */
export function friendlyStamp(now = new Date()): string {
  return `${localDayKey(now)} ${[now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join('.')}`;
}
