// The catalogue on disk: one file for each provider, in `cache/models/`.

import { existsSync, mkdirSync, readdirSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { nowIso } from '../../../common/time.ts';
import type { ModelCatalog, ModelCatalogEntry } from '../../../common/model-catalog.ts';
import { fileStamp, namesIn } from '../../foundation/file-probe.ts';
import { readJsonSafe } from '../../foundation/json-file.ts';
import { asRecord, asText, isRecord } from '../../../common/json.ts';
import { normalizeCatalogEntries } from './entries.ts';

export interface ProviderCatalogFile {
  provider: string;
  updatedAt: string;
  entries: ModelCatalogEntry[];
}

export function modelCatalogDir(cacheRoot: string): string {
  return join(cacheRoot, 'models');
}

/** Null for a provider name that would place the file anywhere else. */
function providerFile(dir: string, name: string): string | null {
  return /[/\\]|^\.{0,2}$/.test(name) ? null : join(dir, `${name}.json`);
}

function catalogFiles(dir: string): string[] {
  return readdirSync(dir)
    .filter((name) => name.endsWith('.json'))
    .map((name) => join(dir, name));
}

/** Null when the file is missing or no JSON. */
export function loadProviderCatalog(dir: string, name: string): ModelCatalogEntry[] | null {
  const file = providerFile(dir, name);
  const stored = file && readJsonSafe(file);
  return stored ? normalizeCatalogEntries(asRecord(stored).entries) : null;
}

/** What was written; null, with the old file left alone, when there is nothing to store. */
export function saveProviderCatalog(dir: string, name: string, list: unknown): ProviderCatalogFile | null {
  const file = providerFile(dir, name);
  const entries = normalizeCatalogEntries(list);
  if (!file || entries.length === 0) return null;
  const content = { provider: name, updatedAt: nowIso(), entries };
  mkdirSync(dir, { recursive: true });
  writeFileSync(file, JSON.stringify(content, null, 2));
  return content;
}

/** Null when no provider has a usable file. A file that is torn or unreadable is skipped. */
export function loadModelCatalog(cacheRoot: string | undefined): ModelCatalog | null {
  if (!cacheRoot) return null;
  migrateLegacyModelCatalog(cacheRoot);
  const dir = modelCatalogDir(cacheRoot);
  if (!existsSync(dir)) return null;

  const providers = new Map<string, ModelCatalogEntry[]>();
  let updatedAt = '';
  for (const file of catalogFiles(dir)) {
    const stored = asRecord(readJsonSafe(file));
    const entries = normalizeCatalogEntries(stored.entries);
    if (entries.length > 0) providers.set(asText(stored.provider) || basename(file, '.json'), entries);
    if (asText(stored.updatedAt) > updatedAt) updatedAt = asText(stored.updatedAt);
  }
  return providers.size > 0 ? { updatedAt: updatedAt || nowIso(), providers: Object.fromEntries(providers) } : null;
}

/** Writes the providers' files and gives the whole catalogue as it then stands. */
export function saveModelCatalog(
  cacheRoot: string | undefined,
  allByProvider: Readonly<Record<string, unknown>>,
): ModelCatalog | null {
  const lists = Object.entries(allByProvider);
  if (!cacheRoot || lists.length === 0) return null;
  for (const [name, list] of lists) saveProviderCatalog(modelCatalogDir(cacheRoot), name, list);
  return loadModelCatalog(cacheRoot);
}

/** Splits the single `models.json` of older versions, unless there are provider files already. */
export function migrateLegacyModelCatalog(cacheRoot: string | undefined): boolean {
  if (!cacheRoot) return false;
  const legacyFile = join(cacheRoot, 'models.json');
  if (!existsSync(legacyFile)) return false;
  const dir = modelCatalogDir(cacheRoot);
  mkdirSync(dir, { recursive: true });
  if (catalogFiles(dir).length > 0) return false;

  const { providers } = asRecord(readJsonSafe(legacyFile));
  if (!isRecord(providers)) return false;
  for (const [name, list] of Object.entries(providers)) saveProviderCatalog(dir, name, list);
  try {
    renameSync(legacyFile, `${legacyFile}.bak`);
  } catch {
    // With the provider files in place, the old file is never read again.
  }
  return true;
}

/** A text that changes with any of the catalogue's files; empty when there are none. */
export function catalogKey(cacheRoot: string): string {
  const dir = modelCatalogDir(cacheRoot);
  const files = namesIn(dir).filter((name) => name.endsWith('.json'));
  return files.map((name) => `${join(dir, name)}:${fileStamp(join(dir, name))}`).join('|');
}

/** The newest modification time of the catalogue's files, 0 without any: far cheaper than loading them. */
export function catalogStamp(cacheRoot: string): number {
  try {
    const files = catalogFiles(modelCatalogDir(cacheRoot));
    return Math.max(0, ...files.map((file) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0));
  } catch {
    // A catalogue that cannot be listed cannot be loaded either.
    return 0;
  }
}
