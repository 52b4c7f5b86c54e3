import type { Socket } from 'node:net';
import { type Frame, FrameReader } from './frame-reader.ts';
import { encodeFrame, OPCODES } from './frames.ts';

const MAX_CONTROL_PAYLOAD = 125;

export interface ConnectionOptions {
  /** The largest message in bytes, summed over its fragments. */
  maxPayload?: number;
  /** 0 turns keep-alive pings off. */
  pingIntervalMs?: number;
  /** Ends the connection when nothing at all has arrived for so long. */
  silenceMs?: number;
  /** Clients mask what they send; servers do not. */
  maskOutgoing?: boolean;
}

/** An open WebSocket, on either side. */
export class WsConnection {
  readonly socket: Socket;
  onmessage: ((text: string) => void) | undefined;
  /** Without it, a binary message ends the connection. */
  onbinary: ((bytes: Buffer) => void) | undefined;
  /** Called exactly once, however the connection ends. */
  onclose: ((code: number, reason: string) => void) | undefined;

  readonly #reader = new FrameReader();
  readonly #maxPayload: number;
  readonly #maskOutgoing: boolean;
  readonly #pingTimer: NodeJS.Timeout | undefined;
  #silence: NodeJS.Timeout | undefined;
  /** The message whose fragments are arriving. */
  #message: { opcode: number; parts: Buffer[]; size: number } | undefined;
  #alive = true;
  #closed = false;

  constructor(socket: Socket, options: ConnectionOptions = {}) {
    const { maxPayload = 8 * 1024 * 1024, pingIntervalMs = 30_000, silenceMs = 0, maskOutgoing = false } = options;
    this.socket = socket;
    this.#maxPayload = maxPayload;
    this.#maskOutgoing = maskOutgoing;
    if (pingIntervalMs > 0) this.#pingTimer = setInterval(() => this.#keepAlive(), pingIntervalMs).unref();
    this.limitSilence(silenceMs);
    socket.setNoDelay(true);
    socket.on('data', (chunk: Buffer) => this.#receive(chunk));
    socket.on('end', () => this.#finish(1006, 'socket ended'));
    socket.on('error', () => this.#finish(1006, 'socket error'));
    socket.on('close', () => this.#finish(1006, 'socket closed'));
  }

  /** Answers false when the message could not be written. Nothing is queued. */
  send(message: string | Uint8Array): boolean {
    return this.#write(typeof message === 'string' ? OPCODES.text : OPCODES.binary, message);
  }

  /** Ends the connection when nothing at all arrives for so long from now on; 0 lifts the limit. */
  limitSilence(ms: number): void {
    clearTimeout(this.#silence);
    this.#silence =
      ms > 0 && !this.#closed ? setTimeout(() => this.close(1001, 'peer is silent'), ms).unref() : undefined;
  }

  /** Ends the connection without waiting for the peer's answer. The reason has to fit in 123 bytes. */
  close(code = 1000, reason = ''): void {
    this.#write(OPCODES.close, Buffer.concat([Uint8Array.of(code >> 8, code), Buffer.from(reason)]));
    this.#finish(code, reason);
  }

  #receive(chunk: Buffer): void {
    if (this.#closed) return;
    // Any byte is a sign of life: a large frame can take longer than the wait for an answer.
    this.#alive = true;
    this.#silence?.refresh();
    this.#reader.push(chunk);
    while (!this.#closed) {
      const header = this.#reader.peekHeader();
      if (!header) return;
      // Judged by the header, so that an oversized payload is never buffered.
      const held = header.opcode < OPCODES.close ? (this.#message?.size ?? 0) : 0;
      if (header.length > Number.MAX_SAFE_INTEGER) return this.close(1009, 'frame too large');
      if (held + header.length > this.#maxPayload) return this.close(1009, 'message too big');
      const frame = this.#reader.decodeFrame();
      if (!frame) return;
      this.#handle(frame);
    }
  }

  #handle(frame: Frame): void {
    const { opcode, payload } = frame;
    switch (opcode) {
      case OPCODES.text:
      case OPCODES.binary:
        if (this.#message) return this.close(1002, 'new message during fragmentation');
        this.#message = { opcode, parts: [], size: 0 };
        return this.#append(frame);
      case OPCODES.continuation:
        return this.#append(frame);
      case OPCODES.ping:
        return this.#writeOrFinish(OPCODES.pong, payload);
      case OPCODES.pong:
        return;
      case OPCODES.close:
        this.#write(OPCODES.close, payload.subarray(0, MAX_CONTROL_PAYLOAD));
        return this.#finish(payload.length >= 2 ? payload.readUInt16BE(0) : 1000, payload.subarray(2).toString());
      default:
        return this.close(1002, 'unsupported opcode');
    }
  }

  #append({ fin, payload }: Frame): void {
    const message = this.#message;
    if (!message) return this.close(1002, 'unexpected continuation');
    // Empty fragments count for nothing against the limit, so they must not take up room either.
    if (payload.length > 0) message.parts.push(payload);
    message.size += payload.length;
    if (!fin) return;
    this.#message = undefined;
    const isBinary = message.opcode === OPCODES.binary;
    if (isBinary && !this.onbinary) return this.close(1003, 'binary not supported');
    const whole = payload.length === message.size ? payload : Buffer.concat(message.parts);
    if (isBinary) this.onbinary?.(whole);
    else this.onmessage?.(whole.toString());
  }

  #keepAlive(): void {
    if (!this.#alive) return this.close(1001, 'ping timeout');
    this.#alive = false;
    this.#writeOrFinish(OPCODES.ping, '');
  }

  #write(opcode: number, payload: string | Uint8Array): boolean {
    if (this.#closed) return false;
    try {
      this.socket.write(encodeFrame(opcode, payload, this.#maskOutgoing));
      return true;
    } catch {
      // Reported by the answer: a dead peer must not break whoever was broadcasting to it.
      return false;
    }
  }

  #writeOrFinish(opcode: number, payload: string | Uint8Array): void {
    if (!this.#write(opcode, payload)) this.#finish(1006, 'write failed');
  }

  #finish(code: number, reason: string): void {
    if (this.#closed) return;
    this.#closed = true;
    clearInterval(this.#pingTimer);
    clearTimeout(this.#silence);
    this.socket.destroy();
    this.onclose?.(code, reason);
  }
}
