/*
 * Runs the configuration store against real files in a temporary home and then looks at both what
 * a load returns and what is left on disk. Each test begins with its own home, edits through the
 * store's functions and reads the file back without the store, because defaults and environment
 * values may show up in a loaded configuration but must not leak into the file. Variables stubbed
 * by one test are dropped before the next.
 */
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { tempHome } from '../../../../test/support/home.ts';
import { KESSAM_PRESET } from '../gateway-preset.ts';
import { readJsonSafe } from '../json-file.ts';
import { DENYLIST, LEGACY_DENYLIST } from './default-lists.ts';
import { DEFAULT_CONFIG } from './defaults.ts';
import { configHistoryDir } from './history.ts';
import * as store from './store.ts';

afterEach(() => vi.unstubAllEnvs());

test('without a file the defaults load, time and again, and belong to the caller', () => {
  const { dir, configFile } = tempHome();
  const first = store.loadConfig();
  // Changing the raw copy must touch neither the running configuration nor the shared defaults,
  // which the second load below proves.
  first.raw.web.appTools.push('x');
  expect(first.config.web.appTools).toEqual(DEFAULT_CONFIG.web.appTools);
  expect(first.config.security.workspaceRoot).toBe(join(dir, 'Ostrel/workspace'));
  expect(store.loadConfig()).toMatchObject({ raw: DEFAULT_CONFIG, exists: false, path: configFile, recovery: null });
});

// Index 21 is where the rules unknown to the legacy list begin. The last case lacks just the first
// of them; the newer ones it still holds show that its owner has seen them, so nothing is added.
test.each([
  [
    'that holds all the old rules gains the new',
    [...LEGACY_DENYLIST, 'x'],
    [...LEGACY_DENYLIST, 'x', ...DENYLIST.slice(21)],
  ],
  ['that was cut stays as written', LEGACY_DENYLIST.slice(1), LEGACY_DENYLIST.slice(1)],
  ['from which a newer rule was removed does too', DENYLIST.toSpliced(21, 1), DENYLIST.toSpliced(21, 1)],
])('a deny list %s', (_, denylist, loaded) => {
  tempHome({ security: { denylist } });
  expect(store.loadConfig().config.security.denylist).toEqual(loaded);
});

test('the environment reaches the running configuration, but neither the raw one nor the file', () => {
  const stored = { web: { token: 'env:MY_TOKEN', host: 'env:NOT_SET' }, unknown: [1] };
  const { configFile } = tempHome(stored);
  vi.stubEnv('MY_TOKEN', 's3cret');
  vi.stubEnv('KESSAM_API_BASE_URL', 'http://127.0.0.1:9/');
  // A base address without a key adds no provider.
  expect(store.loadConfig().config.llm.providers).toEqual({});
  vi.stubEnv('KESSAM_API_KEY', ' key ');

  const { config, raw } = store.loadConfig();
  // A reference to an unset variable becomes the empty text and not the default host, while the
  // port, absent from the file, comes from the defaults.
  expect(config.web).toMatchObject({ token: 's3cret', host: '', port: 6891 });
  expect(config.llm.defaultModel).toBe(`kessam/${KESSAM_PRESET.defaultModel}`);
  expect(config.llm.providers).toEqual({ kessam: { type: 'openai', apiKey: 'key', baseURL: 'http://127.0.0.1:9' } });
  expect([raw.web.token, raw.llm]).toEqual(['env:MY_TOKEN', DEFAULT_CONFIG.llm]);

  // The provider exists only through the environment, so the file has no entry to edit and null
  // comes back.
  expect(store.saveProviderModels(configFile, 'kessam', ['m'])).toBeNull();
  store.saveUiLanguage(configFile, 'en');
  // Comparing the exact text shows that the reference, the unknown key and the key order survive,
  // and that no default was added.
  expect(readFileSync(configFile, 'utf8')).toBe(JSON.stringify({ ...stored, ui: { language: 'en' } }, null, 2));
  expect(statSync(configFile).mode & 0o777).toBe(0o600);
});

test('a dotted key is created on the way, and undefined removes it', () => {
  const { configFile } = tempHome({ x: 'text', web: { port: 1 } });
  // The key splits into ' x ', '' and 'y'; trimming and dropping the empty part leaves x and y.
  // The text at x gives way to an object.
  store.setConfigValue(configFile, ' x ..y', [1]);
  store.setConfigValue(configFile, 'web.port', undefined);
  expect(readJsonSafe(configFile)).toEqual({ x: { y: [1] }, web: {} });
});

// The first key has no parts left after trimming; the others carry an unsafe name at the start, in
// the middle or at the end.
test.each([' . ', '__proto__.x', 'web.constructor.prototype.x', 'web.__proto__'])('the key %j is refused', (key) => {
  const { configFile } = tempHome();
  expect(() => store.setConfigValue(configFile, key, 1)).toThrow(`invalid config key: ${key}`);
  expect(existsSync(configFile)).toBe(false);
});

test('a file that an editor began with a byte-order mark is read', () => {
  const { configFile } = tempHome({});
  writeFileSync(configFile, '\uFEFF{"ui": {"language": "en"}}');
  expect(store.loadConfig(configFile).config.ui.language).toBe('en');
});

test('MCP servers are saved, switched and removed by name', () => {
  // The list under servers cannot hold names, so the first save replaces it by an object.
  const { configFile } = tempHome({ mcp: { servers: [] } });
  store.saveMcpServer(configFile, 'a.b', { command: 'run' });
  store.saveMcpServer(configFile, 'gone', { url: 'http://127.0.0.1/' });
  expect(store.setMcpServerEnabled(configFile, 'a.b', false)).toBe(configFile);
  expect(store.removeMcpServer(configFile, 'gone')).toBe(configFile);
  expect(store.removeMcpServer(configFile, 'gone')).toBeNull();
  // Only the table's own entries count, so an inherited name is simply not found, whereas saving
  // under it throws.
  expect(store.setMcpServerEnabled(configFile, '__proto__', true)).toBeNull();
  expect(() => store.saveMcpServer(configFile, '__proto__', {})).toThrow('invalid config key');
  expect(readJsonSafe(configFile)).toEqual({ mcp: { servers: { 'a.b': { command: 'run', enabled: false } } } });
});

test('an edit that fails, or spoils a section, writes nothing and frees the lock', () => {
  const { configFile } = tempHome({ a: 1 });
  expect(() => store.updateConfig(configFile, () => JSON.parse('{'))).toThrow(SyntaxError);
  // The edit itself succeeds here; the shape check before the write is what refuses a list as the
  // llm section.
  expect(() => store.setConfigValue(configFile, 'llm', [])).toThrow('damaged');
  expect(readJsonSafe(configFile)).toEqual({ a: 1 });
  expect(existsSync(`${configFile}.lock`)).toBe(false);
});

test('a file of another name has no shape and no history', () => {
  const file = join(dirname(tempHome().configFile), 'account.json');
  store.saveConfig(file, { llm: 'anything' });
  expect(readJsonSafe(file)).toEqual({ llm: 'anything' });
  expect(existsSync(configHistoryDir(file))).toBe(false);
});
