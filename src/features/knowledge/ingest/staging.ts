// The quick half of an import: the entry exists at once, and its text is extracted later by the index queue.
import { basename } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import type { Entry, Modality } from '../../../common/knowledge/entry.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { isDamagedDocument } from '../extractors/damage.ts';
import { extOf } from '../extractors/file-types.ts';
import type { KbRuntime, ProviderContext } from '../kernel-api.ts';
import { DIRECT, type ExternalMap, isFolderRecord, type ItemRecord } from './external-map.ts';
import { type Destination, placeInDir, revive } from './placement.ts';
import { type IngestSource, type Inspected, inspectSource, stagedFields } from './source.ts';

export type Staged =
  | {
      status: 'created' | 'updated';
      id: string;
      title: string;
      path: string;
      modality: Modality;
      queued: boolean;
      /** Why the entry will have no text, as far as it can be told at once. */
      error?: string;
    }
  | { status: 'skipped'; id: string; reason: 'unchanged' | 'duplicate' };

const FILE_KEY = 'file:';
/** Before what a file belongs to that no other entry may share. */
const OWNER = '@';
/** The digest of an empty file. */
const NOTHING = sha256Hex('');

/** The record of an item, while its entry still holds it. */
export function liveRecord({ rt, map }: Destination, connector: string, externalId: string): ItemRecord | undefined {
  const record = map.get(connector, externalId);
  if (!record) return undefined;
  const byContent = connector === DIRECT && externalId.startsWith(FILE_KEY);
  const holds = byContent
    ? rt.store.getMeta(record.entryId)?.sourceBlob === externalId.slice(FILE_KEY.length).split(OWNER, 1)[0]
    : rt.store.hasEntry(record.entryId);
  return holds ? record : undefined;
}

/** Gives the path of the stored copy. A failure is logged, and the entry stays without the file. */
export function storeAttachment(
  rt: KbRuntime,
  id: string,
  file: { name: string; path: string },
  logger: Logger,
): string | undefined {
  try {
    return rt.store.putAsset(id, file.name, { path: file.path });
  } catch (error) {
    logger.warn(EVENTS.knowledge.ingestEnd, { kb: rt.meta.id, id, asset: file.name, error: errorMessage(error) });
    return undefined;
  }
}

/** The entry is about to hold other bytes, so its duplicates must be staged anew. */
function releaseDuplicates(map: ExternalMap, entryId: string): void {
  for (const record of map.holdersOf(entryId)) {
    if (record.borrowed && !isFolderRecord(record)) map.remove(record.connector, record.externalId);
  }
}

/**
 * A file that the user has edited since it was imported moves to a document of its own, beside the one that takes the
 * source's new file: the history holds only texts.
 */
async function keepEditedFile(
  { kernel, rt: { store, meta }, map }: Destination,
  id: string,
  digest: string,
  { t }: ProviderContext,
): Promise<void> {
  const entry = store.getEntry(id);
  const file = store.listAssets(id).find(({ name }) => extOf(name) === entry?.format);
  if (!entry || !file || file.blob === digest || file.size === 0) return;
  const imported = FILE_KEY + file.blob;
  if (map.holdersOf(id).some(({ connector, externalId }) => connector === DIRECT && externalId.startsWith(imported)))
    return;
  const { body, tags, summary, modality, format, sourceBlob, extractor, parentId } = entry;
  const title = t('knowledge.editedCopy', { title: entry.title });
  const keepFile = (added: Entry) => void store.putAsset(added.id, `${title}.${format}`, { path: file.path });
  const fields = { title, body, tags, summary, modality, format, sourceBlob, extractor };
  const copy = await kernel.addEntry(meta.id, fields, { parentId, also: keepFile });
  await kernel.moveEntry(meta.id, copy.id, { parentId, after: id });
}

function ownerOf({ embedded, kind, parentId = '' }: IngestSource, { path, digest }: Inspected): string {
  // What is attached goes when its document is deleted, so no other may count on it.
  if (embedded) return OWNER + parentId;
  // Empty files have the same content, but are no copies of one another.
  return kind === 'file' && digest === NOTHING ? `${OWNER}${parentId}/${basename(path)}` : '';
}

export async function stageSource(
  destination: Destination,
  given: IngestSource,
  pctx: ProviderContext,
): Promise<Staged> {
  const { kernel, rt, map } = destination;
  const kb = rt.meta.id;
  const inspected = inspectSource(given, pctx);
  const { intoId, ...place } = await placeInDir(destination, given);
  const source = { ...given, ...place };
  const { kind, url = '', mtime, connector = DIRECT, tags = [], title = '' } = source;
  const { path, digest } = inspected;
  const hash = source.hash || digest;
  const owner = ownerOf(source, inspected);
  const externalId = source.externalId || `${kind}:${hash}${owner}`;
  const item = { connector, externalId, hash, mtime, path: path || url };

  // Its folder has come back before it, as it brings along what was trashed with it.
  await revive(destination, connector, item.externalId);
  const record = liveRecord(destination, connector, item.externalId);
  if (record?.hash === hash && (mtime === undefined || mtime === record.mtime)) {
    return { status: 'skipped', id: record.entryId, reason: 'unchanged' };
  }
  const own = record?.borrowed ? undefined : record;
  const twin = !own && !owner && kind === 'file' && liveRecord(destination, DIRECT, FILE_KEY + digest);
  if (twin) {
    map.set({ ...item, entryId: twin.entryId, borrowed: true });
    return { status: 'skipped', id: twin.entryId, reason: 'duplicate' };
  }

  const fields = stagedFields(source, inspected, pctx);
  const targetId = own?.entryId ?? intoId;
  if (targetId && rt.store.getMeta(targetId)?.sourceBlob !== digest) releaseDuplicates(map, targetId);
  const name = basename(path);
  let blob: string | undefined;
  function keepSource({ id: entryId }: Entry): void {
    if (kind === 'file') blob = storeAttachment(rt, entryId, { name, path }, pctx.logger);
    map.set({ ...item, entryId });
    if (kind === 'file' && connector !== DIRECT) {
      map.set({ connector: DIRECT, externalId: FILE_KEY + digest, entryId, hash: digest, path });
    }
  }

  if (targetId && kind === 'file') await keepEditedFile(destination, targetId, digest, pctx);
  let entry: Entry;
  // The file is stored in one with the entry. An import that was cut short here would otherwise make a second entry next
  // time, and whoever looks between the two would take the text out of the old file again.
  if (targetId) {
    ({ entry } = await kernel.updateEntry(kb, targetId, fields, { author: 'import', also: keepSource }));
  } else {
    const place = { parentId: source.parentId, also: keepSource };
    entry = await kernel.addEntry(kb, { ...fields, embedded: source.embedded }, place);
  }
  const { id } = entry;
  if (kind !== 'content') {
    // By its turn in the queue, the file that was given may hold something else.
    const from = blob ? { path: blob, name, sourceSha: digest } : { path };
    const extract = { kind, ...from, url, tags, source: fields.source, title, placeholder: fields.body };
    kernel.enqueueExtract({ kb, id, title: entry.title, extract });
  }
  const status = targetId ? 'updated' : 'created';
  const isDamaged = kind === 'file' && isDamagedDocument(blob ?? path, extOf(path));
  return {
    status,
    id,
    title: entry.title,
    path: entry.path,
    modality: entry.modality,
    queued: kind !== 'content',
    ...(isDamaged && { error: pctx.t('knowledge.fileDamaged') }),
  };
}
