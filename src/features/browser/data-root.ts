import { join } from 'node:path';
import { configHome } from '../../platform/foundation/paths.ts';

let dataRoot = '';

/**
 * Keeps the browser profiles under one account's data root, so that its site logins are never offered to another
 * account. It applies from the next start of a browser; no root restores the default place.
 */
export function setBrowserDataRoot(root = ''): void {
  dataRoot = root;
}

/** The folder that holds the program's own browser profiles. */
export function ostrelBrowserDir({ home }: { home?: string } = {}): string {
  return join(dataRoot || join(configHome(home), 'data'), 'browser');
}

/** The agent's own profile, apart from the user's. */
export function ostrelUserDataDir(options?: { home?: string }): string {
  return join(ostrelBrowserDir(options), 'profile');
}
