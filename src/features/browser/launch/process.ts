import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { mkdir } from 'node:fs/promises';
import { Socket } from 'node:net';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import { waitAtMost } from '../../../platform/foundation/waiting.ts';
import { type Cancellable, checkAborted, ignore } from '../cdp/protocol.ts';
import { type DebugPort, readDevToolsPort } from './debug-port.ts';

const STDERR_KEPT = 4000;
const KILL_GRACE_MS = 2000;
const EXIT_WAIT_MS = 3000;
/** The exit code with which Chromium reports a profile that another process holds. */
const PROFILE_IN_USE = 21;

/** A browser runs in a process group of its own wherever there are any, so that its helpers can be ended with it. */
export const DETACHED = process.platform !== 'win32';

export interface SpawnOptions extends Cancellable {
  executablePath: string;
  userDataDir: string;
  profileDirectory?: string;
  headless?: boolean;
  maximize?: boolean;
  /** 0 leaves the browser's own limit. */
  rendererProcessLimit?: number;
  /** Switches beyond those that every browser gets. */
  extraArgs?: readonly string[];
  /** Whether a window comes to the front. */
  activate?: boolean;
}

export interface SpawnedBrowser extends DebugPort {
  child: ChildProcess;
}

/** Chromium refuses to start as root with its sandbox on. */
export function sandboxArguments(asRoot = process.getuid?.() === 0): string[] {
  return asRoot ? ['--no-sandbox'] : [];
}

export function chromeArguments(options: SpawnOptions, asRoot?: boolean): string[] {
  const { userDataDir, profileDirectory, extraArgs = [], headless = false, maximize = true } = options;
  const { rendererProcessLimit = 8 } = options;
  const limited = Number.isInteger(rendererProcessLimit) && rendererProcessLimit >= 1;
  // No switch hides the automation: the browser would answer it with a warning bar. The masking script does that.
  return [
    `--user-data-dir=${userDataDir}`,
    `--profile-directory=${profileDirectory || 'Default'}`,
    '--remote-debugging-port=0',
    '--no-first-run',
    '--no-default-browser-check',
    ...sandboxArguments(asRoot),
    ...extraArgs,
    ...(limited ? [`--renderer-process-limit=${rendererProcessLimit}`] : []),
    ...(headless ? ['--headless=new', '--disable-gpu'] : []),
    ...(!headless && maximize ? ['--start-maximized'] : []),
  ];
}

/** Starts a browser and waits for its debugging port. From then on it is the caller's, and the signal has no hold on it. */
export async function spawnChrome(options: SpawnOptions): Promise<SpawnedBrowser> {
  const { executablePath, userDataDir, headless, activate = true, signal } = options;
  // The user's own profile exists already, and the browser itself reports a folder that it cannot use.
  await mkdir(userDataDir, { recursive: true, mode: 0o700 }).catch(ignore);
  checkAborted(signal);

  const child = spawn(executablePath, chromeArguments(options), {
    stdio: ['ignore', 'ignore', 'pipe'],
    detached: DETACHED,
  });
  const stderr = keepStderr(child);
  child.unref();

  const failure = Promise.withResolvers<never>();
  const polling = new AbortController();
  const onAbort = () => failure.reject(new Error('aborted'));
  const onExit = (code: number | null) => failure.reject(earlyExit(code, stderr()));
  const kill = () => killChromeNow(child);
  child.on('error', failure.reject).once('exit', onExit);
  signal?.addEventListener('abort', onAbort);
  process.once('exit', kill);
  try {
    const port = await Promise.race([readDevToolsPort(userDataDir, { signal: polling.signal }), failure.promise]);
    if (activate && !headless) activateBrowserWindow(executablePath);
    return { ...port, child };
  } catch (error) {
    kill();
    throw error;
  } finally {
    polling.abort();
    child.off('exit', onExit);
    signal?.removeEventListener('abort', onAbort);
    process.off('exit', kill);
  }
}

/** Drains the pipe for the browser's whole life, since a full one would block it. Gives a reader of the latest text. */
export function keepStderr({ stderr }: ChildProcess): () => string {
  let tail = '';
  stderr?.setEncoding('utf8').on('error', ignore);
  stderr?.on('data', (text: string) => (tail = (tail + text).slice(-STDERR_KEPT)));
  if (stderr instanceof Socket) stderr.unref();
  return () => tail;
}

function earlyExit(code: number | null, stderr: string): Error {
  const text = stderr.slice(0, 400) || 'no stderr';
  const profileBusy =
    code === PROFILE_IN_USE || /profile|singleton|already running|user data|cannot create/i.test(text);
  return Object.assign(new Error(`Chrome exited early (code ${code}): ${text}`), { code: 'PROFILE_BUSY', profileBusy });
}

/** On macOS a program that was not started through the system opens behind the others. */
function activateBrowserWindow(executable: string): void {
  const bundle = process.platform === 'darwin' && /^(.*\.app)\//i.exec(executable)?.[1];
  if (bundle) spawnSync('open', ['-a', bundle], { stdio: 'ignore', timeout: 5000 });
}

/** Asks the browser to end, so that it can save its profile, and insists a little later. */
export function killChrome(child: ChildProcess): void {
  killTree(child, DETACHED, 'SIGTERM');
  setTimeout(() => killChromeNow(child), KILL_GRACE_MS).unref();
}

export function killChromeNow(child: ChildProcess): void {
  killTree(child, DETACHED, 'SIGKILL');
}

export function hasExited(child: ChildProcess): boolean {
  return child.exitCode !== null || child.signalCode !== null;
}

/** Waits, but not for ever, until a browser that was told to end has let go of its profile. */
export async function waitChildGone(child: ChildProcess): Promise<void> {
  if (!hasExited(child)) await waitAtMost(new Promise((gone) => child.once('exit', gone)), EXIT_WAIT_MS);
}
