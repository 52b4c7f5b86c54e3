/*
 * Checks the window's view of storage against an in-memory shell, then the form of the stored
 * keys. Windows wrapped around one `Os` share its map, so a value that differs between them can
 * only come from a window's own copy. The order of reads and writes matters, as a first read fixes
 * that copy.
 */
import { expect, test } from 'vitest';
import type { AppStorage } from '../../../web/services/storage.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { storeKey } from './storage-keys.ts';
import { withWindowStorage } from './window-storage.ts';

function createOs(): Os {
  const stored = new Map<string, unknown>();
  const storage: AppStorage = {
    get: async (key, fallback) => stored.get(key) ?? fallback,
    set: async (key, value) => void stored.set(key, value),
    remove: async (key) => void stored.delete(key),
  };
  return { storage, lang: 'en' } as unknown as Os;
}

test('a window keeps its own view of itself, and the next one starts from the last choice', async () => {
  const os = createOs();
  const [one, two] = [withWindowStorage(os, '1'), withWindowStorage(os, '2')];
  expect(await two.storage.get('pref.focus', false)).toBe(false);
  expect(await two.storage.get('pref.focus', true), 'the first look counts').toBe(false);
  // Not awaited on purpose: `set` fills the window's copy while this read still waits for the
  // store, and the read then answers with that copy.
  const early = one.storage.get('pref.focus', false);
  await one.storage.set('pref.focus', true);
  expect(await early, 'a change while the first look is running').toBe(true);
  expect(await two.storage.get('pref.focus')).toBe(false);
  expect(await withWindowStorage(os, '3').storage.get('pref.focus')).toBe(true);

  await two.storage.remove('pref.focus');
  expect(await two.storage.get('pref.focus', 'gone')).toBe('gone');
  // Not one of `WINDOW_KEYS`, so it goes straight to the shared store.
  await one.storage.set('sideWidth', 300);
  expect(await two.storage.get('sideWidth')).toBe(300);
});

test('a member of the shell that is replaced later is replaced in the window too', async () => {
  const os = createOs();
  const own = withWindowStorage(os, '1');
  // Replaced after wrapping: `lang` is found through the prototype, and `get` looks up
  // `os.storage` at each call.
  Object.assign(os, { lang: 'zh-CN', storage: { ...os.storage, get: async () => 'stand-in' } });
  expect([own.lang, await own.storage.get('pref.focus')]).toEqual(['zh-CN', 'stand-in']);
  expect(withWindowStorage(os, '')).toBe(os);
});

test('every key is one that the server takes, whatever the ids are, and belongs to one document', () => {
  // The last id fits with "fav" (34 characters), but its draft key has 30 + 1 + 5 + 1 + 28 = 65,
  // one too many, and is hashed.
  const ids = ['docs', 'a'.repeat(64), '_drafts', '-x', 'b'.repeat(30)];
  const entry = `k_${'0'.repeat(26)}`;
  const keys = ids.flatMap((kb) => [storeKey(kb, 'fav'), storeKey(kb, 'searchPrefs'), storeKey(kb, 'draft', entry)]);
  for (const key of keys) expect(key).toMatch(/^[a-zA-Z0-9][\w.-]{0,63}$/);
  expect(new Set(keys).size).toBe(keys.length);
  expect(storeKey('docs', 'draft', entry)).toBe(`docs.draft.${entry}`);
});
