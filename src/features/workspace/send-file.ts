import { statSync } from 'node:fs';
import { basename } from 'node:path';
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { humanSize } from '../../common/human-size.ts';
import { canonicalizePath, isInside } from '../../platform/security/canonical-path.ts';
import { pathBelow } from './relative-path.ts';

export function sendFile({ path }: { path: string }, { security, getConfig, t }: ToolContext): ToolResult {
  const check = security.checkPath(path, { mustExist: true });
  if (!check.ok) return fail(check.reason);

  // Canonical paths throughout: a link in the workspace does not bring its target inside.
  const real = canonicalizePath(check.abs);
  const workspace = canonicalizePath(security.workspaceRoot);
  const dataRoot = security.ostrelHome && canonicalizePath(security.ostrelHome);
  const outside = !isInside(real, workspace) && !isInside(real, dataRoot);
  if (outside && getConfig?.().security.allowSendOutsideWorkspace === false) return fail(t('builtin.sendFileOutside'));

  const stats = statSync(real);
  if (stats.isDirectory()) return fail(t('builtin.sendFileIsDir', { path }));

  const inData = pathBelow(dataRoot, real);
  const delivered = pathBelow(workspace, real) ?? (inData ? `~/.ostrel/${inData}` : real);
  const file = { path: delivered, name: basename(check.abs), size: stats.size };
  return { ...ok(t('builtin.sendFileSent', { ...file, size: humanSize(file.size) })), file };
}
