import { basename } from 'node:path';
import type { ToolContext } from '../../agent/tools/context.ts';
import type { DeliveredFile } from '../../common/message/record.ts';
import { pathBelow } from './relative-path.ts';

/** How a saved file is named to the model, and its download card when it lies in the workspace or the data root. */
export function mediaDisplayPath(
  { security }: Pick<ToolContext, 'security'>,
  abs: string,
  size: number,
  fallback: string,
): { rel: string; file?: DeliveredFile } {
  const inData = pathBelow(security.ostrelHome, abs);
  const path = pathBelow(security.workspaceRoot, abs) ?? (inData && `~/.ostrel/${inData}`);
  return path ? { rel: path, file: { path, name: basename(abs), size } } : { rel: fallback };
}
