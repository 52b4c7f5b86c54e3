// Trashes what has left a source, and nothing that the user or another item still needs.
import { childrenOf } from '../providers/children.ts';
import { DIR_KEY, DIRECT, isFolderRecord, type ItemRecord } from './external-map.ts';
import type { Destination } from './placement.ts';

/** The duplicate that remains becomes the entry's owner, and takes it to its own folder. */
async function handOver({ kernel, rt, map }: Destination, heir: ItemRecord, folderId: string | undefined) {
  map.set({ ...heir, borrowed: false });
  const { meta, store } = rt;
  if (!store.hasEntry(heir.entryId)) return;
  await kernel.updateEntry(meta.id, heir.entryId, { source: heir.path }, { author: 'import' });
  const movable = folderId !== undefined && !store.subtreeEntryIds(heir.entryId).includes(folderId);
  if (movable) await kernel.moveEntry(meta.id, heir.entryId, { parentId: folderId });
}

/** Whatever else has come to lie below the entry moves up to its place first. */
async function trash({ kernel, rt: { meta, store } }: Destination, id: string, doomed: ReadonlySet<string>) {
  const entry = store.getMeta(id);
  if (!entry) return;
  const going = [id];
  for (const parent of going) {
    for (const child of childrenOf(store, parent)) {
      if (doomed.has(child.id)) going.push(child.id);
      else await kernel.moveEntry(meta.id, child.id, { parentId: entry.parentId });
    }
  }
  await kernel.removeEntry(meta.id, id, { hard: false });
}

/** How many of the connector's items the base holds. */
export function countHeld({ map, rt: { store } }: Destination, connector: string): number {
  const items = map.byConnector(connector).filter((record) => !isFolderRecord(record));
  return items.filter(({ entryId }) => store.hasEntry(entryId)).length;
}

/**
 * Settles the records of a connector that a complete listing no longer holds. `listed` gives each listed item's
 * folder. Answers how many entries were removed. Those in the trash keep their records, by which they come back should
 * their files return.
 */
export async function removeVanished(
  destination: Destination,
  connector: string,
  listed: ReadonlyMap<string, string>,
): Promise<number> {
  const {
    map,
    rt: { store },
  } = destination;
  const isGone = (record: ItemRecord) => record.connector === connector && !listed.has(record.externalId);
  const vanished = map.byConnector(connector).filter(isGone);

  const doomed = new Set<string>();
  for (const { entryId } of vanished.filter((record) => !record.borrowed)) {
    const holders = map.holdersOf(entryId).filter((record) => record.connector !== DIRECT);
    const staying = holders.filter((record) => !isGone(record));
    const wasThereBefore = holders.some((record) => record.borrowed && isFolderRecord(record));
    const [heir] = staying;
    if (!heir && !wasThereBefore && store.hasEntry(entryId)) doomed.add(entryId);
    if (!heir || !staying.every((record) => record.borrowed) || holders.some(isFolderRecord)) continue;
    const folder = heir.connector === connector ? listed.get(heir.externalId) : undefined;
    await handOver(destination, heir, folder ? map.get(connector, DIR_KEY + folder)?.entryId : undefined);
  }

  let removed = 0;
  for (const id of doomed) {
    try {
      await trash(destination, id, doomed);
      removed++;
    } catch {
      // The entry stays, as an ordinary document that the user can remove.
    }
  }
  const inTrash = new Set(vanished.length > 0 ? store.listTrash().map(({ id }) => id) : []);
  for (const { externalId, entryId } of vanished) if (!inTrash.has(entryId)) map.remove(connector, externalId);
  return removed;
}
