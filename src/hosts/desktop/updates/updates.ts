/*
 * Keeps the state of the application's own update and moves it through its phases. A check reads
 * the feed and ends in "latest", "available" or "error"; a download starts only from "available"
 * and an installation only from "ready", each with the user's consent. The feed address and the
 * installer found by a check are kept for the download after it. From there the updater's events
 * drive the phase. A failed installation may also show as an exception, and starts the recovery.
 */
import { asList, asRecord, asText, isOneOf, isRecord, type JsonObject } from '../../../common/json.ts';
import { compareVersions } from '../../../common/versions.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { UpdatePhase } from '../support/diagnostics.ts';
import { DesktopSupportError } from '../support/error.ts';
import { type ServiceCredential, updateServiceURL } from '../support/services.ts';
import type { DesktopUpdater, InstallerRelease } from './updater.ts';

/** For everybody, for public tests and for the maker's own. */
export const RELEASE_CHANNELS = ['stable', 'beta', 'alpha'] as const;
export type ReleaseChannel = (typeof RELEASE_CHANNELS)[number];

/**
 * The error is empty outside the phase "error". The version stays through a failed download or
 * installation.
 */
export interface UpdateState {
  phase: UpdatePhase;
  version: string;
  error: '' | 'updateFailed' | 'installFailed';
}

export interface UpdateOptions {
  version: string;
  platform: string;
  arch: string;
  packaged: boolean;
  /** The operating system's version, by which the feed may choose. */
  systemVersion: string;
  channel: ReleaseChannel;
  updater?: DesktopUpdater;
  /** Makes way for the installation. */
  prepareInstall: () => Promise<unknown>;
  /** Takes the application up again when the installation has failed. */
  recoverInstall: () => Promise<unknown>;
  fetchImpl: typeof fetch;
  logger?: Pick<Logger, 'info'>;
  now: () => number;
  /**
   * Asked again at each check that goes ahead, so changed settings count from the next one on.
   */
  getService: () => { updateBaseURL: string; credential: ServiceCredential | null };
}

interface Feed {
  version: string;
  release?: InstallerRelease;
}

const FEED_TIMEOUT_MS = 15_000;
/** Lets the answer to the request leave before the server closes. */
const INSTALL_DELAY_MS = 150;
const MAX_NAME = 100;
const UPDATABLE = ['darwin-x64', 'darwin-arm64', 'win32-x64'];

/**
 * Gives an empty string for what is no channel: " Beta " becomes "beta", "nightly" becomes "".
 */
export function normalizeChannel(raw: unknown): ReleaseChannel | '' {
  const channel = asText(raw).trim().toLowerCase();
  return isOneOf(RELEASE_CHANNELS, channel) ? channel : '';
}

/**
 * Looks for a newer release, and has the updater fetch and install it once the user has agreed to each. The feed is read
 * here first, because some updaters download at once and install at the next exit.
 */
