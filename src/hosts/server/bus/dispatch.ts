import { errorMessage } from '../../../common/errors.ts';
import { asRecord, asText, isOneOf, parseJson } from '../../../common/json.ts';
import type { OpName, OpPayloads } from '../../../common/protocol/frames.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Core } from '../core.ts';
import type { Connection, RequestId } from './bus.ts';

/** An op as it arrived. The envelope has been checked (`sid` is empty when absent); the payload's fields have not. */
export type OpRequest<Name extends OpName> = { op?: Name; sid: string; reqId?: RequestId } & {
  [Field in keyof OpPayloads[Name] as Exclude<Field, 'op' | 'sid' | 'reqId'>]?: unknown;
};

type OpHandler<Name extends OpName> = (conn: Connection, msg: OpRequest<Name>) => unknown;

/** A share of the op table. Whatever a handler throws is answered as an error with the request's `sid` and `reqId`. */
export type OpHandlers = { [Name in OpName]?: OpHandler<Name> };

/** The "no" of an op: it is answered like a failure, but not logged as one. */
export class Refusal extends Error {}

/** What an app that is being verified may do without anybody's yes. */
const VERIFIER_OPS = ['ping', WS_OPS.apps, WS_OPS.sessionNew, WS_OPS.invoke];
const VERIFIER_SERVICE_OPS = [WS_OPS.serviceOpen, WS_OPS.serviceSend, WS_OPS.serviceCtrl, WS_OPS.serviceClose];
/** The same, in the sessions that it began itself. */
const VERIFIER_SESSION_OPS = [
  WS_OPS.chat,
  WS_OPS.interrupt,
  WS_OPS.sessionDetach,
  WS_OPS.sessionHistory,
  WS_OPS.sessionInfo,
];

function mayVerifierAsk({ watched }: Connection, op: string, sid: string): boolean {
  return (
    isOneOf([...VERIFIER_OPS, ...VERIFIER_SERVICE_OPS], op) || (watched.has(sid) && isOneOf(VERIFIER_SESSION_OPS, op))
  );
}

export type HandleOp = (conn: Connection, raw: string) => Promise<void>;

const SIGNED_OUT_OPS = [
  WS_OPS.llmSetup,
  WS_OPS.llmSetupBrowserStart,
  WS_OPS.llmSetupBrowserCancel,
  WS_OPS.setLanguage,
  WS_OPS.desktopSupport,
  'ping',
];

/** Gives the function that runs one message of a connection. It never fails. */
export function createDispatcher({ bus, settings, logger, desktopSupport }: Core, ops: OpHandlers): HandleOp {
  const { t } = settings;
  const handlers = new Map<string, (conn: Connection, msg: OpRequest<never>) => unknown>(Object.entries(ops));

  function gate(op: string): string | undefined {
    if (op !== WS_OPS.desktopSupport && desktopSupport?.status().update.phase === 'installing') {
      return t('desktopClient.busy');
    }
    return settings.signedOut && !isOneOf(SIGNED_OUT_OPS, op) ? t('web.desktopLoginRequired') : undefined;
  }

  return async function handleOp(conn, raw) {
    const parsed = parseJson(raw);
    if (parsed === undefined) return bus.sendError(conn, undefined, t('web.badMessage'));

    const frame = asRecord(parsed);
    const op = asText(frame.op);
    const sid = asText(frame.sid);
    const reqId = typeof frame.reqId === 'string' || typeof frame.reqId === 'number' ? frame.reqId : undefined;
    try {
      const closed = gate(op);
      if (closed) return bus.sendError(conn, undefined, closed, reqId);
      if (conn.isVerifier && !mayVerifierAsk(conn, op, sid)) throw new Refusal(t('web.verifierOnly'));
      const handler = handlers.get(op);
      if (!handler) throw new Refusal(t('web.unknownOp', { op }));
      await handler(conn, { ...frame, sid, reqId });
    } catch (error) {
      if (!(error instanceof Refusal)) logger.error(EVENTS.tool.error, { name: 'web', error: errorMessage(error) });
      bus.sendError(conn, sid, errorMessage(error), reqId);
    }
  };
}
