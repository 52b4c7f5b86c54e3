import { spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { rm } from 'node:fs/promises';
import { join, win32 } from 'node:path';
import { toError } from '../../../common/errors.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { createProcessRegistry } from '../../../platform/foundation/process/registry.ts';
import {
  checkedInstaller,
  createDownloadFolder,
  downloadInstaller,
  type Installer,
  verifyDigest,
} from './installer-file.ts';
import type { DesktopUpdater, InstallerRelease } from './updater.ts';
import { verifyWindowsPublisher } from './windows-publisher.ts';

export interface WindowsUpdaterOptions {
  cacheDir: string;
  /** The running program: its signer is the only one trusted, and its folder is where the update goes. */
  executable: string;
  /** Asks the application to quit. */
  quit: () => void;
  fetchImpl?: typeof fetch;
  verifyPublisher?: (file: string, executable: string) => Promise<unknown>;
  spawnImpl?: typeof spawn;
  logger?: Logger;
}

const INSTALLER_ID = 'desktop:update';

/** Updates the application on Windows, by an installer that outlives it. */
export function createWindowsUpdater(options: WindowsUpdaterOptions): DesktopUpdater {
  const { cacheDir, executable, quit, logger, fetchImpl = fetch, spawnImpl = spawn } = options;
  const { verifyPublisher = verifyWindowsPublisher } = options;
  const registry = createProcessRegistry({ logger });
  const events: EventEmitter = new EventEmitter();
  let announced: InstallerRelease | undefined;
  let ready: { file: string; installer: Installer } | undefined;
  let folder = '';
  let running = false;
  let disposed = false;
  let abort = new AbortController();

  async function verify(file: string, installer: Installer): Promise<void> {
    await verifyDigest(file, installer);
    await verifyPublisher(file, executable);
  }

  async function removeFolder(): Promise<void> {
    const old = folder;
    folder = '';
    if (old) await rm(old, { recursive: true, force: true });
  }

  async function fetchRelease(release: InstallerRelease | undefined): Promise<void> {
    const installer = checkedInstaller(release);
    await removeFolder();
    folder = await createDownloadFolder(cacheDir);
    const file = join(folder, 'installer.exe');
    const onReply = () => void events.emit('update-available');
    await downloadInstaller(installer, file, { fetchImpl, logger, signal: abort.signal, onReply });
    await verify(file, installer);
    if (disposed) return;
    ready = { file, installer };
    events.emit('update-downloaded', {}, '', installer.version);
  }

  async function download(release: InstallerRelease | undefined): Promise<void> {
    try {
      await fetchRelease(release);
    } catch (error) {
      logger?.info(EVENTS.fetch.error, { kind: 'desktop_installer', method: 'GET' });
      // What can't be removed now goes at the next start.
      await removeFolder().catch(() => {});
      if (!disposed) events.emit('error', toError(error));
    } finally {
      running = false;
    }
  }

  async function quitAndInstall(): Promise<void> {
    if (!ready || disposed) throw new Error('Installer not ready');
    const { file, installer } = ready;
    await verify(file, installer);
    // The installer takes all that follows "/D=" for the folder, as it stands. Quotes would be part of the name.
    const args = ['/S', '--updated', '--force-run', `/D=${win32.dirname(executable)}`];
    const child = spawnImpl(file, args, {
      detached: true,
      stdio: 'ignore',
      windowsHide: true,
      windowsVerbatimArguments: true,
      argv0: `"${file}"`,
    });
    await once(child, 'spawn');
    registry.register({ id: INSTALLER_ID, kind: 'runtime', role: 'installer', pid: child.pid, canStop: false });
    child.once('exit', () => registry.unregister(INSTALLER_ID));
    child.unref();
    quit();
  }

  return Object.assign(events as DesktopUpdater, {
    setFeedURL({ release }: { release?: InstallerRelease }) {
      announced = release;
    },
    checkForUpdates() {
      if (running || disposed) return;
      running = true;
      ready = undefined;
      abort = new AbortController();
      void download(announced && { ...announced });
    },
    quitAndInstall,
    dispose() {
      disposed = true;
      abort.abort();
    },
  });
}