export function createUpdates(options: UpdateOptions) {
  const { version, platform, arch, updater, fetchImpl, logger, now } = options;
  const supported = options.packaged && updater !== undefined && UPDATABLE.includes(`${platform}-${arch}`);
  let update: UpdateState = { phase: 'idle', version: '', error: '' };
  let feed = '';
  let release: InstallerRelease | undefined;
  /** When the running download began; 0 without one. */
  let checkStarted = 0;
  let disposed = false;
  let recovery: Promise<void> | undefined;

  function transition(change: Partial<UpdateState>): void {
    update = { ...update, ...change };
    logger?.info(EVENTS.desktop.updateState, { phase: update.phase, ...(update.error && { code: update.error }) });
  }

  // Logs the end of a download once. Zeroing the start makes later calls do nothing, so an error
  // that is reported twice gives one log entry.
  function closeTiming(event: (typeof EVENTS.fetch)['response' | 'error']): void {
    if (!checkStarted) return;
    logger?.info(event, { kind: 'desktop_update', url: feed, method: 'GET', ms: now() - checkStarted });
    checkStarted = 0;
  }

  function fail(): void {
    closeTiming(EVENTS.fetch.error);
    transition({ phase: 'error', error: 'updateFailed' });
  }

  function feedAddress(): string {
    const { updateBaseURL, credential } = options.getService();
    const base = updateServiceURL(updateBaseURL, credential?.baseURL);
    if (!base) throw new DesktopSupportError('notConfigured');
    // Without the final slash, resolving the relative path would drop the last part of the base:
    // "/app" would be replaced rather than extended.
    const url = new URL(`${platform}/${arch}/releases.json`, base.endsWith('/') ? base : `${base}/`);
    if (options.systemVersion) url.searchParams.set('os_version', options.systemVersion);
    url.searchParams.set('channel', options.channel);
    return url.href;
  }

  async function check(): Promise<void> {
    // Comes before the other checks, so a repeated request changes nothing and a release already
    // found or downloaded isn't lost. A check can start from "idle", "latest" and "error".
    if (isOneOf(['checking', 'available', 'downloading', 'ready', 'installing'], update.phase)) return;
    if (!supported) throw new DesktopSupportError('unsupported');
    // May throw, and does so before the phase changes, so bad settings never leave it at
    // "checking".
    feed = feedAddress();
    transition({ phase: 'checking', version: '', error: '' });
    try {
      const found = await readFeed();
      if (disposed) return;
      release = found?.release;
      const isNewer = found && compareVersions(found.version, version) > 0;
      transition({ phase: isNewer ? 'available' : 'latest', version: found?.version ?? '', error: '' });
    } catch {
      logger?.info(EVENTS.fetch.error, { kind: 'desktop_update_probe', url: feed, method: 'GET' });
      if (!disposed) fail();
    }
  }

  /** The newest release of the channel; nothing when it has none. */
  async function readFeed(): Promise<Feed | undefined> {
    const exchange = { kind: 'desktop_update_probe', url: feed, method: 'GET' };
    logger?.info(EVENTS.fetch.request, exchange);
    const response = await fetchImpl(feed, {
      redirect: 'error',
      signal: AbortSignal.timeout(FEED_TIMEOUT_MS),
      headers: { Accept: 'application/json' },
    });
    logger?.info(EVENTS.fetch.response, { ...exchange, status: response.status });
    if (response.status === 204) return undefined;
    if (response.status !== 200) throw new Error(`HTTP ${response.status}`);

    const { currentRelease, releases } = asRecord(await response.json());
    if (typeof currentRelease !== 'string' || !/^\d+\.\d+\.\d+$/.test(currentRelease)) throw new Error('No version');
    // Only Windows takes its installer from here; elsewhere the updater gets the feed's address
    // alone. A release that isn't newer needs no installer either, so a feed with just the running
    // version is valid.
    if (platform !== 'win32' || compareVersions(currentRelease, version) <= 0) return { version: currentRelease };

    const entry = asList(releases)
      .map(asRecord)
      .find((listed) => listed.version === currentRelease);
    const installer = entry?.updateTo;
    // The entry was chosen by its own version, and updateTo states one again. Were they to differ,
    // the user would agree to one version and get another.
    if (!isRecord(installer) || installer.version !== currentRelease) throw new Error('No installer');
    return { version: currentRelease, release: installer };
  }

  function download({ confirmed }: JsonObject): void {
    if (confirmed !== true) throw new DesktopSupportError('notReady');
    if (isOneOf(['downloading', 'ready', 'installing'], update.phase)) return;
    if (update.phase !== 'available') throw new DesktopSupportError('notReady');
    // Set before the updater is called: its events may come at once, and would be overwritten by a
    // later change.
    transition({ phase: 'downloading', error: '' });
    try {
      updater?.setFeedURL({ url: feed, serverType: 'json', ...(platform === 'win32' && { release }) });
      checkStarted = now();
      logger?.info(EVENTS.fetch.request, { kind: 'desktop_update', url: feed, method: 'GET' });
      updater?.checkForUpdates();
    } catch {
      fail();
    }
  }

  function install({ confirmed }: JsonObject): void {
    if (confirmed !== true || update.phase !== 'ready') throw new DesktopSupportError('notReady');
    transition({ phase: 'installing', error: '' });
    setTimeout(() => {
      // A failure to prepare and a failure to install end in the same recovery. A disposal within
      // the delay calls the installation off.
      if (!disposed) carryOut().catch(installFailed);
    }, INSTALL_DELAY_MS);
  }

  async function carryOut(): Promise<void> {
    await options.prepareInstall();
    await updater?.quitAndInstall();
  }

  /** An updater may report one failure twice, and the server must be started only once. */
  function installFailed(): void {
    if (recovery) return;
    transition({ phase: 'error', error: 'installFailed' });
    // Starting from a resolved promise turns an exception thrown at once into a rejection, and
    // sets the variable before the recovery begins. It is cleared at the end so that a later
    // attempt can recover too.
    recovery = Promise.resolve()
      .then(options.recoverInstall)
      .then(
        () => {},
        // The host has told the user.
        () => {},
      )
      .finally(() => (recovery = undefined));
  }

  const handlers = {
    'update-available': () => update.phase === 'checking' && transition({ phase: 'downloading' }),
    'update-not-available'() {
      closeTiming(EVENTS.fetch.response);
      transition({ phase: 'latest', version: '', error: '' });
    },
    'update-downloaded'(_event: object, _notes: string, name: string) {
      closeTiming(EVENTS.fetch.response);
      transition({ phase: 'ready', version: asText(name).slice(0, MAX_NAME), error: '' });
    },
    error() {
      closeTiming(EVENTS.fetch.error);
      // During an installation the application may already have made way, so the failure needs the
      // recovery; in other phases a change of state is enough.
      if (update.phase === 'installing') installFailed();
      else transition({ phase: 'error', error: 'updateFailed' });
    },
  };
  updater?.on('update-available', handlers['update-available']);
  updater?.on('update-not-available', handlers['update-not-available']);
  updater?.on('update-downloaded', handlers['update-downloaded']);
  updater?.on('error', handlers.error);

  return {
    supported,
    state: (): UpdateState => ({ ...update }),
    check,
    download,
    install,
    // The flag stops what is still pending: a feed being read, or an installation waiting for its
    // timer. The listeners go so that later events change nothing.
    dispose() {
      disposed = true;
      updater?.off('update-available', handlers['update-available']);
      updater?.off('update-not-available', handlers['update-not-available']);
      updater?.off('update-downloaded', handlers['update-downloaded']);
      updater?.off('error', handlers.error);
    },
  };
}
