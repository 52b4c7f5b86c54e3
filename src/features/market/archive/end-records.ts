/*
 * Finds the central directory of a ZIP file by working backwards from its end. locateDirectory
 * reads the tail, finds the end record in it and, if a field there is at its maximum, follows the
 * Zip64 locator to the wider record. The bounds are returned only if the directory ends exactly
 * where those records begin. Reads go through an exactReader, which the caller creates and can go
 * on using for the headers.
 */
import type { FileHandle } from 'node:fs/promises';
import { isWholeNumber } from '../../../common/numbers.ts';
import { CENTRAL_HEADER, END_RECORD } from '../../../common/zip-format.ts';
import { readRange } from './chunks.ts';
import {
  CENTRAL_DIRECTORY_MAX_BYTES,
  ZIP64_END_RECORD,
  ZIP64_LOCATOR,
  ZIP_MAX_16,
  ZIP_MAX_32,
  zipError,
} from './format.ts';

/** The end record with the longest comment. */
const ZIP_TAIL_MAX = END_RECORD.size + ZIP_MAX_16;
const READ_AHEAD_BYTES = 32 * 1024;

export type ReadExact = (position: number, length: number, label: string) => Promise<Buffer>;

/**
 * Size and offset are in bytes, the offset from the start of the file.
 */
export interface DirectoryBounds {
  count: number;
  size: number;
  offset: number;
}

export const multiDisk = () => zipError('multi-disk archives are forbidden');

/** It reads ahead, as the headers of small entries lie close together. `label` names the record in a failure. */
export function exactReader(handle: FileHandle): ReadExact {
  // Replaced as a whole and not overwritten, so slices handed out earlier keep their content after
  // later reads.
  let window: Buffer = Buffer.alloc(0);
  let start = 0;
  return async function readExact(position, length, label) {
    if (!isWholeNumber(position) || !isWholeNumber(length)) throw zipError(`invalid ${label} range`);
    if (position < start || position + length > start + window.length) {
      // Near the end of the file the window may come back shorter than asked for. That is a
      // failure only if it doesn't cover the requested length.
      window = await readRange(handle, position, Math.max(length, READ_AHEAD_BYTES));
      start = position;
      if (window.length < length) throw zipError(`truncated ${label}`);
    }
    return window.subarray(position - start, position - start + length);
  };
}

export function readSafeInteger(bytes: Buffer, offset: number, label: string): number {
  const value = bytes.readBigUInt64LE(offset);
  // Above 2^53 - 1 a number could no longer hold each integer exactly, and offsets would shift
  // unnoticed.
  if (value > Number.MAX_SAFE_INTEGER) throw zipError(`${label} exceeds safe integer range`);
  return Number(value);
}

/** The record whose comment ends exactly with the file. */
function findEndRecord(tail: Buffer): number {
  // The comment length stands at offset 20. In a tail of 100 bytes with a 10-byte comment the
  // record is at 68, as 68 + 22 + 10 = 100. A signature within the comment fails this sum unless
  // its own length fits too. A tail under 22 bytes skips the loop and throws.
  for (let at = tail.length - END_RECORD.size; at >= 0; at--) {
    const isLast = at + END_RECORD.size + tail.readUInt16LE(at + 20) === tail.length;
    if (isLast && tail.readUInt32LE(at) === END_RECORD.signature) return at;
  }
  throw zipError('end of central directory not found');
}

async function readZip64Bounds(readExact: ReadExact, endRecordAt: number): Promise<DirectoryBounds & { end: number }> {
  // The locator has a fixed size and stands directly before the end record.
  const locatorAt = endRecordAt - ZIP64_LOCATOR.size;
  if (locatorAt < 0) throw zipError('missing Zip64 locator');
  const locator = await readExact(locatorAt, ZIP64_LOCATOR.size, 'Zip64 locator');
  if (
    locator.readUInt32LE(0) !== ZIP64_LOCATOR.signature ||
    locator.readUInt32LE(4) !== 0 ||
    locator.readUInt32LE(16) !== 1
  ) {
    throw zipError('invalid Zip64 locator');
  }

  const end = readSafeInteger(locator, 8, 'Zip64 EOCD offset');
  const record = await readExact(end, ZIP64_END_RECORD.size, 'Zip64 EOCD');
  // The stored length leaves out the signature and itself, 12 bytes in all: a plain record says 44
  // and takes 56.
  const length = Number(record.readBigUInt64LE(4)) + 12;
  if (
    record.readUInt32LE(0) !== ZIP64_END_RECORD.signature ||
    length < ZIP64_END_RECORD.size ||
    end + length !== locatorAt
  ) {
    throw zipError('invalid Zip64 EOCD');
  }
  const count = readSafeInteger(record, 32, 'entry count');
  const onThisDisk = readSafeInteger(record, 24, 'disk entry count');
  // The record's own disk, the directory's disk and the count on this disk must all describe a
  // single file.
  if (record.readUInt32LE(16) !== 0 || record.readUInt32LE(20) !== 0 || onThisDisk !== count) throw multiDisk();
  return {
    count,
    size: readSafeInteger(record, 40, 'central directory size'),
    offset: readSafeInteger(record, 48, 'central directory offset'),
    end,
  };
}

/** Where the central directory lies. It must reach exactly to the records that describe it. */
export async function locateDirectory(readExact: ReadExact, fileSize: number): Promise<DirectoryBounds> {
  // At most 22 + 65,535 = 65,557 bytes, and the whole file if it is shorter.
  const tailAt = Math.max(0, fileSize - ZIP_TAIL_MAX);
  const tail = await readExact(tailAt, fileSize - tailAt, 'archive');
  const at = findEndRecord(tail);
  const record = tail.subarray(at);
  if (record.readUInt16LE(4) !== 0 || record.readUInt16LE(6) !== 0) throw multiDisk();

  const classic = { count: record.readUInt16LE(10), size: record.readUInt32LE(12), offset: record.readUInt32LE(16) };
  // One field at its maximum is enough, and then all three values are taken from the Zip64 record.
  const zip64 = classic.count === ZIP_MAX_16 || classic.size === ZIP_MAX_32 || classic.offset === ZIP_MAX_32;
  // With Zip64 the count for this disk may be a mere marker, so readZip64Bounds compares the wide
  // ones instead.
  if (!zip64 && record.readUInt16LE(8) !== classic.count) throw multiDisk();
  const { count, size, offset, end } = zip64
    ? await readZip64Bounds(readExact, tailAt + at)
    : { ...classic, end: tailAt + at };

  if (size > CENTRAL_DIRECTORY_MAX_BYTES) throw zipError('central directory exceeds limit');
  // Each header takes at least 46 bytes, so 3 entries can't fit into 100. This also bounds the
  // caller's loop by the directory's real size. The second test refuses bytes put before the
  // archive, as they move the end but not the stored offset.
  if (count * CENTRAL_HEADER.size > size || offset + size !== end) throw zipError('invalid central directory bounds');
  return { count, size, offset };
}
