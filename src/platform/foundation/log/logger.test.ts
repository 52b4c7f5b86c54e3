/*
 * Drives the logger on real directories, then damages what it left behind and checks what
 * verification, a new logger and the purge make of it. Three things on disk have to agree: the log
 * lines, each signed over the one before; the key that signs them; and the checkpoint that records
 * where a file ends. Most cases start from `signedLog`, change one of the three and expect the
 * verdict that belongs to it. The clock stands still at a fixed day, because file names,
 * signatures and the purge depend on the date.
 */
import { execFile } from 'node:child_process';
import { createHmac } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { loggedLines } from '../../../../test/support/logs.ts';
import { runMaintenanceCheck } from '../maintenance.ts';
import { verifyLog } from './chain.ts';
import { checkpointFile, checkpointMac, loadCheckpoint } from './checkpoints.ts';
import { EVENTS } from './events.ts';
import { parseLogLine, readLogLines } from './log-files.ts';
import { Logger } from './logger.ts';
import { purgeOldLogs } from './purge.ts';
import { readSecurityEvents } from './security-reader.ts';

/**
 * Any event would do for most tests, but the signature test spells this one out as 'config.load'.
 */
const EVENT = EVENTS.config.load;
const keyFile = (dir: string) => join(dir, '.logkey');
const linesOf = (file: string) => readLogLines(file).map(parseLogLine);

/**
 * Changes the lines of a log while its key and checkpoint stay as they were. Each line gets its
 * newline back, and an empty list gives an empty file.
 */
function rewrite(file: string, change: (lines: string[]) => string[]): void {
  writeFileSync(
    file,
    change(readLogLines(file))
      .map((line) => `${line}\n`)
      .join(''),
  );
}

/** A directory with one log of three signed lines. */
function signedLog() {
  const dir = tempDir();
  const logger = new Logger({ dir });
  for (const n of [1, 2, 3]) logger.info(EVENT, { n });
  // The key is read last because the logger makes it. Callers keep this copy, so they can still
  // verify after the key file is damaged or deleted.
  return { dir, logger, file: join(dir, 'ostrel-20260331.jsonl'), key: readFileSync(keyFile(dir)) };
}

type SignedLog = ReturnType<typeof signedLog>;

// Without fake timers this replaces only the date, so real timers and child processes go on as
// usual.
beforeEach(() => vi.setSystemTime('2026-03-31T12:00:00Z'));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a line can be verified with nothing but the key', () => {
  const { dir, file, key } = signedLog();
  // The closing brace is left off on purpose: the hash covers the object closed right after
  // `detail`, while the stored line goes on with `seq`, `prev` and `hash`. The order of the fields
  // matters, as the signature is taken over the text.
  const signed = '{"ts":"2026-03-31T12:00:00.000Z","level":"info","event":"config.load","detail":{"n":1}';
  const hash = createHmac('sha256', key).update(`genesis|1|${signed}}`).digest('hex');
  expect(readLogLines(file)[0]).toBe(`${signed},"seq":1,"prev":"genesis","hash":"${hash}"}`);
  // The mode holds the file type too: 0o100000 for a regular file, plus 0o600 for access by the
  // owner alone.
  expect(statSync(keyFile(dir))).toMatchObject({ size: 32, mode: 0o100600 });
});

test('the chain goes on after a restart, and starts afresh each day', () => {
  const { dir, file, key } = signedLog();
  const logger = new Logger({ dir });
  logger.warn(EVENT);
  vi.setSystemTime('2026-04-01T00:00:00Z');
  logger.warn(EVENT);
  expect(verifyLog(file, key)).toEqual({ ok: true, total: 4 });
  expect(verifyLog(join(dir, 'ostrel-20260401.jsonl'), key)).toEqual({ ok: true, total: 1 });
});

test('details are redacted or dropped, and the level can change', () => {
  const dir = tempDir();
  const logger = new Logger({ dir, level: 'nonsense', name: '../a b' });
  const cycle: Record<string, unknown> = { password: 'x' };
  // An object that contains itself cannot be turned into JSON. The line is still written, with an
  // empty detail, so the password does not appear either.
  cycle.self = cycle;
  logger.debug(EVENT);
  logger.info(EVENT, cycle);
  logger.setLevel('debug');
  logger.debug(EVENT, { apiKey: 'x', command: 'mysql -px' });
  // Three calls after the constructor's unknown level give two lines, as the first `debug` is
  // below the level used in its place.
  expect(loggedLines(dir).map(({ detail }) => detail)).toEqual([{}, { apiKey: '***', command: 'mysql -p***' }]);
  expect(readdirSync(dir)).toContain('ostrel-20260331-..ab.jsonl');
});

