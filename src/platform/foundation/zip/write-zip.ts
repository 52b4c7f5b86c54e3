/*
 * Packs paths and contents into one zip archive held in memory. The entries are gone through once,
 * filling two lists side by side: local headers with their data, and the central headers that will
 * follow them. A running offset ties each central header to its local one. The fields that both
 * headers share are built once per entry and copied into each, so the two cannot disagree.
 */
import { crc32, deflateRawSync } from 'node:zlib';
import {
  CENTRAL_HEADER,
  DEFLATED,
  dosDateTime,
  END_RECORD,
  LOCAL_HEADER,
  STORED,
  ZIP_MAX_FILES,
} from '../../../common/zip-format.ts';

const VERSION = 20;
const UTF8_NAMES = 0x0800;

/** The 26 bytes that an entry's local and central headers have in common. */
function sharedFields(name: Buffer, bytes: Uint8Array, packed: Uint8Array, stamp: { time: number; date: number }) {
  const fields = Buffer.alloc(26);
  fields.writeUInt16LE(VERSION, 0);
  fields.writeUInt16LE(UTF8_NAMES, 2);
  // Identity decides, not length: `writeZip` passes the very same array twice when it stores an
  // entry. A copy of the content would be marked as deflated and fail to unpack.
  fields.writeUInt16LE(packed === bytes ? STORED : DEFLATED, 4);
  fields.writeUInt16LE(stamp.time, 6);
  fields.writeUInt16LE(stamp.date, 8);
  fields.writeUInt32LE(crc32(bytes), 10);
  fields.writeUInt32LE(packed.length, 14);
  fields.writeUInt32LE(bytes.length, 18);
  fields.writeUInt16LE(name.length, 22);
  return fields;
}

function blankRecord({ signature, size }: { signature: number; size: number }): Buffer {
  const record = Buffer.alloc(size);
  record.writeUInt32LE(signature);
  return record;
}

/** A whole archive in memory, without Zip64: a size that does not fit fails. Paths are the caller's to check. */
export function writeZip(entries: readonly { path: string; data: Uint8Array | string }[]): Buffer {
  if (entries.length > ZIP_MAX_FILES) throw new Error(`zip: too many entries (${entries.length})`);
  const stamp = dosDateTime(new Date());
  const body: Uint8Array[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { path, data } of entries) {
    const name = Buffer.from(path);
    const bytes = typeof data === 'string' ? Buffer.from(data) : data;
    const deflated = deflateRawSync(bytes);
    // A tie goes to storing. Empty content deflates to 2 bytes, and as 2 < 0 is false it is
    // stored.
    const packed = deflated.length < bytes.length ? deflated : bytes;
    const fields = sharedFields(name, bytes, packed, stamp);

    const local = blankRecord(LOCAL_HEADER);
    // The same 26 bytes sit at 4 here and at 6 in the central header, which has one more version
    // field in front.
    fields.copy(local, 4);
    body.push(local, name, packed);

    const central = blankRecord(CENTRAL_HEADER);
    central.writeUInt16LE(VERSION, 4);
    fields.copy(central, 6);
    // Has to be written before `offset` is raised, as it points to the start of this entry's local
    // header.
    central.writeUInt32LE(offset, 42);
    directory.push(central, name);
    offset += local.length + name.length + packed.length;
  }

  const listing = Buffer.concat(directory);
  const end = blankRecord(END_RECORD);
  end.writeUInt16LE(entries.length, 8);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(listing.length, 12);
  // By now `offset` is the length of all local parts together, which is where the directory
  // begins.
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...body, listing, end]);
}
