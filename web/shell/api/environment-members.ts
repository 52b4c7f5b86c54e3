import { clearAppError, setAppError } from '../../core/apps/app-error.ts';
import { appPkgUrl } from '../../core/apps/loader.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { findApp } from '../../core/store.ts';

export function environmentMembers(win: WindowRecord) {
  return {
    /** Puts the error marker into the title bar, from where the user can ask the agent for a repair. */
    reportError: (error: unknown) => setAppError(win, error),
    clearError: () => clearAppError(win),

    /** The URL of a file in this app's package. */
    appUrl(path: string): string {
      const app = findApp(win.appId);
      return appPkgUrl(win.appId, app?.pkgFp || `v${app?.mtime ?? 0}`, path);
    },
  };
}
