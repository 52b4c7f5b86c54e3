// The records that the writer emits. Nothing in them depends on the clock, so equal inputs give equal archives.
import { CENTRAL_HEADER, DEFLATED, END_RECORD, LOCAL_HEADER } from '../../../common/zip-format.ts';
import { DATA_DESCRIPTOR, UTF8_NAMES, ZIP64_END_RECORD, ZIP64_LOCATOR, ZIP_MAX_16, ZIP_MAX_32 } from './format.ts';

/**
 * What the central directory must repeat about an entry. The sums are final only after the entry's
 * data has been written.
 */
export interface WrittenEntry {
  name: Buffer;
  crc: number;
  compressedSize: number;
  size: number;
  /** Of its local header. */
  offset: number;
}

/**
 * The offset counts from the start of the record and the width is in bytes. Values are written
 * little-endian.
 */
type Field = readonly [offset: number, width: 2 | 4 | 8, value: number];

const VERSION = 20;
const ZIP64_VERSION = 45;
/**
 * The high byte names the host system. With Unix there, readers take the upper half of the
 * external attributes as a file mode.
 */
const UNIX_HOST = 3 << 8;
/**
 * Says that the checksum and sizes follow the data, which lets a local header go out before they
 * are known.
 */
const HAS_DATA_DESCRIPTOR = 0x0008;
/**
 * Year 0, month 1, day 1 in DOS form, which is 1 January 1980. A zero would have no valid month or
 * day.
 */
const FIRST_DOS_DATE = 0x0021;
/**
 * A regular file that its owner may read and write. It is multiplied because a shift by 16 would
 * give a negative number, which an unsigned write refuses.
 */
const PRIVATE_FILE_ATTRIBUTES = 0o100600 * 0x10000;

/** Fields that are not named are zero. */
function record({ signature, size }: { signature: number; size: number }, fields: readonly Field[]): Buffer {
  const bytes = Buffer.alloc(size);
  bytes.writeUInt32LE(signature);
  for (const [offset, width, value] of fields) {
    if (width === 8) bytes.writeBigUInt64LE(BigInt(value), offset);
    else bytes.writeUIntLE(value, offset, width);
  }
  return bytes;
}

/**
 * Both headers hold this run, at 4 in the local one and at 6 in the central one. The gap at +6 is
 * the time, left at zero.
 */
const encoding = (at: number): Field[] => [
  [at, 2, VERSION],
  [at + 2, 2, HAS_DATA_DESCRIPTOR | UTF8_NAMES],
  [at + 4, 2, DEFLATED],
  [at + 8, 2, FIRST_DOS_DATE],
];

const sums = (at: number, { crc, compressedSize, size }: WrittenEntry): Field[] => [
  [at, 4, crc],
  [at + 4, 4, compressedSize],
  [at + 8, 4, size],
];

export function localHeader(name: Buffer): Buffer {
  return Buffer.concat([record(LOCAL_HEADER, [...encoding(4), [26, 2, name.length]]), name]);
}

/**
 * Its sizes are 4 bytes wide, so the caller must keep entries below the 32-bit limit.
 */
export function dataDescriptor(entry: WrittenEntry): Buffer {
  return record(DATA_DESCRIPTOR, sums(4, entry));
}

export function centralHeader(entry: WrittenEntry): Buffer {
  const header = record(CENTRAL_HEADER, [
    [4, 2, UNIX_HOST | VERSION],
    ...encoding(6),
    ...sums(16, entry),
    [28, 2, entry.name.length],
    [38, 4, PRIVATE_FILE_ATTRIBUTES],
    [42, 4, entry.offset],
  ]);
  return Buffer.concat([header, entry.name]);
}

function endRecord(count: number, size: number, offset: number): Buffer {
  return record(END_RECORD, [
    [8, 2, count],
    [10, 2, count],
    [12, 4, size],
    [16, 4, offset],
  ]);
}

/** What follows a central directory of `count` entries and `size` bytes that begins at `offset`. */
export function endRecords(count: number, size: number, offset: number): Buffer {
  // Strictly less, because all ones is the Zip64 marker: 65,534 entries fit the plain record,
  // 65,535 do not.
  if (count < ZIP_MAX_16 && size < ZIP_MAX_32 && offset < ZIP_MAX_32) return endRecord(count, size, offset);
  // The Zip64 record's size field leaves out its first 12 bytes, so 56 gives 44. The locator
  // points to where that record begins, right after the directory, at offset + size.
  return Buffer.concat([
    record(ZIP64_END_RECORD, [
      [4, 8, ZIP64_END_RECORD.size - 12],
      [12, 2, UNIX_HOST | ZIP64_VERSION],
      [14, 2, ZIP64_VERSION],
      [24, 8, count],
      [32, 8, count],
      [40, 8, size],
      [48, 8, offset],
    ]),
    record(ZIP64_LOCATOR, [
      [8, 8, offset + size],
      [16, 4, 1],
    ]),
    endRecord(ZIP_MAX_16, ZIP_MAX_32, ZIP_MAX_32),
  ]);
}
