import { join, resolve } from 'node:path';
import { errorCode, errorMessage } from '../../../common/errors.ts';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { AppRegistry } from '../apps/registry.ts';
import type { Core } from '../core.ts';
import type { SessionSlot } from '../sessions/slot.ts';
import { browserProcess } from '../system/browsers.ts';
import { createCdpVerifier } from './cdp-verifier.ts';
import { createDesktopChannel } from './desktop-channel.ts';

/** Runs an app for real on the agent's behalf: in the server's own browser, or else in the user's shell. */
export function createAppVerifier(core: Core, apps: AppRegistry) {
  const { paths, logger, settings, endpoint, lifetime } = core;
  const { requestAppVerifyDesktop, ops } = createDesktopChannel(core);
  const own = createCdpVerifier({
    getAddress() {
      // A run that was still queued at the shutdown must not start the browser again.
      if (lifetime.closing) throw new Error('web server address unavailable');
      const { verifierToken: token } = endpoint;
      const address = endpoint.address();
      const url = new URL(address.url);
      if (url.searchParams.has('token')) url.searchParams.set('token', token);
      return { ...address, url: url.href, token };
    },
    getConfig: () => settings.config.browser,
    getWorkspace: () => settings.workspaceRoot,
    getProfileDir: () => join(paths.root, 'browser', 'verify-profile'),
    logger,
  });

  /** Null when the user's shell was asked for and none is there. */
  async function verify(slot: SessionSlot | undefined, app: string, opts: JsonObject): Promise<JsonObject | null> {
    // The watchers may not have noticed an app that was written a moment ago.
    const { mtime = 0, pkgFp = '' } = apps.refreshApps().find(({ name }) => name === app) ?? {};
    const request = { keepOpen: Boolean(opts.keepOpen), shot: Boolean(opts.shot), mtime, pkgFp };
    const mode = asText(opts.mode) || settings.config.web.appVerifyMode;

    async function inShell(): Promise<JsonObject | null> {
      const result = await requestAppVerifyDesktop(slot, app, request);
      return result && { ...result, mode, via: 'desktop' };
    }

    if (mode !== 'cdp') return inShell();
    try {
      return { ...(await own.verify(app, request)), mode, via: 'cdp' };
    } catch (error) {
      const code = errorCode(error) ?? 'VERIFY_NO_BROWSER';
      const result = await inShell();
      return result ? { ...result, degraded: code } : { ok: false, mode, code, message: errorMessage(error) };
    }
  }

  /** Screenshots go to the default workspace, where a session with its own would not look for a relative path. */
  async function requestAppVerify(slot: SessionSlot | undefined, app: string, opts: JsonObject) {
    const result = await verify(slot, app, opts);
    const screenshot = asRecord(result?.screenshot);
    const path = asText(screenshot.path);
    if (!path || !slot || slot.harness.workspaceRoot === settings.workspaceRoot) return result;
    return { ...result, screenshot: { ...screenshot, path: resolve(settings.workspaceRoot, path) } };
  }

  const processes = browserProcess('browser:verify', 'web.proc.browserVerify', own.status, own.close);
  return { requestAppVerify, ops, processes, close: own.close };
}
