// Finds an archive's entries without judging them; each reader brings its own limits.
import { CENTRAL_HEADER, END_RECORD, LOCAL_HEADER } from '../../../common/zip-format.ts';

const MAX_COMMENT = 65_535;

export interface ZipDirectory {
  count: number;
  size: number;
  offset: number;
}

export interface ZipHeader {
  name: string;
  method: number;
  crc: number;
  packedSize: number;
  size: number;
  localOffset: number;
}

function holds(bytes: Buffer, at: number, record: { signature: number; size: number }): boolean {
  return at + record.size <= bytes.length && bytes.readUInt32LE(at) === record.signature;
}

/** The directory is announced within this many last bytes. */
export const MAX_TAIL = END_RECORD.size + MAX_COMMENT;

export function findDirectory(bytes: Buffer): ZipDirectory | undefined {
  const last = bytes.length - END_RECORD.size;
  for (let at = last; at >= Math.max(0, last - MAX_COMMENT); at--) {
    if (!holds(bytes, at, END_RECORD)) continue;
    return {
      count: bytes.readUInt16LE(at + 10),
      size: bytes.readUInt32LE(at + 12),
      offset: bytes.readUInt32LE(at + 16),
    };
  }
  return undefined;
}

/** The central headers in order, up to the first damaged one. */
export function readHeaders(bytes: Buffer, { count, offset }: ZipDirectory): ZipHeader[] {
  const headers: ZipHeader[] = [];
  for (let at = offset; headers.length < count && holds(bytes, at, CENTRAL_HEADER);) {
    const nameEnd = at + CENTRAL_HEADER.size + bytes.readUInt16LE(at + 28);
    headers.push({
      name: bytes.toString('utf8', at + CENTRAL_HEADER.size, nameEnd),
      method: bytes.readUInt16LE(at + 10),
      crc: bytes.readUInt32LE(at + 16),
      packedSize: bytes.readUInt32LE(at + 20),
      size: bytes.readUInt32LE(at + 24),
      localOffset: bytes.readUInt32LE(at + 42),
    });
    at = nameEnd + bytes.readUInt16LE(at + 30) + bytes.readUInt16LE(at + 32);
  }
  return headers;
}

/** An entry's bytes as stored, cut short where the archive ends; undefined when its local header is damaged. */
export function packedData(bytes: Buffer, { localOffset: at, packedSize }: ZipHeader): Buffer | undefined {
  if (!holds(bytes, at, LOCAL_HEADER)) return undefined;
  const start = at + LOCAL_HEADER.size + bytes.readUInt16LE(at + 26) + bytes.readUInt16LE(at + 28);
  return bytes.subarray(start, start + packedSize);
}
