import { isUtf8 } from 'node:buffer';
import { closeSync, constants, openSync, readFileSync, readSync } from 'node:fs';
import { errorMessage } from '../../../common/errors.ts';
import { guessEncoding } from '../../../common/text-encoding.ts';
import { GENERIC_BINARY, isBinaryText, sniffFileMeta, type FileMeta } from '../file-meta.ts';

const READ_HEAD_BYTES = 64 * 1024;
/** The kernel's log is a file whose end never comes: reading on would stop the whole program. */
const WITHOUT_WAITING = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

export type WholeFile =
  | { type: 'done'; text: string }
  | { type: 'binary'; meta: FileMeta }
  | { type: 'error'; message: string };

export function readHead(file: string, bytes = READ_HEAD_BYTES): Buffer {
  const head = Buffer.allocUnsafe(bytes);
  const fd = openSync(file, WITHOUT_WAITING);
  try {
    return head.subarray(0, readSync(fd, head, 0, bytes, 0));
  } finally {
    closeSync(fd);
  }
}

/** The encoding that the beginning of a text file is most likely in. */
export function encodingOf(file: string): string {
  const head = readHead(file);
  // A character that is cut in two would belong to no encoding.
  const end = head.length < READ_HEAD_BYTES ? 0 : head.lastIndexOf('\n');
  const sample = end > 0 ? head.subarray(0, end) : head;
  return isUtf8(sample) ? 'utf-8' : guessEncoding(sample);
}

/** A file's text, unless its head shows it to be something else. Runs on the event loop and in the worker alike. */
export function readFileSyncPath(abs: string): WholeFile {
  try {
    const meta = sniffFileMeta(readHead(abs));
    if (meta) return { type: 'binary', meta };
    const text = readFileSync(abs, { encoding: 'utf8', flag: WITHOUT_WAITING });
    return isBinaryText(text) ? { type: 'binary', meta: GENERIC_BINARY } : { type: 'done', text };
  } catch (error) {
    return { type: 'error', message: errorMessage(error) };
  }
}
