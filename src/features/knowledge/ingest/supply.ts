import type { ToolContext } from '../../../agent/tools/context.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import { inTurn } from '../../../platform/foundation/in-turn.ts';
import { checkPathSupplied } from '../../workspace/supplied-path.ts';
import { ingestDenied } from '../extractors/file-types.ts';
import { collectSources } from './collect.ts';

/** Has the channel deliver what an import is about to read, as from a folder mounted in the browser. */
export async function supplySources(args: JsonObject, ctx: ToolContext): Promise<void> {
  const config = ctx.getConfig?.();
  if (!ctx.resolveMissingPath || !config) return;
  const path = asText(args.path);
  // The listing of a mounted folder has an end, and what lies beyond it isn't here even as an empty file.
  if (path && !ctx.security.checkPath(path, { mustExist: true }).ok)
    await checkPathSupplied(path, ctx, { mustExist: true });
  try {
    const { sources } = await collectSources({ path, dir: args.dir, glob: args.glob }, '', { ...ctx, config });
    for await (const { path: file = '' } of inTurn(sources, ctx))
      if (!ingestDenied(file)) await checkPathSupplied(file, ctx);
  } catch {
    // The import itself comes upon the same, and says so.
  }
}
