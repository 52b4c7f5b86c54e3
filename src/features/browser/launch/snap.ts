import { readFileSync, readlinkSync, statSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';

const SNAP_COMMAND = /\/snap\/(?:bin\/)?([a-z0-9-]+)/;
const LAUNCHER_MAX_BYTES = 64 * 1024;

/**
 * The folder in which a browser packaged as a snap can keep a profile, for a profile that would lie in a hidden folder of
 * the user's: such a browser may not open those, and ends at once. Every other profile stays where it is.
 */
export function profileWithinReach(userDataDir: string, executable: string, home: string): string {
  const names = relative(home, userDataDir).split(sep);
  const isHidden = names[0] !== '..' && names.some((name) => name.startsWith('.'));
  const snap = isHidden && snapOf(executable);
  // Under names of its own, so that each account and each purpose keeps its own profile.
  return snap ? join(snapFolder(snap, home), ...names.map((name) => name.replace(/^\.+/, ''))) : userDataDir;
}

/** Where a snap keeps what outlasts its updates. */
export function snapFolder(snap: string, home: string): string {
  return join(home, 'snap', snap, 'common');
}

/** The snap that an executable belongs to; empty for an ordinary program. */
export function snapOf(executable: string): string {
  for (let path: string | undefined = executable; path; path = linkTarget(path)) {
    const name = SNAP_COMMAND.exec(path)?.[1];
    if (name) return name;
  }
  // The distribution's own package may be a small script that starts the snap.
  return SNAP_COMMAND.exec(scriptText(executable))?.[1] ?? '';
}

function linkTarget(path: string): string | undefined {
  try {
    return resolve(dirname(path), readlinkSync(path));
  } catch {
    // No link, and so the end of the chain.
    return undefined;
  }
}

function scriptText(path: string): string {
  try {
    const text = statSync(path).size <= LAUNCHER_MAX_BYTES ? readFileSync(path, 'latin1') : '';
    return text.startsWith('#!') ? text : '';
  } catch {
    // Whether it can be started at all shows when it is.
    return '';
  }
}
