import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { join } from 'node:path';
import { namesIn, probe } from '../../../platform/foundation/file-probe.ts';

async function sha256File(abs: string): Promise<string> {
  const digest = createHash('sha256');
  for await (const chunk of createReadStream(abs)) digest.update(chunk as Buffer);
  return digest.digest('hex');
}

function hasSize(abs: string, size: number): boolean {
  const stat = probe(abs);
  return stat?.isFile() === true && stat.size === size;
}

/** Whether the file has this content. One that cannot be read has not. */
export async function fileMatches(abs: string, size: number, sha256: string): Promise<boolean> {
  return hasSize(abs, size) && (await sha256File(abs).catch(() => '')) === sha256;
}

/** The name of a file directly in the folder with this content. Few are hashed, so that a full folder stays quick. */
export async function findContentMatch(
  folder: string,
  size: number,
  sha256: string,
  maxProbe = 8,
): Promise<string | undefined> {
  const candidates = namesIn(folder)
    .values()
    .filter((name) => hasSize(join(folder, name), size));
  for (const name of candidates.take(maxProbe)) {
    if (await fileMatches(join(folder, name), size, sha256)) return name;
  }
  return undefined;
}
