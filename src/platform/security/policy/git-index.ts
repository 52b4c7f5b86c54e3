import { readFileSync } from 'node:fs';

const HEADER_BYTES = 12;
const MODE_OFFSET = 24;
const OID_OFFSET = 40;
const SUBMODULE_MODE = 0o160000;

/** The paths at which git's index has a submodule. Nothing when the file is not of the known form. */
export function submodulesInIndex(file: string, oidBytes: 20 | 32): string[] | undefined {
  try {
    return readSubmodules(readFileSync(file), oidBytes);
  } catch {
    // Missing or cut short.
    return undefined;
  }
}

function readSubmodules(index: Buffer, oidBytes: number): string[] | undefined {
  const version = index.readUInt32BE(4);
  if (index.toString('latin1', 0, 4) !== 'DIRC' || version < 2 || version > 4) return undefined;
  const found: string[] = [];
  let name = Buffer.alloc(0);
  let at = HEADER_BYTES;
  for (let left = index.readUInt32BE(8); left > 0; left--) {
    const flags = index.readUInt16BE(at + OID_OFFSET + oidBytes);
    let nameAt = at + OID_OFFSET + oidBytes + (flags & 0x4000 ? 4 : 2);
    let kept = 0;
    if (version === 4) {
      // Names share a beginning with the one before; how much of that one to drop is a number in base 128.
      let byte = index.readUInt8(nameAt++);
      let dropped = byte & 127;
      while (byte & 128) {
        byte = index.readUInt8(nameAt++);
        dropped = (dropped + 1) * 128 + (byte & 127);
      }
      kept = name.length - dropped;
    }
    const end = index.indexOf(0, nameAt);
    if (end < 0 || kept < 0) return undefined;
    const isSubmodule = index.readUInt32BE(at + MODE_OFFSET) === SUBMODULE_MODE;
    if (version === 4) name = Buffer.concat([name.subarray(0, kept), index.subarray(nameAt, end)]);
    if (isSubmodule) found.push((version === 4 ? name : index.subarray(nameAt, end)).toString());
    // Older versions fill each entry up to a multiple of eight bytes, with at least one.
    at = version === 4 ? end + 1 : at + ((end - at + 8) & ~7);
  }
  return found;
}
