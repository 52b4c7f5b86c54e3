import { mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** A file that is still held open cannot be removed everywhere; that is litter, and must not fail an extraction. */
export const discard = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});

/** Lends `work` a fresh temporary directory. */
export async function withScratchDir<T>(prefix: string, work: (dir: string) => Promise<T>): Promise<T> {
  const dir = await realpath(await mkdtemp(join(tmpdir(), prefix)));
  try {
    return await work(dir);
  } finally {
    await discard(dir);
  }
}
