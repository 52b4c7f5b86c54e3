import { asList } from '../../../../common/json.ts';

const MOST = 1000;
const KEPT = 500;

/** The messages that were taken already, since platforms deliver some again. `stored` is an earlier `list`. */
export function createSeenIds(stored: unknown) {
  let ids = new Set(asList(stored));
  return {
    /** False for an id that was taken before. */
    take(id: string | number): boolean {
      if (ids.has(id)) return false;
      ids.add(id);
      if (ids.size > MOST) ids = new Set([...ids].slice(-KEPT));
      return true;
    },
    /** Oldest first. */
    list: () => [...ids],
  };
}
