import type { Protocol } from 'devtools-protocol';
import { asText } from '../../../common/json.ts';
import { listTargets } from '../cdp/endpoints.ts';
import { type Cancellable, type Command, ignore, type Params } from '../cdp/protocol.ts';
import { pageScript } from '../page-script.ts';
import { type Browser, type BrowserSettings, findTab, makeTab, pushRing, type Tab } from './state.ts';

const POPUP_RING = 10;
const STEALTH_SCRIPT = 'features/browser/assets/stealth.js';

/** Every request pauses before it is sent, until the request guard has judged it. */
const FETCH_PATTERNS: Protocol.Fetch.EnableRequest = { patterns: [{ urlPattern: '*', requestStage: 'Request' }] };

const DOCUMENT_PATTERNS: Protocol.Fetch.EnableRequest = { patterns: [{ urlPattern: '*', resourceType: 'Document' }] };

export function tabLimit({ maxTabs }: BrowserSettings): number {
  return maxTabs || 8;
}

/** Takes over the pages that the browser has, and follows those that come and go. Leaves one of them active. */
export async function setupBrowser(browser: Browser, getSettings: () => BrowserSettings): Promise<void> {
  const { cdp, tabs } = browser;
  // The browser announces its present pages before it answers. Those are taken from its list, in the list's order.
  await cdp.send('Target.setDiscoverTargets', { discover: true });
  followTabs(browser, getSettings);
  followFrames(browser);
  // A pop-up loads before it can be attached, so the browser itself has to hold its document for the request guard.
  // One that was attached to is the user's, whose other pages are none of the guard's business.
  if (browser.child) await cdp.send('Fetch.enable', DOCUMENT_PATTERNS).catch(ignore);

  const targets = await listTargets(browser.port).catch(() => []);
  for (const page of targets.filter(({ type }) => type === 'page').slice(0, tabLimit(getSettings()))) {
    await attachTarget(browser, asText(page.id || page.targetId)).catch(ignore);
  }
  browser.activeTargetId = tabs.keys().next().value ?? null;
  if (tabs.size === 0) await openTab(browser, 'about:blank');
}

function followTabs(browser: Browser, getSettings: () => BrowserSettings): void {
  const { cdp, tabs, attaching } = browser;
  cdp.on('Target.targetCreated', ({ targetInfo }) => {
    const { targetId, openerId } = targetInfo;
    const guard = openerId && browser.guards.get(openerId);
    if (guard) browser.guards.set(targetId, guard);
    const known = new Set([...tabs.keys(), ...attaching.keys()]);
    if (targetInfo.type !== 'page' || known.has(targetInfo.targetId) || known.size >= tabLimit(getSettings())) return;
    // A page that closed again at once is nothing to report.
    adoptTarget(browser, targetInfo).catch(ignore);
  });
  cdp.on('Target.targetInfoChanged', ({ targetInfo: { targetId, url, title } }) => {
    const tab = tabs.get(targetId);
    const target = tab ?? browser.frames.get(targetId);
    if (target && url) target.url = url;
    if (tab && title) tab.title = title;
  });
  cdp.on('Target.targetDestroyed', ({ targetId }) => {
    forgetTab(browser, targetId);
    browser.guards.delete(targetId);
    browser.frames.delete(targetId);
  });
}

function followFrames({ cdp, frames }: Browser): void {
  cdp.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const { targetId, type, url, parentFrameId, parentId = parentFrameId } = targetInfo;
    if (type !== 'iframe') return;
    frames.set(targetId, { targetId, sessionId, url, parentId });
    for (const domain of ['Page', 'Runtime', 'DOM', 'Accessibility'] as const) {
      cdp.send(`${domain}.enable`, undefined, { sessionId }).catch(ignore);
    }
    cdp.send('Fetch.enable', FETCH_PATTERNS, { sessionId }).catch(ignore);
  });
  cdp.on('Target.detachedFromTarget', ({ sessionId, targetId }) => {
    for (const [id, frame] of frames) if (frame.sessionId === sessionId || id === targetId) frames.delete(id);
  });
}

async function adoptTarget(browser: Browser, { targetId, url, openerId }: Protocol.Target.TargetInfo): Promise<void> {
  const tab = await attachTarget(browser, targetId);
  if (openerId) pushRing(browser.newTargets, { targetId, url: tab.url || url, openerId, ts: Date.now() }, POPUP_RING);
}

/** The target's tab. It is attached at most once, however many ask for it at the same time. */
export function attachTarget(browser: Browser, targetId: string): Promise<Tab> {
  const { tabs, attaching } = browser;
  const known = attaching.get(targetId) ?? tabs.get(targetId);
  if (known) return Promise.resolve(known);
  const attachment = attach(browser, targetId).finally(() => attaching.delete(targetId));
  attaching.set(targetId, attachment);
  return attachment;
}

async function attach({ cdp, tabs }: Browser, targetId: string): Promise<Tab> {
  const { sessionId } = await cdp.send('Target.attachToTarget', { targetId, flatten: true });
  const tab = makeTab(targetId, sessionId);
  // At once, so that the events which the next commands set off find it.
  tabs.set(targetId, tab);

  const send = <C extends Command>(method: C, params?: Params<C>) => cdp.send(method, params, { sessionId });
  const stealth = pageScript(STEALTH_SCRIPT);
  await send('Page.enable');
  await send('Page.addScriptToEvaluateOnNewDocument', { source: stealth }).catch(ignore);
  await send('Runtime.enable');
  await send('Runtime.evaluate', { expression: stealth, awaitPromise: false }).catch(ignore);
  await send('Network.enable');
  await send('Fetch.enable', FETCH_PATTERNS).catch(ignore);
  await send('DOM.enable').catch(ignore);
  await send('Accessibility.enable').catch(ignore);
  await send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }).catch(ignore);

  const history = await send('Page.getNavigationHistory').catch(ignore);
  const entry = history?.entries[history.currentIndex];
  tab.url = entry?.url || tab.url;
  tab.title = entry?.title || tab.title;
  return tab;
}

/** Opens a page and makes it the active tab. The browser loads the address by itself. */
export async function openTab(browser: Browser, url: string): Promise<Tab> {
  const { targetId } = await browser.cdp.send('Target.createTarget', { url });
  const tab = await attachTarget(browser, targetId);
  browser.activeTargetId = targetId;
  return tab;
}

export async function activateTab(browser: Browser, targetId: string, { signal }: Cancellable): Promise<Tab> {
  const tab = await attachTarget(browser, targetId);
  browser.activeTargetId = targetId;
  await browser.cdp.send('Target.activateTarget', { targetId }, { signal }).catch(ignore);
  return tab;
}

export function forgetTab(browser: Browser, targetId: string): void {
  browser.tabs.delete(targetId);
  if (browser.activeTargetId === targetId) browser.activeTargetId = browser.tabs.keys().next().value ?? null;
}

/** The switch that asks for a maximised window is often not honoured on macOS. */
export async function maximizeWindow(browser: Browser): Promise<void> {
  const { cdp } = browser;
  const { windowId } = await cdp.send('Browser.getWindowForTarget', { targetId: findTab(browser)?.targetId });
  await cdp.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } });
}
