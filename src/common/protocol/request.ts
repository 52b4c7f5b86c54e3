import { codedError } from '../errors.ts';
import { type Answer, type AnsweredOp, ANSWERS, type Progress } from './answers.ts';
import type { EventFrame, OpFrame, OpPayloads } from './frames.ts';

// How a request fails: the server said no, the user did, there is no connection, or it was silent for too long.
export const REFUSED = 'REFUSED';
export const DENIED = 'DENIED';
export const WS_DISCONNECTED = 'WS_DISCONNECTED';
export const WS_TIMEOUT = 'WS_TIMEOUT';

/** Takes one frame to the server and brings back the answer to it, whatever that is. */
export type Exchange = (
  frame: OpFrame,
  timeoutMs?: number,
  onProgress?: (progress: Progress) => void,
) => Promise<EventFrame>;

type Payload<Op extends AnsweredOp> = OpPayloads[Op] & { sid?: string };

export interface RequestOptions<Op extends AnsweredOp = AnsweredOp> {
  /** How long the server may be silent. */
  timeoutMs?: number;
  onProgress?: (progress: Progress<Op>) => void;
  /** What a refusal without a message of its own says. */
  fallback?: string;
}

type Arguments<Op extends AnsweredOp> =
  Record<never, never> extends Payload<Op>
    ? [payload?: Payload<Op>, options?: RequestOptions<Op>]
    : [payload: Payload<Op>, options?: RequestOptions<Op>];

/**
 * Asks the server for `op` and gives its answer. A refusal rejects with the server's message and the code `REFUSED`,
 * or with a code of its own where the server gives one.
 */
export type Request = <Op extends AnsweredOp>(op: Op, ...args: Arguments<Op>) => Promise<Answer<Op>>;

export function createRequest(exchange: Exchange): Request {
  return async function request<Op extends AnsweredOp>(op: Op, ...[payload, options = {}]: Arguments<Op>) {
    const { timeoutMs, onProgress, fallback } = options;
    const reply = await exchange({ ...payload, op } as OpFrame, timeoutMs, onProgress as (progress: Progress) => void);
    if (reply.e === ANSWERS[op]) return reply as Answer<Op>;
    throw refusal(reply, fallback);
  };
}

function refusal(reply: EventFrame, fallback = `unexpected answer "${reply.e}"`): Error {
  switch (reply.e) {
    case 'error':
      return codedError(REFUSED, reply.message || fallback);
    case 'asr_error':
      return codedError(reply.code ?? REFUSED, reply.error || fallback);
    case 'service_error':
      return codedError(reply.denied ? DENIED : REFUSED, reply.error || fallback);
    default:
      return codedError(REFUSED, fallback);
  }
}
