/*
 * Runs the store on real files in temporary homes to check what the snapshots beside a
 * configuration file can bring back. The usual start is one saved token with its snapshot; a test
 * then damages the file, its key or the snapshot and compares what is loaded, refused, restored or
 * quarantined. Last good copies stay in memory under the file's path, so the fallback to a
 * snapshot shows only under a path not read before.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { tempDir, tempHome } from '../../../../test/support/home.ts';
import { sha256Hex } from '../digest.ts';
import { configHistoryDir, listConfigHistory } from './history.ts';
import { secretKeyFile } from './secret-key.ts';
import { createConfigBackup, loadConfig, restoreConfig, setConfigValue } from './store.ts';

afterEach(() => vi.useRealTimers());

function savedHome() {
  const file = tempHome().configFile;
  setConfigValue(file, 'web.token', 'secret');
  return { file, id: createConfigBackup(file).id };
}

/** The same files under a path that this process has never read, as a new process would find them. */
function unseenCopy(file: string): string {
  const dir = tempDir();
  // The key and the history lie beside the file, so the whole directory has to come along for the
  // secrets to open.
  cpSync(dirname(file), dir, { recursive: true });
  return join(dir, 'config.json');
}

function quarantined(file: string, prefix: RegExp): string[] {
  const dir = configHistoryDir(file);
  return readdirSync(dir).flatMap((name) => (prefix.test(name) ? readFileSync(join(dir, name), 'utf8') : []));
}

test('a snapshot holds the stored content, its key and their hash; sealing anew makes no second one', () => {
  const { file, id } = savedHome();
  const config = JSON.parse(readFileSync(file, 'utf8'));
  const key = readFileSync(secretKeyFile(file), 'base64');
  const hash = sha256Hex(JSON.stringify([config, key]));
  // Compared as text, so the order of the properties counts too. The first 13 characters of the id
  // are the time in milliseconds.
  const text = JSON.stringify({ version: 1, createdAt: Number(id.slice(0, 13)), config, key, hash });
  expect(readFileSync(join(configHistoryDir(file), `${id}.json`), 'utf8')).toBe(text);

  setConfigValue(file, 'web.token', 'secret');
  // The size is in bytes and equals the text's length only because the text is plain ASCII.
  expect(listConfigHistory(file)).toMatchObject([{ id, size: text.length, valid: true }]);
});

test('the five newest snapshots stay, in order though the clock goes back; an edited one is kept but useless', () => {
  const { file, id } = savedHome();
  const edited = join(configHistoryDir(file), `${id}.json`);
  // The result is still valid JSON of the same length, so only the hash gives the edit away.
  writeFileSync(edited, readFileSync(edited, 'utf8').replace('"web"', '"bew"'));
  // New ids take the latest known time plus one when the clock is behind it, and so still sort as
  // newer.
  vi.setSystemTime(Date.now() - 60_000);
  for (let port = 1; port <= 7; port++) setConfigValue(file, 'web.port', port);

  const history = listConfigHistory(file);
  // Saving ports 6 and 7 prunes the snapshots of 1 and 2, which leaves 7, 6, 5, 4, 3. The edited
  // one is not counted among the five.
  expect(history.map((entry) => entry.valid)).toEqual([true, true, true, true, true, false]);
  expect(history[5]).toEqual({ id, createdAt: Number(id.slice(0, 13)), size: 0, valid: false });
  expect(() => restoreConfig(file, id)).toThrow('backup is damaged');
  expect(() => restoreConfig(file, '../config')).toThrow('backup is damaged');

  // The oldest is the next to be pruned, and must survive its own restore.
  restoreConfig(file, history[4]?.id ?? '');
  expect(loadConfig(file).config.web.port).toBe(3);
});

test.each([
  ['cut short', '{"web": {'],
  ['of the wrong shape', '{"llm": []}'],
  ['gone', null],
])('a file that is %s is read around, never saved over, and can be restored', (_, damage) => {
  const { file, id } = savedHome();
  if (damage) writeFileSync(file, damage);
  else rmSync(file);

  const recovered = (source: string) => ({ config: { web: { token: 'secret' } }, recovery: { damaged: true, source } });
  expect(loadConfig(file)).toMatchObject(recovered('memory'));
  // Without a copy in memory for this path, the newest usable snapshot has to serve.
  expect(loadConfig(unseenCopy(file))).toMatchObject(recovered(id));
  expect(() => setConfigValue(file, 'llm.defaultModel', 'p/m')).toThrow('damaged');

  expect(restoreConfig(file, id)).toEqual({ id, restartRequired: true });
  expect(loadConfig(file)).toMatchObject({ config: { web: { token: 'secret' } }, recovery: null });
  // The digit after the dash keeps quarantined keys out of the match. A file that is gone leaves
  // nothing to quarantine.
  expect(quarantined(file, /^corrupt-\d/)).toEqual(damage ? [damage] : []);
});

test('a damaged file with nothing to stand in for it fails the load', () => {
  // A section that is null fails the shape check; only an absent one passes.
  expect(() => loadConfig(tempHome({ web: null }).configFile)).toThrow('damaged');
});

test.each([null, 'short'])('a restore brings back the key when the current one is %j', (damage) => {
  const { file, id } = savedHome();
  // Five bytes instead of 32 make the key broken, so it is replaced, but only after its bytes are
  // set aside.
  if (damage) writeFileSync(secretKeyFile(file), damage);
  else rmSync(secretKeyFile(file));
  restoreConfig(file, id);
  expect(loadConfig(file).config.web.token).toBe('secret');
  expect(quarantined(file, /^corrupt-key-/)).toEqual(damage ? [damage] : []);
});

test('keys are not written through a linked history directory', () => {
  const { configFile } = tempHome();
  const elsewhere = tempDir();
  mkdirSync(dirname(configFile));
  symlinkSync(elsewhere, configHistoryDir(configFile));
  // The check looks at the link itself, which is not a directory, even though its target is one.
  expect(() => setConfigValue(configFile, 'web.token', 'secret')).toThrow('backup is damaged');
  expect(readdirSync(elsewhere)).toEqual([]);
});
