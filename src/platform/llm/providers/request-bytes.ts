// A conversation goes out whole with every request, and grows by a few messages from one to the next. So the long texts
// of the last requests are kept as the bytes that they became.

import { isRecord } from '../../../common/json.ts';

/** Shorter texts are encoded faster than found. */
const SHORTEST_KEPT = 400;
/** Longer ones are pictures, which would push out all the rest. */
const LONGEST_KEPT = 500_000;
/** Up to twice this much is kept: what was used since the last change of generations, and in the one before. */
const GENERATION_BYTES = 2 * 1024 * 1024;

const texts = { young: new Map<string, Buffer>(), old: new Map<string, Buffer>(), youngBytes: 0 };
const constants = new WeakMap<object, Buffer>();

/** The value's JSON, as `JSON.stringify` writes it, in UTF-8. The value is plain data. */
export function jsonBytes(value: unknown): Buffer<ArrayBuffer> {
  const pieces: Buffer[] = [];
  let short = '';

  function put(kept: Buffer): void {
    pieces.push(Buffer.from(short), kept);
    short = '';
  }

  function write(node: unknown): void {
    if (typeof node === 'string' && node.length >= SHORTEST_KEPT) {
      put(textBytes(node));
    } else if (Array.isArray(node)) {
      short += '[';
      for (const [index, item] of node.entries()) {
        if (index > 0) short += ',';
        write(item);
      }
      short += ']';
    } else if (isRecord(node)) {
      const known = constants.get(node);
      if (known) return put(known);
      let separator = '{';
      for (const [name, member] of Object.entries(node)) {
        if (member === undefined) continue;
        short += `${separator}${JSON.stringify(name)}:`;
        separator = ',';
        write(member);
      }
      short += separator === '{' ? '{}' : '}';
    } else {
      short += JSON.stringify(node) ?? 'null';
    }
  }

  write(value);
  return Buffer.concat([...pieces, Buffer.from(short)]);
}

/** Makes the JSON of a record that never changes, for all the requests that will hold it. */
export function encodeOnce<T extends object>(record: T): T {
  constants.set(record, bytesToKeep(record));
  return record;
}

function textBytes(text: string): Buffer {
  const known = texts.young.get(text);
  if (known) return known;
  const bytes = texts.old.get(text) ?? bytesToKeep(text);
  if (text.length > LONGEST_KEPT) return bytes;
  texts.young.set(text, bytes);
  texts.youngBytes += bytes.length;
  if (texts.youngBytes > GENERATION_BYTES) {
    texts.old = texts.young;
    texts.young = new Map();
    texts.youngBytes = 0;
  }
  return bytes;
}

/** `Buffer.from` cuts short texts out of a pool, and each would keep all of its 64 KB. */
function bytesToKeep(value: object | string): Buffer {
  const json = JSON.stringify(value);
  const bytes = Buffer.allocUnsafeSlow(Buffer.byteLength(json));
  bytes.write(json);
  return bytes;
}
