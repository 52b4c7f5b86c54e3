// Paths in the dialogs, which write a drive's root with its slash.

import {
  basenameBrowserPath,
  isAbsBrowserPath,
  isDrive,
  joinBrowserPath,
  normPath,
  parentBrowserPath,
} from '../../../src/common/browser-path.ts';
import { COMPUTER_ROOT, DATA_ROOT } from '../../../src/common/file-api.ts';

export const PICK_OSTREL = DATA_ROOT;
export const PICK_HOME = '~';
export const PICK_COMPUTER = COMPUTER_ROOT;

export const pickIsAbsolute = isAbsBrowserPath;
export const pickJoin = (base: string, name: string) => joinBrowserPath(normPath(base), name);
export const pickParent = (path: string) => parentBrowserPath(normPath(path));

export function pickNormPath(path: string | null | undefined): string {
  const normal = normPath(path);
  return isDrive(normal) ? `${normal}/` : normal;
}

export function pickBasename(path: string): string {
  const whole = pickNormPath(path);
  return whole === PICK_OSTREL || whole.endsWith('/') ? whole : basenameBrowserPath(whole);
}

/** The extensions that a filter such as ".txt, md" names, or null when it lets everything through. */
export function pickParseAccept(accept: string | null | undefined): string[] | null {
  const pieces = accept?.toLowerCase().match(/[^\s,]+/g);
  return pieces?.map((piece) => (piece.startsWith('.') ? piece : `.${piece}`)) ?? null;
}

export function pickAcceptMatch(name: string, extensions: readonly string[] | null): boolean {
  return extensions?.some((extension) => name.toLowerCase().endsWith(extension)) ?? true;
}

/** Whether saving under `name` would replace a file of this listing. */
export function pickSaveEntryExists(entries: readonly { name: string; dir?: boolean }[], name: string): boolean {
  return entries.some((entry) => !entry.dir && entry.name === name.trim());
}

/** The server takes writes only inside the workspace and the data home. */
export function pickIsWritableRoot(path: string): boolean {
  const dir = pickNormPath(path);
  return dir !== PICK_COMPUTER && !pickIsAbsolute(dir);
}
