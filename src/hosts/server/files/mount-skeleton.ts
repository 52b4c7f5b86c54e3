import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { asList, asText } from '../../../common/json.ts';
import { resolveWorkspacePath } from './paths.ts';

const MOUNT_SKELETON_MAX = 2000;

/** One folder name, or the empty text. */
export function sanitizeMountName(name: unknown): string {
  const clean = asText(name)
    .replace(/[\\/\p{Cc}]/gu, '_')
    .trim();
  return /^\.*$/.test(clean) ? '' : clean;
}

/** Lays out a mounted folder as directories and empty files. Files that were delivered before keep their content. */
export function writeMountSkeleton(dir: string, paths: unknown): void {
  mkdirSync(dir, { recursive: true });
  for (const entry of asList(paths).slice(0, MOUNT_SKELETON_MAX)) {
    const path = asText(entry).replaceAll('\\', '/').trim();
    const place = resolveWorkspacePath(dir, path.split('/').filter(Boolean).join('/'));
    if (!place.ok || place.rel === '.') continue;
    try {
      const isDirectory = path.endsWith('/');
      mkdirSync(isDirectory ? place.abs : dirname(place.abs), { recursive: true });
      if (!isDirectory) writeFileSync(place.abs, '', { flag: 'wx' });
    } catch {
      // It exists already, or cannot exist here; the rest of the folder is still of use.
    }
  }
}
