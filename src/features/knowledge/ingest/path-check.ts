import { resolve } from 'node:path';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';

/** The absolute path of a file to import; throws the checker's reason. A kernel without a checker trusts its host. */
export function readablePath(security: SecurityPolicy | undefined, path: string): string {
  const check = security?.checkPath(path, { mustExist: true });
  if (check?.ok === false) throw new Error(check.reason);
  return check?.abs ?? resolve(path);
}
