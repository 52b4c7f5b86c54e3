import { existsSync, readFileSync, statSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { readZip } from '../../../platform/foundation/zip/read-zip.ts';
import { walkFiles } from '../connectors/walk-files.ts';
import { readKbConfig } from '../base-files.ts';
import { extOf, MD_TITLE_EXTS } from '../extractors/file-types.ts';
import { KB_STORE_FILE } from '../store/schema.ts';
import { EXPORT_MAX_BYTES, EXPORT_MAX_FILES, MANIFEST, PACKAGE_FORMAT, PACKAGE_VERSION } from './package-format.ts';

export interface ImportSource {
  /** Empty for a bare source. */
  manifest: JsonObject;
  /** A reader for each file, by its relative path. */
  files: Map<string, () => Buffer>;
  /** A plain tree of Markdown files, without a manifest. */
  bare: boolean;
  /** Of a backup, the folder with its database. `files` are then its attachments. */
  backup?: string;
  name: string;
}

function listFiles(path: string): ImportSource['files'] {
  if (statSync(path).isDirectory()) {
    return new Map(Array.from(walkFiles(path), (rel) => [rel, () => readFileSync(join(path, rel))]));
  }
  const entries = readZip(readFileSync(path), { maxFiles: EXPORT_MAX_FILES, maxBytes: EXPORT_MAX_BYTES });
  return new Map(entries.map((entry) => [entry.path, () => entry.data]));
}

const isVisibleNote = (rel: string) => MD_TITLE_EXTS.has(extOf(rel)) && !/(?:^|\/)\./.test(rel);

function readBackup(path: string, name: string): ImportSource {
  const blobs = [...walkFiles(join(path, 'blobs'))].map((rel) => join(path, 'blobs', rel));
  const files = new Map(blobs.map((file) => [file, () => readFileSync(file)]));
  return { manifest: { kb: readKbConfig(path) }, files, bare: false, backup: path, name };
}

/** Opens a package or a plain tree, as a folder or a ZIP file, or the folder of a backup. */
export function readImportSource(src: string, { t }: { t: Translate }): ImportSource {
  const path = resolve(src);
  if (!existsSync(path)) throw new Error(t('knowledge.importNoSource', { path }));
  const name = basename(path).replace(/\.zip$/i, '');
  if (existsSync(join(path, KB_STORE_FILE))) return readBackup(path, name);
  const files = listFiles(path);
  const readManifest = files.get(MANIFEST);
  if (!readManifest) {
    const notes = [...files].filter(([rel]) => isVisibleNote(rel));
    if (notes.length === 0) throw new Error(t('knowledge.importNothing', { path }));
    return { manifest: {}, files: new Map(notes), bare: true, name };
  }

  const manifest = asRecord(JSON.parse(readManifest().toString('utf8')));
  if (manifest.format !== PACKAGE_FORMAT || manifest.version !== PACKAGE_VERSION) {
    throw new Error(t('knowledge.importBadManifest', { version: asText(manifest.version) || '?' }));
  }
  files.delete(MANIFEST);
  return { manifest, files, bare: false, name };
}
