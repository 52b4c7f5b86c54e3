import { ignore } from '../cdp/protocol.ts';
import type { Tab } from '../session/state.ts';
import type { Call } from './call.ts';
import { webAddress } from './guard.ts';

/** In this time a page asks whether it may be left, if it does. */
const LEAVING_MS = 5000;

/** Fails unless the call's address is a web address that is public, or that the user allows. */
export async function admitUrl({ args, guard, ctx, t }: Call): Promise<void> {
  if (!webAddress(args.url)) throw new Error(t('browserTool.badUrl'));
  await guard.guardNav(args.url, ctx);
}

/** Loads an admitted address in the active tab. */
export function loadUrl({ args, sessions, guard, ctx }: Call): Promise<Tab> {
  return sessions.navigate(args.url, {
    waitUntil: args.wait || 'load',
    timeoutMs: args.timeoutMs,
    signal: ctx.signal,
    guard: guard.allowPageRequest,
  });
}

/** The remark on a condition that ran out on a complete document; empty without one. */
export function softNote({ t }: Call, wait: string): string {
  return wait && t('browserTool.waitSoftTimeout', { wait });
}

/** A move that has begun has succeeded, however its page goes on loading. */
export async function doHistory(kind: 'back' | 'forward' | 'reload', { args, sessions, page, t }: Call): Promise<void> {
  const tab = await page.tab();
  tab.leavingUntil = Date.now() + LEAVING_MS;
  if (kind === 'reload') {
    await page.send('Page.reload', { ignoreCache: args.hard });
  } else {
    const { entries, currentIndex } = await page.send('Page.getNavigationHistory');
    const entry = entries[currentIndex + (kind === 'back' ? -1 : 1)];
    if (!entry) throw new Error(t('browserTool.noHistory', { direction: kind }));
    await page.send('Page.navigateToHistoryEntry', { entryId: entry.id });
  }
  const { targetId, timeoutMs } = args;
  await sessions.waitForLoad(args.wait, { targetId, timeoutMs, signal: page.signal }).catch(ignore);
}
