import { randomBytes } from 'node:crypto';
import { closeSync, fchmodSync, mkdirSync, renameSync, rmSync, statSync, writeFile } from 'node:fs';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { codedError } from '../../../common/errors.ts';
import { openNoFollow } from '../../../platform/security/no-follow.ts';

export type SaveContext = Pick<ToolContext, 'security' | 't'>;

/** A place that has passed the write check. */
export interface FetchSaveTarget {
  /** As it was given to the check. */
  path: string;
  abs: string;
  /** With links resolved: the one place where the write may land. */
  real: string;
}

const append = promisify(writeFile);

/** None where writing is refused, or allowed only after asking. */
export function saveTargetFor({ security }: SaveContext, path: string): FetchSaveTarget | undefined {
  const { ok, abs, real = abs } = security.checkPath(path, { write: true });
  return ok ? { path, abs, real } : undefined;
}

function checkUnchanged({ security, t }: SaveContext, target: FetchSaveTarget): void {
  const { ok, abs, real = abs, reason } = security.checkPath(target.path, { write: true });
  if (ok && real === target.real) return;
  throw codedError('FETCH_PATH', reason || t('security.approvedTargetChanged'));
}

/** Opens a draft beside the target. The second check catches a link that appeared while the folders were made. */
function openFetchSave(ctx: SaveContext, target: FetchSaveTarget): { fd: number; draft: string } {
  const dir = dirname(target.real);
  checkUnchanged(ctx, target);
  // What lies beside a folder, the workspace itself for one, has passed no check.
  if (statSync(target.real, { throwIfNoEntry: false })?.isDirectory()) throw new Error(`${target.abs} is a directory`);
  mkdirSync(dir, { recursive: true });
  checkUnchanged(ctx, target);
  const draft = join(dir, `.tmp-${process.pid}-${randomBytes(6).toString('hex')}`);
  return { fd: openNoFollow(draft), draft };
}

/**
 * Writes each chunk before it asks for the next, so a slow disk slows the download. The target is replaced only by a
 * whole file: a failure leaves what was there, and two writers never mix.
 */
export async function writeFetchBytes(
  ctx: SaveContext,
  target: FetchSaveTarget,
  chunks: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): Promise<number> {
  const { fd, draft } = openFetchSave(ctx, target);
  let total = 0;
  try {
    try {
      const replaced = statSync(target.real, { throwIfNoEntry: false });
      if (replaced?.isFile()) fchmodSync(fd, replaced.mode & 0o777);
      for await (const chunk of chunks) {
        await append(fd, chunk);
        total += chunk.length;
      }
    } finally {
      closeSync(fd);
    }
    checkUnchanged(ctx, target);
    renameSync(draft, target.real);
    return total;
  } finally {
    rmSync(draft, { force: true });
  }
}
