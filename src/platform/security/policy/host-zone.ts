import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { canonicalizePath, isInside } from '../canonical-path.ts';

/** The desktop host keeps each account's data root inside a shared one, of which an account sees only its own part. */
export interface HostLayout {
  /** The shared data root; empty outside the desktop host. */
  host: string;
  /** This account's data root. */
  home: string;
  /** What else stays readable: the host's logs. */
  readable: string[];
}

export function createHostZone(literal: HostLayout) {
  const canonical: HostLayout = {
    host: literal.host && canonicalizePath(literal.host),
    home: literal.home && canonicalizePath(literal.home),
    readable: literal.readable.map(canonicalizePath),
  };
  const allowed = [canonical.home, ...canonical.readable].filter(Boolean);
  /** The host's logs are public; the key that signs them is not. */
  const logKeys = canonical.readable.map((root) => join(root, '.logkey'));

  /** Hides all of `path` except the ways that lead to the allowed roots. */
  function rootsToHide(path: string): string[] {
    if (allowed.some((root) => isInside(path, root))) return [];
    if (!allowed.some((root) => isInside(root, path))) return [path];
    try {
      return readdirSync(path).flatMap((name) => rootsToHide(join(path, name)));
    } catch {
      // What cannot be listed is hidden whole.
      return [path];
    }
  }

  return {
    readable: canonical.readable,
    logKeys,

    /** Both forms are tested, so that neither a link nor a system alias can step around the zone. */
    hostDenied: (abs: string, { write = false } = {}): boolean =>
      literal.host !== '' && (denies(literal, abs, write) || denies(canonical, canonicalizePath(abs), write)),

    /** Listed afresh each time, since accounts and files come and go. */
    hostDenyRoots: (): string[] => (canonical.host ? [...rootsToHide(canonical.host), ...logKeys] : []),
  };
}

function denies({ host, home, readable }: HostLayout, path: string, write: boolean): boolean {
  if (!isInside(path, host) || isInside(path, home)) return false;
  return write || !readable.some((root) => isInside(path, root));
}
