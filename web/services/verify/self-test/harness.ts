import type { AppVerifyResult, SelfTestCase } from '../../../../src/common/app-verify.ts';
import { codedError, errorCode } from '../../../../src/common/errors.ts';
import { appDirHint, normalizeAppError } from '../../../core/apps/app-error.ts';
import type { LoadedApp } from '../../../core/apps/loader.ts';
import { appIsSubmittable } from '../../../core/apps/ownership.ts';
import { t } from '../../../core/i18n/translate.ts';
import type { AppError, WindowRecord } from '../../../core/records/window.ts';
import { findApp } from '../../../core/store.ts';
import { createSelfTestAssert, type SelfTestAssert } from './assert.ts';
import { createSubstitutes, type SelfTestMock } from './substitutes.ts';

const SELFTEST_TIMEOUT_MS = 5000;
const FAILED = { ok: false, phase: 'selftest' } as const;
const NOT_RUN = { ...FAILED, selfTest: { ran: false, passed: false } };

/** A self-test passes by completing, and fails by throwing. */
export interface SelfTestContext<Os> {
  /** The very object that the app was mounted with; `ask`, `invoke` and `storage` are stand-ins meanwhile. */
  os: Os;
  assert: SelfTestAssert;
  mock: SelfTestMock;
}

declare module '../../../core/records/window.ts' {
  interface WindowRecord {
    /** The `os` of a self-test that timed out and may still be running. It keeps its stand-ins, also once unmounted. */
    runawayOs?: WindowRecord['appOs'];
  }
}

/** Runs the module's self-test in the mounted window. Never rejects. A window left with `runawayOs` has to be closed. */
export async function runAppSelfTest(win: WindowRecord, module: LoadedApp): Promise<AppVerifyResult> {
  const { selfTest } = module;
  if (typeof selfTest !== 'function') return withoutSelfTest(win);
  const os = win.appOs;
  if (!os) return { ...NOT_RUN, message: t('appSelfTestNoOs') };

  const cases: SelfTestCase[] = [];
  const began = performance.now();
  // A copy of the cases, since a self-test that is still running goes on adding to them.
  const summary = (passed: boolean) => ({
    ran: true,
    passed,
    ms: Math.round(performance.now() - began),
    cases: [...cases],
  });
  const real = { ask: os.ask, invoke: os.invoke, storage: os.storage };
  const { mock, members } = createSubstitutes();
  // In place, so that every reference that the app holds sees the stand-ins.
  Object.assign(os, members);

  const limit = Promise.withResolvers<never>();
  const timer = setTimeout(() => {
    win.runawayOs = os;
    limit.reject(codedError('SELFTEST_TIMEOUT', t('appSelfTestTimeout')));
  }, SELFTEST_TIMEOUT_MS);
  try {
    await Promise.race([selfTest.call(module, { os, assert: createSelfTestAssert(cases), mock }), limit.promise]);
    if (cases.length === 0) cases.push({ name: 'selfTest', ok: true });
    return { ok: true, selfTest: summary(true) };
  } catch (thrown) {
    const error = normalizeAppError(thrown);
    const prompt = buildSelfTestFailPrompt(win, error, cases);
    return { ...FAILED, code: errorCode(thrown) || 'ASSERT', ...error, selfTest: summary(false), prompt };
  } finally {
    clearTimeout(timer);
    if (!win.runawayOs) Object.assign(os, real);
  }
}

/** Only an app that could go to the market has to have one. */
function withoutSelfTest({ appId, title }: WindowRecord): AppVerifyResult {
  if (!appIsSubmittable(findApp(appId))) return { ok: true, selfTest: { ran: false, skipped: true } };
  const prompt = t('appSelfTestMissingIntro', { appId, title: title || appId });
  return { ...NOT_RUN, code: 'SELFTEST_MISSING', message: t('appSelfTestMissing'), prompt };
}

function buildSelfTestFailPrompt(
  { appId, title }: WindowRecord,
  { message, stack }: Pick<AppError, 'message' | 'stack'>,
  cases: readonly SelfTestCase[],
): string {
  const trace = stack.trim();
  const failures = cases.filter(({ ok }) => !ok).map((failed) => `- ${failed.name}: ${failed.message || 'failed'}`);
  const paragraphs = [
    [t('appSelfTestFailIntro', { appId, title: title || appId })],
    [t('appSelfTestFailSection'), message],
    trace && trace !== message ? ['```', trace, '```'] : [],
    failures.length > 0 ? ['cases:', ...failures] : [],
    [appDirHint(appId)],
  ];
  return paragraphs.flatMap((lines) => (lines.length > 0 ? lines.join('\n') : [])).join('\n\n');
}
