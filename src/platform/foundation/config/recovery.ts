import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ConfigRecovery } from '../../../common/config.ts';
import type { JsonObject } from '../../../common/json.ts';
import { atomicConfigWrite } from '../atomic-file.ts';
import { backupInvalid, configDamaged } from './errors.ts';
import { readConfigObject } from './file.ts';
import {
  backupConfig,
  type ConfigSnapshot,
  ensureHistoryDir,
  readKeyBytes,
  readSnapshot,
  snapshotIds,
  stampedId,
  validSnapshots,
} from './history.ts';
import { KEY_BYTES, secretKeyFile } from './secret-key.ts';
import { decodeConfigSecrets } from './secrets.ts';

/** Throws on content that the caller cannot use. */
type Validate = (content: JsonObject) => void;

const lastGoodCopies = new Map<string, JsonObject>();

/** Keeps the content for the day that the file cannot be read. */
export function rememberConfig(file: string, content: JsonObject): void {
  lastGoodCopies.set(file, structuredClone(content));
}

/**
 * The file's content; when it is damaged or has vanished, the last good copy of this process, else the newest usable
 * snapshot. The file itself is left as it is.
 */
export function readRecoverableConfig(
  file: string,
  validate: Validate = () => {},
): { raw: JsonObject; recovery: ConfigRecovery | null } {
  const lastGood = lastGoodCopies.get(file);
  try {
    const exists = existsSync(file);
    if (!exists && (lastGood || snapshotIds(file).length > 0)) throw configDamaged();
    const raw = readConfigObject(file);
    validate(raw);
    // A file that has never been there cannot vanish, so its empty stand-in is not remembered.
    if (exists) rememberConfig(file, raw);
    return { raw, recovery: null };
  } catch (error) {
    if (lastGood) return { raw: structuredClone(lastGood), recovery: { damaged: true, source: 'memory' } };
    const snapshot = validSnapshots(file).find(({ decoded }) => passes(() => validate(decoded)));
    if (!snapshot) throw error;
    return { raw: snapshot.decoded, recovery: { damaged: true, source: snapshot.id } };
  }
}

/** Verifies the snapshot and secures the current file: as a snapshot when it is sound, else in quarantine. */
export function prepareConfigRestore(file: string, id: string, validate: Validate): ConfigSnapshot {
  const snapshot = readSnapshot(file, id);
  validate(snapshot.decoded);
  const historyDir = ensureHistoryDir(file);
  if (!existsSync(file)) return snapshot;

  const sound = passes(() => {
    const current = readConfigObject(file, { missing: false });
    validate(current);
    decodeConfigSecrets(current, readKeyBytes(file));
  });
  if (sound) backupConfig(file);
  else atomicConfigWrite(join(historyDir, `corrupt-${stampedId(Date.now())}.json`), readFileSync(file));
  return snapshot;
}

/** Puts the snapshot's key in place of a missing or broken one. A sound key stays: other files may be sealed with it. */
export function recoverSnapshotKey(file: string, { key }: ConfigSnapshot): void {
  if (!key) return;
  const current = readKeyBytes(file);
  if (current?.length === KEY_BYTES) return;
  if (key.length !== KEY_BYTES) throw backupInvalid();
  if (current) atomicConfigWrite(join(ensureHistoryDir(file), `corrupt-key-${Date.now()}.bin`), current);
  atomicConfigWrite(secretKeyFile(file), key);
}

function passes(check: () => void): boolean {
  try {
    check();
    return true;
  } catch {
    return false;
  }
}
