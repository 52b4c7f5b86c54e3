import type { AppListEntry } from '../../../src/common/app-list.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { apiUrl } from '../api-url.ts';
import type * as ChatFolderModel from '../chat-folders.ts';
import { findApp } from '../store.ts';

/** The default export of an app's `app.js`, as far as loading has checked it. */
export interface LoadedApp {
  mount(context: unknown): unknown;
  [member: string]: unknown;
}

type AppVersion = Pick<AppListEntry, 'name'> & Partial<Pick<AppListEntry, 'mtime' | 'pkgFp'>>;

const remoteModules = new Map<string, { key: string; module: LoadedApp }>();

let chatFolders: { fingerprint: string; load: Promise<typeof ChatFolderModel> } | undefined;

/**
 * The URL of a file in an app's package. It needs no token, as the fingerprint is the credential; so the app's
 * relative imports pass the same check, and a changed app gets new URLs that no module cache has seen.
 */
export function appPkgUrl(name: string, fingerprint: string, path: string): string {
  const segments = ['api', 'apps', name, 'pkg', fingerprint, ...path.replace(/^\.?\//, '').split('/')];
  return new URL(segments.map(encodeURIComponent).join('/'), document.baseURI).href;
}

/** Imports an app's module, once for each version of its package. */
export async function loadRemoteApp({ name, mtime = 0, pkgFp }: AppVersion): Promise<LoadedApp> {
  const key = pkgFp || `v${mtime}`;
  const cached = remoteModules.get(name);
  if (cached?.key === key) return cached.module;

  const url = pkgFp
    ? appPkgUrl(name, pkgFp, 'app.js')
    : apiUrl(`/api/apps/${encodeURIComponent(name)}/code?v=${mtime}`);
  const { default: module }: { default?: unknown } = await import(/* @vite-ignore */ url).catch((error: unknown) => {
    // The browser's message quotes the URL, token included, and an app's errors are shown to the model.
    throw !pkgFp && errorMessage(error).includes(url) ? new Error(`app "${name}" could not be fetched`) : error;
  });
  if (!isMountable(module)) throw new Error(`app "${name}" must export default { mount }`);
  remoteModules.set(name, { key, module });
  return module;
}

function isMountable(module: unknown): module is LoadedApp {
  return typeof module === 'object' && module !== null && 'mount' in module && typeof module.mount === 'function';
}

/** The folder rules of the installed chat app, so that a chat pane files sessions as that app does. */
export async function chatFoldersApi(): Promise<typeof ChatFolderModel | null> {
  const fingerprint = findApp('chat')?.pkgFp;
  if (!fingerprint) return null;
  if (chatFolders?.fingerprint !== fingerprint) {
    const load = import(/* @vite-ignore */ appPkgUrl('chat', fingerprint, 'shared/folders.js'));
    chatFolders = { fingerprint, load };
    load.catch(() => (chatFolders = undefined));
  }
  return chatFolders.load;
}
