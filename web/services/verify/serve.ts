// The two roads to a verification: an event to the pages that watch the agent's session, and page globals for the
// server's own browser.

import { SYSTEM_OS_IDS } from '../../../src/common/app-list.ts';
import type { AppVerifyResult, VerifyOptions, VerifyWarning } from '../../../src/common/app-verify.ts';
import { asText, asTexts } from '../../../src/common/json.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import { bus } from '../../core/bus.ts';
import { wsSend } from '../../core/socket/client.ts';
import { findApp } from '../../core/store.ts';
import { runVerifyClose } from './deferred-close.ts';
import { type RepairPrompt, runAppVerifyLocal } from './verify.ts';
import { externalWarning } from './warnings.ts';

declare global {
  var __ostrelVerify: (app: unknown, options?: VerifyOptions | null) => Promise<AppVerifyResult>;
  /** To be waited for before verifying, since the list of apps comes after the boot. */
  var __ostrelHasApp: (app: unknown) => boolean;
  /** Words the warning, in the page's language, for the outside requests that the server's browser saw. */
  var __ostrelVerifyExternalWarning: (urls: unknown) => VerifyWarning | null;
  var __ostrelVerifyClose: (token: unknown) => boolean;
}

export function serveVerification(repairPrompt: RepairPrompt): void {
  globalThis.__ostrelVerify = (app, options) => runAppVerifyLocal(asText(app), options ?? {}, repairPrompt);
  globalThis.__ostrelHasApp = (app) => SYSTEM_OS_IDS.includes(asText(app)) || Boolean(findApp(asText(app)));
  globalThis.__ostrelVerifyExternalWarning = (urls) => externalWarning(asTexts(urls));
  globalThis.__ostrelVerifyClose = (token) => runVerifyClose(asText(token));

  bus.on('ev:app_verify', (request) => {
    const { app, reqId, shot } = request;
    if (!app || !reqId) return;
    void runAppVerifyLocal(app, { ...request, shot: Boolean(shot) }, repairPrompt).then((result) =>
      wsSend({ op: WS_OPS.appVerifyResult, reqId, ...result }),
    );
  });
}
