import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

const EXEC_HEAD = 50_000;
const EXEC_TAIL = 50_000;

/** The output of one run: its beginning and its end. What lies between is only counted. */
export interface ExecBuffer {
  head: string;
  tail: string;
  totalLen: number;
  /** The finished output looked as if the sandbox had stopped the command. */
  sandboxBlocked: boolean;
}

/** A stretch of output with `omitted` characters missing between its two parts. */
export interface OutputSlice {
  before: string;
  omitted: number;
  after: string;
}

export function createExecBuffer(): ExecBuffer {
  return { head: '', tail: '', totalLen: 0, sandboxBlocked: false };
}

export function appendExecBuf(buf: ExecBuffer, chunk: string): void {
  const room = EXEC_HEAD - buf.head.length;
  buf.totalLen += chunk.length;
  buf.head += chunk.slice(0, room);
  if (chunk.length > room) buf.tail = (buf.tail + chunk.slice(room)).slice(-EXEC_TAIL);
}

/** What is still known of the output from position `from` on. */
export function outputSince({ head, tail, totalLen }: ExecBuffer, from: number): OutputSlice {
  const tailStart = totalLen - tail.length;
  return {
    before: head.slice(from),
    omitted: Math.max(0, tailStart - Math.max(from, head.length)),
    after: tail.slice(Math.max(0, from - tailStart)),
  };
}

export function renderOutput({ before, omitted, after }: OutputSlice, t: Translate): string {
  if (omitted === 0) return before + after;
  return `${before && `${before}\n`}${t('builtin.outputOmitted', { count: omitted })}\n${after}`;
}

export function renderExecBuf(buf: ExecBuffer, t: Translate): string {
  return renderOutput(outputSince(buf, 0), t);
}
