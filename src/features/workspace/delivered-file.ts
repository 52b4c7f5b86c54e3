/*
 * Decides whether a file may be handed to someone, and builds the record that describes it. The
 * path passes the security check first, then its canonical form is compared with the workspace and
 * the data root, and directories are turned away last. Refusals come back as values with a
 * problem, not as exceptions.
 */
import { statSync } from 'node:fs';
import { basename } from 'node:path';
import type { ToolContext } from '../../agent/tools/context.ts';
import type { DeliveredFile } from '../../common/message/record.ts';
import { canonicalizePath, isInside } from '../../platform/security/canonical-path.ts';
import { pathBelow } from './relative-path.ts';

export type Delivery =
  | { ok: true; file: DeliveredFile }
  | { ok: false; problem: 'refused'; reason: string }
  | { ok: false; problem: 'outside' | 'directory' };

/** The record under which a file is handed to someone, if it may be. */
export function deliveredFile(
  path: string,
  { security, getConfig }: Pick<ToolContext, 'security' | 'getConfig'>,
): Delivery {
  const check = security.checkPath(path, { mustExist: true });
  if (!check.ok) return { ok: false, problem: 'refused', reason: check.reason };

  // Canonical paths throughout: a link in the workspace does not bring its target inside.
  const real = canonicalizePath(check.abs);
  const workspace = canonicalizePath(security.workspaceRoot);
  const dataRoot = security.ostrelHome && canonicalizePath(security.ostrelHome);
  const outside = !isInside(real, workspace) && !isInside(real, dataRoot);
  // Sending from outside is refused only on an explicit false; a missing configuration allows it.
  if (outside && getConfig?.().security.allowSendOutsideWorkspace === false) return { ok: false, problem: 'outside' };

  const stats = statSync(real);
  if (stats.isDirectory()) return { ok: false, problem: 'directory' };

  const inData = pathBelow(dataRoot, real);
  const shown = pathBelow(workspace, real) ?? (inData ? `~/.ostrel/${inData}` : real);
  // The name is that of the path as checked, so a link keeps its own name, while the path and size
  // are those of its target.
  return { ok: true, file: { path: shown, name: basename(check.abs), size: stats.size } };
}
