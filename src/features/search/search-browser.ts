import { join } from 'node:path';
import type { Config } from '../../common/config.ts';
import { ostrelBrowserDir } from '../browser/data-root.ts';
import { type BrowserSessions, createBrowserSessions } from '../browser/sessions.ts';

export const BROWSER_NAV_MS = 8000;

let sessions: BrowserSessions | null = null;

function searchProfileDir(): string {
  return join(ostrelBrowserDir(), 'search-profile');
}

/**
 * The headless browser for result pages, which shares no tab, profile or process with the agent's. Nothing starts
 * before the first search. It keeps the configuration reader and the idle time of the call that created it.
 */
export function getSearchBrowserSessions(getConfig: () => Pick<Config, 'browser' | 'webSearch'>): BrowserSessions {
  return (sessions ??= createBrowserSessions({
    idleTimeoutMs: getConfig().webSearch.browserIdleMs,
    getConfig: () => ({
      executablePath: getConfig().browser.executablePath,
      userDataDir: searchProfileDir(),
      headless: true,
      maximize: false,
      maxTabs: 4,
      rendererProcessLimit: 4,
      defaultTimeoutMs: BROWSER_NAV_MS,
    }),
  }));
}

export function peekSearchBrowserSessions(): BrowserSessions | null {
  return sessions;
}

/** Never fails. */
export async function closeSearchBrowser(): Promise<void> {
  const closing = sessions;
  sessions = null;
  // Whatever is left of it goes with the process.
  await closing?.closeBrowser().catch(() => {});
}
