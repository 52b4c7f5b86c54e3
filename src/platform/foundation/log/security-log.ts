import { randomBytes } from 'node:crypto';
import { appendFileSync, closeSync, fstatSync, openSync, readSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { jsonLine } from '../../../common/json.ts';
import { nowIso } from '../../../common/time.ts';
import type { SecurityRow } from '../../../common/security-row.ts';
import { hmacSha256Hex } from '../digest.ts';
import { ensureDir } from '../paths.ts';
import { loadCheckpoint, recordedTail, sameTail, saveTail, type Tail } from './checkpoints.ts';
import { GENESIS, parseLogLine } from './log-files.ts';
import { readKey } from './log-key.ts';
import { redactLoggedText, redactResource, RESOURCE_MAX } from './redaction.ts';

/** Part of the file name, so that no two processes ever share a file. */
const WRITER_ID = `${process.pid}-${randomBytes(8).toString('hex')}`;
const REASON_MAX = 500;
const LAST_ROW_BYTES = 65_536;
const SANDBOX_KINDS = new Set(['seatbelt', 'bubblewrap', 'mxc']);

/** Remembered so that deleting a file together with its checkpoint does not start a clean chain. */
const signedFiles = new Set<string>();

/** Where and for whom a decision is recorded; a tool context is one. Without a logs directory nothing is recorded. */
export interface SecurityContext {
  getPaths?: () => { logs?: string } | undefined;
  logsDir?: string;
  sessionId?: string;
  security?: { access?: string; sandboxKind?: () => string };
  uid?: string;
  userId?: string;
}

export type SecurityEvent = Pick<SecurityRow, 'kind' | 'result'> & Partial<Omit<SecurityRow, 'ts' | 'chain'>>;

export type WrittenSecurityRow = SecurityRow & { prev?: string; mac?: string };

export function rowMac(key: Buffer, row: { prev: string }): string {
  return hmacSha256Hex(key, `${row.prev}|${JSON.stringify(row)}`);
}

/** The MAC of a file's last row; empty when it has none or cannot be read. */
export function lastMac(file: string): string {
  let fd: number | undefined;
  try {
    fd = openSync(file, 'r');
    const { size } = fstatSync(fd);
    const end = Buffer.alloc(Math.min(size, LAST_ROW_BYTES));
    readSync(fd, end, 0, end.length, size - end.length);
    const text = end.toString().trimEnd();
    const mac = parseLogLine(text.slice(text.lastIndexOf('\n') + 1))?.mac;
    return typeof mac === 'string' ? mac : '';
  } catch {
    return '';
  } finally {
    if (fd !== undefined) closeSync(fd);
  }
}

function sandboxOf({ security }: SecurityContext): string {
  if (security?.access === 'full') return 'full';
  const kind = security?.sandboxKind?.() ?? '';
  return SANDBOX_KINDS.has(kind) ? kind : 'none';
}

function buildRow(ctx: SecurityContext, event: SecurityEvent): SecurityRow {
  const uid = event.uid || ctx.uid || ctx.userId;
  const { durationMs = NaN } = event;
  return {
    ts: nowIso(),
    sessionId: redactLoggedText(event.sessionId || ctx.sessionId),
    kind: redactLoggedText(event.kind),
    action: redactLoggedText(event.action),
    resource: redactLoggedText(redactResource(event.resource)).slice(0, RESOURCE_MAX),
    result: redactLoggedText(event.result),
    rule: redactLoggedText(event.rule),
    sandbox: redactLoggedText(event.sandbox || sandboxOf(ctx)),
    ...(event.reason && { reason: redactLoggedText(event.reason).slice(0, REASON_MAX) }),
    ...(uid && { uid: redactLoggedText(uid) }),
    ...(Number.isFinite(durationMs) && { durationMs: Math.max(0, Math.round(durationMs)) }),
  };
}

/** The key, provided that the file ends where its checkpoint says, or is truly new. */
function signingKey(dir: string, file: string, tail: Tail): Buffer | null {
  const found = readKey(dir);
  if (!found.ok) return null;
  const checkpoint = loadCheckpoint(dir, found.key, file);
  const isNew = !checkpoint.ok && checkpoint.missing && tail.seq === 0 && !signedFiles.has(file);
  return isNew || sameTail(recordedTail(checkpoint, file), tail) ? found.key : null;
}

function append(file: string, row: WrittenSecurityRow): WrittenSecurityRow {
  appendFileSync(file, jsonLine(row), { mode: 0o600 });
  return row;
}

function writeRow(dir: string, row: SecurityRow): WrittenSecurityRow {
  ensureDir(dir);
  const file = join(dir, `security-${row.ts.slice(0, 10)}-${WRITER_ID}.jsonl`);
  const tail = { seq: statSync(file, { throwIfNoEntry: false })?.size ?? 0, hash: lastMac(file) };
  const key = signingKey(dir, file, tail);
  if (!key) return append(file, { ...row, chain: 'untrusted' });

  const linked = { ...row, prev: tail.hash || GENESIS };
  const mac = rowMac(key, linked);
  const written = append(file, { ...linked, mac });
  signedFiles.add(file);
  saveTail(dir, key, file, statSync(file).size, mac);
  return written;
}

/** Appends a redacted, chained row to this process's security log. Gives the row as written, or null; never throws. */
export function recordSecurityEvent(
  ctx: SecurityContext | null | undefined,
  event: SecurityEvent,
): WrittenSecurityRow | null {
  try {
    const dir = ctx?.getPaths?.()?.logs || ctx?.logsDir;
    if (!ctx || !dir || !event.kind || !event.result) return null;
    return writeRow(dir, buildRow(ctx, event));
  } catch {
    return null;
  }
}
