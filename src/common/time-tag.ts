import { localTimeText } from './message-time.ts';

/** The local time as `YYYYMMDD-HHMMSS`, for the names of files that tools write. */
export function tsTag(now = Date.now()): string {
  return localTimeText(now).replace(/[-:]/g, '').replace(' ', '-');
}
