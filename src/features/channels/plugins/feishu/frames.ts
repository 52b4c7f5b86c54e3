// The protobuf message that the long connection exchanges.

/** What the platform fixes about a frame; `SeqID` and `LogID` are whole 64-bit numbers. */
export interface FeishuFrame {
  SeqID?: bigint;
  LogID?: bigint;
  service?: number;
  method?: number;
  headers?: readonly (readonly [key: string, value: string])[];
  payload?: Buffer;
}

const VARINT = 0;
const BYTES = 2;

/**
 * Seven bits go into each byte, lowest first, and the high bit says that another byte follows: 300
 * becomes 0xAC 0x02. The value must be whole and not negative; zero gives one zero byte.
 */
function varint(value: bigint | number): Buffer {
  const bytes: number[] = [];
  let rest = BigInt(value);
  for (; rest > 0x7fn; rest >>= 7n) bytes.push(Number(rest & 0x7fn) | 0x80);
  return Buffer.from([...bytes, Number(rest)]);
}

const numberField = (field: number, value: bigint | number) =>
  Buffer.concat([varint(field * 8 + VARINT), varint(value)]);

const bytesField = (field: number, value: Uint8Array) =>
  Buffer.concat([varint(field * 8 + BYTES), varint(value.length), value]);

/**
 * All four numbers are written even when they are zero, while a missing payload leaves field 8
 * out. An empty payload is still written, with length 0.
 */
export function encodeFrame({ SeqID = 0n, LogID = 0n, service = 0, method = 0, headers = [], payload }: FeishuFrame) {
  // A header is a small message of its own, with the key in field 1 and the value in field 2,
  // wrapped as one field 5.
  const header = ([key, value]: readonly [string, string]) =>
    Buffer.concat([bytesField(1, Buffer.from(key)), bytesField(2, Buffer.from(value))]);
  return Buffer.concat([
    ...[SeqID, LogID, service, method].map((value, index) => numberField(index + 1, value)),
    ...headers.map((pair) => bytesField(5, header(pair))),
    ...(payload ? [bytesField(8, payload)] : []),
  ]);
}

/** The fields in their order. What is cut short counts as far as it goes. */
function* scan(bytes: Buffer): Generator<[field: number, value: bigint | Buffer]> {
  let at = 0;
  function readVarint(): bigint {
    let value = 0n;
    for (let shift = 0n; at < bytes.length; shift += 7n) {
      const byte = bytes.readUInt8(at++);
      // Bits from 64 up are dropped, but their bytes are still read, so that `at` ends behind the
      // number.
      if (shift < 64n) value |= BigInt(byte & 0x7f) << shift;
      if (byte < 0x80) break;
    }
    return BigInt.asUintN(64, value);
  }
  while (at < bytes.length) {
    const key = Number(readVarint());
    const wireType = key % 8;
    const field = Math.floor(key / 8);
    if (wireType === VARINT) yield [field, readVarint()];
    else if (wireType === BYTES) {
      // The length is read before `at` is added, and reading it moves `at` to the first byte of
      // the value. With the operands swapped, the end would fall short.
      const end = Math.min(bytes.length, Number(readVarint()) + at);
      yield [field, bytes.subarray(at, end)];
      at = end;
    } else throw new Error(`pb: unsupported wire type ${wireType}`);
  }
}

export function decodeFrame(bytes: Buffer): Required<Omit<FeishuFrame, 'payload'>> & Pick<FeishuFrame, 'payload'> {
  const numbers = new Map<number, bigint>();
  const headers: [string, string][] = [];
  let payload: Buffer | undefined;
  for (const [field, value] of scan(bytes)) {
    // A number or payload that comes twice keeps its last value, while repeated headers add up in
    // order.
    if (typeof value === 'bigint') numbers.set(field, value);
    else if (field === 8) payload = Buffer.from(value);
    else if (field === 5) {
      const parts = new Map([...scan(value)].map(([part, text]) => [part, text.toString()]));
      headers.push([parts.get(1) ?? '', parts.get(2) ?? '']);
    }
  }
  const number = (field: number) => numbers.get(field) ?? 0n;
  return {
    SeqID: number(1),
    LogID: number(2),
    service: Number(number(3)),
    method: Number(number(4)),
    headers,
    payload,
  };
}
