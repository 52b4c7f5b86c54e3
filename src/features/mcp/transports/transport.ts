import type { JsonObject } from '../../../common/json.ts';

/** One way of exchanging JSON-RPC messages with a server. */
export interface Transport {
  open(): void | Promise<void>;
  /** A failure concerns this message only. */
  send(message: JsonObject): Promise<void>;
  /** Drops the connection. From here on the transport reports nothing. */
  abort(): void;
  /** Tells the server that the session is over, without waiting. */
  endSession?(): void;
  readonly pid?: number;
}

/** What a transport knows of its client. */
export interface TransportOwner {
  timeoutMs: number;
  protocolVersion(): string;
  handleMessage(message: unknown): void;
  /** The connection as a whole has broken. */
  fail(message: string): void;
}
