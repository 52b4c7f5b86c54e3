/*
 * Runs a prompt through `os.ask` and gathers what the turn yields from the events on the way. An
 * ask that settles in time is passed on as it is, and so is any error but the time-out. After a
 * time-out, `endOfTurn` watches the session with the same event handler, so both phases fill one
 * `turn`, from which the result is put together.
 */
import { hasErrorCode } from '../../src/common/errors.ts';
import { asRecord, asText } from '../../src/common/json.ts';
import type { EventFrame } from '../../src/common/protocol/frames.ts';
import type { TurnEndPayload } from '../../src/common/protocol/payloads/turn.ts';
import { ASK_TIMEOUT } from '../services/agent/ask-error.ts';
import type { AskOptions, AskResult } from '../services/agent/ask.ts';
import { emptyYield, gather } from '../services/agent/turn-yield.ts';
import type { Os } from '../shell/api/app-api.ts';

/** `os.ask` for turns that may outlast its patience: after its time-out, the turn is followed to its end. */
export async function askToEnd(
  os: Pick<Os, 'ask' | 'watchSession'>,
  prompt: string,
  options: AskOptions = {},
): Promise<AskResult> {
  let turn = emptyYield();
  const onEvent = (event: EventFrame) => {
    // Has to come before `gather`, so that the start of a turn drops what an earlier one left.
    if (event.e === 'turn_start') turn = emptyYield();
    gather(turn, event);
    return options.onEvent?.(event);
  };
  try {
    return await os.ask(prompt, { ...options, onEvent });
  } catch (error) {
    const { sid, reqId } = asRecord(error);
    if (!hasErrorCode(error, ASK_TIMEOUT)) throw error;
    const { text, aborted, error: failure, maxIterations } = await endOfTurn(os, asText(sid), asText(reqId), onEvent);
    // A failure is thrown only when there is no text at all; beside a partial text it is returned
    // in `error`.
    if (failure && !text && !turn.text) throw new Error(failure, { cause: error });
    const { files, tools } = turn;
    return { sid: asText(sid), text: text || turn.text, aborted, files, tools, error: failure, maxIterations };
  }
}

function endOfTurn(
  { watchSession }: Pick<Os, 'watchSession'>,
  sid: string,
  reqId: string,
  onEvent: (event: EventFrame) => unknown,
): Promise<TurnEndPayload> {
  const { promise, resolve } = Promise.withResolvers<TurnEndPayload>();
  const stop = watchSession(sid, (event) => {
    onEvent(event);
    if (event.e === 'turn_end') resolve(event);
    // The turn may have ended before the watch began, or while the connection was lost.
    if (event.e !== 'session' || event.busy) return;
    const missed = { text: '', error: '', aborted: false, maxIterations: false };
    // When the last finished request is another one, the empty text makes the caller fall back on
    // what it gathered. A second `resolve` does nothing.
    resolve(event.lastChatDone?.reqId === reqId ? event.lastChatDone : missed);
  });
  return promise.finally(stop);
}
