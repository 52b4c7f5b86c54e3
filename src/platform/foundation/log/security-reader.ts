import { statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { compareText } from '../../../common/order.ts';
import type { SecurityRow } from '../../../common/security-row.ts';
import { namesIn } from '../file-probe.ts';
import type { LineFault } from './chain.ts';
import { loadCheckpoint, recordedTail, sameTail } from './checkpoints.ts';
import { GENESIS, parseLogLine, readLogLines, readLogLinesOrNone, SECURITY_LOG, type StoredLine } from './log-files.ts';
import { rowMac } from './security-log.ts';

export type SecurityLogVerdict =
  | { ok: true; total: number }
  | { ok: false; total: number; badAt: number; reason: LineFault }
  | { ok: false; total: number; reason: 'checkpoint' | 'tail' };

export interface SecurityQuery {
  logsDir?: string;
  /** Empty for every session. */
  session?: string;
  /** Empty for every result. */
  result?: string;
  limit?: unknown;
}

/** Checks a security log against its chain and its checkpoint. Throws only when the file cannot be read. */
export function verifySecurityLog(file: string, key: Buffer): SecurityLogVerdict {
  const lines = readLogLines(file);
  const total = lines.length;
  let latestMac = '';

  function follow(line: StoredLine | null): LineFault | null {
    if (!line) return 'json';
    if (line.chain === 'untrusted') return 'untrusted';
    const { mac, ...row } = line;
    // Older versions wrote unsigned rows; they may only lead.
    if (!mac) return latestMac ? 'missing' : null;
    const prev = latestMac || GENESIS;
    if (row.prev !== prev) return 'chain';
    latestMac = rowMac(key, { ...row, prev });
    return mac === latestMac ? null : 'hash';
  }

  for (const [index, line] of lines.entries()) {
    const reason = follow(parseLogLine(line));
    if (reason) return { ok: false, total, badAt: index + 1, reason };
  }

  const recorded = recordedTail(loadCheckpoint(dirname(file), key, file), file);
  if (!recorded) {
    const needsCheckpoint = SECURITY_LOG.exec(basename(file))?.groups?.writer !== undefined;
    return needsCheckpoint ? { ok: false, total, reason: 'checkpoint' } : { ok: true, total };
  }
  const endsAsRecorded = sameTail(recorded, { seq: statSync(file).size, hash: latestMac });
  return endsAsRecorded ? { ok: true, total } : { ok: false, total, reason: 'tail' };
}

/** The number of rows that a query gives: 200 unless asked for, 1000 at most. */
export function eventLimit(raw: unknown): number {
  const limit = Number(raw);
  return Number.isFinite(limit) && limit > 0 ? Math.min(Math.trunc(limit), 1000) : 200;
}

function newestRows(file: string, cap: number, wanted: (row: StoredLine) => boolean): StoredLine[] {
  const rows: StoredLine[] = [];
  for (const line of readLogLinesOrNone(file).toReversed()) {
    if (rows.length >= cap) break;
    const row = parseLogLine(line);
    if (row && wanted(row)) rows.push(row);
  }
  return rows;
}

function newestFirst(a: StoredLine, b: StoredLine): number {
  return compareText(String(b.ts ?? ''), String(a.ts ?? ''));
}

/** The rows of all processes, newest first and without their chain members. Rows of old versions may lack fields. */
export function readSecurityEvents({ logsDir = '', session, result, limit }: SecurityQuery): Partial<SecurityRow>[] {
  const cap = eventLimit(limit);
  const wanted = (row: StoredLine) => (!session || row.sessionId === session) && (!result || row.result === result);
  return namesIn(logsDir)
    .filter((name) => SECURITY_LOG.test(name))
    .toSorted()
    .toReversed()
    .flatMap((name) => newestRows(join(logsDir, name), cap, wanted))
    .toSorted(newestFirst)
    .slice(0, cap)
    .map(({ prev, mac, ...row }) => row);
}
