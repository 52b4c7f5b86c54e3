/*
 * Reads a ZIP file's central directory into a list of entries and checks each against its local
 * header. readDirectory gets the bounds from locateDirectory, then walks the headers in order:
 * parseHeader decodes and filters one, uniquePaths vets its name, and findData locates its bytes.
 * The first violation throws, so a caller gets the full list or none. Contents are not read here;
 * CRC and sizes are passed on as the directory claims them.
 */
import { isUtf8 } from 'node:buffer';
import type { FileHandle } from 'node:fs/promises';
import { CENTRAL_HEADER, DEFLATED, LOCAL_HEADER, STORED } from '../../../common/zip-format.ts';
import { exactReader, locateDirectory, multiDisk, type ReadExact, readSafeInteger } from './end-records.ts';
import { UTF8_NAMES, ZIP_MAX_16, ZIP_MAX_32, zipError } from './format.ts';
import { uniquePaths } from './paths.ts';

/**
 * Bit 0 marks any encryption, bit 6 the strong kind.
 */
const ENCRYPTED = 0x0041;
const ZIP64_EXTRA_ID = 0x0001;
/**
 * The top four bits of a Unix mode. Writers that record no mode leave them zero, which is accepted
 * as a plain file.
 */
const FILE_TYPE = { mask: 0xf000, link: 0xa000, regular: 0x8000, unrecorded: 0 };

export interface DirectoryEntry {
  /** Canonical, safe and unique. */
  path: string;
  method: number;
  crc32: number;
  compressedSize: number;
  size: number;
  /**
   * Position in the file of the first data byte, past the local header with its name and extra
   * field.
   */
  dataOffset: number;
}

interface CentralHeader extends Omit<DirectoryEntry, 'path' | 'dataOffset'> {
  /**
   * Kept as raw bytes, to be compared with the local name before any decoding can blur a
   * difference.
   */
  name: Buffer;
  flags: number;
  localOffset: number;
}

/**
 * Walks the blocks, each with a 2-byte id, a 2-byte length and its content. Even an empty block
 * moves on by 4, so the loop ends.
 */
function zip64Extra(extra: Buffer): Buffer {
  for (let at = 0; at + 4 <= extra.length;) {
    const end = at + 4 + extra.readUInt16LE(at + 2);
    if (end > extra.length) throw zipError('invalid extra field');
    if (extra.readUInt16LE(at) === ZIP64_EXTRA_ID) return extra.subarray(at + 4, end);
    at = end;
  }
  throw zipError('missing Zip64 extra field');
}

/** The fields that may overflow. The Zip64 block holds only those that did, in this order. */
function readWideFields(header: Buffer, extra: Buffer) {
  let rest: Buffer | undefined;
  function next(width: number): Buffer {
    // The extra field is searched only once a field needs it, so an entry without overflow may
    // lack the block.
    const block = rest ?? zip64Extra(extra);
    if (block.length < width) throw zipError('truncated Zip64 extra field');
    rest = block.subarray(width);
    return block;
  }
  function wide(offset: number, label: string): number {
    const value = header.readUInt32LE(offset);
    return value === ZIP_MAX_32 ? readSafeInteger(next(8), 0, `Zip64 ${label}`) : value;
  }
  // The order of these properties is the order of reading. If size and localOffset are both
  // 0xffffffff, the first 8 bytes of the block are the size and the next 8 the offset; swapping
  // lines would swap values.
  const fields = {
    size: wide(24, 'size'),
    compressedSize: wide(20, 'compressedSize'),
    localOffset: wide(42, 'localOffset'),
  };
  // The disk number comes last in the block and takes 4 bytes, so it must be read after the three
  // above.
  const disk = header.readUInt16LE(34);
  if ((disk === ZIP_MAX_16 ? next(4).readUInt32LE() : disk) !== 0) throw multiDisk();
  return fields;
}

