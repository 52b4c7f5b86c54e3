import type { ToolContext } from '../../agent/tools/context.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import type { PathCheck, PathCheckOptions } from '../../platform/security/security-policy.ts';

type Supplier = Pick<ToolContext, 'security' | 'resolveMissingPath'>;

/** In a folder mounted from the browser, an empty file stands for content that has not been uploaded yet. */
export function isEmptyRegularFile(abs: string): boolean {
  const stats = probe(abs);
  return stats !== undefined && stats.isFile() && stats.size === 0;
}

/** Whether an empty file has had no content yet, and none taken away: nobody has written to it since it was made. */
export function isPlaceholder(abs: string): boolean {
  if (!isEmptyRegularFile(abs)) return false;
  const { birthtimeMs = 0, mtimeMs = 0 } = probe(abs) ?? {};
  // Not every file system knows when a file was made.
  return birthtimeMs === 0 || mtimeMs <= birthtimeMs;
}

/** Whether the channel could supply the file. */
export async function askChannelFor(abs: string, { resolveMissingPath }: Supplier): Promise<boolean> {
  try {
    return (await resolveMissingPath?.(abs)) ?? false;
  } catch {
    // The caller goes on to report the file as it finds it.
    return false;
  }
}

/** The policy's path check, after the channel has had one chance to supply a missing or placeholder file. */
export async function checkPathSupplied(path: string, ctx: Supplier, options?: PathCheckOptions): Promise<PathCheck> {
  const check = ctx.security.checkPath(path, options);
  if (!ctx.resolveMissingPath) return check;
  const readable = ctx.security.checkPath(path);
  if (!readable.ok) return check;
  const wanted = probe(readable.abs) ? isPlaceholder(readable.abs) : !check.ok;
  return wanted && (await askChannelFor(readable.abs, ctx)) ? ctx.security.checkPath(path, options) : check;
}
