// Answers about a base for those who have only its directory or a path into it. Nothing is created or migrated.
import { existsSync } from 'node:fs';
import { isAbsolute, join, relative, sep } from 'node:path';
import { asText, type JsonObject } from '../../common/json.ts';
import { isValidId } from '../../common/knowledge/entry.ts';
import { Connection } from './sqlite/connection.ts';
import { blobExt, type BlobKey, blobPath } from './store/blob-files.ts';
import { readConfigRows } from './store/database.ts';
import { KB_STORE_FILE } from './store/schema.ts';

function readBase<T>(dir: string, read: (db: Connection) => T): T | undefined {
  const file = join(dir, KB_STORE_FILE);
  if (!existsSync(file)) return undefined;
  let db: Connection | undefined;
  try {
    db = new Connection(file, { readOnly: true });
    return read(db);
  } catch {
    // A base that cannot be read has nothing to tell here; opening it reports why.
    return undefined;
  } finally {
    db?.close();
  }
}

export function readKbConfig(dir: string): JsonObject | null {
  const config = readBase(dir, readConfigRows) ?? {};
  return Object.keys(config).length > 0 ? config : null;
}

/** What people call a base, and one of its entries. */
export function titlesOf(knowledgeRoot: string, kb: string, id = ''): { base?: string; entry?: string } {
  if (!isValidId(kb)) return {};
  const read = (db: Connection) => ({
    base: asText(readConfigRows(db).title),
    entry: db.value<string>('SELECT title FROM entries WHERE id = ?', id),
  });
  return readBase(join(knowledgeRoot, kb), read) ?? {};
}

export function countLiveEntries(dir: string): number {
  return readBase(dir, (db) => db.count('entries WHERE trashed_at IS NULL')) ?? 0;
}

/** The names on the way from the root down to the path; none for a path elsewhere. */
export function segmentsUnder(root: string, path: string): string[] {
  const inside = root && relative(root, path);
  const segments = inside.split(sep);
  return !inside || isAbsolute(inside) || segments[0] === '..' ? [] : segments;
}

/** Reads an attachment's address, `<root>/<kb>/assets/<entry id>/<name>`. */
export function parseAssetWritten(root: string, path: string): { kb: string; id: string; name: string } | null {
  const [kb, folder, id, name, ...rest] = segmentsUnder(root, path);
  return kb && folder === 'assets' && id && name && rest.length === 0 ? { kb, id, name } : null;
}

/** The id of the read-only base that contains the path, else the empty text. */
export function readonlyKbOfPath(knowledgeRoot: string, path: string): string {
  const [kb] = segmentsUnder(knowledgeRoot, path);
  if (!kb || kb.startsWith('.')) return '';
  return readKbConfig(join(knowledgeRoot, kb))?.visibility === 'readonly' ? kb : '';
}

function findAttachment(db: Connection, id: string, name: string): BlobKey | undefined {
  const named = db.get<BlobKey>('SELECT blob, ext FROM attachments WHERE entry_id = ? AND name = ?', id, name);
  if (named) return named;
  // An open page may still hold the name that the entry's own file had before a rename.
  const ownFiles = db.all<BlobKey>(
    `SELECT blob, ext FROM attachments JOIN entries ON id = entry_id
     WHERE entry_id = ? AND ext = ? AND ext = lower(format) AND ext <> ''`,
    id,
    blobExt(name),
  );
  return ownFiles.length === 1 ? ownFiles[0] : undefined;
}

/** The blob that an attachment's address stands for. */
export function resolveAssetPath(knowledgeRoot: string, path: string): string | null {
  const address = parseAssetWritten(knowledgeRoot, path);
  if (!address) return null;
  const dir = join(knowledgeRoot, address.kb);
  const key = readBase(dir, (db) => findAttachment(db, address.id, address.name));
  return key ? blobPath(dir, key) : null;
}
