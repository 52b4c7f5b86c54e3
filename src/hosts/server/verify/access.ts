import { createFileScope } from '../files/scope.ts';
import type { Core } from '../core.ts';
import { isRead } from '../http/access.ts';
import type { Exchange } from '../http/answers.ts';

/** The user's settings and layout. Some file systems ignore case, and dots at the end. */
const DATA_OF_SHELL = /^os\.*$/i;

/**
 * What an app that is being verified may do over HTTP: read, keep data of its own, and write files where the agent may
 * write without asking.
 */
export function mayVerifierRequest(core: Core, { req, url }: Exchange): boolean {
  const [resource, app] = url.pathname.split('/').slice(2);
  if (resource === 'security') return false;
  if (isRead(req)) return true;
  if (resource === 'appdata') return !DATA_OF_SHELL.test(decodeURIComponent(app ?? ''));
  // Another session's workspace is out of reach.
  if (resource !== 'files' || req.method !== 'PUT' || url.searchParams.has('sid')) return false;
  const target = createFileScope(core).resolveBrowserPath(url.searchParams.get('path'), 'write');
  return target.ok && core.settings.createSecurity().checkPath(target.abs, { write: true }).ok;
}
