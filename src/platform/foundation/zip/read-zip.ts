import { crc32, inflateRawSync } from 'node:zlib';
import { findDirectory, packedData, readHeaders, type ZipHeader } from './directory.ts';
import { DEFLATED, END_RECORD, STORED, ZIP_MAX_FILES } from '../../../common/zip-format.ts';

export interface ZipEntry {
  path: string;
  data: Buffer;
}

/** The largest app package together with its manifest. */
const DEFAULT_MAX_BYTES = 2 * 1024 ** 3 + 16 * 1024 ** 2;
const MAX_PATH_LENGTH = 512;
/** What zlib unpacks at a time: no less than it allows, and no more than a file's worth. */
const MIN_PIECE = 64;
const MAX_PIECE = 1024 ** 2;

/** A relative path that stays inside its folder and names nothing hidden. */
export function isSafeZipPath(path: string): boolean {
  if (path.length > MAX_PATH_LENGTH || /[\\\0]/.test(path)) return false;
  return path.split('/').every((segment) => segment !== '' && !segment.startsWith('.'));
}

function unpack(packed: Buffer, { name, method, size, crc }: ZipHeader): Buffer {
  let cause: unknown;
  try {
    // The declared size bounds the work, so a lying header costs nothing. Pieces of the usual 16 KB take thrice as long.
    const limits = { maxOutputLength: size || 1, chunkSize: Math.min(Math.max(size, MIN_PIECE), MAX_PIECE) };
    const data = method === STORED ? Buffer.from(packed) : inflateRawSync(packed, limits);
    if (data.length === size && crc32(data) === crc) return data;
  } catch (error) {
    cause = error;
  }
  throw new Error(`zip: corrupt entry ${name}`, { cause });
}

/** The files of an archive in the order of its directory, every path safe and every checksum verified. */
export function readZip(bytes: Buffer, { maxFiles = ZIP_MAX_FILES, maxBytes = DEFAULT_MAX_BYTES } = {}): ZipEntry[] {
  if (bytes.length < END_RECORD.size) throw new Error('not a zip');
  const directory = findDirectory(bytes);
  if (!directory) throw new Error('zip: EOCD not found');
  if (directory.count > maxFiles) throw new Error(`zip: too many entries (${directory.count})`);
  const headers = readHeaders(bytes, directory);
  if (headers.length < directory.count) throw new Error('zip: bad central directory');

  const files = headers.filter(({ name }) => !name.endsWith('/'));
  // Judged first, as what is too large would fill the memory before the last entry tells.
  const total = files.reduce((sum, { size }) => sum + size, 0);
  if (total > maxBytes) throw new Error('zip: uncompressed size exceeds limit');
  return files.map((header) => {
    const { name, method } = header;
    if (!isSafeZipPath(name)) throw new Error(`zip: unsafe path ${name}`);
    if (method !== STORED && method !== DEFLATED) throw new Error(`zip: unsupported method ${method} (${name})`);
    const packed = packedData(bytes, header);
    if (!packed) throw new Error('zip: bad local header');
    return { path: name, data: unpack(packed, header) };
  });
}
