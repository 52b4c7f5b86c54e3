import { dirname } from 'node:path';
import { hmacSha256Hex } from '../digest.ts';
import { loadCheckpoint, recordedTail, sameTail, type Tail } from './checkpoints.ts';
import { GENESIS, parseLogLine, readLogLines, readLogLinesOrNone, type StoredLine } from './log-files.ts';
import { createKey, hasSignedHistory, readKey } from './log-key.ts';

/** The end of a file in which nothing is signed yet. */
const START: Tail = { seq: 0, hash: GENESIS };

/** How a main log goes on: signed from its tail, or untrusted for a reason. */
export type Chain = { signed: true; key: Buffer; tail: Tail } | { signed: false; reason: string };

export type LineFault = 'json' | 'untrusted' | 'missing' | 'chain' | 'hash';

export type LogVerdict =
  | { ok: true; total: number }
  | { ok: false; total: number; badAt: number; reason: LineFault | 'tail' | 'checkpoint' };

export function chainHash(key: Buffer, prev: string, seq: number, { ts, level, event, detail }: StoredLine): string {
  return hmacSha256Hex(key, `${prev}|${seq}|${JSON.stringify({ ts, level, event, detail })}`);
}

function tailOf(lines: string[]): Tail {
  const last = parseLogLine(lines.at(-1) ?? '');
  return typeof last?.seq === 'number' && typeof last.hash === 'string' ? { seq: last.seq, hash: last.hash } : START;
}

/**
 * Finds out how to continue a main log. Neither a lost key nor a lost checkpoint is ever replaced, or the
 * next write would cover for whoever removed it.
 */
export function openChain(file: string): Chain {
  const dir = dirname(file);
  // An unreadable file is as good as an empty one: if it had signed lines, the checkpoint will not fit.
  const lines = readLogLinesOrNone(file);

  let found = readKey(dir);
  if (!found.ok && found.missing) {
    const hasHistory = lines.some((line) => parseLogLine(line)?.hash !== undefined) || hasSignedHistory(dir, file);
    // The history may be that of a process which has made the key since we looked.
    found = hasHistory ? readKey(dir) : createKey(dir);
  }
  if (!found.ok) return { signed: false, reason: found.code };

  const tail = tailOf(lines);
  const recorded = recordedTail(loadCheckpoint(dir, found.key, file), file);
  if (!recorded && tail !== START) return { signed: false, reason: 'checkpoint' };
  if (recorded && !sameTail(recorded, tail)) return { signed: false, reason: 'tail' };
  return { signed: true, key: found.key, tail };
}

/** Checks a main log against its chain and its checkpoint. Throws only when the file cannot be read. */
export function verifyLog(file: string, key: Buffer): LogVerdict {
  const lines = readLogLines(file);
  const total = lines.length;
  let tail = START;

  function follow(line: StoredLine | null): LineFault | null {
    if (!line) return 'json';
    if (line.chain === 'untrusted') return 'untrusted';
    // Older versions wrote unsigned lines; they may only lead.
    if (!line.hash) return tail === START ? null : 'missing';
    const seq = tail.seq + 1;
    if (line.seq !== seq || line.prev !== tail.hash) return 'chain';
    tail = { seq, hash: chainHash(key, tail.hash, seq, line) };
    return line.hash === tail.hash ? null : 'hash';
  }

  for (const [index, line] of lines.entries()) {
    const reason = follow(parseLogLine(line));
    if (reason) return { ok: false, total, badAt: index + 1, reason };
  }

  const checkpoint = loadCheckpoint(dirname(file), key, file);
  const recorded = recordedTail(checkpoint, file);
  if (tail === START ? !recorded : sameTail(recorded, tail)) return { ok: true, total };
  return { ok: false, total, badAt: Math.max(total, 1), reason: checkpoint.ok ? 'tail' : 'checkpoint' };
}
