import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { isValidId } from '../../../common/knowledge/entry.ts';
import { nowIso } from '../../../common/time.ts';
import { trimBothOf } from '../../../common/trim.ts';
import { tEnglish, type Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { readKbConfig } from '../base-files.ts';
import { KB_VERSION } from '../kernel/meta.ts';
import { PLUGINS_DIR } from '../providers/plugins.ts';
import { openKbRegistry } from '../store/registry.ts';
import { KB_STORE_FILE } from '../store/schema.ts';
import { createSqliteStore } from '../store/sqlite-store.ts';
import { writeBareTree, writePackage } from './import-entries.ts';
import { type ImportSource, readImportSource } from './import-source.ts';
import { restoreBackup } from './restore-backup.ts';

interface ImportRequest {
  /** The folder that holds the bases. */
  root: string;
  src: string;
  id?: string;
  title?: string;
  /** Replaces the entries of a base that exists. */
  force?: boolean;
  t?: Translate;
}

function baseId(wanted: string): string {
  const id = trimBothOf(wanted.toLowerCase().replace(/[^a-z0-9_-]+/g, '-'), '-').slice(0, 64);
  // A package must not choose the folder from which code is loaded.
  if (!isValidId(id) || id === PLUGINS_DIR) throw new Error(`invalid kb id: ${id}`);
  return id;
}

/** Providers are this machine's business: they are kept, and never taken from a package. */
function mergedMeta(id: string, title: string, { manifest, bare, name }: ImportSource, prev: JsonObject) {
  const given = asRecord(manifest.kb);
  const now = nowIso();
  return {
    version: KB_VERSION,
    ...prev,
    id,
    title: title || asText(given.title) || asText(prev.title) || (bare ? name : id),
    description: given.description ?? prev.description ?? '',
    tags: given.tags ?? prev.tags ?? [],
    visibility: given.visibility || prev.visibility || 'normal',
    previewStyle: given.previewStyle || prev.previewStyle,
    officialIssuer: given.officialIssuer ?? prev.officialIssuer ?? '',
    source: prev.source ?? given.source ?? null,
    createdAt: asText(prev.createdAt) || now,
    updatedAt: now,
  };
}

function writeStore(dir: string, meta: object, source: ImportSource, t: Translate): void {
  const store = createSqliteStore({ dir, t });
  try {
    store.withLock(() => {
      store.purge();
      for (const embedded of [true, false]) {
        for (const { id } of store.children('', { embedded })) store.removeEntry(id, { trash: false });
      }
      store.setConfig(meta);
      (source.bare ? writeBareTree : writePackage)(store, source);
    });
  } finally {
    store.close();
  }
}

/**
 * The write-ahead log outlives our connection only while another process has the base open. Its index files must
 * then stay where they are, and the rebuild that follows an import brings them up to date in place.
 */
function dropIndexes(dir: string): void {
  if (!existsSync(join(dir, `${KB_STORE_FILE}-wal`))) rmSync(join(dir, 'index'), { recursive: true, force: true });
}

/** Creates or overwrites a base, all or nothing. It cannot be searched until a kernel has indexed it. */
export function importKb({ root, src, id: wantedId, title = '', force = false, t = tEnglish }: ImportRequest) {
  const source = readImportSource(src, { t });
  const id = baseId(wantedId || asText(asRecord(source.manifest.kb).id) || source.name);
  const dir = join(root, id);
  const created = !existsSync(join(dir, KB_STORE_FILE));
  if (!created && !force) throw new Error(`knowledge base exists: ${id} (use --force to overwrite entries)`);

  const meta = mergedMeta(id, title, source, readKbConfig(dir) ?? {});
  const hadFolder = existsSync(dir);
  try {
    if (source.backup) restoreBackup(dir, source.backup, meta);
    else writeStore(dir, meta, source, t);
  } catch (error) {
    // What a failed import leaves would make the next attempt ask for force.
    if (!hadFolder && !readKbConfig(dir)) rmSync(dir, { recursive: true, force: true });
    throw error;
  }
  const registry = openKbRegistry(root);
  try {
    registry.put(meta);
  } finally {
    registry.close();
  }
  dropIndexes(dir);
  return { id, files: source.files.size, created, bare: source.bare };
}
