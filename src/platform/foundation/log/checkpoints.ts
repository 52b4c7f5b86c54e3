import {
  closeSync,
  existsSync,
  fstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { tolerating } from '../../../common/errors.ts';
import { isPlainObject, parseJson } from '../../../common/json.ts';
import { publishFile } from '../atomic-file.ts';
import { hmacSha256Hex } from '../digest.ts';
import { CHECKPOINT_DIR, LEGACY_CHECKPOINT } from './log-key.ts';

// A chain shows that no line was changed, but not that none was cut off its end. The signed checkpoint does.

/** Where a log file ends: a line number and a hash for main logs, a size in bytes and a MAC for security logs. */
export interface Tail {
  seq: number;
  hash: string;
}

type Tails = Record<string, Tail>;

export type Checkpoint = { ok: true; files: Tails } | { ok: false; missing: boolean };

export function checkpointFile(dir: string, file: string): string {
  return join(dir, CHECKPOINT_DIR, `${basename(file)}.json`);
}

/** The well-formed entries, sorted by name: the form that is signed. */
export function canonicalFiles(files: unknown): Tails {
  if (!isPlainObject(files)) return {};
  const entries = Object.keys(files)
    .toSorted()
    .flatMap((name) => {
      const entry = files[name];
      if (!isPlainObject(entry) || typeof entry.seq !== 'number' || typeof entry.hash !== 'string') return [];
      return [[name, { seq: entry.seq, hash: entry.hash }] as const];
    });
  return Object.fromEntries(entries);
}

export function checkpointMac(key: Buffer, files: unknown): string {
  return hmacSha256Hex(key, JSON.stringify(canonicalFiles(files)));
}

function checkpointText(key: Buffer, name: string, tail: Tail): string {
  const files = { [name]: tail };
  return JSON.stringify({ v: 1, files, mac: checkpointMac(key, files) });
}

/** Null when there is no such file; throws when it is damaged or forged. */
function readVerified(file: string, key: Buffer): Tails | null {
  const text = tolerating(['ENOENT'], () => readFileSync(file, 'utf8'));
  if (text === undefined) return null;
  const body = parseJson(text);
  if (!isPlainObject(body) || body.mac !== checkpointMac(key, body.files)) throw new Error('checkpoint');
  return canonicalFiles(body.files);
}

/** The verified checkpoint that covers `file`: its own, or else the one that older versions shared. */
export function loadCheckpoint(dir: string, key: Buffer, file: string): Checkpoint {
  try {
    const files = readVerified(checkpointFile(dir, file), key) ?? readVerified(join(dir, LEGACY_CHECKPOINT), key);
    return files ? { ok: true, files } : { ok: false, missing: true };
  } catch {
    return { ok: false, missing: false };
  }
}

/** What the checkpoint says about the end of `file`, if anything. */
export function recordedTail(checkpoint: Checkpoint, file: string): Tail | undefined {
  return checkpoint.ok ? checkpoint.files[basename(file)] : undefined;
}

export function sameTail(recorded: Tail | undefined, actual: Tail): boolean {
  return recorded?.seq === actual.seq && recorded.hash === actual.hash;
}

function ensureCheckpointDir(dir: string): void {
  mkdirSync(dir, { recursive: true, mode: 0o700 });
}

/** Splits the shared checkpoint of older versions into one for each file, and deletes it. */
export function retireLegacyCheckpoint(dir: string, key: Buffer): void {
  const legacy = join(dir, LEGACY_CHECKPOINT);
  // This runs for every line, and asking is far cheaper than a failed read.
  const files = existsSync(legacy) && readVerified(legacy, key);
  if (!files) return;
  ensureCheckpointDir(join(dir, CHECKPOINT_DIR));
  for (const [name, tail] of Object.entries(files)) {
    if (name !== basename(name) || ['', '.', '..'].includes(name)) throw new Error('checkpoint');
    // A checkpoint that is there already is newer, and stays.
    publishFile(checkpointFile(dir, name), checkpointText(key, name, tail));
  }
  rmSync(legacy, { force: true });
}

export function saveTail(dir: string, key: Buffer, file: string, seq: number, hash: string): void {
  const target = checkpointFile(dir, file);
  const text = checkpointText(key, basename(file), { seq, hash });
  if (!overwrite(target, text)) replace(target, text);
  retireLegacyCheckpoint(dir, key);
}

/**
 * Writes over a checkpoint that is no longer than the new one, and tells whether it could. So few bytes are written
 * whole or not at all, and many file systems go to the disk whenever one file is renamed over another.
 */
function overwrite(target: string, text: string): boolean {
  const bytes = Buffer.from(text);
  let fd: number;
  try {
    fd = openSync(target, 'r+');
  } catch {
    return false;
  }
  try {
    return fstatSync(fd).size <= bytes.length && writeSync(fd, bytes) === bytes.length;
  } finally {
    closeSync(fd);
  }
}

function replace(target: string, text: string): void {
  const draft = `${target}.${process.pid}.tmp`;
  ensureCheckpointDir(dirname(target));
  try {
    writeFileSync(draft, text, { mode: 0o600 });
    renameSync(draft, target);
  } catch (error) {
    rmSync(draft, { force: true });
    throw error;
  }
}
