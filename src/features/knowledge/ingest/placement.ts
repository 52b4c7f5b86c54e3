// Rebuilds the folders of an imported tree as documents.
import { basename, posix } from 'node:path';
import { INDEX_RE } from '../extractors/file-types.ts';
import type { KbRuntime, KernelApi } from '../kernel-api.ts';
import { childrenOf } from '../providers/children.ts';
import { DIR_KEY, DIRECT, type ExternalMap, folderLevels, isFolderRecord } from './external-map.ts';
import type { IngestSource } from './source.ts';

/** A base with its external map, and the kernel through which it is written. */
export interface Destination {
  kernel: KernelApi;
  rt: KbRuntime;
  map: ExternalMap;
}

export interface Placement {
  parentId: string;
  /** For an index file: the folder's own document, which takes the text, and its title. */
  intoId?: string;
  title?: string;
}

/** What went to the trash when it left its source comes back when it returns there. */
export async function revive({ kernel, rt, map }: Destination, connector: string, externalId: string): Promise<void> {
  const record = connector === DIRECT ? null : map.get(connector, externalId);
  if (record && !rt.store.hasEntry(record.entryId)) await kernel.reviveEntry(rt.meta.id, record.entryId);
}

async function folderDocument(destination: Destination, connector: string, parentId: string, level: string) {
  const { kernel, rt, map } = destination;
  const { store, meta } = rt;
  const externalId = DIR_KEY + level;
  await revive(destination, connector, externalId);
  const known = map.get(connector, externalId);
  if (known && store.getMeta(known.entryId)?.parentId === parentId) return known.entryId;

  const title = posix.basename(level);
  const modality = connector === DIRECT ? 'folder' : 'text';
  const namesake = childrenOf(store, parentId).find((child) => child.title === title);
  const { id } = namesake ?? (await kernel.addEntry(meta.id, { title, body: '', modality }, { parentId }));
  if (connector !== DIRECT)
    map.set({ connector, externalId, entryId: id, hash: '', path: level, borrowed: !!namesake });
  return id;
}

/** An index file overwrites neither another file's text nor that of a document which the connector did not make. */
function takesIndexText({ rt, map }: Destination, id: string, { connector, externalId }: IngestSource): boolean {
  const holders = map.holdersOf(id).filter((record) => record.connector !== DIRECT && !record.borrowed);
  if (holders.some((record) => record.connector === connector && record.externalId === externalId)) return true;
  if (!holders.every(isFolderRecord)) return false;
  return holders.some((record) => record.connector === connector) || !rt.store.getEntry(id)?.body.trim();
}

export async function placeInDir(destination: Destination, source: IngestSource): Promise<Placement> {
  const { connector = DIRECT, dirPath, path = '' } = source;
  const levels = folderLevels(dirPath);
  let parentId = source.parentId ?? '';
  for (const level of levels) parentId = await folderDocument(destination, connector, parentId, level);

  const folder = levels.at(-1);
  const isIndex = folder && connector !== DIRECT && INDEX_RE.test(basename(path));
  if (!isIndex || !takesIndexText(destination, parentId, source)) return { parentId };
  return { parentId, intoId: parentId, title: posix.basename(folder) };
}