test('a line that cannot be written leaves the chain whole', () => {
  const { logger, file, key } = signedLog();
  const content = readFileSync(file);
  rmSync(file);
  // A directory under the log's name makes the append fail. The line lost here must not use up a
  // number: if it did, the next one would carry 5 where verification expects 4.
  mkdirSync(file);
  logger.error(EVENT);
  rmSync(file, { recursive: true });
  writeFileSync(file, content);
  logger.error(EVENT);
  expect(verifyLog(file, key)).toEqual({ ok: true, total: 4 });
});

test.each<[string, (lines: string[]) => string[], object]>([
  ['an edited line', (lines) => lines.map((line) => line.replace('"n":2', '"n":9')), { reason: 'hash', badAt: 2 }],
  ['a removed line', (lines) => lines.toSpliced(1, 1), { reason: 'chain', badAt: 2 }],
  ['an inserted line', (lines) => lines.toSpliced(1, 0, '{}'), { reason: 'missing', badAt: 2 }],
  ['a torn line', (lines) => lines.with(2, '{"ts"'), { reason: 'json', badAt: 3 }],
  ['a cut end', (lines) => lines.slice(0, 2), { reason: 'tail', badAt: 2 }],
  ['an emptied file', () => [], { reason: 'tail', badAt: 1 }],
  ['nothing in the unsigned lines of an older version', (lines) => ['{"event":"old"}', ...lines], { ok: true }],
])('verification finds %s', (_, change, verdict) => {
  const { file, key } = signedLog();
  rewrite(file, change);
  expect(verifyLog(file, key)).toMatchObject(verdict);
});

// Each label is also the reason expected. Dropping one byte leaves a key of 31, below the 32
// required. Without its checkpoint a signed log has nothing to vouch for its end, and with two
// lines left it no longer matches the recorded 3.
test.each<[string, (log: SignedLog) => void]>([
  ['missing', ({ dir }) => rmSync(keyFile(dir))],
  ['corrupt', ({ dir, key }) => writeFileSync(keyFile(dir), key.subarray(1))],
  ['checkpoint', ({ dir, file }) => rmSync(checkpointFile(dir, file))],
  ['tail', ({ file }) => rewrite(file, (lines) => lines.slice(0, 2))],
])('a history that does not fit (%s) is never signed over, and raises one alert', (reason, damage) => {
  // Keeps the alert out of the test output and records it for the count below.
  const stderr = vi.spyOn(console, 'error').mockReturnValue();
  const log = signedLog();
  damage(log);
  // A new logger is needed, since the damage is to be met when a log is opened and continued.
  const logger = new Logger({ dir: log.dir });
  logger.info(EVENT);
  logger.info(EVENT);

  expect(linesOf(log.file).slice(-2)).toMatchObject([{ chain: 'untrusted' }, { chain: 'untrusted' }]);
  expect(verifyLog(log.file, log.key)).toMatchObject({ reason: 'untrusted' });
  // Two lines were logged, yet the list holds a single call: the alert is not repeated for each
  // line.
  expect(stderr.mock.calls).toEqual([['ostrel logkey', reason]]);
  expect(readSecurityEvents({ logsDir: log.dir })).toMatchObject([{ result: 'degraded', rule: reason }]);
  // A deleted key must stay deleted. A fresh one would let new lines pass as signed although the
  // old ones no longer verify.
  expect(existsSync(keyFile(log.dir))).toBe(reason !== 'missing');
});

test('processes of one role that start together share a key and keep their chains apart', async () => {
  const dir = tempDir();
  // Code given with `-e` has no file of its own to resolve imports from, so the logger is named by
  // its full URL. There `process.argv[1]` is the first argument, the directory.
  const script = `
    import { Logger, processWriterName } from ${JSON.stringify(new URL('./logger.ts', import.meta.url))};
    const logger = new Logger({ dir: process.argv[1], name: processWriterName('knowledge') });
    for (let n = 0; n < 20; n++) logger.info('knowledge.rpc', { n });`;
  await Promise.all(Array.from({ length: 6 }, () => promisify(execFile)(process.execPath, ['-e', script, dir])));

  // The children run on the real clock, so their logs are found by suffix and not by a dated name.
  // Six verdicts of 20 lines mean that no two processes wrote to one file, and that one key
  // verifies them all.
  const key = readFileSync(keyFile(dir));
  const verdicts = readdirSync(dir)
    .filter((name) => name.endsWith('.jsonl'))
    .map((name) => verifyLog(join(dir, name), key));
  expect(verdicts).toEqual(Array.from({ length: 6 }, () => ({ ok: true, total: 20 })));
});

