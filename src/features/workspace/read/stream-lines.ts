import { createReadStream } from 'node:fs';
import { errorMessage } from '../../../common/errors.ts';
import { FILE_IO_TIMEOUT_MS, type Interruption } from '../file-worker.ts';
import type { Excerpt } from './excerpt.ts';
import type { LineWindow } from './range.ts';

const LINE_BREAK = /\r\n?|\n/;
/** A NUL within this many lines marks the file as binary. */
const NUL_PROBE_LINES = 200;

export type StreamOutcome = { total: number } | { binary: true } | Interruption;

/**
 * Counts a file's lines and hands those of the window to the excerpt, in constant memory. Unlike a whole read, any of
 * LF, CR LF and CR ends a line, and a final one does not begin another.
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
  let afterCarriageReturn = false;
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
      const text: string = afterCarriageReturn && chunk.startsWith('\n') ? chunk.slice(1) : chunk;
      afterCarriageReturn = text.endsWith('\r');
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
  if (lineBegun) endLine();
  return { total: lineNumber - 1 };
}
