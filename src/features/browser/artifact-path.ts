import { mkdirSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { tsTag } from '../../common/time-tag.ts';
import { freePath } from '../../platform/foundation/free-path.ts';
import { expandHome } from '../../platform/foundation/paths.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';

export const PATH_REFUSED = 'path not allowed';

/** A default name that says when it was made, such as `shot-20261221-183012.jpg`. */
export function stampedName(stem: string, ext?: string): string {
  return `${stem}-${tsTag()}${ext ? `.${ext}` : ''}`;
}

/**
 * Where a product of a tool goes: to the path that the call names, else under the default name in the artifact
 * directory. What is at a named path gets replaced; a default name that is taken gets a suffix.
 */
export function resolveArtifactPath(
  { security }: { security: SecurityPolicy },
  sessions: { artifactRoot(workspace: string): string },
  path: string,
  defaultName: string,
): string {
  const wanted = path.trim()
    ? inWorkspace(security, path)
    : freePath(join(sessions.artifactRoot(security.workspaceRoot), defaultName));
  const { abs, real } = checkWrite(security, wanted);
  mkdirSync(dirname(real), { recursive: true });
  return abs;
}

export function inWorkspace({ workspaceRoot }: SecurityPolicy, path: string): string {
  return resolve(workspaceRoot, expandHome(path.trim()));
}

/** A write that would need the user's consent is refused like any other. */
export function checkWrite(security: SecurityPolicy, path: string): { abs: string; real: string } {
  const check = security.checkPath(path, { write: true });
  if (!check.ok) throw new Error(check.reason || PATH_REFUSED);
  return { abs: check.abs, real: check.real ?? check.abs };
}
