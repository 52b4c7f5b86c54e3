/*
 * Passes support requests to the desktop host and answers with its data or a translated error.
 * `support` turns down what may not go through, awaits the host and catches what it throws, so the
 * handler has an outcome to send in either case.
 */
import { errorCode } from '../../../common/errors.ts';
import { isOneOf } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { DesktopEvents } from '../../../common/protocol/payloads/desktop.ts';
import type { Connection } from '../bus/bus.ts';
import type { OpHandlers, OpRequest } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import { isLoopbackAddress } from '../http/access.ts';
import type { Slots } from '../sessions/slots.ts';

/**
 * Codes with a text of their own. `busy` becomes `desktopClient.busy`; a code not listed here, or
 * none, becomes `desktopClient.failed`.
 */
const SUPPORT_ERRORS = [
  'invalidImages',
  'invalidService',
  'busy',
  'invalidFeedback',
  'previewRequired',
  'notConfigured',
  'feedbackFailed',
  'unsupported',
  'notReady',
  'invalidAction',
] as const;

/** Feedback and updates, which the desktop host carries out. */
export function desktopOps({ bus, settings, desktopSupport }: Core, slots: Slots): OpHandlers {
  function failure(code: string | undefined) {
    return {
      ok: false,
      error: settings.t(`desktopClient.${isOneOf(SUPPORT_ERRORS, code) ? code : 'failed'}`),
    } as const;
  }

  async function support(
    conn: Connection,
    msg: OpRequest<'desktop_support'>,
  ): Promise<DesktopEvents['desktop_support']> {
    if (!desktopSupport || !isLoopbackAddress(conn.remoteAddress)) return failure('unsupported');
    // An install is held back while any session is at work.
    if (msg.action === 'install' && slots.table.values().some(({ busy }) => busy)) return failure('busy');
    try {
      // The `await` matters: without it a rejected promise would leave the `try` and miss the
      // `catch`.
      return { ok: true, data: await desktopSupport.handle(conn, msg) };
    } catch (error) {
      return failure(errorCode(error));
    }
  }

  return {
    async [WS_OPS.desktopSupport](conn, msg) {
      bus.reply(conn, msg, { e: 'desktop_support', ...(await support(conn, msg)) });
    },
  };
}
