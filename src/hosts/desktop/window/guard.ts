import type { CdpConnection } from '../../../features/browser/own-browser.ts';
import { openExternalUrl } from '../../../platform/foundation/system-open.ts';
import { isAtHome, isExternalTarget } from './navigation.ts';

export interface MainPage {
  targetId: string;
  sessionId: string;
}

interface GuardOptions {
  /** The address that the program has led the main page to. */
  home(): string;
  /** Leads it there again. */
  goHome(): void;
}

/** What becomes of a request for a page. */
type Verdict = 'load' | 'refuse' | 'send to browser';

/**
 * Keeps the main page on the shell, sends links to other sites to the user's own browser, and closes whatever window
 * the shell has not opened itself. Resolves with the main page, which is the first to be there.
 */
export async function guardPages(cdp: CdpConnection, { home, goHome }: GuardOptions): Promise<MainPage> {
  const main = Promise.withResolvers<MainPage>();
  let mainTarget = '';
  /** The pages that the shell has opened, and whether they have loaded anything. */
  const opened = new Map<string, boolean>();

  function judge(frameId: string, url: string, isDownload: boolean): Verdict {
    if (isDownload) return 'load';
    if (frameId === mainTarget) return isAtHome(url, home()) ? 'load' : 'refuse';
    return opened.has(frameId) && isExternalTarget(url, home()) ? 'send to browser' : 'load';
  }

  const closePage = (targetId: string) => attempt(cdp.send('Target.closeTarget', { targetId }));

  cdp.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId, openerId } }) => {
    if (type !== 'page') return;
    if (!mainTarget) {
      mainTarget = targetId;
      main.resolve({ targetId, sessionId });
    } else if (openerId) {
      opened.set(targetId, false);
    } else {
      // The user has asked the browser for a window, which would be a browser without any of these rules.
      return closePage(targetId);
    }
    attempt(cdp.send('Runtime.runIfWaitingForDebugger', undefined, { sessionId }));
  });

  cdp.on('Fetch.requestPaused', ({ requestId, frameId, request: { url, headers } }) => {
    // Only a request for a page asks for a secure one.
    const verdict = judge(frameId, url, !('Upgrade-Insecure-Requests' in headers));
    if (verdict === 'load') {
      if (opened.has(frameId)) opened.set(frameId, true);
      return attempt(cdp.send('Fetch.continueRequest', { requestId }));
    }
    attempt(cdp.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }));
    if (verdict === 'refuse') return;
    void openExternalUrl(url);
    // A window that was opened for the link alone has nothing to show.
    if (!opened.get(frameId)) closePage(frameId);
  });

  cdp.on('Page.frameNavigated', ({ frame: { id, url, unreachableUrl } }) => {
    // A page that is made up on the spot needs no request.
    if (id === mainTarget && !unreachableUrl && !isAtHome(url, home())) goHome();
  });

  await cdp.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
  await cdp.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'page' }, { exclude: true }],
  });
  return main.promise;
}

/** A page may close while it is being dealt with, and then there is nothing left to do. */
function attempt(command: Promise<unknown>): void {
  command.catch(() => {});
}
