/*
 * Installs one version of an app into its folder under `mivosDir`. `install` checks the id, takes
 * a lock on it and passes an order to `fulfil`, which first asks for the package as plain JSON. If
 * the market replies that an archive is required, `installArchive` takes over: describe, check
 * disk space, download to a temporary folder, then verify and unpack. Otherwise the files in the
 * answer are filtered, staged and installed directly. Both routes give the same result shape, and
 * the lock is released however they end.
 */
import { SAFE_ID } from '../../../common/app-list.ts';
import { mkdtemp, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { MIB } from '../../../common/human-size.ts';
import { asRecord, asText, isRecord, type JsonObject } from '../../../common/json.ts';
import type { InstalledApp, MarketProgress } from '../../../common/market.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { ensureDir } from '../../../platform/foundation/paths.ts';
import { isAppPackagePath } from '../../app-package/layout.ts';
import { discardDir, installFiles, type PackageFiles, stageFor } from '../../app-package/staging.ts';
import { sanitizeSvg } from '../../../common/svg.ts';
import { throwIfAborted } from '../abort.ts';
import { installMarketArchive } from '../archive/installer.ts';
import { hasStatus, unwrapApiData } from '../service/answers.ts';
import type { ApiRequest, MarketService } from '../service/api.ts';
import { type MarketArchiveDescriptor, normalizeArchiveDescriptor } from './descriptor.ts';
import { downloadArchive } from './download.ts';

/**
 * Kept free on top of the archive and its unpacked files, which are on disk together during an
 * install.
 */
const MARKET_DISK_RESERVE_BYTES = 64 * MIB;
/** What makes an app of a package. */
const APP_FILES = ['SKILL.md', 'app.js'];

export interface MarketInstallOptions {
  signal?: AbortSignal;
  /** How long a download may stay silent before it is tried again. */
  idleTimeoutMs?: number;
  onProgress?: (progress: MarketProgress) => void;
}

interface Order extends MarketInstallOptions {
  id: string;
  version: string;
  dir: string;
  /** Requests something about this version of the app. */
  ask: (suffix: string, accept: string) => Promise<JsonObject>;
}

/** The files in the answer of a market that serves no archives, less those that have no place in a package. */
function legacyFiles(answer: JsonObject): PackageFiles {
  const files = new Map<string, Buffer>();
  for (const [name, file] of Object.entries(asRecord(answer.files))) {
    // The capitalised name is mapped first, so that the path check and the sanitizing below both
    // see `logo.svg`.
    const path = name === 'Logo.svg' ? 'logo.svg' : name;
    if (!isRecord(file) || !isAppPackagePath(path)) continue;
    const bytes = Buffer.from(asText(file.content), file.encoding === 'base64' ? 'base64' : 'utf8');
    files.set(path, path === 'logo.svg' ? Buffer.from(sanitizeSvg(bytes.toString())) : bytes);
  }
  return files;
}

export function createInstaller({ api, baseURL, t }: MarketService, mivosDir: string, logger?: Logger) {
  // Keyed by id without the version, because all versions of an app install into the same folder.
  const installLocks = new Set<string>();

  async function checkDiskSpace(bytes: number): Promise<void> {
    // The folder has to exist before `statfs` can measure the file system it lies on.
    ensureDir(mivosDir);
    // Not every file system tells; a full one then fails the download itself.
    const disk = await statfs(mivosDir).catch(() => null);
    // For a 10 MiB archive that unpacks to 30 MiB, `bytes` is 104 MiB with the reserve, and the
    // message names 104.
    if (disk && disk.bavail * disk.bsize < bytes) {
      throw new Error(t('web.marketInsufficientSpace', { needed: Math.ceil(bytes / MIB) }));
    }
  }

  async function installArchive(order: Order): Promise<InstalledApp> {
    const { id, dir, ask, signal, idleTimeoutMs, onProgress } = order;
    // The market counts the first request as an install.
    const describe = async (previous?: MarketArchiveDescriptor) =>
      normalizeArchiveDescriptor(
        await ask(previous ? '/archive' : '/archive?install=1', 'application/json'),
        baseURL(),
        previous,
      );
    const first = await describe();
    // These stay true for the whole download, since a renewed descriptor that changes one of them
    // is refused.
    const { size, uncompressedSize, sha256, manifestSha256 } = first;
    await checkDiskSpace(size + uncompressedSize + MARKET_DISK_RESERVE_BYTES);

    // Lies inside `mivosDir`, so the download uses the file system whose space was just checked.
    const downloads = await mkdtemp(join(mivosDir, '.ostrel-market-download-'));
    try {
      const file = join(downloads, 'package.zip');
      const downloading = { phase: 'download', status: 'downloading', total: size } as const;
      const last = await downloadArchive({
        descriptor: first,
        refresh: describe,
        file,
        signal,
        idleTimeoutMs,
        onProgress: (loaded) => onProgress?.({ ...downloading, loaded, id, version: first.version || order.version }),
      });
      // A renewal may name another version, so the last descriptor decides. If it names none, the
      // ordered text is reported, which can be the word `latest`.
      const version = last.version || order.version;
      const { files } = await installMarketArchive({
        archivePath: file,
        destDir: dir,
        size,
        sha256,
        manifestSha256,
        requireEmbeddedManifest: true,
        pathAllowed: isAppPackagePath,
        requiredFiles: APP_FILES,
        expectedManifestId: id,
        expectedManifestVersion: last.version,
        signal,
        onProgress: (step) => onProgress?.({ ...step, status: 'installing', total: uncompressedSize, id, version }),
      });
      return { id, version, dir, files };
    } finally {
      discardDir(downloads);
    }
  }

  async function fulfil(order: Order): Promise<InstalledApp> {
    const { id, version, dir, ask, signal } = order;
    // The error handler is the second argument of `then`, so it sees only a failed request; an
    // error thrown by `unwrapApiData` passes it by.
    const answer = await ask('/download', 'application/vnd.ostrel.mivo-package+json, application/json').then(
      unwrapApiData,
      (error: unknown) => {
        // Null is the signal to take the archive route; other failures reach the caller unchanged.
        if (hasStatus(error, 426) && error.code === 'archive_required') return null;
        throw error;
      },
    );
    if (!answer) {
      return installArchive(order).catch((cause: unknown) => {
        // A cancelled install must surface as an abort, not be wrapped as an invalid package.
        throwIfAborted(signal);
        throw new Error(t('web.marketPackageInvalid', { error: errorMessage(cause) }), { cause });
      });
    }

    // The last point at which a cancel takes effect here, as the steps below are not given the
    // signal.
    throwIfAborted(signal);
    const files = legacyFiles(answer);
    // Checked before staging, so an answer without `SKILL.md` or `app.js` leaves the installed
    // version untouched.
    if (!APP_FILES.every((rel) => files.has(rel))) throw new Error(t('web.marketEmptyPackage', { id }));
    installFiles(files, stageFor(dir));
    return { id, version: asText(answer.version) || version, dir, files: files.size };
  }

  /** Installs one version of a market app. Whatever goes wrong, the version that was there stays whole. */
  async function install(
    id: string,
    version = 'latest',
    publishProvider?: string,
    options: MarketInstallOptions = {},
  ): Promise<InstalledApp> {
    // The id becomes a folder name under `mivosDir`, so it must pass the pattern before a path is
    // built from it.
    if (!SAFE_ID.test(id)) throw new Error(t('web.marketBadId', { id }));
    if (installLocks.has(id)) throw new Error(t('web.marketInstallBusy', { id }));
    // No await stands between the test and this line, so two calls for one id cannot both get
    // through. The second fails at once instead of waiting.
    installLocks.add(id);
    try {
      const route = `/apps/${encodeURIComponent(id)}/versions/${encodeURIComponent(version)}`;
      const request: ApiRequest = { authMode: 'optional', publishProvider, signal: options.signal };
      // Both routes ask through this, so they share the provider choice and the abort signal; only
      // the suffix and the accepted type differ.
      const ask = (suffix: string, accept: string) => api(route + suffix, { ...request, headers: { accept } });
      const installed = await fulfil({ ...options, id, version, dir: join(mivosDir, id), ask });
      logger?.info('market.install', { id, version: installed.version, files: installed.files });
      return installed;
    } finally {
      installLocks.delete(id);
    }
  }

  return { install };
}
