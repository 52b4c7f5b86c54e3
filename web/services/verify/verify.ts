// Verifies an app where alone that can be done: in a window, loaded and drawn as a user would get it.

import type { AppVerifyResult, RenderProbe, VerifyOptions, VerifyShot } from '../../../src/common/app-verify.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { asNumber } from '../../../src/common/json.ts';
import { sleep } from '../../../src/common/time.ts';
import { normalizeAppError } from '../../core/apps/app-error.ts';
import { loadRemoteApp } from '../../core/apps/loader.ts';
import { appMountEls } from '../../core/apps/mount-els.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { findApp } from '../../core/store.ts';
import { closeWindowBy, restartWindow } from '../../core/windows/close.ts';
import { windowEl } from '../../core/windows/elements.ts';
import { windowsOf } from '../../core/windows/lookup.ts';
import { openWindow } from '../../core/windows/open.ts';
import { captureDomToWorkspace } from '../capture/dom-capture.ts';
import { waitFrames } from '../capture/frame-waits.ts';
import { armVerifyClose } from './deferred-close.ts';
import { startVerifyConsoleCapture, watchExternalRequests } from './observers.ts';
import { probeAppRender, probeAppRenderSizes, rootOverflowBroken } from './render-probe.ts';
import { runAppSelfTest } from './self-test/harness.ts';
import { collectVerifyWarnings } from './warnings.ts';

/** Less than the server waits, so that an app whose mount hangs still gets a proper answer. */
const MOUNT_WAIT_MS = 8000;
const MOUNT_POLL_MS = 100;
const SETTLE_MS = 300;
/** The user may be typing elsewhere, and has not seen the app just because it was verified. */
const QUIETLY = { activate: false, markSeen: false };

/** Words the request to repair the app whose window carries an error. */
export type RepairPrompt = (win: WindowRecord) => string;

/** Never rejects. */
export async function runAppVerifyLocal(
  appId: string,
  options: VerifyOptions,
  repairPrompt: RepairPrompt,
): Promise<AppVerifyResult> {
  if (!appId) return { ok: false, phase: 'mount', message: 'app is required' };
  const endConsoleCapture = startVerifyConsoleCapture();
  const endRequestWatch = watchExternalRequests();
  const touched: WindowRecord[] = [];

  let result: AppVerifyResult;
  try {
    alignAppList(appId, options);
    const win = await openAfresh(appId, touched);
    result = win
      ? await inspect(win, options, repairPrompt)
      : { ok: false, phase: 'mount', message: `app not found: ${appId}` };
  } catch (error) {
    result = { ok: false, phase: 'runtime', message: errorMessage(error) };
  }

  const [entries, external] = [endConsoleCapture(), endRequestWatch()];
  const warnings = collectVerifyWarnings(result.render, entries, external);
  const close = () => {
    if (!options.keepOpen) touched.forEach(closeWindowBy);
  };
  if (result.screenshot?.via === 'cdp') result.closeToken = armVerifyClose(close);
  else close();
  return {
    ...result,
    ...(entries.length > 0 && { console: entries }),
    ...(external.length > 0 && { network: { external } }),
    ...(warnings.length > 0 && { warnings }),
  };
}

/** The request can overtake the server's news of the changed app, and the loader would then mount the old code. */
function alignAppList(appId: string, { mtime, pkgFp }: VerifyOptions): void {
  const entry = findApp(appId);
  if (!entry || asNumber(mtime) <= entry.mtime) return;
  entry.mtime = asNumber(mtime);
  if (pkgFp) entry.pkgFp = pkgFp;
}

/** Opens the app, or restarts all its windows. Gives the first, and adds each to `touched`. */
async function openAfresh(appId: string, touched: WindowRecord[]): Promise<WindowRecord | null> {
  const [first, ...others] = windowsOf(appId);
  const win = first ? await restartWindow(first, QUIETLY) : openWindow(appId, QUIETLY);
  if (win) touched.push(win);
  for (const other of others) {
    const fresh = await restartWindow(other, QUIETLY);
    if (fresh) touched.push(fresh);
  }
  return win;
}

