import { lstatSync, type Stats } from 'node:fs';
import { tDetected } from '../i18n/i18n.ts';

/** The entry itself, never what it links to; undefined when there is none. */
export function entryAt(path: string): Stats | undefined {
  return lstatSync(path, { throwIfNoEntry: false });
}

export function homeConflict(path: string, target = path): Error {
  return new Error(tDetected('config.errors.dataHomeConflict', { legacy: path, target }));
}

/** Whether the directory exists. Anything else in its place, a link included, is a conflict. */
export function directoryExists(path: string, target = path): boolean {
  const entry = entryAt(path);
  if (entry && !entry.isDirectory()) throw homeConflict(path, target);
  return entry !== undefined;
}
