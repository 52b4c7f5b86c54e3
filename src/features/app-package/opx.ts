// An opx file carries one app between installations: a ZIP file of its package, with a list of digests.
import { randomBytes } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { CheckProblem } from '../../common/app-check.ts';
import { SAFE_ID, PKG_MAX_BYTES } from '../../common/app-list.ts';
import { codedError } from '../../common/errors.ts';
import { parseFrontmatter } from '../../common/frontmatter.ts';
import { asList, asRecord, asText, parseJson } from '../../common/json.ts';
import { nowIso } from '../../common/time.ts';
import { sha256Hex } from '../../platform/foundation/digest.ts';
import { readZip } from '../../platform/foundation/zip/read-zip.ts';
import { writeZip } from '../../platform/foundation/zip/write-zip.ts';
import { type AppFrontmatter, readAppFiles } from './app-files.ts';
import { coreFilesIn, isAppPackagePath, scanAppPackage, totalSize } from './layout.ts';
import { localCheckApp } from './local-check.ts';
import { ProblemsError } from './problem-text.ts';
import { discardDir, installFiles, type PackageFiles, stageFor, writePackageFiles } from './staging.ts';

const OPX_FORMAT = 'opx1';
const OPX_MANIFEST = 'opx.json';
const OPX_MAX_BYTES = PKG_MAX_BYTES;
const OPX_MANIFEST_MAX_BYTES = 16 * 1024 ** 2;

export interface OpxManifest {
  format: typeof OPX_FORMAT;
  id: string;
  version: string;
  minOstrel: string;
  createdAt: string;
  files: { path: string; sha256: string; size: number }[];
}

/** Complete and unaltered, but nothing more: its id and its code are still to be judged. */
export interface OpxPackage {
  manifest: OpxManifest;
  files: PackageFiles;
  frontmatter: AppFrontmatter;
}

function requireSize(bytes: number): void {
  if (bytes > OPX_MAX_BYTES) throw new Error(`package exceeds ${OPX_MAX_BYTES / 1024 ** 2}MB`);
}

function frontmatterOf(files: PackageFiles): AppFrontmatter {
  const skill = files.get('SKILL.md');
  if (!skill || !files.has('app.js')) throw new Error('SKILL.md and app.js are required');
  return parseFrontmatter(skill.toString()).meta;
}

function requireSafeId(id: string): void {
  if (!SAFE_ID.test(id)) throw new Error(`invalid id: ${id}`);
}

function collectOpxFiles(dir: string): string[] {
  const { files, problems } = scanAppPackage(dir);
  if (problems.length > 0) {
    const listed = problems.map(({ code, file }) => (file ? `${code}(${file})` : code));
    throw new ProblemsError(`package problems: ${listed.join(', ')}`, problems);
  }
  const all = [...coreFilesIn(dir), ...files];
  requireSize(totalSize(all));
  return all.map(({ rel }) => rel);
}

/** Packs what the folder holds, whether or not it would pass the check. */
export function buildOpx(dir: string): { buffer: Buffer; manifest: OpxManifest; files: string[] } {
  const files = collectOpxFiles(dir);
  const entries = files.map((path) => ({ path, data: readFileSync(join(dir, path)) }));
  const frontmatter = frontmatterOf(new Map(entries.map(({ path, data }) => [path, data])));
  const manifest: OpxManifest = {
    format: OPX_FORMAT,
    id: frontmatter.name || basename(dir),
    version: frontmatter.version || '0.0.0',
    minOstrel: frontmatter['min-ostrel'] ?? '',
    createdAt: nowIso(),
    files: entries.map(({ path, data }) => ({ path, sha256: sha256Hex(data), size: data.length })),
  };
  const buffer = writeZip([...entries, { path: OPX_MANIFEST, data: JSON.stringify(manifest, null, 2) }]);
  return { buffer, manifest, files };
}

function parseManifest(bytes: Buffer | undefined): OpxManifest {
  if (!bytes) throw new Error('missing opx.json');
  if (bytes.length > OPX_MANIFEST_MAX_BYTES) throw new Error('opx.json exceeds size limit');
  const parsed = parseJson(bytes.toString());
  if (parsed === undefined) throw new Error('invalid opx.json');
  const { format, id, version, minOstrel, createdAt, files } = asRecord(parsed);
  if (format !== OPX_FORMAT) throw new Error(`unsupported opx format: ${asText(format) || '?'}`);
  return {
    format,
    id: asText(id),
    version: asText(version),
    minOstrel: asText(minOstrel),
    createdAt: asText(createdAt),
    files: asList(files)
      .map(asRecord)
      .map(({ path, sha256, size }) => ({
        path: asText(path),
        sha256: asText(sha256),
        size: Number(asText(size)) || 0,
      })),
  };
}

export function readOpx(bytes: Buffer): OpxPackage {
  const entries = readZip(bytes, { maxBytes: OPX_MAX_BYTES + OPX_MANIFEST_MAX_BYTES });
  const manifest = parseManifest(entries.find(({ path }) => path === OPX_MANIFEST)?.data);
  const digests = new Map(manifest.files.map(({ path, sha256 }) => [path, sha256]));
  const files = new Map<string, Buffer>();
  let total = 0;
  for (const { path, data } of entries) {
    if (path === OPX_MANIFEST) continue;
    if (!isAppPackagePath(path)) throw new Error(`file not allowed: ${path}`);
    requireSize((total += data.length));
    if (!digests.has(path)) throw new Error(`file not in manifest: ${path}`);
    if (digests.get(path) !== sha256Hex(data)) throw new Error(`sha256 mismatch: ${path}`);
    files.set(path, data);
  }
  for (const path of digests.keys()) {
    if (!files.has(path)) throw new Error(`file missing from archive: ${path}`);
  }
  return { manifest, files, frontmatter: frontmatterOf(files) };
}

/** Checks a copy in the temporary folder, so that a broken package never comes near the apps. */
export function checkOpxFiles(files: PackageFiles, id: string): CheckProblem[] {
  requireSafeId(id);
  const root = mkdtempSync(join(tmpdir(), 'ostrel-opx-'));
  try {
    writePackageFiles(join(root, id), files);
    return localCheckApp(readAppFiles(join(root, id))).problems;
  } finally {
    discardDir(root);
  }
}

/** Gives the app's folder. An app that is there already is replaced, whole, only by `force`. */
export function installOpxFiles(files: PackageFiles, appsDir: string, id: string, { force = false } = {}): string {
  requireSafeId(id);
  const dest = join(appsDir, id);
  if (!force && existsSync(dest)) throw codedError('EXISTS', `app exists: ${id}`);
  installFiles(files, { ...stageFor(dest), staging: join(appsDir, `.opx-${id}-${randomBytes(4).toString('hex')}`) });
  return dest;
}
