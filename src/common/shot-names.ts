const twoDigits = (...numbers: number[]) => numbers.map((number) => String(number).padStart(2, '0'));

/** A title as part of a file name. */
export function safeShotName(text?: string | null): string {
  const words = (text ?? '').split(/[\\/:*?"<>|\s_]+/).filter(Boolean);
  return words.join('_').slice(0, 64) || 'app';
}

export function localDateDir(now = new Date()): string {
  return twoDigits(now.getFullYear(), now.getMonth() + 1, now.getDate()).join('-');
}

export function localTimeHms(now = new Date()): string {
  return twoDigits(now.getHours(), now.getMinutes(), now.getSeconds()).join('');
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
