import { randomBytes } from 'node:crypto';

export const OPCODES = { continuation: 0x0, text: 0x1, binary: 0x2, close: 0x8, ping: 0x9, pong: 0xa } as const;

/** Two fixed bytes, a 64-bit length and a masking key. */
export const MAX_HEADER_BYTES = 14;

export interface FrameHeader {
  fin: boolean;
  opcode: number;
  /** The masking key of a masked frame. */
  key: Buffer | undefined;
  /** Of the payload, as the peer declares it: not necessarily a safe integer. */
  length: number;
  headerBytes: number;
}

/** One final frame. Text is encoded straight into it. */
export function encodeFrame(opcode: number, payload: string | Uint8Array = '', mask = false): Buffer {
  const length = Buffer.byteLength(payload);
  const lengthBytes = length < 126 ? 0 : length < 0x10000 ? 2 : 8;
  const start = 2 + lengthBytes + (mask ? 4 : 0);
  const frame = Buffer.allocUnsafe(start + length);
  frame[0] = 0x80 | opcode;
  frame[1] = (mask ? 0x80 : 0) | (lengthBytes === 0 ? length : lengthBytes === 2 ? 126 : 127);
  if (lengthBytes === 2) frame.writeUInt16BE(length, 2);
  if (lengthBytes === 8) frame.writeBigUInt64BE(BigInt(length), 2);
  if (typeof payload === 'string') frame.write(payload, start);
  else frame.set(payload, start);
  if (mask) {
    const key = randomBytes(4);
    frame.set(key, start - 4);
    toggleMask(frame.subarray(start), key);
  }
  return frame;
}

/** The header at the start of `bytes`; nothing while it is incomplete. */
export function decodeHeader(bytes: Buffer): FrameHeader | undefined {
  if (bytes.length < 2) return undefined;
  const first = bytes.readUInt8(0);
  const second = bytes.readUInt8(1);
  const code = second & 0x7f;
  const keyAt = code === 127 ? 10 : code === 126 ? 4 : 2;
  const headerBytes = keyAt + (second & 0x80 ? 4 : 0);
  if (bytes.length < headerBytes) return undefined;
  return {
    fin: first >= 0x80,
    opcode: first & 0x0f,
    key: headerBytes > keyAt ? bytes.subarray(keyAt, headerBytes) : undefined,
    length: code === 127 ? Number(bytes.readBigUInt64BE(2)) : code === 126 ? bytes.readUInt16BE(2) : code,
    headerBytes,
  };
}

/** Masks or unmasks in place, four bytes at a time. */
export function toggleMask(payload: Buffer, key: Buffer): void {
  const view = new DataView(payload.buffer, payload.byteOffset, payload.length);
  const word = key.readInt32LE(0);
  const whole = payload.length - (payload.length % 4);
  for (let at = 0; at < whole; at += 4) view.setInt32(at, view.getInt32(at, true) ^ word, true);
  for (let at = whole; at < payload.length; at++) view.setUint8(at, view.getUint8(at) ^ key.readUInt8(at % 4));
}
