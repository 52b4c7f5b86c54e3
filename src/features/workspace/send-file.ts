/*
 * Delivers a workspace file to the user and turns each way it can fail into a message for the
 * model.
 */
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { humanSize } from '../../common/human-size.ts';
import { deliveredFile } from './delivered-file.ts';
import { checkPathSupplied } from './supplied-path.ts';

export async function sendFile({ path }: { path: string }, ctx: ToolContext): Promise<ToolResult> {
  const { t } = ctx;
  // The returned check is dropped. Awaiting it gives the channel its chance to supply a missing or
  // placeholder file before `deliveredFile` looks at the path.
  await checkPathSupplied(path, ctx, { mustExist: true });
  const delivery = deliveredFile(path, ctx);
  if (delivery.ok) {
    const { file } = delivery;
    return { ...ok(t('builtin.sendFileSent', { ...file, size: humanSize(file.size) })), file };
  }
  if (delivery.problem === 'refused') return fail(delivery.reason);
  return fail(delivery.problem === 'outside' ? t('builtin.sendFileOutside') : t('builtin.sendFileIsDir', { path }));
}
