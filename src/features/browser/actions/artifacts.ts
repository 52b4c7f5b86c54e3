import { mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { expandHome } from '../../../platform/foundation/paths.ts';
import { writeNoFollow } from '../../../platform/security/no-follow.ts';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';
import { checkWrite, resolveArtifactPath } from '../artifact-path.ts';
import type { Call } from './call.ts';

/** Writes to the call's `path`, or under the default name. Gives the absolute path. */
export function saveArtifact(call: Call, defaultName: string, data: string | Uint8Array): string {
  return writeChecked(call.ctx.security, pathFor(call, defaultName), data);
}

/** As {@link saveArtifact}, for a directory. */
export function makeArtifactDir(call: Call, defaultName: string): string {
  const dir = pathFor(call, defaultName);
  mkdirSync(dir, { recursive: true });
  return dir;
}

function pathFor({ ctx, args, getSettings }: Call, defaultName: string): string {
  const artifactRoot = (workspace: string) => resolve(workspace, expandHome(getSettings().artifactDir || 'browser'));
  return resolveArtifactPath(ctx, { artifactRoot }, args.path, defaultName);
}

/** A link that is put into the path after the check makes the write fail. */
export function writeChecked(security: SecurityPolicy, path: string, data: string | Uint8Array): string {
  const { abs, real } = checkWrite(security, path);
  writeNoFollow(real, data);
  return abs;
}
