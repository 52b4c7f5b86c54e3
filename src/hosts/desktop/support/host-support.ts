import { execFileSync } from 'node:child_process';
import { release } from 'node:os';
import { join } from 'node:path';
import type { Config } from '../../../common/config.ts';
import { asRecord, asText } from '../../../common/json.ts';
import { LAUNCHER_FILE, PACKAGE_ROOT } from '../../../platform/foundation/install-tree.ts';
import { readJsonSafe } from '../../../platform/foundation/json-file.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { pkgVersion } from '../../../platform/foundation/version.ts';
import { kessamAccountCredential } from '../../../platform/llm/gateway/credential.ts';
import { createMacUpdater } from '../updates/mac-updater.ts';
import { clearOldDownloads } from '../updates/staged-updater.ts';
import type { DesktopUpdater } from '../updates/updater.ts';
import { createWindowsUpdater } from '../updates/windows-updater.ts';
import { kessamDesktopServices } from './services.ts';
import { createDesktopSupport, type DesktopServiceSettings, type DesktopSupportOptions } from './support.ts';

interface HostSupportOptions extends Pick<
  DesktopSupportOptions,
  'runtime' | 'diagnostics' | 'normalizeImage' | 'prepareInstall' | 'recoverInstall'
> {
  /** What the host keeps for itself. */
  hostDir: string;
  logger: Logger;
  getConfig: () => Config;
  quit: () => void;
}

/** The support service as this installation has it: its version, its channel and where its services are. */
export function createHostSupport({ hostDir, getConfig, quit, logger, ...options }: HostSupportOptions) {
  const manifest = asRecord(readJsonSafe(join(PACKAGE_ROOT, 'package.json')));
  const shipped = asRecord(manifest.desktopServices);
  const cacheDir = join(hostDir, 'updates');
  void clearOldDownloads(cacheDir);
  const updater = platformUpdater({ cacheDir, quit, logger });

  function services(): DesktopServiceSettings {
    const config = getConfig();
    const credential = kessamAccountCredential(config);
    const derived = kessamDesktopServices(credential?.baseURL);
    const { feedbackURL, updateBaseURL } = config.desktopClient;
    return {
      feedbackURL: feedbackURL || asText(shipped.feedbackURL) || derived.feedbackURL,
      updateBaseURL: updateBaseURL || asText(shipped.updateBaseURL) || derived.updateBaseURL,
      credential: credential && { baseURL: credential.baseURL, apiKey: credential.apiKey },
    };
  }

  const support = createDesktopSupport({
    ...options,
    logger,
    updater,
    // There is no installer yet whose work an update could replace.
    packaged: false,
    version: pkgVersion(),
    systemVersion: systemVersion(),
    kernelVersion: asText(manifest.kernelVersion),
    buildChannel: asText(shipped.channel),
    getConfig: services,
  });
  return {
    ...support,
    dispose() {
      support.dispose();
      updater?.dispose?.();
    },
  };
}

function platformUpdater(options: { cacheDir: string; quit: () => void; logger: Logger }): DesktopUpdater | undefined {
  if (process.platform === 'win32') return createWindowsUpdater({ ...options, executable: LAUNCHER_FILE });
  if (process.platform !== 'darwin') return undefined;
  // The launcher of an installed application lies deep inside its bundle.
  return createMacUpdater({ ...options, application: LAUNCHER_FILE.replace(/(\.app)\/.*$/, '$1') });
}

function systemVersion(): string {
  if (process.platform !== 'darwin') return release();
  try {
    return execFileSync('sw_vers', ['-productVersion'], { encoding: 'utf8' }).trim();
  } catch {
    // The feed then offers what fits every version.
    return '';
  }
}
