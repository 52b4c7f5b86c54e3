import type { BrowserConfig } from '../../../common/config.ts';
import { codedError, errorMessage } from '../../../common/errors.ts';
import { asRecord, isRecord, type JsonObject } from '../../../common/json.ts';
import { createBrowserSessions } from '../../../features/browser/sessions.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { ServerAddress } from '../endpoint.ts';
import { captureShot, requestBaseline, withExternalRequests } from './evidence.ts';
import {
  BOOT_TIMEOUT_MS,
  bootShell,
  callHook,
  isBooted,
  NAV_TIMEOUT_MS,
  type ShellTab,
  verifyPageUrl,
  waitUntilReady,
} from './shell-tab.ts';

/** The page takes up to 8 s for the mount and 5 s for the self-test, and lays the app out at several sizes. */
const VERIFY_EVAL_TIMEOUT_MS = 40_000;
/** A repair loop verifies several times in a row, and finds the tab booted. */
const IDLE_TIMEOUT_MS = 180_000;

export interface VerifyRequest {
  keepOpen: boolean;
  shot: boolean;
  /** The version of the app that is meant: the page caches modules by these two. */
  mtime: number;
  pkgFp: string;
}

interface CdpVerifierOptions {
  getAddress: () => ServerAddress;
  getConfig: () => Pick<BrowserConfig, 'executablePath'>;
  getWorkspace: () => string;
  getProfileDir: () => string;
  logger: Logger;
}

/** Verifies apps in a browser of the server's own, which depends on no tab of the user's and shares nothing with the agent's. */
export function createCdpVerifier({ getAddress, getConfig, getWorkspace, getProfileDir, logger }: CdpVerifierOptions) {
  let headless = true;
  let targetId = '';
  let queue: Promise<unknown> = Promise.resolve();

  const sessions = createBrowserSessions({
    idleTimeoutMs: IDLE_TIMEOUT_MS,
    getConfig: () => ({
      executablePath: getConfig().executablePath,
      userDataDir: getProfileDir(),
      headless,
      maximize: false,
      maxTabs: 4,
      rendererProcessLimit: 4,
      defaultTimeoutMs: NAV_TIMEOUT_MS,
    }),
  });

  async function openTab(address: ServerAddress, { keepOpen }: VerifyRequest): Promise<ShellTab> {
    const { origin } = verifyPageUrl(address);
    // A window that is kept open is meant to be watched.
    if (headless === keepOpen) await sessions.closeBrowser();
    headless = !keepOpen;
    const { tabs } = await sessions.ensureBrowser().catch((error: unknown) => {
      throw codedError('VERIFY_NO_BROWSER', errorMessage(error), { cause: error });
    });
    if (!tabs.has(targetId)) ({ targetId } = await sessions.newTab());
    return { sessions, targetId, origin };
  }

  async function run(app: string, request: VerifyRequest): Promise<JsonObject> {
    const address = getAddress();
    const tab = await openTab(address, request);
    const ready = await ((await isBooted(tab)) ? waitUntilReady(tab, app) : bootShell(tab, address, app));
    if (!ready) {
      const message = `VovazoRE page did not become ready in ${BOOT_TIMEOUT_MS}ms`;
      return { ok: false, phase: 'mount', code: 'VERIFY_BOOT_TIMEOUT', message };
    }

    const baseline = requestBaseline(tab);
    const options = { ...request, shot: request.shot && 'cdp' };
    const answer = await callHook(tab, '__ostrelVerify', [app, options], VERIFY_EVAL_TIMEOUT_MS);
    if (!isRecord(answer)) return { ok: false, phase: 'runtime', message: 'verify returned no result' };
    return withScreenshot(tab, await withExternalRequests(tab, answer, baseline), app);
  }

  async function withScreenshot(tab: ShellTab, { closeToken, screenshot, ...result }: JsonObject, app: string) {
    const { via, rect } = asRecord(screenshot);
    if (via !== 'cdp') return result;
    try {
      return { ...result, screenshot: await captureShot(tab, asRecord(rect), getWorkspace(), app) };
    } catch (error) {
      return { ...result, ok: false, phase: 'screenshot', message: `screenshot failed: ${errorMessage(error)}` };
    } finally {
      // Failing this, the page closes the windows by itself a little later.
      if (closeToken) await callHook(tab, '__ostrelVerifyClose', [closeToken]).catch(() => {});
    }
  }

  /** One run at a time, so that two never fight over the tab. It fails when the channel does, not when the app does. */
  function verify(app: string, request: VerifyRequest): Promise<JsonObject> {
    const result = queue.then(() => run(app, request));
    queue = result.catch((error: unknown) => {
      logger.warn('app verify via cdp failed', { app, error: errorMessage(error) });
      // An app in an endless loop would hold the tab for every later run.
      return sessions.closeBrowser();
    });
    return result;
  }

  return { verify, close: sessions.closeBrowser, status: sessions.status };
}
