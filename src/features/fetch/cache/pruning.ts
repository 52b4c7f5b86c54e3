import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { META_SUFFIX } from './entry-names.ts';

/** Meta files count too. */
const FETCH_CACHE_MAX_FILES = 200;
const FETCH_CACHE_MAX_TOTAL_BYTES = 200 * 1024 * 1024;

function baseNameOf(name: string): string {
  return name.endsWith(META_SUFFIX) ? name.slice(0, -META_SUFFIX.length) : name.replace(/\.[a-z\d]+$/i, '');
}

async function listFiles(dir: string) {
  // Another trimming may be at work, so whatever cannot be read is taken to be gone.
  const names = await readdir(dir).catch(() => []);
  const stats = await Promise.all(names.map((name) => stat(join(dir, name)).catch(() => undefined)));
  return names.flatMap((name, index) => {
    const file = stats[index];
    return file?.isFile() ? [{ name, size: file.size, time: file.mtimeMs }] : [];
  });
}

/** Deletes whole entries, oldest first, while the directory is over a limit. */
export async function pruneFetchCacheDir(dir: string): Promise<void> {
  const files = await listFiles(dir);
  let count = files.length;
  let bytes = files.reduce((sum, { size }) => sum + size, 0);
  const entries = [...Map.groupBy(files, ({ name }) => baseNameOf(name)).values()]
    .map((members) => ({ members, time: Math.max(...members.map(({ time }) => time)) }))
    .sort((a, b) => a.time - b.time);
  for (const { members } of entries) {
    if (count <= FETCH_CACHE_MAX_FILES && bytes <= FETCH_CACHE_MAX_TOTAL_BYTES) return;
    for (const { name, size } of members) {
      // A file that will not go is tried again after the next page.
      await rm(join(dir, name)).catch(() => {});
      count--;
      bytes -= size;
    }
  }
}
