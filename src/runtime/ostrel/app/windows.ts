// The commands that need the desktop.
import { basename } from 'node:path';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { canonicalizePath } from '../../../platform/security/canonical-path.ts';
import { isShellAppId } from './inspect.ts';
import type { AppRecord } from '../../../features/app-package/discovery.ts';
import { createAppConsent } from '../../../features/app-package/consent.ts';
import { type AppAction, type AppRequest, withApp } from './request.ts';

/**
 * The keys are also the type of the actions that `runAppControl` accepts, so a new action needs
 * its message here.
 */
const DONE = { open: 'ostrel.appOpened', close: 'ostrel.appClosed', restart: 'ostrel.appRestarted' } as const;

/**
 * Anchored at both ends: `shot` and `--shot` are flags, `shots` is a name.
 */
const VERIFY_FLAG = /^(?:--)?(keep|shot|screenshot|desktop|cdp)$/i;

/**
 * Shell ids skip the lookup, because they need not have an entry in the scan. For other names
 * `use` runs only if the app exists.
 */
function whenKnown(request: AppRequest, name: string, use: () => ReturnType<AppAction>): ReturnType<AppAction> {
  return isShellAppId(name) ? use() : withApp(request, name, use);
}

/** The same, for what runs the app: it acts with the rights of the user, who has to know. */
function whenAllowed(request: AppRequest, name: string, use: () => ReturnType<AppAction>): ReturnType<AppAction> {
  if (isShellAppId(name)) return use();
  return withApp(request, name, async (app) =>
    (await mayRun(request, app)) ? use() : fail(request.t('ostrel.appRunDenied', { name })),
  );
}

/**
 * Only the mode `ask` leads to a question. A yes is recorded for this folder and session, so the
 * next run can find it.
 */
async function mayRun({ paths, ctx, t }: AppRequest, { name, dir }: AppRecord): Promise<boolean> {
  const { security, sessionId, confirm } = ctx;
  const consent = createAppConsent(paths);
  const mode = security.approvalMode();
  // In other modes recorded consent plays no part: `deny` refuses and the rest allow. When consent
  // is found in mode `ask`, the same comparison yields true.
  if (mode !== 'ask' || consent.covers(dir, (session) => session === sessionId)) return mode !== 'deny';
  // If the session's writes list this very folder, the question is skipped, but consent is
  // recorded all the same. A listed parent folder does not count, since whole paths are compared.
  const mayChange = security.sessionWrites.includes(canonicalizePath(dir));
  if (!mayChange && !(await confirm(t('ostrel.appRunConfirm', { name, dir })))) return false;
  consent.give(dir, { session: sessionId });
  return true;
}

export function runAppControl(action: keyof typeof DONE): AppAction {
  return (request) => {
    const { words, hooks, t } = request;
    const name = words.join(' ');
    // Closing starts no code of the app, so it needs no consent; opening and restarting do.
    const when = action === 'close' ? whenKnown : whenAllowed;
    return when(request, name, () => {
      if (!hooks.appControl) return fail(t('ostrel.appControlUnsupported'));
      // A count of zero means that no desktop carried out the action, which is reported as a
      // failure.
      const count = hooks.appControl(action, name);
      return count > 0 ? ok(t(DONE[action], { name, count })) : fail(t('ostrel.appControlNoDesktop', { name }));
    });
  };
}

/** What the model is told where the run itself gave no words. */
function verifyMessage({ ok: passed, code, phase, message }: JsonObject, t: Translate): unknown {
  // The order matters. A missing browser gets our explanation around the original message; in
  // other cases the run's own words win, and the codes and phases serve only where it gave none.
  if (code === 'VERIFY_NO_BROWSER') return t('ostrel.appVerifyNoBrowser', { error: asText(message) });
  if (message) return message;
  if (code === 'VERIFY_TIMEOUT') return t('ostrel.appVerifyTimeout');
  if (code === 'SELFTEST_MISSING') return t('ostrel.appSelfTestMissing');
  if (!passed && phase === 'selftest') return t('ostrel.appSelfTestFailed');
  if (!passed && phase === 'screenshot') return t('ostrel.appVerifyScreenshotFailed');
  return message;
}

function verifyReport(app: string, result: JsonObject, t: Translate): ToolResult {
  // `ok` and `app` stand before the spread, so they only fill in what `result` lacks, while
  // `message` stands after it and replaces the run's own. A result without `ok` counts as failed.
  const payload: JsonObject = { ok: result.ok === true, app, ...result, message: verifyMessage(result, t) };
  const report = (payload.ok === true ? ok : fail)(JSON.stringify(payload, null, 2));
  const { path, bytes } = asRecord(result.screenshot);
  // The screenshot is attached to failed runs as well. A size that is no number becomes 0.
  if (typeof path === 'string' && path) report.file = { path, name: basename(path), size: Number(bytes) || 0 };
  return report;
}

export const runAppVerify: AppAction = (request) => {
  const { words, hooks, t } = request;
  // Words that are no flags leave `undefined` in the set, which does no harm, as only strings are
  // looked up.
  const flags = new Set(words.map((word) => VERIFY_FLAG.exec(word)?.[1]?.toLowerCase()));
  const name = words.find((word) => !VERIFY_FLAG.test(word)) ?? '';
  // If both are given, `desktop` wins whatever the order of the words. With neither, `options`
  // gets no `mode` key at all.
  const mode = ['desktop', 'cdp'].find((channel) => flags.has(channel));
  const options = {
    keepOpen: flags.has('keep'),
    shot: flags.has('shot') || flags.has('screenshot'),
    ...(mode && { mode }),
  };
  return whenAllowed(request, name, async () => {
    if (!hooks.appVerify) return fail(t('ostrel.appControlUnsupported'));
    const result = await hooks.appVerify(name, options);
    return result ? verifyReport(name, result, t) : fail(t('ostrel.appControlNoDesktop', { name }));
  });
};
