import { createReadStream } from 'node:fs';
import { errorMessage } from '../../../common/errors.ts';
import { FILE_IO_TIMEOUT_MS, type Interruption } from '../file-worker.ts';
import type { Excerpt } from './excerpt.ts';
import type { LineWindow } from './range.ts';

const LINE_BREAK = /\r?\n/;
/** A NUL within this many lines marks the file as binary. */
const NUL_PROBE_LINES = 200;

export type StreamOutcome = { total: number } | { binary: true } | Interruption;

/**
 * Counts a file's lines and hands those of the window to the excerpt, in constant memory. They have the numbers by
 * which they are edited, so a carriage return alone ends none. Unlike in a whole read, the last line end begins no line.
 */
export async function streamReadLines(
  abs: string,
  { from, to }: LineWindow,
  excerpt: Excerpt,
  signal?: AbortSignal,
): Promise<StreamOutcome> {
  const deadline = AbortSignal.timeout(FILE_IO_TIMEOUT_MS);
  let lineNumber = 1;
  let lineBegun = false;
  /** A carriage return that ended a chunk, and may be half a line end. */
  let held = '';
  const wanted = () => lineNumber >= from && lineNumber <= to;
  const endLine = () => {
    if (wanted()) excerpt.endLine();
    lineNumber++;
    lineBegun = false;
  };

  try {
    const stop = AbortSignal.any(signal ? [signal, deadline] : [deadline]);
    const chunks: AsyncIterable<string> = createReadStream(abs, { encoding: 'utf8', signal: stop });
    for await (const chunk of chunks) {
      const joined: string = held + chunk;
      held = joined.endsWith('\r') ? '\r' : '';
      const text = held ? joined.slice(0, -1) : joined;
      // Splitting at a plain string is several times faster, and most files have no carriage return.
      const pieces = text.split(text.includes('\r') ? LINE_BREAK : '\n');
      for (const [index, piece] of pieces.entries()) {
        if (index > 0) endLine();
        if (lineNumber <= NUL_PROBE_LINES && piece.includes('\0')) return { binary: true };
        if (wanted()) excerpt.append(piece);
        lineBegun ||= piece !== '';
      }
    }
  } catch (error) {
    if (signal?.aborted) return { aborted: true };
    return deadline.aborted ? { timedOut: true } : { err: errorMessage(error) };
  }
  if (held && wanted()) excerpt.append(held);
  if (lineBegun || held) endLine();
  return { total: lineNumber - 1 };
}
