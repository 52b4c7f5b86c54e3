/*
 * Builds a ZIP archive in memory from a map of paths to contents. One loop fills two lists, the
 * local records with their data and the central directory, while a running offset links each
 * directory entry to its record. The lists are then joined, followed by the end record, into one
 * buffer sized beforehand.
 */
import { crc32 } from './crc32.ts';
import { CENTRAL_HEADER, END_RECORD, LOCAL_HEADER, ZIP_MAX_FILES } from './zip-format.ts';

type Bytes = Uint8Array<ArrayBuffer>;
type Field = readonly [value: number, size: 2 | 4];

const VERSION = 20;
/**
 * Names are encoded as UTF-8 below, and this flag tells readers so.
 */
const UTF8_NAME = 0x0800;

/** A small archive that is not compressed, and so is made at once. */
export function storedZip(files: Readonly<Record<string, string | Uint8Array>>): Bytes {
  const entries = Object.entries(files);
  if (entries.length > ZIP_MAX_FILES) throw new Error(`An archive holds at most ${ZIP_MAX_FILES} files`);
  const pieces: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let at = 0;
  for (const [path, content] of entries) {
    const name = new TextEncoder().encode(path);
    const data = typeof content === 'string' ? new TextEncoder().encode(content) : content;
    // Version, flags, method, time, date, checksum, both sizes, length of the name, none of extra fields.
    const shared: Field[] = [
      [VERSION, 2],
      [UTF8_NAME, 2],
      [0, 2],
      [0, 2],
      [0, 2],
      [crc32(data), 4],
      [data.length, 4],
      [data.length, 4],
      [name.length, 2],
      [0, 2],
    ];
    pieces.push(record([LOCAL_HEADER.signature, 4], ...shared), name, data);
    // Comment, disk, and both kinds of attributes: none.
    const rest: Field[] = [
      [0, 2],
      [0, 2],
      [0, 2],
      [0, 4],
      [at, 4],
    ];
    // Must run before `at` advances, because the entry stores where its own local record starts.
    directory.push(record([CENTRAL_HEADER.signature, 4], [VERSION, 2], ...shared, ...rest), name);
    // The local fields add up to 30 bytes, so after `a.txt` holding `hi` the next record starts at
    // 30 + 5 + 2 = 37.
    at += LOCAL_HEADER.size + name.length + data.length;
  }
  const size = directory.reduce((sum, piece) => sum + piece.length, 0);
  const counts: Field[] = [
    [0, 2],
    [0, 2],
    [entries.length, 2],
    [entries.length, 2],
  ];
  // By now `at` is the length of all local records, which is where the directory begins.
  directory.push(record([END_RECORD.signature, 4], ...counts, [size, 4], [at, 4], [0, 2]));

  const bytes = new Uint8Array(at + size + END_RECORD.size);
  let offset = 0;
  for (const piece of [...pieces, ...directory]) {
    bytes.set(piece, offset);
    offset += piece.length;
  }
  return bytes;
}

function record(...fields: Field[]): Uint8Array {
  const view = new DataView(new ArrayBuffer(fields.reduce((sum, [, size]) => sum + size, 0)));
  let offset = 0;
  for (const [value, size] of fields) {
    // ZIP numbers are little-endian, hence the `true`.
    if (size === 2) view.setUint16(offset, value, true);
    else view.setUint32(offset, value, true);
    offset += size;
  }
  return new Uint8Array(view.buffer);
}
