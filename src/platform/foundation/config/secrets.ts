// Sealing guards against `config.json` being copied away on its own; any process of the same user can read the key.
// A value that cannot be opened is never dropped: it stays sealed, in memory and on disk, until its key is back.
import { tDetected } from '../i18n/i18n.ts';
import { isSealed, seal, unseal } from './cipher.ts';
import { backupInvalid, CONFIG_BACKUP_INVALID } from './errors.ts';
import { isLiteralSecret } from './redact.ts';
import { credentialFields, modelKeyFields, type SecretField } from './secret-fields.ts';
import { configKey, readConfigKey, secretKeyFile } from './secret-key.ts';

const warnedFiles = new Set<string>();

/** Replaces each sealed value by its plain text, in place. Never throws: what does not open earns one warning. */
export function openConfigSecrets(config: unknown, configPath: string, { apiKeysOnly = false } = {}): void {
  const fields = sealedFields(config, apiKeysOnly);
  if (!configPath || fields.length === 0) return;
  const key = readConfigKey(configPath);
  if (typeof key === 'string' || !openAll(fields, key)) warnOnce('security.secretDecryptFailed', configPath);
}

/** The copy to write to disk: model keys in plain, every other credential sealed. */
export function sealConfigSecrets<T>(config: T, configPath: string): T {
  const copy = structuredClone(config);
  openConfigSecrets(copy, configPath, { apiKeysOnly: true });
  const fields = unsealedCredentials(copy);
  if (fields.length === 0) return copy;

  const key = configKey(configPath);
  if (!key) throw new Error(warnOnce('security.secretKeyUnreadable', configPath));
  for (const field of fields) field.replace(seal(field.text, key));
  return copy;
}

/** A copy opened with the given key and not the key file. Throws unless every sealed value opens. */
export function decodeConfigSecrets<T>(config: T, key: Buffer | null): T {
  const copy = structuredClone(config);
  const fields = sealedFields(copy);
  if (fields.length === 0 || (key && openAll(fields, key))) return copy;
  throw Object.assign(backupInvalid(), { code: CONFIG_BACKUP_INVALID });
}

export function hasPlainSecrets(config: unknown): boolean {
  return unsealedCredentials(config).length > 0;
}

export function hasEncryptedApiKeys(config: unknown): boolean {
  return sealedFields(config, true).length > 0;
}

function sealedFields(config: unknown, apiKeysOnly = false): SecretField[] {
  return [...modelKeyFields(config), ...(apiKeysOnly ? [] : credentialFields(config))].filter(({ text }) =>
    isSealed(text),
  );
}

function unsealedCredentials(config: unknown): SecretField[] {
  return credentialFields(config).filter(({ text }) => isLiteralSecret(text) && !isSealed(text));
}

/** Opens the fields that can be opened, and answers whether that was all of them. */
function openAll(fields: SecretField[], key: Buffer): boolean {
  let all = true;
  for (const field of fields) {
    const plain = unseal(field.text, key);
    if (plain === undefined) all = false;
    else field.replace(plain);
  }
  return all;
}

/** Prints the warning unless one was printed for this file before, and returns its text. */
function warnOnce(key: 'security.secretDecryptFailed' | 'security.secretKeyUnreadable', file: string): string {
  const text = tDetected(key, { file, path: secretKeyFile(file) });
  if (!warnedFiles.has(file)) console.error(text);
  warnedFiles.add(file);
  return text;
}
