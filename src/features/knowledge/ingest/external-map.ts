import { nowIso } from '../../../common/time.ts';
import type { KbStore } from '../providers/complete-store.ts';
import type { ExternalRecord } from '../store/side-tables.ts';

/** The connector of direct imports. */
export const DIRECT = 'ingest';

/** Followed by its relative path, the external id of a folder. */
export const DIR_KEY = '#dir/';

/** A second row under this prefix and the connector's name marks a record as borrowed. */
const BORROWED = '#borrowed:';

export interface ItemRecord extends ExternalRecord {
  /** The entry was not made for this item: it is a duplicate's, or a document that was there already. */
  borrowed?: boolean;
}

export type ExternalMap = ReturnType<typeof createExternalMap>;

const keyOf = (connector: string, externalId: string) => `${connector}\0${externalId}`;

/** Which entry holds which outside item. Every change is written through, so dropping the map loses nothing. */
export function createExternalMap(store: KbStore) {
  const records = new Map<string, ItemRecord>();
  const holders = new Map<string, Set<ItemRecord>>();
  const get = (connector: string, externalId: string) => records.get(keyOf(connector, externalId)) ?? null;

  function forget(record: ItemRecord | null): void {
    if (!record) return;
    records.delete(keyOf(record.connector, record.externalId));
    holders.get(record.entryId)?.delete(record);
  }

  function remember(record: ItemRecord): void {
    records.set(keyOf(record.connector, record.externalId), record);
    holders.set(record.entryId, (holders.get(record.entryId) ?? new Set<ItemRecord>()).add(record));
  }

  const rows = store.listExternal();
  const marks = new Set(rows.map(({ connector, externalId }) => keyOf(connector, externalId)));
  for (const row of rows.filter(({ connector }) => !connector.startsWith(BORROWED))) {
    remember(marks.has(keyOf(BORROWED + row.connector, row.externalId)) ? { ...row, borrowed: true } : row);
  }

  const holdersOf = (entryId: string): ItemRecord[] => [...(holders.get(entryId) ?? [])];

  return {
    get,
    holdersOf,
    byConnector: (connector: string) => [...records.values()].filter((record) => record.connector === connector),

    set(given: Omit<ItemRecord, 'ts'>): void {
      const record = { ...given, ts: nowIso() };
      const { connector, externalId, borrowed } = record;
      const previous = get(connector, externalId);
      // The mark comes first and goes last: a crash in between must not make a borrower the owner.
      if (borrowed) store.putExternal({ connector: BORROWED + connector, externalId });
      store.putExternal(record);
      if (previous?.borrowed && !borrowed) store.removeExternal(BORROWED + connector, externalId);
      forget(previous);
      remember(record);
    },

    remove(connector: string, externalId: string): void {
      const record = get(connector, externalId);
      store.removeExternal(connector, externalId);
      if (record?.borrowed) store.removeExternal(BORROWED + connector, externalId);
      forget(record);
    },
  };
}

export const isFolderRecord = ({ externalId }: ItemRecord) => externalId.startsWith(DIR_KEY);

/** The relative path of every level down to the folder: `a` and `a/b` for `a/b`. */
export function folderLevels(dirPath = ''): string[] {
  const segments = dirPath.split('/').filter(Boolean);
  return segments.map((_, depth) => segments.slice(0, depth + 1).join('/'));
}
