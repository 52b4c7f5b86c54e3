// The only way in which the configuration file is read and written. A write changes the file's own newest content
// under the lock, so no process loses another's change, and neither defaults nor environment values reach the file.
// Wherever a path is taken, undefined means the default file.
import { existsSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Config, ConfigHistoryEntry, ConfigRecovery, McpServerDef } from '../../../common/config.ts';
import { tolerating } from '../../../common/errors.ts';
import { asRecord, asText, isPlainObject, isUnsafeKey, type JsonObject } from '../../../common/json.ts';
import { atomicConfigWrite } from '../atomic-file.ts';
import { expandHome } from '../paths.ts';
import { DENYLIST, LEGACY_DENYLIST } from './default-lists.ts';
import { DEFAULT_CONFIG, withDefaults } from './defaults.ts';
import { resolveEnv, withGatewayOverrides } from './environment.ts';
import { CONFIG_BACKUP_INVALID, configDamaged } from './errors.ts';
import { checkConfigShape, readConfigObject } from './file.ts';
import { backupConfig, snapshotIds } from './history.ts';
import { configFile, withConfigLock } from './lock.ts';
import { prepareConfigRestore, readRecoverableConfig, recoverSnapshotKey, rememberConfig } from './recovery.ts';
import { hasEncryptedApiKeys, hasPlainSecrets, openConfigSecrets, sealConfigSecrets } from './secrets.ts';

type ConfigPath = string | undefined;

export interface LoadedConfig {
  /** What the system runs on: references resolved, the gateway's overrides applied, the workspace absolute. */
  config: Config;
  /** The same before the environment had its say, for screens that edit. Its secrets are open: redact it to show it. */
  raw: Config;
  exists: boolean;
  path: string;
  recovery: ConfigRecovery | null;
}

/** Needs no lock and no write access. Throws only when the file is damaged and nothing can stand in for it. */
export function loadConfig(configPath?: string): LoadedConfig {
  const path = configFile(configPath);
  const exists = existsSync(path);
  const { raw: stored, recovery } = readRecoverableConfig(path, checkConfigShape);

  const raw = withDefaults(stored);
  raw.security.denylist = widenLegacyDenylist(raw.security.denylist);
  openConfigSecrets(raw, path);

  const config = resolveEnv(withGatewayOverrides(raw));
  const workspace = asText(config.security.workspaceRoot) || DEFAULT_CONFIG.security.workspaceRoot;
  config.security.workspaceRoot = resolve(expandHome(workspace));
  return { config, raw, exists, path, recovery };
}

/**
 * A list from before the newer defaults gains them, if it holds every old one. A list that its owner has cut stays as it
 * is, and so does one that holds some of the newer rules: the owner has removed the others.
 */
function widenLegacyDenylist(rules: string[]): string[] {
  const newer = DENYLIST.filter((rule) => !LEGACY_DENYLIST.includes(rule));
  const isLegacy =
    Array.isArray(rules) &&
    LEGACY_DENYLIST.every((rule) => rules.includes(rule)) &&
    !newer.some((rule) => rules.includes(rule));
  return isLegacy ? [...rules, ...newer] : rules;
}

function withLockedFile<T>(configPath: ConfigPath, work: (file: string) => T): T {
  const file = configFile(configPath);
  return withConfigLock(file, () => work(file));
}

/**
 * Makes `value` the file's whole content and returns the file's path. A damaged file is never overwritten. Other small
 * files with secrets are saved this way too, but only one named `config.json` has a shape and a history.
 */
export function saveConfig(configPath: ConfigPath, value: object): string {
  return withLockedFile(configPath, (file) => {
    if (!isPlainObject(value)) throw configDamaged();
    if (basename(file) === 'config.json') {
      saveWithHistory(file, value);
    } else {
      readConfigObject(file);
      writeSealed(file, value);
    }
    return file;
  });
}

function saveWithHistory(file: string, content: JsonObject): void {
  checkConfigShape(content);
  // A file whose secrets no longer open is no restore point, but it must stay possible to enter them again.
  const snapshot = () => tolerating([CONFIG_BACKUP_INVALID], () => createConfigBackup(file));
  if (existsSync(file)) snapshot();
  else if (snapshotIds(file).length > 0) throw configDamaged();
  rememberConfig(file, writeSealed(file, content));
  snapshot();
}

function writeSealed(file: string, content: JsonObject): JsonObject {
  const sealed = sealConfigSecrets(content, file);
  atomicConfigWrite(file, JSON.stringify(sealed, null, 2));
  return sealed;
}

