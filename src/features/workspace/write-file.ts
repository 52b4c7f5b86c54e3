/*
 * Writes or appends text to a file and reports the byte counts. Once `acceptWrite` has given the
 * canonical target, all file access uses that, and the path as given serves only for messages.
 */
import { statSync } from 'node:fs';
import { dirname } from 'node:path';
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { errorMessage } from '../../common/errors.ts';
import { ensureDir } from '../../platform/foundation/paths.ts';
import { writeNoFollow } from '../../platform/security/no-follow.ts';
import { encodingOf } from './read/whole-file.ts';
import { checkPathSupplied } from './supplied-path.ts';
import { acceptWrite, noteApprovedText } from './write-access.ts';

interface WriteArgs {
  path: string;
  content: string;
  append?: boolean;
}

export async function writeFile({ path, content, append = false }: WriteArgs, ctx: ToolContext): Promise<ToolResult> {
  const { t } = ctx;
  // A missing file is a new one, also where the browser still has the one that was deleted.
  if (append) await checkPathSupplied(path, ctx);
  const target = acceptWrite(ctx, path);
  if (!target.ok) return fail(target.reason);

  try {
    // Taken before the write, which would hide whether the file is new. Undefined means there was
    // none, while 0 is an existing empty file and is reported as one.
    const prevBytes = statSync(target.real, { throwIfNoEntry: false })?.size;
    // Only an append to existing bytes has an encoding to match; an overwrite replaces it.
    const encoding = append && prevBytes ? encodingOf(target.real) : 'utf-8';
    // What is plain ASCII can be read in any encoding but UTF-16.
    if (encoding.startsWith('utf-16') || (encoding !== 'utf-8' && /[^\0-\x7f]/.test(content))) {
      return fail(t('builtin.appendOtherEncoding', { encoding }));
    }
    ensureDir(dirname(target.real));
    writeNoFollow(target.real, content, { append });
    if (!append) noteApprovedText(ctx, target.real, content);

    const bytes = Buffer.byteLength(content);
    if (prevBytes === undefined) return ok(t('builtin.written', { path, bytes }));
    // With 100 bytes before and 20 appended, this reports 120 without a second stat.
    if (append) return ok(t('builtin.appended', { path, bytes, totalBytes: prevBytes + bytes }));
    return ok(t('builtin.overwritten', { path, bytes, prevBytes }));
  } catch (error) {
    return fail(t('builtin.writeFailed', { message: errorMessage(error) }));
  }
}
