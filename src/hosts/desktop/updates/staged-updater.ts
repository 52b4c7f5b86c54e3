import { EventEmitter } from 'node:events';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { toError } from '../../../common/errors.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { DesktopUpdater, UpdateFeedAddress } from './updater.ts';

/** What fetching a release needs of the updater around it. */
export interface Staging {
  /** A new private folder for the download. The one before it goes. */
  createFolder(): Promise<string>;
  /** Ends the requests when the application quits. */
  signal: AbortSignal;
  /** To be called once the release is arriving. */
  onReply(): void;
}

interface StagedUpdaterOptions<Release extends { version: string }> {
  cacheDir: string;
  logger?: Logger;
  /** Fetches and verifies a release. Nothing when there is none that is newer. */
  fetchRelease(feed: UpdateFeedAddress | undefined, staging: Staging): Promise<Release | undefined>;
  /** Starts what takes the application's place once that has quit. */
  install(release: Release): Promise<unknown>;
  /** Asks the application to quit. */
  quit: () => void;
}

const FOLDER_PREFIX = 'download-';

/** An updater that first lays a verified release down on the disk, and installs it when asked to. One download at a time. */
export function createStagedUpdater<Release extends { version: string }>({
  cacheDir,
  logger,
  fetchRelease,
  install,
  quit,
}: StagedUpdaterOptions<Release>): DesktopUpdater {
  const events: EventEmitter = new EventEmitter();
  let announced: UpdateFeedAddress | undefined;
  let ready: Release | undefined;
  let folder = '';
  let running = false;
  let disposed = false;
  let abort = new AbortController();

  async function removeFolder(): Promise<void> {
    const old = folder;
    folder = '';
    if (old) await rm(old, { recursive: true, force: true });
  }

  async function createFolder(): Promise<string> {
    await removeFolder();
    await mkdir(cacheDir, { recursive: true });
    folder = await mkdtemp(join(cacheDir, FOLDER_PREFIX));
    return folder;
  }

  async function download(feed: UpdateFeedAddress | undefined): Promise<void> {
    const onReply = () => void events.emit('update-available');
    try {
      const release = await fetchRelease(feed, { createFolder, signal: abort.signal, onReply });
      if (disposed) return;
      ready = release;
      if (release) events.emit('update-downloaded', {}, '', release.version);
      else events.emit('update-not-available');
    } catch (error) {
      logger?.info(EVENTS.fetch.error, { kind: 'desktop_installer', method: 'GET' });
      // What can't be removed now goes at the next start.
      await removeFolder().catch(() => {});
      if (!disposed) events.emit('error', toError(error));
    } finally {
      running = false;
    }
  }

  return Object.assign(events as DesktopUpdater, {
    setFeedURL(feed: UpdateFeedAddress) {
      announced = feed;
    },
    checkForUpdates() {
      if (running || disposed) return;
      running = true;
      ready = undefined;
      abort = new AbortController();
      void download(structuredClone(announced));
    },
    async quitAndInstall() {
      if (!ready || disposed) throw new Error('Installer not ready');
      await install(ready);
      quit();
    },
    dispose() {
      disposed = true;
      abort.abort();
    },
  });
}

/** Removes the downloads of earlier runs, which nobody can install any more. */
export async function clearOldDownloads(cacheDir: string): Promise<void> {
  const names = await readdir(cacheDir).catch(() => []);
  const old = names.filter((name) => name.startsWith(FOLDER_PREFIX));
  // One that is still in use goes next time.
  await Promise.allSettled(old.map((name) => rm(join(cacheDir, name), { recursive: true, force: true })));
}
