import { splitKey } from '../../../common/knowledge/link-keys.ts';
import type { KbStore } from '../providers/complete-store.ts';

/** The open bases, by id. */
export type Stores = ReadonlyMap<string, KbStore>;

/** The key that a link's target, which may also be a title, stands for. A key into an open base is believed; whether it exists shows on the node. */
export function resolveLinkTarget(stores: Stores, fromKb: string, to: string): string | null {
  const target = to.trim();
  if (stores.has(splitKey(target).kb)) return target;
  const store = stores.get(fromKb);
  const id = store?.hasEntry(target) ? target : store?.findByTitle(target)?.id;
  return id ? `${fromKb}/${id}` : null;
}
