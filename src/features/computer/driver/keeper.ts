/*
 * Serves all requests from one shared driver process. A request first passes through running,
 * which joins a start in progress, reuses the current driver or begins a new one, and sets the
 * idle timer afresh. Then rpc sends it and decides whether a failure allows a second attempt. When
 * a driver goes, the shared state is cleared and the owner is told.
 */
import { errorMessage, hasErrorCode } from '../../../common/errors.ts';
import { DesktopError, ERR, UnsentError } from '../errors.ts';
import { type DriverProcess, spawnDriver } from './process.ts';
import { type DriverSpec, READ_METHODS, type Rpc } from './protocol.ts';

export interface KeeperOptions {
  /** Absent on a platform without a driver. */
  driverFactory?: () => DriverSpec;
  handshakeTimeoutMs?: number;
  rpcTimeoutMs?: number;
}

interface Owner {
  /** Zero keeps an idle driver. */
  idleTimeoutMs(): number;
  /** Every handle has died with the driver. */
  onDriverGone(): void;
}

/** Starts the driver on first use, replaces one that has failed, and stops it after a spell of idleness. */
export function keepDriver(
  { driverFactory, handshakeTimeoutMs = 15_000, rpcTimeoutMs = 45_000 }: KeeperOptions,
  owner: Owner,
) {
  let current: DriverProcess | undefined;
  let starting: Promise<DriverProcess> | undefined;
  let idleTimer: NodeJS.Timeout | undefined;
  let protocolVersion = 0;
  let lastId = 0;

  function forget(driver: DriverProcess): void {
    // A closed driver arrives here twice, from close and again from its exit. The check lets the
    // owner hear of it once, and keeps a late exit from wiping the state of a successor.
    if (driver !== current) return;
    clearTimeout(idleTimer);
    current = undefined;
    protocolVersion = 0;
    owner.onDriverGone();
  }

  async function close(driver: DriverProcess | undefined): Promise<void> {
    if (!driver) return;
    // Forgetting comes before the wait, so that no new request picks up a driver that is already
    // quitting.
    forget(driver);
    await driver.stop();
  }

  async function startDriver(signal?: AbortSignal): Promise<DriverProcess> {
    const spec = driverFactory?.();
    if (!spec?.command) {
      throw new DesktopError(ERR.NOT_SUPPORTED, `desktop tool not supported on platform ${process.platform}`);
    }
    await spec.prepare?.();
    const driver = spawnDriver(spec, { nextId: () => ++lastId, rpcTimeoutMs, onExit: () => forget(driver) });
    // Set before the handshake, so that an exit or a close during it finds the driver.
    current = driver;
    try {
      const { version } = await driver.rawRpc('ping', {}, { signal, timeoutMs: handshakeTimeoutMs });
      protocolVersion = Number(version) || 1;
      return driver;
    } catch (error) {
      await close(driver);
      const stderr = driver.lastWords() && `; stderr: ${driver.lastWords()}`;
      throw new DesktopError(ERR.DRIVER, `desktop driver handshake failed: ${errorMessage(error)}${stderr}`);
    }
  }

  async function running(signal?: AbortSignal): Promise<DriverProcess> {
    // The pending start is asked first, because current is already set while the handshake is
    // still open.
    const driver = await (starting ??
      current ??
      (starting = startDriver(signal).finally(() => (starting = undefined))));
    const idleMs = owner.idleTimeoutMs();
    clearTimeout(idleTimer);
    if (idleMs > 0) idleTimer = setTimeout(() => void close(driver), idleMs).unref();
    return driver;
  }

  const rpc: Rpc = async (method, params, options = {}) => {
    let driver: DriverProcess | undefined;
    try {
      driver = await running(options.signal);
      return await driver.rawRpc(method, params, options);
    } catch (error) {
      // Other codes, such as stale_ref, say nothing against the process, so it is left running.
      if (options.signal?.aborted || !hasErrorCode(error, ERR.DRIVER, ERR.TIMEOUT)) throw error;
      await close(driver);
      // A click or a keystroke that was sent may have landed, and must not land twice.
      const wasSent = driver && !(error instanceof UnsentError);
      // After a timeout, 'tree' is sent again but 'click' is not; a click that failed with
      // UnsentError is. The second attempt is the last, and its error goes to the caller.
      if (wasSent && !READ_METHODS.has(method)) throw error;
      return (await running(options.signal)).rawRpc(method, params, options);
    }
  };

  return {
    rpc,
    async ensureDriver({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
      await running(signal);
    },
    closeDriver: () => close(current),
    driverStatus: () => ({
      driver: current ? ('running' as const) : ('stopped' as const),
      protocolVersion,
      uptimeMs: current ? Date.now() - current.startedAt : 0,
      pid: current?.pid ?? null,
    }),
  };
}
