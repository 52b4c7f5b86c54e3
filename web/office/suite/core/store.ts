/*
 * Keeps values as JSON in the window's settings, each key prefixed with the app's id so that apps
 * don't overwrite each other.
 */
import { parseJson } from '../../../../src/common/json.ts';
import type { SettingsStore } from '../contract.ts';
import { settingsOf } from '../page/head.ts';
import { APP_ID } from './page-identity.ts';

const keyOf = (key: string) => `${APP_ID}.${key}`;

/** This app's own settings, as JSON among those of the suite. */
export const store: SettingsStore = {
  get: <T>(key: string, dflt: T): T => {
    const text = settingsOf(window).get(keyOf(key));
    const value = text === null ? undefined : parseJson(text);
    // Only undefined gives the default; a parsed null, false or 0 is returned.
    return value === undefined ? dflt : (value as T);
  },
  set: (key, value) => settingsOf(window).set(keyOf(key), JSON.stringify(value)),
  del: (key) => {
    settingsOf(window).remove(keyOf(key));
  },
};
