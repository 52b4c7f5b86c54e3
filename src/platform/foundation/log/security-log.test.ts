/*
 * Writes real security logs into temporary directories, then checks the rows, their chain and the
 * queries over them. Each signed row carries the MAC of the row before it, and a checkpoint stored
 * apart from the log holds the size and MAC of the last one. The tampering tests break one of
 * these links at a time and expect both a failed verification and an unsigned next row. All rows
 * written here by one process on one day share a file, so later writes extend what signedLog
 * began.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { checkpointFile } from './checkpoints.ts';
import { notePathCheck, securityAudit } from './security-audit.ts';
import { recordSecurityEvent } from './security-log.ts';
import { eventLimit, readSecurityEvents, verifySecurityLog } from './security-reader.ts';

const DENIAL = { kind: 'command', result: 'deny' };

/** A directory with one security log of three signed rows. */
function signedLog() {
  const key = randomBytes(32);
  const logsDir = writeTree(tempDir(), { '.logkey': key });
  // The Cyrillic name takes eight bytes for four characters, which matters because the checkpoint
  // records the file size in bytes.
  for (const resource of ['один', 'two', 'three']) recordSecurityEvent({ logsDir }, { ...DENIAL, resource });
  const name = readdirSync(logsDir).find((entry) => entry.startsWith('security-')) ?? '';
  return { logsDir, key, file: join(logsDir, name) };
}

function edit(file: string, from: RegExp, to = ''): void {
  // The patterns have no global flag, so just the first match changes.
  writeFileSync(file, readFileSync(file, 'utf8').replace(from, to));
}

beforeEach(() => vi.setSystemTime('2026-03-31T12:00:00Z'));
afterEach(() => vi.useRealTimers());

test('a row is filled from its context, redacted throughout and chained', () => {
  const { logsDir, file, key } = signedLog();
  const ctx = {
    getPaths: () => ({ logs: logsDir }),
    sessionId: 's',
    userId: 'u',
    security: { sandboxKind: () => 'mxc' },
  };
  // 2.5 rounds to 3, and the 600 characters of the reason are cut to 500.
  const row = recordSecurityEvent(ctx, { ...DENIAL, rule: 'token=x', reason: 'r'.repeat(600), durationMs: 2.5 });

  expect(row).toMatchObject({ sessionId: 's', rule: 'token=***', sandbox: 'mxc', uid: 'u', durationMs: 3 });
  expect(row?.reason).toHaveLength(500);
  // Member order is part of the format: the MAC covers the row as serialized, with prev last and
  // mac added afterwards.
  expect(Object.keys(row ?? {}).join(' ')).toBe(
    'ts sessionId kind action resource result rule sandbox reason uid durationMs prev mac',
  );
  expect(verifySecurityLog(file, key)).toEqual({ ok: true, total: 4 });
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test('without a key rows are untrusted, and without a usable directory there are none', () => {
  const logsDir = writeTree(tempDir(), { file: '' });
  expect(recordSecurityEvent({ logsDir }, DENIAL)).toMatchObject({ chain: 'untrusted' });
  expect(readdirSync(logsDir)).not.toContain('.logkey');
  expect(recordSecurityEvent({}, DENIAL)).toBeNull();
  // The path names a plain file, so the write fails and the error becomes null.
  expect(recordSecurityEvent({ logsDir: join(logsDir, 'file') }, DENIAL)).toBeNull();
});

test.each<[string, (log: ReturnType<typeof signedLog>) => void]>([
  ['hash', ({ file }) => edit(file, /two/, 'twenty')],
  ['chain', ({ file }) => edit(file, /.*two.*\n/)],
  ['tail', ({ file }) => edit(file, /.*three.*\n/)],
  ['checkpoint', ({ logsDir, file }) => rmSync(checkpointFile(logsDir, file))],
])('tampering is found (%s), and nothing is signed on top of it', (reason, tamper) => {
  const log = signedLog();
  tamper(log);
  expect(verifySecurityLog(log.file, log.key)).toMatchObject({ ok: false, reason });
  // Signing needs the file's size and last MAC to match the checkpoint. Changing "two" to "twenty"
  // leaves the last MAC alone but adds three bytes, which is enough to refuse.
  expect(recordSecurityEvent(log, DENIAL)).toMatchObject({ chain: 'untrusted' });
});

test('deleting the file with its checkpoint does not start a clean chain', () => {
  const log = signedLog();
  rmSync(log.file);
  rmSync(checkpointFile(log.logsDir, log.file));
  // An empty file without a checkpoint would pass as new; the set of files signed by this process
  // is what prevents it.
  expect(recordSecurityEvent(log, DENIAL)).toMatchObject({ chain: 'untrusted' });
});

test('a query merges all files, newest first, without the chain', () => {
  const { logsDir, key } = signedLog();
  const shared = 'security-2026-03-31.jsonl';
  writeTree(logsDir, { [shared]: '{"ts":"2026-03-31T13:00:00.000Z","resource":"late","sessionId":"s"}\n' });
  expect(verifySecurityLog(join(logsDir, shared), key)).toEqual({ ok: true, total: 1 });

  // Four rows exist, so the limit drops the oldest.
  const rows = readSecurityEvents({ logsDir, limit: 3 });
  expect(rows.map(({ resource }) => resource)).toEqual(['late', 'three', 'two']);
  expect(JSON.stringify(rows)).not.toMatch(/"(prev|mac)"/);
  expect(readSecurityEvents({ logsDir, session: 's' })).toHaveLength(1);
  expect(readSecurityEvents({ logsDir, result: 'deny' })).toHaveLength(3);
  // Text and zero fall back to 200, 5000 is capped at 1000, and a fraction is cut off.
  expect(['abc', 0, 5000, '2.7'].map(eventLimit)).toEqual([200, 200, 1000, 2]);
});

test('a denied path is recorded once for each tool call, and not outside one', async () => {
  const logsDir = tempDir();
  const denied = { ok: false, rule: 'denyRead', abs: '/link', real: '/secret' };
  // Each call gets its own context object, which holds its set of recorded denials and survives
  // the await.
  const call = (toolName: string) =>
    securityAudit.run({ logsDir, _secTool: toolName }, async () => {
      notePathCheck(denied);
      await Promise.resolve();
      notePathCheck(denied);
      notePathCheck({ ok: false, needsConfirm: true, rule: 'outsideWorkspace' }, { write: true });
    });
  notePathCheck(denied);
  await Promise.all([call('grep'), call('read_file')]);

  // Both calls record before their first await, grep first, so read_file is the newer row. The
  // resource is the real path, not the link.
  expect(readSecurityEvents({ logsDir })).toMatchObject([
    { kind: 'read', action: 'read_file', resource: '/secret', rule: 'denyRead' },
    { action: 'grep' },
  ]);
});
