import type { AppStorage } from '../../../web/services/storage.ts';
import type { SharedKey } from './storage-keys.ts';

/** What the user has chosen before, or the default when that can't be read. */
export const readPreference = (storage: AppStorage, key: SharedKey, fallback: unknown = null): Promise<unknown> =>
  storage.get(key, fallback).catch(() => fallback);

/** Keeps a choice for the next window. This one has it already, so that nothing depends on the outcome. */
export const keepPreference = (storage: AppStorage, key: SharedKey, value: unknown): void =>
  void storage.set(key, value).catch(() => {});
