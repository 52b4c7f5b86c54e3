/**
 * A binary workbook is a stream of records: a number that says the kind, a length and the data. Those that are longer than
 * one may be go on in further records.
 */

export interface XlsRecord {
  readonly id: number;
  readonly data: DataView;
  /** How it goes on. */
  readonly more: readonly DataView[];
}

export const BEGIN_STREAM = 0x0809;
export const END_STREAM = 0x000a;
const CONTINUED = 0x003c;

const viewOf = (bytes: Uint8Array, start: number, end: number): DataView =>
  new DataView(bytes.buffer, bytes.byteOffset + start, Math.max(0, end - start));

/** The records from a place on, as far as the file goes. */
export function* recordsFrom(stream: Uint8Array, start = 0): Generator<XlsRecord> {
  const view = viewOf(stream, 0, stream.length);
  const end = stream.length - 4;
  const next = (at: number) => at + 4 + view.getUint16(at + 2, true);
  for (let at = start; at <= end;) {
    const id = view.getUint16(at, true);
    const data = viewOf(stream, at + 4, Math.min(next(at), stream.length));
    const more: DataView[] = [];
    at = next(at);
    while (at <= end && view.getUint16(at, true) === CONTINUED) {
      more.push(viewOf(stream, at + 4, Math.min(next(at), stream.length)));
      at = next(at);
    }
    yield { id, data, more };
  }
}

/** All data of a record as one. */
export function wholeOf({ data, more }: XlsRecord): DataView {
  if (more.length === 0) return data;
  const parts = [data, ...more].map((view) => new Uint8Array(view.buffer, view.byteOffset, view.byteLength));
  const whole = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return new DataView(whole.buffer);
}

export const u16 = (data: DataView, at: number): number => (at + 2 <= data.byteLength ? data.getUint16(at, true) : 0);
export const u32 = (data: DataView, at: number): number => (at + 4 <= data.byteLength ? data.getUint32(at, true) : 0);
export const u8 = (data: DataView, at: number): number => (at < data.byteLength ? data.getUint8(at) : 0);
export const f64 = (data: DataView, at: number): number => (at + 8 <= data.byteLength ? data.getFloat64(at, true) : 0);

/** `length` characters, of one byte each where the first bit of `flags` is off. */
export function charsAt(data: DataView, at: number, length: number, flags: number): string {
  const size = flags & 1 ? length * 2 : length;
  const bytes = new Uint8Array(data.buffer, data.byteOffset + at, Math.max(0, Math.min(size, data.byteLength - at)));
  // A single byte is the first half of the character's number.
  return flags & 1 ? new TextDecoder('utf-16le').decode(bytes) : String.fromCharCode(...bytes);
}

/** A text with its length in two bytes before it, or in one. */
export function textAt(data: DataView, at: number, lengthBytes: 1 | 2 = 2): string {
  const length = lengthBytes === 2 ? u16(data, at) : u8(data, at);
  return charsAt(data, at + lengthBytes + 1, length, u8(data, at + lengthBytes));
}
