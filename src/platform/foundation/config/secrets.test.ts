/*
 * Follows secrets from the store to the disk and back, reading the stored JSON directly to tell
 * sealed texts from plain ones. The cases cover the sealed format, which fields are sealed, the
 * migration of older files, and a key that is lost or broken. The last one checks redaction, which
 * changes a copy for display and has nothing to do with the key.
 */
import { subtle } from 'node:crypto';
import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempHome } from '../../../../test/support/home.ts';
import { seal } from './cipher.ts';
import { redactSecrets } from './redact.ts';
import { secretKeyFile } from './secret-key.ts';
import { loadConfig, migrateConfigSecrets, saveConfig, setConfigValue } from './store.ts';

/**
 * Nonce and tag alone take 12 + 16 = 28 bytes, which is 40 characters of base64, so a shorter text
 * cannot be a sealed one.
 */
const sealed = expect.stringMatching(/^enc:v1:.{40}/);
const stored = (file: string) => JSON.parse(readFileSync(file, 'utf8'));

// Keeps expected complaints out of the output and lets a test count them.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => vi.restoreAllMocks());

test('a sealed value opens with nothing but the key file and AES-GCM', async () => {
  const { configFile } = tempHome();
  setConfigValue(configFile, 'web.token', '令牌 token');
  expect(statSync(secretKeyFile(configFile)).mode & 0o777).toBe(0o600);

  const bytes = Buffer.from(stored(configFile).web.token.replace('enc:v1:', ''), 'base64');
  const key = await subtle.importKey('raw', readFileSync(secretKeyFile(configFile)), 'AES-GCM', false, ['decrypt']);
  // The stored order is nonce, tag, ciphertext, while Web Crypto wants the tag after the
  // ciphertext.
  const body = Buffer.concat([bytes.subarray(28), bytes.subarray(12, 28)]);
  const plain = await subtle.decrypt({ name: 'AES-GCM', iv: bytes.subarray(0, 12) }, key, body);
  expect(Buffer.from(plain).toString()).toBe('令牌 token');
});

test('credentials are sealed on disk and open in memory; everything else stays plain', () => {
  // One shape serves as input and as expectation; only the places filled with `secret` may differ.
  // References, empty texts and `runtime.env` must stay as they are.
  const tree = (secret: unknown) => ({
    llm: { providers: { p: { apiKey: 'plain' } } },
    plugins: {
      im: {
        clientSecret: secret,
        nested: { credentials: [secret, { 'private-key': secret, user: 'plain' }], peers: ['plain'] },
        baseUrl: 'plain',
        botToken: 'env:BOT',
        passwd: '',
      },
    },
    mcp: { servers: { s: { args: ['plain'], env: { API_KEY: secret, MODE: 'plain' }, headers: { Any: secret } } } },
    runtime: { env: { OSTREL_TOKEN: 'plain' } },
  });
  const { configFile } = tempHome();
  // It has the prefix of a sealed value but not the length, so it must be sealed like any typed
  // text, not taken as done.
  const config = tree('enc:v1:tooShort');
  saveConfig(configFile, config);

  expect(stored(configFile)).toEqual(tree(sealed));
  // Sealing replaces texts inside a tree, so this proves that the caller's own object is not the
  // one changed.
  expect(config).toEqual(tree('enc:v1:tooShort'));
  expect(loadConfig().raw).toMatchObject(config);
});

test('the migration seals what was typed in and opens old model keys, once', () => {
  const key = Buffer.alloc(32, 7);
  const { configFile } = tempHome({ llm: { providers: { p: { apiKey: seal('sk', key) } } }, web: { token: 'typed' } });
  // The key has to be in place before the migration, or a new one would be created that cannot
  // open the old model key.
  writeFileSync(secretKeyFile(configFile), key);
  expect([migrateConfigSecrets(), migrateConfigSecrets()]).toEqual([true, false]);
  expect(stored(configFile)).toEqual({ llm: { providers: { p: { apiKey: 'sk' } } }, web: { token: sealed } });
});

test('a lost key destroys nothing: old values wait, sealed, until it is back', () => {
  const { configFile } = tempHome();
  setConfigValue(configFile, 'web.token', 'old');
  const { token } = stored(configFile).web;
  const key = readFileSync(secretKeyFile(configFile));
  rmSync(secretKeyFile(configFile));

  // A value that cannot be opened is handed on in its sealed form.
  expect(loadConfig().config.web.token).toBe(token);
  expect(existsSync(secretKeyFile(configFile))).toBe(false);
  // This save needs a key and so creates a new one, yet it must carry the old token over
  // untouched, not seal it a second time.
  setConfigValue(configFile, 'plugins.slack.botToken', 'new');
  expect(loadConfig().config).toMatchObject({ web: { token }, plugins: { slack: { botToken: 'new' } } });
  expect(console.error).toHaveBeenCalledOnce();

  writeFileSync(secretKeyFile(configFile), key);
  expect(loadConfig().config.web.token).toBe('old');
});

test('a broken key is never replaced, and a save that needs it writes nothing', () => {
  const { configFile } = tempHome({ web: { token: 'typed' } });
  // One byte short of the 32 that a key must have.
  writeFileSync(secretKeyFile(configFile), Buffer.alloc(31));
  expect(migrateConfigSecrets()).toBe(false);
  // The message has to name the key file, so that the user knows what to repair.
  expect(() => setConfigValue(configFile, 'web.token', 'new')).toThrow(secretKeyFile(configFile));
  expect(stored(configFile)).toEqual({ web: { token: 'typed' } });
  expect(readFileSync(secretKeyFile(configFile))).toHaveLength(31);
});

test('redaction hides every name that is sealed, all headers and the user of a proxy', () => {
  const tree = (secret: string, user: string) => ({
    ...Object.fromEntries(['passwd', 'X-Api-Key', 'private_key', 'Cookie', 'apiKey'].map((name) => [name, secret])),
    credentials: [secret, { user: 'ann' }],
    headers: { Any: secret, Empty: '', Referenced: 'env:H' },
    web: { port: 1, token: 'env:T', maxTokens: 5 },
    HTTPS_PROXY: `http://${user}@proxy:8080/a@b`,
    http_proxy: `${user}@proxy:8080`,
  });
  // The password holds an "@" itself, so the mask must reach to the last one before the host, yet
  // leave the "@" in the path alone.
  expect(redactSecrets(tree('s3cret', 'ann:p@w'))).toEqual(tree('***', '***'));
});
