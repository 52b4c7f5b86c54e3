/*
 * Supplies the Windows half of a staged updater: how a release is fetched and how it is installed.
 * The feed's description is checked before anything touches the disk, then the installer is
 * downloaded and verified, and the staged updater keeps it with its path until the installation is
 * asked for. That verifies the file again and starts it as a process of its own, after which the
 * application is asked to quit.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join, win32 } from 'node:path';
import { createProcessRegistry } from '../../../platform/foundation/process/registry.ts';
import { downloadRelease, type Fetching, MAX_SIZE, releaseAddress, verifyDigest } from './installer-file.ts';
import { createStagedUpdater } from './staged-updater.ts';
import type { DesktopUpdater, InstallerRelease } from './updater.ts';
import { verifyWindowsPublisher } from './windows-publisher.ts';

export interface WindowsUpdaterOptions extends Partial<Fetching> {
  cacheDir: string;
  /** The running program: its signer is the only one trusted, and its folder is where the update goes. */
  executable: string;
  /** Asks the application to quit. */
  quit: () => void;
  verifyPublisher?: (file: string, executable: string) => Promise<unknown>;
  spawnImpl?: typeof spawn;
}

interface Installer {
  url: string;
  sha256: string;
  size: number;
  version: string;
}

const INSTALLER_ID = 'desktop:update';

/** Updates the application on Windows, by an installer that outlives it. */
export function createWindowsUpdater(options: WindowsUpdaterOptions): DesktopUpdater {
  const { cacheDir, executable, quit, logger, fetchImpl = fetch, spawnImpl = spawn } = options;
  const { verifyPublisher = verifyWindowsPublisher } = options;
  const registry = createProcessRegistry({ logger });

  // The digest ties the file to the feed's description, the publisher to the running program's
  // signer. Both must pass.
  async function verify(file: string, installer: Installer): Promise<void> {
    await verifyDigest(file, installer);
    await verifyPublisher(file, executable);
  }

  return createStagedUpdater({
    cacheDir,
    logger,
    quit,
    async fetchRelease(feed, { createFolder, ...staging }) {
      const installer = checkedInstaller(feed?.release);
      const file = join(await createFolder(), 'installer.exe');
      await downloadRelease(installer, file, { fetchImpl, logger, ...staging });
      await verify(file, installer);
      return { ...installer, file };
    },
    async install({ file, ...installer }) {
      // The file may have lain on the disk for long, and could have changed since the first
      // verification.
      await verify(file, installer);
      // The installer takes all that follows "/D=" for the folder, as it stands. Quotes would be part of the name.
      const args = ['/S', '--updated', '--force-run', `/D=${win32.dirname(executable)}`];
      // Verbatim arguments reach the installer without Node's quoting, as "/D=" needs. The
      // installer's own path then has to be quoted by hand, since it may contain spaces.
      const child = spawnImpl(file, args, {
        detached: true,
        stdio: 'ignore',
        windowsHide: true,
        windowsVerbatimArguments: true,
        argv0: `"${file}"`,
      });
      // Rejects if the process can't be started, and the application is then not asked to quit.
      await once(child, 'spawn');
      registry.register({ id: INSTALLER_ID, kind: 'runtime', role: 'installer', pid: child.pid, canStop: false });
      child.once('exit', () => registry.unregister(INSTALLER_ID));
      child.unref();
    },
  });
}

/**
 * Without a release each field is undefined, and the checks throw.
 */
function checkedInstaller({ url, sha256, size, version }: InstallerRelease = {}): Installer {
  const address = releaseAddress(url, '.exe');
  const hasDigest = typeof sha256 === 'string' && /^[0-9a-f]{64}$/i.test(sha256);
  const hasSize = typeof size === 'number' && Number.isInteger(size) && size >= 1 && size <= MAX_SIZE;
  if (!hasDigest || !hasSize) throw new Error('Invalid installer');
  return { url: address, sha256: sha256.toLowerCase(), size, version: String(version ?? '') };
}
