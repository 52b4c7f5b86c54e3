import type { EntryRef } from '../../../common/knowledge/records.ts';
import type { Store } from '../contracts.ts';

/** An entry's children in the tree or, with `embedded`, on its board. A plug-in's store need not list them itself. */
export function childrenOf(store: Store, parentId: string, { embedded = false } = {}): EntryRef[] {
  if (store.children) return store.children(parentId, { embedded });
  return store.allEntries().filter((entry) => entry.parentId === parentId && entry.embedded === embedded);
}