async function inspect(
  win: WindowRecord,
  options: VerifyOptions,
  repairPrompt: RepairPrompt,
): Promise<AppVerifyResult> {
  if (!(await mountEnded(win))) return { ok: false, phase: 'mount', message: t('appVerifyMountTimeout') };
  // Also gives an error that the app's setup throws the time to reach the window.
  await waitFrames(1);
  await sleep(SETTLE_MS);

  const render = probeAppRender(win);
  if (win.appError) return { ok: false, ...win.appError, render, prompt: repairPrompt(win) };
  const flaw = renderFlaw(win, render);
  if (flaw) return { ok: false, phase: 'render', ...flaw, render };
  render.sizes = await probeAppRenderSizes(win, options.sizes, render.overflow ?? null);

  const module = await loadRemoteApp(findApp(win.appId) ?? { name: win.appId });
  const tested = { ...(await runAppSelfTest(win, module)), render };
  if (win.runawayOs) await replaceRunaway(win, options);
  if (!tested.ok || !options.shot) return tested;
  return { ...tested, ...(await takeScreenshot(win, options)) };
}

/** A mount that failed has ended too. */
async function mountEnded(win: WindowRecord): Promise<boolean> {
  const deadline = performance.now() + MOUNT_WAIT_MS;
  while (!win.cleanup && performance.now() < deadline) await sleep(MOUNT_POLL_MS);
  return Boolean(win.cleanup);
}

function renderFlaw(win: WindowRecord, render: RenderProbe): { code?: string; message: string } | undefined {
  if (!render.hasContent) return { message: t('appVerifyEmptyRender') };
  if (findApp(win.appId)?.pickChat && !hasTitleTool(win, t('pickChatToggle'))) return { message: t('pickChatToggle') };
  if (rootOverflowBroken(render.overflow)) return { code: 'RENDER_OVERFLOW', message: t('appVerifyRootOverflow') };
  return undefined;
}

function hasTitleTool(win: WindowRecord, tooltip: string): boolean {
  return [...(windowEl(win)?.querySelectorAll<HTMLElement>('.t-tool') ?? [])].some(({ title }) => title === tooltip);
}

/** A window that has kept its stand-ins would lose whatever the user did in it, so it gets no say in its closing. */
async function replaceRunaway(win: WindowRecord, { keepOpen }: VerifyOptions): Promise<void> {
  win.beforeClose = null;
  if (keepOpen && windowsOf(win.appId).includes(win)) await restartWindow(win, QUIETLY);
}

async function takeScreenshot(win: WindowRecord, options: VerifyOptions): Promise<Partial<AppVerifyResult>> {
  const failure = { ok: false, phase: 'screenshot' } as const;
  const root = appMountEls.get(win.id);
  if (!root) return { ...failure, message: t('appVerifyScreenshotNoRoot') };
  await waitFrames(1);
  if (options.shot === 'cdp') return { screenshot: shotRequest(root) };
  try {
    const naming = { appId: win.appId, shortId: options.reqId || Date.now() };
    const { path = '', width, height, bytes, mime } = await captureDomToWorkspace(root, { ...naming, silent: true });
    return { screenshot: { via: 'snapdom', path, width, height, bytes, mime } };
  } catch (error) {
    const { message, stack } = normalizeAppError(error);
    return { ...failure, message: `${t('appVerifyScreenshotFailed')}: ${message}`, stack };
  }
}

function shotRequest(root: HTMLElement): VerifyShot {
  const { x, y, width, height } = root.getBoundingClientRect();
  return { via: 'cdp', rect: { x: x + scrollX, y: y + scrollY, width, height }, dpr: devicePixelRatio || 1 };
}
