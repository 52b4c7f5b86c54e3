import { crc32, encode } from '../../package/zip.ts';
import type { Bytes } from '../../package/zip.ts';

/** A small archive that is not compressed, and so is made at once: a save can't wait in the middle of a part. */
export function storedZip(files: Readonly<Record<string, string>>): Bytes {
  const pieces: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let at = 0;
  const add = (list: Uint8Array[], fields: readonly (readonly [value: number, size: 2 | 4])[], name: Uint8Array) => {
    const view = new DataView(new ArrayBuffer(fields.reduce((sum, [, size]) => sum + size, 0)));
    let offset = 0;
    for (const [value, size] of fields) {
      if (size === 2) view.setUint16(offset, value, true);
      else view.setUint32(offset, value, true);
      offset += size;
    }
    list.push(new Uint8Array(view.buffer), name);
  };
  const count = Object.keys(files).length;
  for (const [path, text] of Object.entries(files)) {
    const [name, data] = [encode(path), encode(text)];
    // Version, flags, method, time, date, checksum, both sizes, length of the name, none of extra fields.
    const shared = [
      [20, 2],
      [0x0800, 2],
      [0, 2],
      [0, 2],
      [0x21, 2],
      [crc32(data), 4],
      [data.length, 4],
      [data.length, 4],
      [name.length, 2],
      [0, 2],
    ] as const;
    const start = at;
    add(pieces, [[0x04034b50, 4], ...shared], name);
    pieces.push(data);
    at += 30 + name.length + data.length;
    add(directory, [[0x02014b50, 4], [20, 2], ...shared, [0, 2], [0, 2], [0, 2], [0, 4], [start, 4]], name);
  }
  const size = directory.reduce((sum, piece) => sum + piece.length, 0);
  add(
    directory,
    [
      [0x06054b50, 4],
      [0, 2],
      [0, 2],
      [count, 2],
      [count, 2],
      [size, 4],
      [at, 4],
      [0, 2],
    ],
    new Uint8Array(),
  );
  const all = [...pieces, ...directory];
  const bytes = new Uint8Array(at + size + 22);
  let offset = 0;
  for (const piece of all) {
    bytes.set(piece, offset);
    offset += piece.length;
  }
  return bytes;
}
