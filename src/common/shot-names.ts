import { localDayKey, twoDigits } from './time.ts';

/** A title as part of a file name. */
export function safeShotName(text?: string | null): string {
  const words = (text ?? '').split(/[\\/:*?"<>|\s_]+/).filter(Boolean);
  return words.join('_').slice(0, 64) || 'app';
}

export function localDateDir(now = new Date()): string {
  return localDayKey(now);
}

export function localTimeHms(now = new Date()): string {
  return [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join('');
}

/** What tells two captures of one second apart. */
export function shotId(given: string | number = Date.now()): string {
  const id = String(given).replace(/[^a-z0-9]/gi, '');
  return id.slice(-8) || String(Date.now()).slice(-6);
}

/** Where a capture goes in the workspace. `ending` includes the extension. */
export function shotPath(name: string | undefined, ending: string, now = new Date()): string {
  return `generated/app-shots/${localDateDir(now)}/${safeShotName(name)}-${localTimeHms(now)}-${ending}`;
}
