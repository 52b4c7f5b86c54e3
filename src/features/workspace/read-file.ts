/*
 * Answers a read of one path, whatever is found there: numbered lines for a regular file, a
 * listing for a directory, a description for anything else, and suggestions when nothing exists.
 * The path is checked first, and the channel gets a chance to supply a missing file. What exists
 * is then held, and the deny check, the type check and the reading all go through that one hold,
 * which is released at the end.
 */
import { accessSync, constants, existsSync, statSync } from 'node:fs';
import { dirname, posix } from 'node:path';
import { appSkillSearchRoots, findPathAlternate } from '../../agent/skills/dirs.ts';
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { type HeldFile, holdFile } from '../../platform/security/held-file.ts';
import { GENERIC_BINARY } from './file-meta.ts';
import { readFailed } from './file-worker.ts';
import { formatDirListing } from './list-dir.ts';
import { binaryMetaResult, runReadFileContent, type ReadArgs } from './read/content.ts';
import { askChannelFor, checkPathSupplied } from './supplied-path.ts';

export async function readFile(args: ReadArgs & { path: string }, ctx: ToolContext): Promise<ToolResult> {
  const { path } = args;
  const { t } = ctx;
  const check = await checkPathSupplied(path, ctx);
  if (!check.ok) return fail(check.reason);
  const { abs } = check;
  if (!existsSync(abs)) {
    await askChannelFor(abs, ctx);
    // The channel may have written the file in the meantime, so the disk is asked again instead of
    // relying on an answer.
    if (!existsSync(abs)) return missingFileResult(path, abs, ctx);
  }

  let held: HeldFile;
  try {
    // A failure to read it later would name the handle.
    accessSync(abs, constants.R_OK);
    held = holdFile(abs);
  } catch (error) {
    return readFailed(error, t);
  }
  try {
    // The `await` matters: without it, `finally` would release the file while it is still being
    // read.
    return await readHeld(held, abs, args, ctx);
  } finally {
    held.release();
  }
}

async function readHeld(
  held: HeldFile,
  abs: string,
  args: ReadArgs & { path: string },
  ctx: ToolContext,
): Promise<ToolResult> {
  const { path } = args;
  const { t, security } = ctx;
  // The earlier check saw the path as supplied; this one sees the real path of what is held, which
  // can differ, for instance through a link.
  if (security.isReadDenied(held.real)) return fail(t('security.readDenied', { path: held.real }));
  const stats = statSync(held.path);
  if (stats.isDirectory()) return ok(`${t('builtin.readFileIsDirectory', { path })}\n${formatDirListing(abs, ctx)}`);
  const file = { pathLabel: path, size: stats.size };
  // Opening a pipe or a terminal would block the whole program until somebody writes to it.
  return stats.isFile() ? runReadFileContent(held.path, args, ctx, file) : binaryMetaResult(file, GENERIC_BINARY, t);
}

/** A wrong name is usually a near miss, so the answer shows what is there instead. */
function missingFileResult(path: string, abs: string, ctx: ToolContext): ToolResult {
  const { security, t } = ctx;
  const notFound = t('builtin.readFileNotFound', { path });
  const parentAbs = dirname(abs);
  // The parent is listed only if it passes the path check itself, since the failed name says
  // nothing about its directory.
  if (probe(parentAbs)?.isDirectory() && security.checkPath(parentAbs).ok) {
    // The label keeps the caller's spelling, with slashes: "docs\x.md" gives "docs", and a bare
    // "x.md" gives ".".
    const parent = posix.dirname(path.replaceAll('\\', '/'));
    return ok([notFound, t('builtin.readFileListParent', { parent }), formatDirListing(parentAbs, ctx)].join('\n'));
  }

  const paths = ctx.getPaths?.();
  const roots = paths ? appSkillSearchRoots(paths, security.workspaceRoot, ctx.getConfig?.().skills) : [];
  const found = findPathAlternate(abs, roots);
  // This is the one outcome that counts as an error; a listing or a place elsewhere is returned as
  // a normal answer.
  if (found.length === 0) return fail(t('security.pathNotFound'));
  const elsewhere = t('builtin.readFileFoundElsewhere', { paths: found.join('; ') });
  return ok([notFound, elsewhere, t('builtin.readFileRetryHint')].join('\n'));
}
