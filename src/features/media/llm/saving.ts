import { dirname } from 'node:path';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { type ToolResult, withData } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import { humanSize } from '../../../common/human-size.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { writeNoFollow } from '../../../platform/security/no-follow.ts';
import { mediaDisplayPath } from '../../workspace/display-path.ts';
import { ActionFailure } from './call.ts';

type MediaKind = 'img' | 'speech' | 'voice-preview' | 'video' | 'model3d' | 'music';

let lastStamp = 0;

/** A new name in the workspace; two files of one millisecond get different ones. */
export function generatedPath(kind: MediaKind, extension: string): string {
  lastStamp = Math.max(lastStamp + 1, Date.now());
  return `generated/${kind}-${lastStamp}.${extension}`;
}

/** A format's name as an extension; empty when it could lead anywhere else in a path. */
export function plainExtension(format = ''): string {
  return /^\.?(\w+)$/.exec(format)?.[1] ?? '';
}

export function replaceExt(file: string, extension: string): string {
  return [file.replace(/\.[^./\\]*$/, ''), extension].filter(Boolean).join('.');
}

function writable(path: string, { security }: ToolContext) {
  const check = security.checkPath(path, { write: true });
  if (!check.ok) throw new ActionFailure(check.reason);
  return check;
}

/** Refuses a path that cannot be written before anything is generated, and billed. */
export function checkSaveTo(saveTo: string | undefined, ctx: ToolContext): void {
  if (saveTo) writable(saveTo, ctx);
}

interface Report {
  describe(saved: { path: string; size: string }): string;
  /** For apps, beside `path` and `size`. */
  data: object;
}

/** Writes a generated file and reports it, with a download card when it lies in the workspace or the data root. */
export function saveMedia(ctx: ToolContext, saveTo: string, bytes: Uint8Array, { describe, data }: Report): ToolResult {
  const { t } = ctx;
  const { abs, real = abs } = writable(saveTo, ctx);
  try {
    ensureDir(dirname(real));
    writeNoFollow(real, bytes);
  } catch (error) {
    throw new ActionFailure(t('builtin.writeFailed', { message: errorMessage(error) }));
  }

  const size = bytes.length;
  const { rel: path, file } = mediaDisplayPath(ctx, abs, size, saveTo);
  const content = describe({ path, size: humanSize(size) });
  return withData({ content, ...(file && { file }) }, ctx, { ...data, path, size });
}
