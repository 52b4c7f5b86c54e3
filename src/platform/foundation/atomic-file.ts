import { randomBytes } from 'node:crypto';
import { chmodSync, linkSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { hasErrorCode } from '../../common/errors.ts';

type Content = string | Uint8Array;

export interface WriteOptions {
  mode?: number;
  /** Whether to wait for the disk, so that a power failure leaves the old content or the new. On by default. */
  flush?: boolean;
}

const OWNER_ONLY = 0o600;

/** Writes the whole content beside `file` and hands that draft to `place`. No draft is left behind. */
function throughDraft(
  file: string,
  content: Content,
  { mode, flush = true }: WriteOptions,
  place: (draft: string) => void,
): void {
  const draft = `${file}.${randomBytes(8).toString('hex')}.tmp`;
  try {
    writeFileSync(draft, content, { flag: 'wx', mode, flush });
    // The umask may have taken bits from the mode that was asked for.
    if (mode !== undefined) chmodSync(draft, mode);
    place(draft);
  } finally {
    rmSync(draft, { force: true });
  }
}

/** Replaces a file so that a reader, or a crash, finds the old content or the new and never half of each. */
export function writeFileAtomic(file: string, content: Content, options: WriteOptions = {}): void {
  throughDraft(file, content, options, (draft) => renameSync(draft, file));
}

/** The atomic write for files that may hold credentials: only their owner can read them. */
export function atomicConfigWrite(file: string, content: Content): void {
  writeFileAtomic(file, content, { mode: OWNER_ONLY });
}

/**
 * Creates a file, whole and for its owner only, unless something is there already; then it answers false.
 * Of several processes that race, exactly one wins, and the others can read what it wrote at once.
 */
export function publishFile(file: string, content: Content): boolean {
  try {
    throughDraft(file, content, { mode: OWNER_ONLY }, (draft) => linkSync(draft, file));
    return true;
  } catch (error) {
    if (hasErrorCode(error, 'EEXIST')) return false;
    throw error;
  }
}
