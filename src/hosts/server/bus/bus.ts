import type { Reply } from '../../../common/protocol/answers.ts';
import type { EventFrame, OpName } from '../../../common/protocol/frames.ts';
import type { ServerNotice } from '../../../common/protocol/payloads/system.ts';
import { clip } from '../../../common/shorten.ts';
import { nowIso } from '../../../common/time.ts';

const NOTIFY_BODY_MAX = 8000;
const NOTICE_FIELDS = ['sid', 'taskId', 'category', 'priority', 'channel', 'source'] as const;

/** One shell client. A host can supply its own, to drive ops without a network. */
export interface Connection {
  readonly id: string;
  /** The peer's address; absent without a network. */
  readonly remoteAddress?: string;
  /** It is the page that verifies apps: nobody is there to be told or asked anything. */
  readonly isVerifier?: boolean;
  /** The sessions it watches. Only the slot table changes this. */
  readonly watched: Set<string>;
  readonly closed: boolean;
  /** A closed connection drops the text. */
  send(text: string): void;
  close(code: number, reason: string): void;
}

export type RequestId = string | number;

export type NoticeMeta = Pick<ServerNotice & { sid?: string }, (typeof NOTICE_FIELDS)[number]>;

/** The open connections, and the ways of telling them something. */
export interface Bus {
  readonly conns: ReadonlySet<Connection>;
  send(conn: Connection, event: EventFrame): void;
  /** Sends the event with the request's `reqId`, when it has one. */
  reply<Op extends OpName>(conn: Connection, request: { op?: Op; reqId?: RequestId }, event: Reply<Op>): void;
  /** An empty `sid` is left out. */
  sendError(conn: Connection, sid: string | undefined, message: string, reqId?: RequestId): void;
  broadcastAll(event: EventFrame): void;
  /** To the watchers of a slot, with its `sid`. */
  broadcastSlot(slot: { sid: string; clients: Iterable<Connection> }, event: EventFrame): void;
  notifyAll(title: string, body?: string, type?: string, meta?: NoticeMeta): void;
  connect(conn: Connection): void;
  disconnect(conn: Connection): void;
  /** For whatever holds something on behalf of a connection. */
  onDisconnect(listener: (conn: Connection) => void): void;
}

/** Agent output as the body of a notification; empty when it is blank. */
export function notifyBody(text: string): string {
  const body = text.trim();
  return body.length > NOTIFY_BODY_MAX ? clip(body, NOTIFY_BODY_MAX - 1) : body;
}

export function createBus(): Bus {
  const conns = new Set<Connection>();
  const disconnectListeners: ((conn: Connection) => void)[] = [];

  function deliver(receivers: Iterable<Connection>, frame: object): void {
    let text: string | undefined;
    for (const conn of receivers) conn.send((text ??= JSON.stringify(frame)));
  }

  const people = () => conns.values().filter(({ isVerifier }) => !isVerifier);

  return {
    conns,
    send: (conn, event) => deliver([conn], event),
    reply: (conn, { reqId }, event) => deliver([conn], { ...event, reqId }),
    sendError: (conn, sid, message, reqId) => deliver([conn], { e: 'error', sid: sid || undefined, message, reqId }),
    broadcastAll: (event) => deliver(event.e === 'apps' || event.e === 'state' ? conns : people(), event),
    broadcastSlot: ({ sid, clients }, event) => deliver(clients, { ...event, sid }),
    notifyAll(title, body = '', type = 'info', meta = {}) {
      const given = NOTICE_FIELDS.filter((field) => meta[field]).map((field) => [field, meta[field]]);
      deliver(people(), { e: 'notify', title, body, type, time: nowIso(), ...Object.fromEntries(given) });
    },
    connect: (conn) => void conns.add(conn),
    disconnect(conn) {
      conns.delete(conn);
      for (const listener of disconnectListeners) listener(conn);
    },
    onDisconnect: (listener) => void disconnectListeners.push(listener),
  };
}