describe('the shared checkpoint of older versions', () => {
  // Puts a log back into the older layout. The log's own checkpoint has to go, as it would be
  // preferred to the shared one. Passing `mac` replaces the valid signature.
  function withLegacy(others: object, mac?: string) {
    const log = signedLog();
    const { seq, hash } = linesOf(log.file).at(-1) ?? {};
    const files = { [basename(log.file)]: { seq, hash }, ...others };
    rmSync(checkpointFile(log.dir, log.file));
    writeTree(log.dir, { '.logckpt': JSON.stringify({ files, mac: mac ?? checkpointMac(log.key, files) }) });
    return log;
  }

  test('is honoured, split up and deleted', () => {
    // This log does not exist, and its hash need only be a string: entries are carried over
    // without a look at the files they name.
    const old = { 'cli-20260301.jsonl': { seq: 7, hash: 'h' } };
    const { dir, file, key } = withLegacy(old);
    new Logger({ dir }).info(EVENT);
    expect(verifyLog(file, key)).toEqual({ ok: true, total: 4 });
    expect(existsSync(join(dir, '.logckpt'))).toBe(false);
    expect(loadCheckpoint(dir, key, 'cli-20260301.jsonl')).toEqual({ ok: true, files: old });
  });

  test('counts for nothing when it is forged', () => {
    const { dir, file, key } = withLegacy({}, 'forged');
    expect(verifyLog(file, key)).toMatchObject({ reason: 'checkpoint' });
    // The new log is empty and needs no recorded end, so it can be signed. Saving its tail then
    // comes upon the shared checkpoint, whose signature fails before anything is split off or
    // deleted.
    new Logger({ dir, name: 'other' }).info(EVENT);
    expect(existsSync(join(dir, '.logckpt'))).toBe(true);
    expect(existsSync(checkpointFile(dir, file))).toBe(false);
  });
});

test('the purge goes by the date in the name, and takes checkpoints along', () => {
  // The last two names carry a writer's suffix after the date, which must not hide the day.
  const old = ['cli-20260101.jsonl', 'ostrel-20260228-chat-7.jsonl', 'security-2026-02-28-7-ab.jsonl'];
  const kept = ['.logkey', 'notes-20200101.jsonl', 'ostrel-20260301.jsonl', 'ostrel-20260330.jsonl'];
  const files = [...old, ...kept, '.logckpt.d/cli-20260101.jsonl.json'];
  const logsDir = writeTree(tempDir(), Object.fromEntries(files.map((name) => [name, 'ab'])));

  // Zero does not mean that nothing is kept: 1 March, 30 days before the fixed date, stays and 28
  // February goes. The three logs hold 2 bytes each, which makes 6; the checkpoint deleted with
  // them is not counted.
  expect(runMaintenanceCheck({ logsDir, retentionDays: 0 })).toMatchObject({
    purge: { deleted: old, freedBytes: 6 },
    disk: { freeBytes: expect.any(Number) },
  });
  expect(readdirSync(logsDir, { recursive: true })).toEqual(['.logckpt.d', ...kept]);
  // A negative retention is not taken literally either. It removes 1 March but spares 30 March,
  // where a cutoff in the future would take both.
  expect(purgeOldLogs(logsDir, -5).deleted).toEqual(['ostrel-20260301.jsonl']);
  // With no such directory the free space is unknown, which is given as null and not as a failure.
  expect(runMaintenanceCheck({ logsDir: join(logsDir, 'none') }).disk).toEqual({ ok: true, freeBytes: null });
});

test('every event name is unique and begins with its domain', () => {
  // The dot is part of the prefix, so a name that merely starts with the same letters as its
  // domain is caught.
  const names = Object.entries(EVENTS).flatMap(([domain, events]) => {
    expect(Object.values(events).filter((name) => !name.startsWith(`${domain}.`))).toEqual([]);
    return Object.values(events);
  });
  // A set keeps the first of equal names in order, so a duplicate makes the right side shorter.
  expect(names).toEqual([...new Set(names)]);
});
