/*
 * Turns lengths, sizes and local times into the short texts and ids of the recorder.
 */
import { twoDigits } from '../../../src/common/time.ts';

/** "00:01:05" */
export function fmtHms(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000));
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits).join(':');
}

export function fmtBytes(bytes: number): string {
  // Zero has no finite logarithm, so it is answered first.
  if (!bytes) return '0 B';
  // 1536 gives power 1 and so "1.5 KB"; from a terabyte on, the unit stays GB.
  const power = Math.min(3, Math.floor(Math.log(bytes) / Math.log(1024)));
  return `${Number((bytes / 1024 ** power).toFixed(2))} ${['B', 'KB', 'MB', 'GB'][power]}`;
}

/**
 * getMonth counts from zero.
 */
const dayOf = (time: Date) => [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())];

/** "20270131-120500" */
export const sessionId = (time: Date): string =>
  `${dayOf(time).join('')}-${[time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join('')}`;

/** "2027-01-31 12:05" */
export const sessionTime = (time: Date): string =>
  `${dayOf(time).join('-')} ${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
