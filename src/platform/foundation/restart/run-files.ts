import { appendFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { asText, isRecord, isStringList, type JsonObject } from '../../../common/json.ts';
import { nowIso } from '../../../common/time.ts';
import { readJsonSafe, writeJson } from '../json-file.ts';
import { ensureDir } from '../paths.ts';

// The small files through which the processes of one installation find each other and hand over.
// Times are in milliseconds; a file that is missing or damaged reads as null.

const RUN_FILES = {
  web: 'web.json',
  successor: 'restart.json',
  request: 'restart-request.json',
  done: 'restart-done.json',
  lock: 'restarting.json',
  errors: 'restart-error.log',
};

/** For the files whose `argv` can hold the access token. */
const OWNER_ONLY = { mode: 0o600 };

type RunFile = keyof typeof RUN_FILES;
type Stamped<T> = T & { ts: number };

export interface RunPaths {
  root: string;
  run?: string;
}

/** The web host that is listening. */
export interface WebManifest {
  pid: number;
  /** "web" and its arguments, to start it again; the desktop host has none. */
  argv?: string[];
  cwd: string;
  kind: 'cli' | 'desktop';
  /** A rebuild inside the process keeps the pid and changes this. */
  startedAt: number;
}

/** What the restart watcher is to start. */
export interface SuccessorManifest {
  execPath: string;
  argv: string[];
  cwd: string;
  reason: string;
  parentPid: number;
  ts: number;
}

export interface RestartRequest {
  /** Restart at once, without waiting until the system is idle. */
  force: boolean;
  reason: string;
  source: string;
}

/** The mark of a successful restart: the watcher gives `pid` and `attempts`, the desktop host `kind`. */
export interface RestartDone {
  reason?: string;
  kind?: 'desktop';
  pid?: number;
  attempts?: number;
  ts?: number;
}

export interface RestartLock {
  pid: number;
  ts: number;
}

export function runDir(paths: RunPaths): string {
  return paths.run || join(paths.root, 'run');
}

export function runFile(paths: RunPaths, name: RunFile): string {
  return join(runDir(paths), RUN_FILES[name]);
}

function read<T>(paths: RunPaths, name: RunFile, shape: (stored: JsonObject) => T): Stamped<T> | null {
  const stored = readJsonSafe(runFile(paths, name));
  return isRecord(stored) ? { ...shape(stored), ts: wholeNumber(stored.ts) } : null;
}

function wholeNumber(value: unknown): number {
  return Math.trunc(Number(value)) || 0;
}

function remove(paths: RunPaths, name: RunFile): void {
  try {
    rmSync(runFile(paths, name), { force: true });
  } catch {
    // Every reader copes with a leftover, and a shutdown must not stop at one.
  }
}

export function writeWebManifest(paths: RunPaths, manifest: WebManifest): boolean {
  return writeJson(runFile(paths, 'web'), { ...manifest, ts: Date.now() }, OWNER_ONLY);
}

export function readWebManifest(paths: RunPaths): Stamped<WebManifest> | null {
  return read<WebManifest>(paths, 'web', ({ pid, argv, cwd, kind, startedAt }) => ({
    pid: wholeNumber(pid),
    ...(isStringList(argv) && { argv }),
    cwd: asText(cwd),
    kind: kind === 'desktop' ? 'desktop' : 'cli',
    startedAt: wholeNumber(startedAt),
  }));
}

export function clearWebManifest(paths: RunPaths): void {
  remove(paths, 'web');
}

export function writeSuccessorManifest(paths: RunPaths, manifest: SuccessorManifest): boolean {
  return writeJson(runFile(paths, 'successor'), manifest, OWNER_ONLY);
}

export function readSuccessorManifest(paths: RunPaths): SuccessorManifest | null {
  return read(paths, 'successor', ({ execPath, argv, cwd, reason, parentPid }) => ({
    execPath: asText(execPath),
    argv: isStringList(argv) ? argv : [],
    cwd: asText(cwd),
    reason: asText(reason),
    parentPid: wholeNumber(parentPid),
  }));
}

export function clearSuccessorManifest(paths: RunPaths): void {
  remove(paths, 'successor');
}

export function writeRestartRequest(
  paths: RunPaths,
  { force = false, reason = '', source = 'cli' }: Partial<RestartRequest> = {},
): boolean {
  return writeJson(runFile(paths, 'request'), { force, reason, source, ts: Date.now() });
}

export function readRestartRequest(paths: RunPaths): Stamped<RestartRequest> | null {
  return read(paths, 'request', ({ force, reason, source }) => ({
    force: Boolean(force),
    reason: asText(reason),
    source: asText(source),
  }));
}

export function clearRestartRequest(paths: RunPaths): void {
  remove(paths, 'request');
}

export function writeRestartDone(paths: RunPaths, done: RestartDone = {}): boolean {
  return writeJson(runFile(paths, 'done'), { ...done, ts: done.ts ?? Date.now() });
}

export function readRestartDone(paths: RunPaths): Stamped<RestartDone> | null {
  return read<RestartDone>(paths, 'done', ({ reason, kind, pid, attempts }) => ({
    reason: asText(reason),
    ...(kind === 'desktop' && { kind }),
    ...(typeof pid === 'number' && { pid }),
    ...(typeof attempts === 'number' && { attempts }),
  }));
}

export function consumeRestartDone(paths: RunPaths): Stamped<RestartDone> | null {
  const done = readRestartDone(paths);
  // Removing what was not read could take a mark that the watcher has written just now.
  if (done) remove(paths, 'done');
  return done;
}

export function readRestartLock(paths: RunPaths): RestartLock | null {
  return read(paths, 'lock', ({ pid }) => ({ pid: wholeNumber(pid) }));
}

export function releaseRestartLock(paths: RunPaths): void {
  remove(paths, 'lock');
}

export function restartErrorLogFile(paths: RunPaths): string {
  return runFile(paths, 'errors');
}

export function appendRestartError(paths: RunPaths, line: string): void {
  try {
    ensureDir(runDir(paths));
    appendFileSync(restartErrorLogFile(paths), `[${nowIso()}] ${line}\n`);
  } catch {
    // A diagnostic must never stop a restart.
  }
}
