// Every saved state of `config.json` is also kept as a snapshot, together with the key that opens its secrets.
// Whatever writes here runs inside the configuration lock.
import { randomBytes } from 'node:crypto';
import { chmodSync, lstatSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { ConfigHistoryEntry } from '../../../common/config.ts';
import { tolerating } from '../../../common/errors.ts';
import { isPlainObject, type JsonObject } from '../../../common/json.ts';
import { atomicConfigWrite } from '../atomic-file.ts';
import { sha256Hex } from '../digest.ts';
import { backupInvalid } from './errors.ts';
import { readConfigObject } from './file.ts';
import { secretKeyFile } from './secret-key.ts';
import { decodeConfigSecrets } from './secrets.ts';

export interface ConfigSnapshot {
  id: string;
  createdAt: number;
  size: number;
  /** The key file as it was then. */
  key: Buffer | null;
  /** The configuration with its secrets opened by that key. */
  decoded: JsonObject;
}

const SNAPSHOT_ID = /^\d{13}-[0-9a-f]{16}$/;
const KEPT_SNAPSHOTS = 5;

export function configHistoryDir(file: string): string {
  return join(dirname(file), 'config-backups');
}

/** Whether there is a history. It holds keys, so a link in its place is refused, not followed. */
function historyExists(file: string): boolean {
  const entry = lstatSync(configHistoryDir(file), { throwIfNoEntry: false });
  if (entry && !entry.isDirectory()) throw backupInvalid();
  return entry !== undefined;
}

/** Returns the history directory, created if need be and closed to other users. */
export function ensureHistoryDir(file: string): string {
  const dir = configHistoryDir(file);
  if (!historyExists(file)) mkdirSync(dir, { recursive: true, mode: 0o700 });
  if (process.platform !== 'win32') chmodSync(dir, 0o700);
  return dir;
}

/** The time and a random part: the form of snapshot ids, which sort by age. */
export function stampedId(time: number): string {
  return `${time}-${randomBytes(8).toString('hex')}`;
}

/** The bytes of the key file, whatever their number; null when there is no such file. */
export function readKeyBytes(file: string): Buffer | null {
  return tolerating(['ENOENT'], () => readFileSync(secretKeyFile(file))) ?? null;
}

function snapshotFile(file: string, id: string): string {
  return join(configHistoryDir(file), `${id}.json`);
}

function snapshotHash(config: JsonObject, key: unknown): string {
  return sha256Hex(JSON.stringify([config, key]));
}

/** Reads and verifies one snapshot. */
export function readSnapshot(file: string, id: string): ConfigSnapshot {
  if (!SNAPSHOT_ID.test(id)) throw backupInvalid();
  historyExists(file);
  const entry = lstatSync(snapshotFile(file, id));
  if (!entry.isFile()) throw backupInvalid();

  const { version, createdAt, config, key, hash } = readConfigObject(snapshotFile(file, id), { missing: false });
  if (version !== 1 || typeof createdAt !== 'number' || !isPlainObject(config)) throw backupInvalid();
  if (hash !== snapshotHash(config, key)) throw backupInvalid();
  const keyBytes = typeof key === 'string' ? Buffer.from(key, 'base64') : null;
  return { id, createdAt, size: entry.size, key: keyBytes, decoded: decodeConfigSecrets(config, keyBytes) };
}

/** The ids of all snapshots, valid or not, newest first. */
export function snapshotIds(file: string): string[] {
  if (!historyExists(file)) return [];
  return readdirSync(configHistoryDir(file))
    .filter((name) => name.endsWith('.json'))
    .map((name) => name.slice(0, -'.json'.length))
    .filter((id) => SNAPSHOT_ID.test(id))
    .sort()
    .reverse();
}

function tryReadSnapshot(file: string, id: string): ConfigSnapshot | undefined {
  try {
    return readSnapshot(file, id);
  } catch {
    // Whatever the reason, it is no restore point; the list shows it as invalid.
    return undefined;
  }
}

/** The snapshots that pass verification, newest first. Each is read only when it is asked for. */
export function* validSnapshots(file: string): Generator<ConfigSnapshot, undefined> {
  for (const id of snapshotIds(file)) {
    const snapshot = tryReadSnapshot(file, id);
    if (snapshot) yield snapshot;
  }
}

function historyEntry({ id, createdAt, size }: ConfigSnapshot): ConfigHistoryEntry {
  return { id, createdAt, size, valid: true };
}

/** What may be shown of the history, newest first: neither content nor keys. */
export function listConfigHistory(file: string): ConfigHistoryEntry[] {
  return snapshotIds(file).map((id) => {
    const snapshot = tryReadSnapshot(file, id);
    return snapshot ? historyEntry(snapshot) : { id, createdAt: Number.parseInt(id, 10), size: 0, valid: false };
  });
}

/** Takes a snapshot and prunes the oldest, unless the newest one holds the same values; then that is the answer. */
export function backupConfig(file: string): ConfigHistoryEntry {
  const config = readConfigObject(file, { missing: false });
  const keyBytes = readKeyBytes(file);
  // Compared in the clear, because sealing the same value twice gives two different texts.
  const decoded = decodeConfigSecrets(config, keyBytes);
  const [newest] = validSnapshots(file);
  if (newest && JSON.stringify(newest.decoded) === JSON.stringify(decoded)) return historyEntry(newest);

  ensureHistoryDir(file);
  const earlier = listConfigHistory(file);
  // Ids must grow even when the clock has gone back.
  const createdAt = Math.max(Date.now(), ...earlier.map((entry) => entry.createdAt + 1));
  const id = stampedId(createdAt);
  const key = keyBytes?.toString('base64') ?? null;
  const text = JSON.stringify({ version: 1, createdAt, config, key, hash: snapshotHash(config, key) });
  atomicConfigWrite(snapshotFile(file, id), text);

  const outdated = earlier.filter((entry) => entry.valid).slice(KEPT_SNAPSHOTS - 1);
  for (const entry of outdated) rmSync(snapshotFile(file, entry.id), { force: true });
  return { id, createdAt, size: Buffer.byteLength(text), valid: true };
}
