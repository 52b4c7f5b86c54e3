/*
 * Sends a verification request to the pages that watch a session and gives the caller the reply as
 * a record of known shape. The request id ties the two halves together: the broadcast carries it
 * out, and the operation that receives a result uses it to find the waiting call. What a page
 * sends is read field by field before it is passed on.
 */
import { genId } from '../../../common/ids.ts';
import { asList, asNumber, asText, isRecord, type JsonObject } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import { createQuestions } from '../bus/questions.ts';
import type { Core } from '../core.ts';
import type { SessionSlot } from '../sessions/slot.ts';
import type { VerifyRequest } from './cdp-verifier.ts';

/** Well above the page's own 8 s for the mount and 5 s for the self-test; a screenshot has to be uploaded as well. */
const APP_VERIFY_TIMEOUT_MS = 30_000;
const APP_VERIFY_SHOT_TIMEOUT_MS = 45_000;
const MAX_LISTED = 20;

/** Verifies apps in the user's own shell: every page that watches the session is asked, and the first answer counts. */
export function createDesktopChannel(core: Core) {
  const { bus, lifetime } = core;
  const appVerifyWaiters = createQuestions<JsonObject | null>(core, null);

  /** Null when no page watches the session. */
  async function requestAppVerifyDesktop(slot: SessionSlot | undefined, app: string, request: VerifyRequest) {
    // Null also while the server is closing. A caller must tell it from a failed result, since
    // here no page was asked.
    if (!slot?.clients.size || lifetime.closing) return null;
    const reqId = genId('verify');
    const timeoutMs = request.shot ? APP_VERIFY_SHOT_TIMEOUT_MS : APP_VERIFY_TIMEOUT_MS;
    // Waits before the broadcast, so that even the quickest answer finds its question.
    const answered = appVerifyWaiters.awaitAnswer(reqId, { timeoutMs, late: { ok: false, code: 'VERIFY_TIMEOUT' } });
    bus.broadcastSlot(slot, { e: 'app_verify', reqId, app, ...request });
    return answered;
  }

  const ops: OpHandlers = {
    [WS_OPS.appVerifyResult]: (_conn, frame) => appVerifyWaiters.answer(asText(frame.reqId), readResult(frame)),
  };
  return { requestAppVerifyDesktop, ops };
}

/**
 * The app passes only when ok is exactly true, so 1 or 'true' reads as a failure. Optional parts
 * are left out when empty or of the wrong kind, and lists are cut: of 25 warnings the first 20
 * stay.
 */
function readResult(frame: JsonObject): JsonObject {
  const { code, selfTest, network, screenshot } = frame;
  const warnings = asList(frame.warnings).slice(0, MAX_LISTED);
  const lines = asList(frame.console).slice(0, MAX_LISTED);
  return {
    ok: frame.ok === true,
    phase: asText(frame.phase),
    message: asText(frame.message),
    stack: asText(frame.stack),
    prompt: asText(frame.prompt),
    render: isRecord(frame.render) ? frame.render : null,
    ...(asText(code) && { code: asText(code) }),
    ...(isRecord(selfTest) && { selfTest }),
    ...(warnings.length > 0 && { warnings }),
    ...(lines.length > 0 && { console: lines }),
    ...(isRecord(network) && { network }),
    ...(isRecord(screenshot) && { screenshot: readScreenshot(screenshot) }),
  };
}

/**
 * A page that names no method is taken to have used snapdom.
 */
function readScreenshot({ path, width, height, bytes, mime, via }: JsonObject): JsonObject {
  return {
    path: asText(path),
    width: asNumber(width),
    height: asNumber(height),
    bytes: asNumber(bytes),
    mime: asText(mime),
    via: asText(via) || 'snapdom',
  };
}
