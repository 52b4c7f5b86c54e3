/*
 * Turns a downloaded 3D model into one file with a name and a MIME type. The leading bytes, not
 * the declared type, decide the way: a GLB, or anything else that is not a zip, passes through
 * unchanged, while a zip is walked entry by entry and its best file is taken out. The zip reader
 * knows stored and deflated entries and throws on other methods.
 */
import { posix } from 'node:path';
import { inflateRawSync } from 'node:zlib';
import { bareMimeType, type MediaBytes } from '../http.ts';

export interface Model3dFile extends MediaBytes {
  filename: string;
}

interface ZipEntry {
  name: string;
  deflated: boolean;
  data: Buffer;
}

/** Which file of an archive is the model, best first. */
export const PREFER_EXTS: readonly string[] = ['.glb', '.gltf', '.fbx', '.obj', '.stl', '.usdz'];

const TYPES_BY_ENDING = [
  ['.glb', 'model/gltf-binary'],
  ['.gltf', 'model/gltf+json'],
  ['.zip', 'application/zip'],
  ['.usdz', 'application/zip'],
] as const;

const MAX_MODEL_BYTES = 512 * 1024 * 1024;
const LOCAL_HEADER = 0x04034b50;
const LOCAL_HEADER_BYTES = 30;
const HAS_DATA_DESCRIPTOR = 0x08;
const STORED = 0;
const DEFLATED = 8;

export function isZipBuffer(buffer: Buffer): boolean {
  return buffer.length >= 4 && buffer.readUInt32LE(0) === LOCAL_HEADER;
}

export function isGlbBuffer(buffer: Buffer): boolean {
  return buffer.toString('latin1', 0, 4) === 'glTF';
}

/** The model file of a download, which may be the model itself or an archive around it. */
export function unwrapModel3dDownload(
  buffer: Buffer,
  { mimeType, filename = '' }: { mimeType?: string; filename?: string } = {},
): Model3dFile {
  const given = bareMimeType(mimeType);
  // The GLB type and name fill gaps only; a declared type or a given name is kept.
  if (isGlbBuffer(buffer)) return { buffer, mimeType: given || 'model/gltf-binary', filename: filename || 'model.glb' };
  const fallbackType = given || 'application/octet-stream';
  if (!isZipBuffer(buffer)) return { buffer, mimeType: fallbackType, filename };

  const model = extractModel3dFromZip(buffer);
  if (!model) throw new Error('zip has no model file (.glb/…)');
  // The entry's own ending outranks the declared type, which described the download as a whole:
  // `out/Chair.GLB` gives `model/gltf-binary` and the name `Chair.GLB`.
  const known = TYPES_BY_ENDING.find(([ending]) => model.name.toLowerCase().endsWith(ending));
  return { buffer: model.buffer, mimeType: known?.[1] ?? fallbackType, filename: posix.basename(model.name) };
}

/** The archive's best model file, else its first file. Only that one is inflated, and only up to a limit. */
export function extractModel3dFromZip(
  buffer: Buffer,
  preferExts = PREFER_EXTS,
): { name: string; buffer: Buffer } | null {
  // Spreading the generator walks all entries before one is chosen, so an unsupported or truncated
  // entry fails the call even when a good model came before it. Names ending in a slash are
  // directories.
  const files = [...localEntries(buffer)].filter(({ name }) => name && !name.endsWith('/'));
  // The order of `preferExts` counts before the order in the archive: with `a.obj` ahead of
  // `b.glb`, `b.glb` is taken.
  const preferred = preferExts.flatMap((ext) => files.filter(({ name }) => name.toLowerCase().endsWith(ext)));
  const entry = preferred[0] ?? files[0];
  return entry ? { name: entry.name, buffer: entry.deflated ? inflate(entry) : entry.data } : null;
}

function inflate({ name, data }: ZipEntry): Buffer {
  try {
    return inflateRawSync(data, { maxOutputLength: MAX_MODEL_BYTES });
  } catch (cause) {
    // zlib reports output beyond `maxOutputLength` as a RangeError; other errors, such as corrupt
    // data, pass on unchanged.
    if (!(cause instanceof RangeError)) throw cause;
    throw new Error(`zip entry "${name}" is larger than ${MAX_MODEL_BYTES / 2 ** 20} MB`, { cause });
  }
}

/** Walks the local headers up to the central directory, which is never read. */
function* localEntries(zip: Buffer): Generator<ZipEntry> {
  let offset = 0;
  while (offset + LOCAL_HEADER_BYTES <= zip.length && zip.readUInt32LE(offset) === LOCAL_HEADER) {
    const flags = zip.readUInt16LE(offset + 6);
    const method = zip.readUInt16LE(offset + 8);
    const nameEnd = offset + LOCAL_HEADER_BYTES + zip.readUInt16LE(offset + 26);
    const dataStart = nameEnd + zip.readUInt16LE(offset + 28);
    // The size read here is the compressed one. A header at 0 with a name of 9 bytes, no extra
    // field and 100 bytes of data puts the data at 39 to 139, and the next header at 139.
    const dataEnd = dataStart + zip.readUInt32LE(offset + 18);
    const name = zip.toString('utf8', offset + LOCAL_HEADER_BYTES, nameEnd);

    // With this flag the header may hold zero sizes and the real ones follow the data, so the next
    // entry could not be found.
    if (flags & HAS_DATA_DESCRIPTOR) throw new Error(`zip entry "${name}" uses data descriptor (unsupported)`);
    if (dataEnd > zip.length) throw new Error(`zip entry "${name}" truncated`);
    if (method !== STORED && method !== DEFLATED) {
      throw new Error(`zip entry "${name}" unsupported compression ${method}`);
    }
    // A view on the download, not a copy, so walking a large archive costs little memory.
    yield { name, deflated: method === DEFLATED, data: zip.subarray(dataStart, dataEnd) };
    offset = dataEnd;
  }
}
