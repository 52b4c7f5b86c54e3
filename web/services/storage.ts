import { apiUrl } from '../core/api-url.ts';
import { fetchServer, HttpError, responseError } from '../widgets/failed-response.ts';
import { fetchBeyondPage } from '../widgets/fetch-beyond-page.ts';

/** An app's small JSON values, kept on the server and shared by all its windows. Every call is one request. */
export interface AppStorage {
  /**
   * The stored value, which may be anything, or `fallback` when there is none. One that is there but cannot be read
   * rejects: an app would go on from the fallback, and save that over it.
   */
  get(key: string, fallback?: unknown): Promise<unknown>;
  /** Rejects when the server refuses. `keepalive` lets the request outlive a page that is closing. */
  set(key: string, value: unknown, options?: { keepalive?: boolean }): Promise<void>;
  remove(key: string): Promise<void>;
}

const dataUrl = (appId: string, key: string) =>
  apiUrl(`/api/appdata/${encodeURIComponent(appId)}/${encodeURIComponent(key)}`);

/** For a value that is about to be changed and written back: a failed read rejects, and cannot pass for an empty one. */
export async function readAppData(appId: string, key: string): Promise<unknown> {
  const response = await fetchServer(dataUrl(appId, key));
  if (!response.ok) throw await responseError(response);
  return response.json();
}

export function storageFor(appId: string): AppStorage {
  const urlOf = (key: string) => dataUrl(appId, key);
  return {
    async get(key, fallback = null) {
      const response = await fetchServer(urlOf(key));
      if (response.status >= 500) throw await responseError(response);
      return response.ok ? ((await response.json()) ?? fallback) : fallback;
    },

    async set(key, value, options) {
      const send = options?.keepalive ? fetchBeyondPage : fetch;
      const headers = { 'Content-Type': 'application/json' };
      const response = await send(urlOf(key), { method: 'PUT', headers, body: JSON.stringify(value) });
      if (!response.ok) throw await responseError(response);
    },

    async remove(key) {
      const response = await fetchServer(urlOf(key), { method: 'DELETE' });
      if (!response.ok) throw await responseError(response);
    },
  };
}

const shellStorage = storageFor('os');

/** The shell's own data: the desktop's layout and preferences, where a damaged value is as good as none. */
export const osStorage: AppStorage = {
  ...shellStorage,
  get: (key, fallback = null) =>
    shellStorage.get(key, fallback).catch((error: unknown) => {
      if (error instanceof HttpError) return fallback;
      throw error;
    }),
};
