import { posix } from 'node:path';
import { crc32, inflateRawSync } from 'node:zlib';
import {
  findDirectory,
  packedData,
  readHeaders,
  type ZipHeader,
} from '../../../../platform/foundation/zip/directory.ts';
import { DEFLATED, STORED } from '../../../../common/zip-format.ts';
import { attr, tags } from './xml-scan.ts';

const MAX_PART = 32 * 1024 * 1024;
const MAX_UNCOMP = 64 * 1024 * 1024;

export type PackageFiles = ReadonlyMap<string, Buffer>;

function unpack(bytes: Buffer, header: ZipHeader): Buffer | undefined {
  const packed = packedData(bytes, header);
  if (packed?.length !== header.packedSize || packed.length > MAX_PART) return undefined;
  if (header.method === STORED) return packed;
  try {
    return header.method === DEFLATED ? inflateRawSync(packed, { maxOutputLength: MAX_PART }) : undefined;
  } catch {
    // One damaged or oversized part need not cost the text of the others.
    return undefined;
  }
}

/** The sound parts of a package; `skipped` tells that one declared itself too large. Undefined for no usable archive. */
export function readZipFiles(bytes: Buffer): { files: PackageFiles; skipped: boolean } | undefined {
  const directory = findDirectory(bytes);
  // Zip64 fills both fields with ones, so it is refused here too.
  if (!directory || directory.offset + directory.size > bytes.length) return undefined;
  const files = new Map<string, Buffer>();
  let [total, skipped] = [0, false];
  for (const header of readHeaders(bytes, directory)) {
    const oversized = header.size > MAX_UNCOMP;
    skipped ||= oversized;
    const data = oversized || !header.name ? undefined : unpack(bytes, header);
    if (!data) continue;
    total += data.length;
    if (total > MAX_UNCOMP) return undefined;
    if (crc32(data) === header.crc) files.set(header.name.replaceAll('\\', '/').replace(/^\/+/, ''), data);
  }
  return { files, skipped };
}

export const textFile = (files: PackageFiles, name: string) => files.get(name)?.toString('utf8') ?? '';

/** The part that a relationship of the part `from` points at. */
export function resolveZip(from: string, target: string): string {
  const path = target.replace(/\?.*/s, '').replaceAll('\\', '/');
  return path && posix.resolve('/', posix.dirname(from), path).slice(1);
}

/** A part's relationships by id. */
export function relMap(files: PackageFiles, part: string): Map<string, { target: string; type: string }> {
  const xml = textFile(files, `${posix.dirname(part)}/_rels/${posix.basename(part)}.rels`);
  const rows = Array.from(tags(xml, 'Relationship'), ({ attrs }) => {
    return [attr(attrs, 'Id'), { target: attr(attrs, 'Target'), type: attr(attrs, 'Type') }] as const;
  });
  return new Map(rows.filter(([id]) => id));
}
