import { createFileScope } from '../files/scope.ts';
import type { Core } from '../core.ts';
import { isRead } from '../http/access.ts';
import type { Exchange } from '../http/answers.ts';

/**
 * What an app that is being verified may do over HTTP: read, keep data of its own, and write files where the agent may
 * write without asking.
 */
export function mayVerifierRequest(core: Core, { req, url }: Exchange): boolean {
  const [resource, app] = url.pathname.split('/').slice(2);
  if (resource === 'security') return false;
  if (isRead(req)) return true;
  // The shell keeps the user's settings and layout under this name.
  if (resource === 'appdata') return decodeURIComponent(app ?? '') !== 'os';
  // Another session's workspace is out of reach.
  if (resource !== 'files' || req.method !== 'PUT' || url.searchParams.has('sid')) return false;
  const target = createFileScope(core).resolveBrowserPath(url.searchParams.get('path'), 'write');
  return target.ok && core.settings.createSecurity().checkPath(target.abs, { write: true }).ok;
}
