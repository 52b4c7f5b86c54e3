import { readFileSync, realpathSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { writeFileAtomic, type WriteOptions } from './atomic-file.ts';
import { ensureDir } from './paths.ts';

type WriteOp = 'writeJson' | 'append';
export type WriteErrorHandler = (error: unknown, context: { file: string; op: WriteOp }) => void;

let onWriteError: WriteErrorHandler | undefined;

/** Sets the one handler of this process that hears of failed writes; null removes it. */
export function setWriteErrorHandler(handler?: WriteErrorHandler | null): void {
  onWriteError = handler ?? undefined;
}

/** The file's JSON value, or the fallback when it is missing, unreadable or not JSON. */
export function readJsonSafe(file: string, fallback: unknown = null): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return fallback;
  }
}

/** Writes two-space JSON atomically, creating the directory. */
export function writeJsonOrThrow(file: string, value: unknown, { mode, flush }: WriteOptions = {}): void {
  ensureDir(dirname(file));
  // A file that its owner has linked elsewhere or made private stays so.
  const existing = statSync(file, { throwIfNoEntry: false });
  const target = existing ? realpathSync(file) : file;
  writeFileAtomic(target, JSON.stringify(value, null, 2), { mode: mode ?? (existing && existing.mode & 0o777), flush });
}

/** As `writeJsonOrThrow`, but a failure is reported and gives false. */
export function writeJson(file: string, value: unknown, options: WriteOptions = {}): boolean {
  try {
    writeJsonOrThrow(file, value, options);
    return true;
  } catch (error) {
    reportWriteError(error, file);
    return false;
  }
}

/** Tells the process-wide handler of a write that failed. */
export function reportWriteError(error: unknown, file: string, op: WriteOp = 'writeJson'): void {
  try {
    onWriteError?.(error, { file, op });
  } catch {
    // The caller still learns of the failed write from the result.
  }
}
