import { mkdirSync } from 'node:fs';
import { writeNoFollow } from '../../../platform/security/no-follow.ts';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';
import { checkWrite, resolveArtifactPath } from '../artifact-path.ts';
import type { Call } from './call.ts';

/** Writes to the call's `path`, or under the default name. Gives the absolute path. */
export function saveArtifact({ ctx, sessions, args }: Call, defaultName: string, data: string | Uint8Array): string {
  return writeChecked(ctx.security, resolveArtifactPath(ctx, sessions, args.path, defaultName), data);
}

/** As {@link saveArtifact}, for a directory. */
export function makeArtifactDir({ ctx, sessions, args }: Call, defaultName: string): string {
  const dir = resolveArtifactPath(ctx, sessions, args.path, defaultName);
  mkdirSync(dir, { recursive: true });
  return dir;
}

/** A link that is put into the path after the check makes the write fail. */
export function writeChecked(security: SecurityPolicy, path: string, data: string | Uint8Array): string {
  const { abs, real } = checkWrite(security, path);
  writeNoFollow(real, data);
  return abs;
}
