import { join } from 'node:path';
import { entriesIn } from '../../foundation/file-probe.ts';
import { canonicalizePath, isInside } from '../canonical-path.ts';

/** Looking through more would hold up everybody else. */
const MAX_ENTRIES = 30_000;

/** Whether a link somewhere below a canonical directory leads out of it. A tree that is too large may have one. */
export function hasOutwardLink(top: string): boolean {
  let seen = 0;
  const dirs = [top];
  for (let dir = dirs.pop(); dir !== undefined; dir = dirs.pop()) {
    // What we cannot list, no command of ours can search.
    for (const entry of entriesIn(dir)) {
      const path = join(dir, entry.name);
      if (++seen > MAX_ENTRIES) return true;
      if (entry.isDirectory()) dirs.push(path);
      else if (entry.isSymbolicLink() && !isInside(canonicalizePath(path), top)) return true;
    }
  }
  return false;
}