/** Lets `edit` change the file's own content in place, and saves it. When `edit` throws, nothing is written. */
export function updateConfig(configPath: ConfigPath, edit: (content: JsonObject) => unknown): string {
  return withLockedFile(configPath, (file) => {
    const content = readConfigObject(file);
    edit(content);
    return saveConfig(file, content);
  });
}

/** For use in an edit: the object at a path of keys. Whatever stands in the way is replaced by an empty object. */
export function objectAt(content: JsonObject, ...keys: string[]): JsonObject {
  return keys.reduce((holder, key) => {
    if (isUnsafeKey(key)) throw invalidKey(keys.join('.'));
    const member = holder[key];
    return (holder[key] = isPlainObject(member) ? member : {});
  }, content);
}

function invalidKey(keyPath: string): Error {
  return new Error(`invalid config key: ${keyPath}`);
}

/** Sets the value at a dotted key such as `web.appearance.theme`; undefined removes it. */
export function setConfigValue(configPath: ConfigPath, keyPath: string, value: unknown): string {
  const keys = keyPath
    .split('.')
    .map((key) => key.trim())
    .filter(Boolean);
  const last = keys.at(-1);
  if (last === undefined || keys.some(isUnsafeKey)) throw invalidKey(keyPath);
  return updateConfig(configPath, (content) => (objectAt(content, ...keys.slice(0, -1))[last] = value));
}

export function saveUiLanguage(configPath: ConfigPath, language: string): string {
  return setConfigValue(configPath, 'ui.language', language);
}

export function saveMcpServer(configPath: ConfigPath, name: string, definition: McpServerDef): string {
  if (isUnsafeKey(name)) throw invalidKey(`mcp.servers.${name}`);
  return updateConfig(configPath, (content) => (objectAt(content, 'mcp', 'servers')[name] = definition));
}

/** Edits a table of named entries when it has one called `name`. Gives null, and writes nothing, unless `edit` did. */
function updateEntry(
  configPath: ConfigPath,
  [section, tableName, name]: [section: keyof Config, table: string, name: string],
  edit: (entry: unknown, table: JsonObject) => boolean,
): string | null {
  return withLockedFile(configPath, (file) => {
    const content = readConfigObject(file);
    const table = asRecord(asRecord(content[section])[tableName]);
    return Object.hasOwn(table, name) && edit(table[name], table) ? saveConfig(file, content) : null;
  });
}

/** Null when the file has no such provider: one that exists only through the environment gets no partial entry. */
export function saveProviderModels(configPath: ConfigPath, name: string, models: readonly string[]): string | null {
  return updateEntry(
    configPath,
    ['llm', 'providers', name],
    (provider) => isPlainObject(provider) && Reflect.set(provider, 'models', [...models]),
  );
}

/** Null when the file has no such server. */
export function setMcpServerEnabled(configPath: ConfigPath, name: string, enabled: boolean): string | null {
  return updateEntry(
    configPath,
    ['mcp', 'servers', name],
    (server) => isPlainObject(server) && Reflect.set(server, 'enabled', enabled),
  );
}

/** Null when the file has no such server. */
export function removeMcpServer(configPath: ConfigPath, name: string): string | null {
  return updateEntry(configPath, ['mcp', 'servers', name], (_, servers) => delete servers[name]);
}

export function createConfigBackup(configPath?: string): ConfigHistoryEntry {
  return withLockedFile(configPath, (file) => {
    checkConfigShape(readConfigObject(file, { missing: false }));
    return backupConfig(file);
  });
}

/** Makes a snapshot the file's content. This is the one way back from a damaged or vanished file. */
export function restoreConfig(configPath: ConfigPath, id: string): { id: string; restartRequired: true } {
  return withLockedFile(configPath, (file) => {
    const snapshot = prepareConfigRestore(file, id, checkConfigShape);
    recoverSnapshotKey(file, snapshot);
    rememberConfig(file, writeSealed(file, snapshot.decoded));
    backupConfig(file);
    return { id, restartRequired: true };
  });
}

/** Seals credentials that were typed into the file and opens model keys that older releases sealed. True if it wrote. */
export function migrateConfigSecrets(configPath?: string): boolean {
  try {
    return withLockedFile(configPath, (file) => {
      const content = readConfigObject(file);
      if (!hasPlainSecrets(content) && !hasEncryptedApiKeys(content)) return false;
      const sealed = sealConfigSecrets(content, file);
      if (isDeepStrictEqual(sealed, content)) return false;
      saveConfig(file, sealed);
      return true;
    });
  } catch {
    // The file is as it was, and the load that follows reports whatever is wrong with it.
    return false;
  }
}
