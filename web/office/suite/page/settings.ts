import type { DesktopBridge } from './desktop-bridge.ts';

/** A key without a value was removed; no key at all means that any setting may have changed. */
export type SettingListener = (key: string | null, value: string | null) => void;

/** The text settings that all windows of the suite share. */
export interface Settings {
  get(key: string): string | null;
  get(key: string, dflt: string): string;
  /** False when storage refuses. Null or undefined removes the setting. */
  set: (key: string, value: unknown) => boolean;
  remove: (key: string) => boolean;
  /** Settles once every change made in this page has reached the desktop program. */
  kept: () => Promise<void>;
  /** Tells of changes made in other windows. Gives the function that ends the subscription. */
  on: (listener: SettingListener) => () => void;
}

export function createWebSettings(win: Window & typeof globalThis): Settings {
  const listeners = new Set<SettingListener>();
  win.addEventListener('storage', (event) => {
    if (event.storageArea === win.localStorage) announce(listeners, event.key, event.newValue);
  });

  function set(key: string, value: unknown): boolean {
    try {
      if (value === null || value === undefined) win.localStorage.removeItem(key);
      else win.localStorage.setItem(key, textOf(value));
      return true;
    } catch {
      // Storage is full or switched off, which the caller hears from the answer.
      return false;
    }
  }

  return {
    get: (key: string, dflt: string | null = null) => {
      try {
        return win.localStorage.getItem(key) ?? dflt;
      } catch {
        // Without storage every setting has its default.
        return dflt;
      }
    },
    set,
    remove: (key) => set(key, null),
    kept: () => Promise.resolve(),
    on: (listener) => subscribe(listeners, listener),
  } as Settings;
}

/**
 * Settings that a desktop program keeps. It hands over a copy of all of them at the start, is told of each change in
 * turn, and reports the changes of other windows by the event "mo-settings".
 */
export function createDesktopSettings(
  win: Window,
  bridge: DesktopBridge,
  initial: Record<string, string> = {},
): Settings {
  const values = new Map(Object.entries(initial));
  const listeners = new Set<SettingListener>();
  let sent: Promise<void> = Promise.resolve();

  win.addEventListener('mo-settings', (event) => {
    const { key, value } = (event as CustomEvent<{ key: string; value: string | null }>).detail;
    if ((values.get(key) ?? null) !== value) put(key, value);
  });

  /** Keeps the value here and tells everybody: the way in for all that did not start in this page. */
  function put(key: string, value: string | null): void {
    store(key, value);
    announce(listeners, key, value);
  }

  function store(key: string, value: string | null): void {
    if (value === null) values.delete(key);
    else values.set(key, value);
  }

  async function send(key: string, value: string | null, before: string | null): Promise<void> {
    try {
      await bridge.invoke('host_set_setting', { key, value });
    } catch (error) {
      console.error('setting not kept:', key, error);
      if ((values.get(key) ?? null) === value) put(key, before);
    }
  }

  function set(key: string, value: unknown): boolean {
    const next = value === null || value === undefined ? null : textOf(value);
    const before = values.get(key) ?? null;
    if (next === before) return true;
    store(key, next);
    sent = sent.then(() => send(key, next, before));
    return true;
  }

  return {
    get: (key: string, dflt: string | null = null) => values.get(key) ?? dflt,
    set,
    remove: (key) => set(key, null),
    kept: () => sent,
    on: (listener) => subscribe(listeners, listener),
  } as Settings;
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : String(value);
}

function subscribe(listeners: Set<SettingListener>, listener: SettingListener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

function announce(listeners: Set<SettingListener>, key: string | null, value: string | null): void {
  for (const listener of listeners) listener(key, value);
}
