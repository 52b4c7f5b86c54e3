import type { AppStorage } from '../../../web/services/storage.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { WINDOW_KEYS } from './storage-keys.ts';

export const TRANSIENT_PREF_KEYS: readonly string[] = Object.keys(WINDOW_KEYS);

/**
 * The shell as one window sees it: preferences that describe the window are its own from its first look at them, and
 * are stored only for the windows opened after it.
 */
export function withWindowStorage(os: Os, winId: string): Os {
  if (!winId || !os.storage) return os;
  const own = new Map<string, unknown>();
  const isOwn = (key: string) => TRANSIENT_PREF_KEYS.includes(key);

  const storage: AppStorage = {
    async get(key, fallback = null) {
      if (!isOwn(key)) return os.storage.get(key, fallback);
      if (own.has(key)) return own.get(key);
      const stored = await os.storage.get(key, fallback);
      // The user may have changed it in the meantime.
      if (!own.has(key)) own.set(key, stored);
      return own.get(key);
    },

    async set(key, value, options) {
      if (isOwn(key)) own.set(key, value);
      await os.storage.set(key, value, options);
    },

    async remove(key) {
      own.delete(key);
      await os.storage.remove(key);
    },
  };
  // By inheritance, so that a member that is replaced later is replaced here too.
  return Object.create(os, { storage: { value: storage, enumerable: true } }) as Os;
}
