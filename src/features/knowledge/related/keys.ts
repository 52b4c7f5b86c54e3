// A node's key is `<kb>/<id>`. Within its own base, a link may name its target by id or title alone.
import type { KbStore } from '../providers/complete-store.ts';

/** The open bases, by id. */
export type Stores = ReadonlyMap<string, KbStore>;

export function entryLinkKey(to: string, kbId: string): string {
  const target = to.trim();
  return target && kbId && !target.includes('/') ? `${kbId}/${target}` : target;
}

export function splitKey(key: string): { kb: string; id: string } {
  const slash = key.indexOf('/');
  return { kb: key.slice(0, Math.max(0, slash)), id: key.slice(slash + 1) };
}

/** The key that a link's target stands for. A key into an open base is believed; whether it exists shows on the node. */
export function resolveLinkTarget(stores: Stores, fromKb: string, to: string): string | null {
  const target = to.trim();
  if (stores.has(splitKey(target).kb)) return target;
  const store = stores.get(fromKb);
  const id = store?.hasEntry(target) ? target : store?.findByTitle(target)?.id;
  return id ? `${fromKb}/${id}` : null;
}