function parseHeader(header: Buffer, name: Buffer, extra: Buffer): CentralHeader {
  const flags = header.readUInt16LE(8);
  const method = header.readUInt16LE(10);
  if (!(flags & UTF8_NAMES)) throw zipError('non-UTF-8 names are forbidden');
  if (flags & ENCRYPTED) throw zipError('encrypted entries are forbidden');
  if (method !== STORED && method !== DEFLATED) throw zipError(`unsupported compression method (${method})`);
  const fields = readWideFields(header, extra);

  // The upper half of the external attributes, where Unix writers put the mode: 0o100644 & 0xf000
  // gives 0x8000, a regular file.
  const type = header.readUInt16LE(40) & FILE_TYPE.mask;
  if (type === FILE_TYPE.link) throw zipError('links are forbidden');
  if (type !== FILE_TYPE.regular && type !== FILE_TYPE.unrecorded) throw zipError('non-regular entries are forbidden');
  if (!isUtf8(name)) throw zipError('invalid UTF-8 entry name');
  return { ...fields, name, flags, method, crc32: header.readUInt32LE(16) };
}

/** Where the entry's data begins. A local header that disagrees would show other programs another archive. */
async function findData(readExact: ReadExact, central: CentralHeader, path: string): Promise<number> {
  const local = await readExact(central.localOffset, LOCAL_HEADER.size, 'local header');
  if (local.readUInt32LE(0) !== LOCAL_HEADER.signature) throw zipError(`invalid local header (${path})`);
  // CRC and sizes are not compared, as a local header leaves them zero when a data descriptor
  // follows the data.
  if (local.readUInt16LE(6) !== central.flags || local.readUInt16LE(8) !== central.method) {
    throw zipError(`local header mismatch (${path})`);
  }
  const nameAt = central.localOffset + LOCAL_HEADER.size;
  const name = await readExact(nameAt, local.readUInt16LE(26), 'local name');
  if (!name.equals(central.name)) throw zipError(`local name mismatch (${path})`);
  // The local extra field may differ in length from the central one, so its own length counts. A
  // header at 100 with a 6-byte name and no extra field gives 100 + 30 + 6 = 136.
  return nameAt + name.length + local.readUInt16LE(28);
}

/** The entries of any ZIP file that can be verified in full. Whatever cannot be is refused. */
export async function readDirectory(handle: FileHandle, fileSize: number): Promise<DirectoryEntry[]> {
  // Central and local headers lie far apart, and with a single reader each switch between them
  // would throw away the bytes read ahead.
  const readCentral = exactReader(handle);
  const readLocal = exactReader(handle);
  const { count, size: directorySize, offset } = await locateDirectory(readCentral, fileSize);
  const addUniquePath = uniquePaths();
  const entries: DirectoryEntry[] = [];
  let at = offset;
  while (entries.length < count) {
    const header = await readCentral(at, CENTRAL_HEADER.size, 'central directory');
    if (header.readUInt32LE(0) !== CENTRAL_HEADER.signature) throw zipError('invalid central directory entry');
    const nameEnd = header.readUInt16LE(28);
    const extraEnd = nameEnd + header.readUInt16LE(30);
    const restAt = at + CENTRAL_HEADER.size;
    // Moves past name, extra field and comment before they are read, so the bounds check below
    // comes first. A header at 1000 with just a 6-byte name ends at 1000 + 46 + 6 = 1052.
    at = restAt + extraEnd + header.readUInt16LE(32);
    if (at > offset + directorySize) throw zipError('central directory entry exceeds bounds');

    const rest = await readCentral(restAt, extraEnd, 'central directory entry');
    const central = parseHeader(header, rest.subarray(0, nameEnd), rest.subarray(nameEnd));
    const { method, crc32, compressedSize, size } = central;
    const path = addUniquePath(central.name.toString());
    const dataOffset = await findData(readLocal, central, path);
    // Data has to end where the directory starts, at the latest.
    if (dataOffset + compressedSize > offset) throw zipError(`entry data exceeds bounds (${path})`);
    entries.push({ path, method, crc32, compressedSize, size, dataOffset });
  }
  // Bytes left over after the last counted entry would be headers that nobody looked at.
  if (at !== offset + directorySize) throw zipError('central directory size mismatch');
  return entries;
}
