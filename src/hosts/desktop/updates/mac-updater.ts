import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { asList, asRecord } from '../../../common/json.ts';
import { assetFile } from '../../../platform/foundation/install-tree.ts';
import { downloadRelease, type Fetching, MAX_SIZE, releaseAddress } from './installer-file.ts';
import { createStagedUpdater } from './staged-updater.ts';
import type { DesktopUpdater } from './updater.ts';

export interface MacUpdaterOptions extends Partial<Fetching> {
  cacheDir: string;
  /** The application's bundle, which the update replaces and whose signer is the only one trusted. */
  application: string;
  /** Asks the application to quit. */
  quit: () => void;
  /** Runs one of the system's commands and gives what it prints. */
  run?: (command: string, args: string[]) => Promise<string>;
  spawnImpl?: typeof spawn;
}

async function runCommand(command: string, args: string[]): Promise<string> {
  // The signing tool tells some things on its standard error.
  const { stdout, stderr } = await promisify(execFile)(command, args, { timeout: 10 * 60_000 });
  return stdout + stderr;
}

/** Updates the application on macOS, by laying the new bundle in the place of the old one. */
export function createMacUpdater(options: MacUpdaterOptions): DesktopUpdater {
  const { cacheDir, application, quit, logger, fetchImpl = fetch, run = runCommand, spawnImpl = spawn } = options;

  /** Fails unless the bundle is whole, and signed as the running application demands of its successors. */
  async function verify(bundle: string): Promise<void> {
    const described = await run('/usr/bin/codesign', ['--display', '--requirements', '-', application]);
    const requirement = /^(?:# )?designated => (.+)$/m.exec(described)?.[1];
    if (!requirement) throw new Error('The application is not signed');
    await run('/usr/bin/codesign', ['--verify', '--deep', '--strict', `-R=${requirement}`, bundle]);
  }

  return createStagedUpdater({
    cacheDir,
    logger,
    quit,
    async fetchRelease(feed, { createFolder, ...staging }) {
      const response = await fetchImpl(String(feed?.url), { redirect: 'error', signal: staging.signal });
      if (response.status === 204) return undefined;
      const { currentRelease, releases } = asRecord(await response.json());
      const entry = asList(releases)
        .map(asRecord)
        .find(({ version }) => version === currentRelease);
      const url = releaseAddress(asRecord(entry?.updateTo).url, '.zip');

      const folder = await createFolder();
      const archive = join(folder, 'update.zip');
      await downloadRelease({ url, size: MAX_SIZE }, archive, { fetchImpl, logger, ...staging });
      // Only this keeps the links and rights inside a bundle as they were signed.
      await run('/usr/bin/ditto', ['-x', '-k', archive, join(folder, 'new')]);
      const name = (await readdir(join(folder, 'new'))).find((found) => found.endsWith('.app'));
      if (!name) throw new Error('Invalid installer');
      const bundle = join(folder, 'new', name);
      await verify(bundle);
      return { bundle, version: String(currentRelease) };
    },
    async install({ bundle }) {
      await verify(bundle);
      const script = assetFile('hosts/desktop/assets/replace-app.sh');
      const args = [script, String(process.pid), bundle, application];
      const child = spawnImpl('/bin/sh', args, { detached: true, stdio: 'ignore' });
      await once(child, 'spawn');
      child.unref();
    },
  });
}
