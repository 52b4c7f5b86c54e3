/*
 * Turns the state of a browser into at most one row for the process list. `browserProcess` binds
 * an id, a title and two callbacks, and the source it returns asks for the status at each listing,
 * so the row follows the browser without any bookkeeping here.
 */
import { type BrowserSessions, sharedBrowserSessions } from '../../../features/browser/sessions.ts';
import { closeSearchBrowser, peekSearchBrowserSessions } from '../../../features/search/search-browser.ts';
import type { MessageKey } from '../../../platform/foundation/i18n/i18n.ts';
import type { ProcessSource } from './processes.ts';

/**
 * The `Role` keys are left out because the role is looked up by appending `Role` to the title key.
 */
type TitleKey = Exclude<Extract<MessageKey, `web.proc.browser${string}`>, `${string}Role`>;

/** Lists a browser while it runs, if the program started it. One that it attached to is not the program's to stop. */
export function browserProcess(
  id: string,
  title: TitleKey,
  getStatus: () => ReturnType<BrowserSessions['status']> | undefined,
  stop: () => Promise<void>,
): ProcessSource {
  return (t) => {
    const status = getStatus();
    if (!status?.owned) return [];
    return [
      {
        id,
        kind: 'browser',
        title: t(title),
        role: t(`${title}Role`),
        pid: status.pid ?? undefined,
        status: 'running',
        canStop: true,
        stop,
        meta: { tabs: status.tabs.length },
      },
    ];
  };
}

export const agentBrowserProcess = browserProcess(
  'browser',
  'web.proc.browser',
  sharedBrowserSessions.status,
  sharedBrowserSessions.closeBrowser,
);

/**
 * The status is undefined while there are no search sessions to peek at, and the list then stays
 * empty.
 */
export const searchBrowserProcess = browserProcess(
  'browser:search',
  'web.proc.browserSearch',
  () => peekSearchBrowserSessions()?.status(),
  closeSearchBrowser,
);
