import { once } from 'node:events';
import { type ClientOptions, WebSocket } from 'ws';
import type { EventFrame, EventName, OpName } from '../../src/common/protocol/frames.ts';
import { whenDone } from './lifetime.ts';

const WAIT_MS = 60_000;

/** A shell's connection to the bus, on an independent WebSocket implementation. It is closed when the test ends. */
export async function connectSocket(url: string, options?: ClientOptions) {
  const ws = new WebSocket(url, options);
  /** Everything received, in order. */
  const frames: EventFrame[] = [];
  const taken = new WeakSet<EventFrame>();
  const waiting = new Set<() => void>();
  let requests = 0;

  ws.on('message', (data: Buffer) => {
    frames.push(JSON.parse(data.toString()) as EventFrame);
    for (const look of waiting) look();
  });
  const closed = new Promise<number>((resolve) => ws.on('close', resolve));
  await once(ws, 'open');
  whenDone(() => ws.terminate());

  function take(what: string, test: (frame: EventFrame) => boolean): Promise<EventFrame> {
    const { promise, resolve, reject } = Promise.withResolvers<EventFrame>();
    const late = new Error(`No ${what} came`);
    const timer = setTimeout(() => {
      late.message += `; the last frames were: ${frames
        .slice(-12)
        .map(({ e }) => e)
        .join(', ')}`;
      reject(late);
    }, WAIT_MS).unref();
    let position = 0;
    function look(): void {
      for (let frame; (frame = frames[position]); position++) {
        if (taken.has(frame) || !test(frame)) continue;
        taken.add(frame);
        waiting.delete(look);
        clearTimeout(timer);
        return resolve(frame);
      }
    }
    waiting.add(look);
    look();
    return promise;
  }

  const send = (op: OpName | (string & {}), fields: object = {}) => ws.send(JSON.stringify({ op, ...fields }));

  /** Sends an op with a fresh `reqId`, and gives the frame that answers it, which may be an error. */
  function request(op: OpName | (string & {}), fields: object = {}): Promise<EventFrame> {
    const reqId = `r${++requests}`;
    send(op, { ...fields, reqId });
    return take(
      `answer to ${op}`,
      (frame) => frame.reqId === reqId && frame.e !== 'invoke_delta' && frame.e !== 'market_progress',
    );
  }

  return {
    ws,
    frames,
    /** Gives the close code. */
    closed,
    send,
    request,

    /** As `request`, but fails unless the answer is the event `e`. */
    async ask<Name extends EventName>(op: OpName, fields: object, e: Name): Promise<EventFrame<Name>> {
      const answer = await request(op, fields);
      if (answer.e !== e) throw new Error(`${op} was answered with ${JSON.stringify(answer)}`);
      return answer as EventFrame<Name>;
    },

    /** The first such event, past or future, that no earlier call has given. */
    next: <Name extends EventName>(e: Name, test: (frame: EventFrame<Name>) => unknown = () => true) =>
      take(e, (frame) => frame.e === e && Boolean(test(frame as EventFrame<Name>))) as Promise<EventFrame<Name>>,

    /** Every such event so far. */
    all: <Name extends EventName>(e: Name) => frames.filter((frame) => frame.e === e) as EventFrame<Name>[],

    /** Completes when the server has taken up everything sent so far, and all it had sent by then has arrived. */
    sync: () => request('task_list').then(() => {}),
  };
}

export type TestSocket = Awaited<ReturnType<typeof connectSocket>>;
