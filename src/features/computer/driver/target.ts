import { DesktopError, ERR } from '../errors.ts';
import { createRefState, type RefInfo, type RefMap } from '../tree/format.ts';

export interface Meta {
  app: string | null;
  window: string | null;
}

export const NO_META: Meta = { app: null, window: null };

const staleRef = (ref: string) => new DesktopError(ERR.STALE_REF, `unknown or stale ref: ${ref}`);

function lookUp(refs: RefMap, ref: string): RefInfo {
  const digits = ref.trim();
  if (!/^\d+$/.test(digits)) {
    throw new DesktopError(ERR.BAD_REQUEST, `invalid ref: ${ref} (get a fresh one via snapshot/find first)`);
  }
  const info = refs.get(digits);
  if (!info) throw staleRef(digits);
  return info;
}

/** The one element of a fresh snapshot that looks like a stale one. Among several, any choice would be a guess. */
export function reResolveRef(ref: string, stale: RefInfo, fresh: RefMap): RefInfo {
  const [twin, another] = fresh.values().filter(({ role, name }) => role === stale.role && name === stale.name.trim());
  if (!twin || another) throw staleRef(ref.trim());
  return twin;
}

function nothingSeen() {
  const refs: RefMap = new Map();
  return { refState: createRefState(), refs, lastSnapshot: '', lastMeta: NO_META, lastSnapMeta: NO_META };
}

/** The tool's memory between calls: the application it works on, and what the model has seen of it. */
export function createTarget() {
  let targetApp = '';
  let seen = nothingSeen();
  let driversLost = 0;

  return {
    getTarget: () => targetApp,
    setTarget(app: string): void {
      if (app.trim() === targetApp) return;
      targetApp = app.trim();
      seen = nothingSeen();
    },
    forgetHandles(): void {
      driversLost++;
      seen = nothingSeen();
    },

    getRefState: () => seen.refState,
    countRefs: () => seen.refs.size,
    mergeRefMap(refs: RefMap): void {
      for (const [ref, info] of refs) seen.refs.set(ref, info);
    },
    resolveRef: (ref: string) => lookUp(seen.refs, ref),
    /**
     * A `resolveRef` for the references that the model holds now. A new driver numbers its elements from 1 again,
     * so after a restart they still mean the old elements, which are then stale, and never their successors in number.
     */
    pinRefs(): (ref: string) => RefInfo {
      const [refs, lostBefore] = [seen.refs, driversLost];
      return (ref) => lookUp(driversLost === lostBefore ? seen.refs : refs, ref);
    },

    getLastSnapshot: () => seen.lastSnapshot,
    setLastSnapshot: (text: string) => void (seen.lastSnapshot = text),
    getLastSnapMeta: () => seen.lastSnapMeta,
    setLastSnapMeta: (meta: Meta) => void (seen.lastSnapMeta = meta),
    getLastMeta: () => seen.lastMeta,
    setLastMeta: (meta: Meta) => void (seen.lastMeta = meta),
  };
}
