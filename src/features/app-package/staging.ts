import { randomBytes } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { tolerating } from '../../common/errors.ts';

/** A package's bytes by path. Every path has passed `isAppPackagePath`. */
export type PackageFiles = ReadonlyMap<string, Buffer>;

/** Where a new version of an app is put together, and where the old one waits during the swap. */
export interface Stage {
  dest: string;
  staging: string;
  backup: string;
}

/** Both folders lie beside `dest`, so that a rename moves them, and are hidden from the scan for apps. */
export function stageFor(dest: string): Stage {
  const suffix = randomBytes(6).toString('hex');
  const sibling = (purpose: string) => join(dirname(dest), `.${basename(dest)}.${purpose}-${suffix}`);
  return { dest, staging: sibling('install'), backup: sibling('backup') };
}

export function writePackageFiles(dir: string, files: PackageFiles): void {
  for (const [rel, bytes] of files) {
    const file = join(dir, rel);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, bytes);
  }
}

/** Removes a working folder. A failure leaves clutter behind, and must not hide how the work itself ended. */
export function discardDir(dir: string): void {
  try {
    rmSync(dir, { recursive: true, force: true });
  } catch {
    // See above.
  }
}

/** Puts the staged version in place. Afterwards `dest` holds it whole, or, on failure, the old version whole. */
export function swapIn({ dest, staging, backup }: Stage): void {
  const replacing = tolerating(['ENOENT'], () => {
    renameSync(dest, backup);
    return true;
  });
  try {
    renameSync(staging, dest);
  } catch (error) {
    try {
      if (replacing) renameSync(backup, dest);
    } catch {
      // The old version stays intact under its backup name; the first failure is the one to report.
    }
    throw error;
  }
  discardDir(backup);
}

export function installFiles(files: PackageFiles, stage: Stage): void {
  try {
    writePackageFiles(stage.staging, files);
    swapIn(stage);
  } finally {
    discardDir(stage.staging);
  }
}
