import { isUtf8 } from 'node:buffer';
import { statSync } from 'node:fs';
import { errorMessage } from '../../../common/errors.ts';
import { readNoFollow } from '../../../platform/security/no-follow.ts';
import type { EditFailure } from './engine.ts';
import { applyEditArgs, type AppliedEdit, type EditArgs } from './modes.ts';

/** How an edit came out, in no language: the worker posts this as it is. */
export type EditReport =
  | { type: 'done'; result: Omit<AppliedEdit, 'text'>; text: string }
  | { type: 'fail'; result: EditFailure; text: string }
  | { type: 'usage'; needBoth: boolean; needNew: boolean }
  | { type: 'not_utf8' }
  | { type: 'error'; message: string };

const BYTE_ORDER_MARK = '\ufeff';

/** Reads a file and edits its text in memory. Writing the `text` of a "done" report is left to the caller. */
export function prepareEdit(absPath: string, args: EditArgs): EditReport {
  try {
    // Reading a pipe would never return.
    if (statSync(absPath).isFIFO()) return { type: 'not_utf8' };
    const bytes = readNoFollow(absPath);
    // Decoding would turn every foreign byte into U+FFFD, and writing back would make that permanent.
    if (!isUtf8(bytes)) return { type: 'not_utf8' };

    const whole = bytes.toString('utf8');
    // Left out of the first line, the mark outlives that line, and nothing gets in before it.
    const hasMark = whole.startsWith(BYTE_ORDER_MARK) && !JSON.stringify(args).includes(BYTE_ORDER_MARK);
    const mark = hasMark ? BYTE_ORDER_MARK : '';
    const before = whole.slice(mark.length);
    const outcome = applyEditArgs(before, args);
    if (outcome.ok) {
      const { text, ...result } = outcome;
      return { type: 'done', result, text: mark + text };
    }
    if ('usage' in outcome) return { type: 'usage', needBoth: !!outcome.needBoth, needNew: !!outcome.needNew };
    return { type: 'fail', result: outcome, text: before };
  } catch (error) {
    return { type: 'error', message: errorMessage(error) };
  }
}

export interface EditJob {
  absPath: string;
  args: EditArgs;
  /** Shared by both threads; see {@link claimFile}. */
  latch: Int32Array;
}

export const createLatch = () => new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));

/**
 * True for the first caller only. The worker claims the file to write it and the host to stop the worker, so a
 * write is either whole or never begun.
 */
export const claimFile = (latch: Int32Array) => Atomics.exchange(latch, 0, 1) === 0;
