import { type Dirent, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { CheckProblem } from '../../common/app-check.ts';
import { PKG_MAX_BYTES } from '../../common/app-list.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { isSafeZipPath } from '../../platform/foundation/zip/read-zip.ts';

/** The only files at the top of a package. */
export const CORE_FILES: readonly string[] = ['SKILL.md', 'app.js', 'logo.svg', 'service.js'];
/** The folders that hold nothing but modules. */
export const PKG_MODULE_DIRS: readonly string[] = ['app', 'service', 'shared'];
/** The only folders of a package. */
export const PKG_TREE_DIRS: readonly string[] = [...PKG_MODULE_DIRS, 'assets'];

const MAX_DEPTH = 8;

export interface PackageFile {
  /** Relative to the package, with forward slashes. */
  rel: string;
  size: number;
}

export function isAppPackagePath(rel: string): boolean {
  const [first = '', ...rest] = rel.split('/');
  return isSafeZipPath(rel) && (rest.length === 0 ? CORE_FILES : PKG_TREE_DIRS).includes(first);
}

/** Without the hidden entries. A folder that cannot be read has none. */
export function visibleEntries(dir: string): Dirent[] {
  try {
    return readdirSync(dir, { withFileTypes: true }).filter(({ name }) => !name.startsWith('.'));
  } catch {
    return [];
  }
}

/** The core files that are there, as regular files. */
export function coreFilesIn(dir: string): PackageFile[] {
  return CORE_FILES.flatMap((rel) => {
    const stat = probe(join(dir, rel), { followLinks: false });
    return stat?.isFile() ? [{ rel, size: stat.size }] : [];
  });
}

export function totalSize(files: readonly PackageFile[]): number {
  return files.reduce((sum, { size }) => sum + size, 0);
}

export function sizeProblems(files: readonly PackageFile[]): CheckProblem[] {
  const total = totalSize(files);
  return total > PKG_MAX_BYTES ? [{ code: 'PKG_TOO_LARGE', detail: `${Math.round(total / 1024 ** 2)}MB` }] : [];
}

/** The files in a package's folders. No link is followed, as it would bring files from anywhere into the package. */
export function scanAppPackage(dir: string): { files: PackageFile[]; problems: CheckProblem[] } {
  const files: PackageFile[] = [];
  const problems: CheckProblem[] = [];
  const refuseLink = (file: string) => problems.push({ code: 'PKG_BAD_FILE', file, detail: 'symlink' });

  function walk(folder: string, depth: number, modulesOnly: boolean): void {
    if (depth > MAX_DEPTH) return;
    for (const entry of visibleEntries(join(dir, folder))) {
      const rel = `${folder}/${entry.name}`;
      if (entry.isSymbolicLink()) refuseLink(rel);
      else if (entry.isDirectory()) walk(rel, depth + 1, modulesOnly);
      else if (!entry.isFile()) continue;
      else if (entry.name === 'SKILL.md') problems.push({ code: 'NESTED_SKILL', file: rel });
      else if (modulesOnly && !rel.endsWith('.js')) problems.push({ code: 'PKG_BAD_FILE', file: rel });
      else {
        const stat = probe(join(dir, rel));
        if (stat) files.push({ rel, size: stat.size });
      }
    }
  }

  for (const name of [...CORE_FILES, ...PKG_TREE_DIRS]) {
    const stat = probe(join(dir, name), { followLinks: false });
    if (stat?.isSymbolicLink()) refuseLink(name);
    else if (stat?.isDirectory() && PKG_TREE_DIRS.includes(name)) walk(name, 0, PKG_MODULE_DIRS.includes(name));
  }
  return { files, problems: [...problems, ...sizeProblems(files)] };
}

/** What lies at the top of the folder without belonging to a package. It stands in the way of publishing only. */
export function checkMivoAppLayout(dir: string): CheckProblem[] {
  return visibleEntries(dir).flatMap((entry): CheckProblem[] => {
    const { name } = entry;
    if (entry.isDirectory() && !PKG_TREE_DIRS.includes(name)) return [{ code: 'PKG_EXTRA_FILE', file: `${name}/` }];
    return entry.isFile() && !CORE_FILES.includes(name) ? [{ code: 'PKG_EXTRA_FILE', file: name }] : [];
  });
}
