import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { BrowserConfig } from '../../common/config.ts';
import { CdpConnection } from './cdp/connection.ts';
import { PipeLine } from './cdp/line.ts';
import { ignore } from './cdp/protocol.ts';
import { resolveBrowserLaunch } from './launch/plan.ts';
import { DETACHED, keepStderr, sandboxArguments } from './launch/process.ts';

export type { CdpConnection };

export interface OwnBrowser {
  child: ChildProcess;
  /** The browser ends with this connection, and so with the process that holds it. */
  cdp: CdpConnection;
  /** The latest of what the browser has printed. */
  stderr(): string;
}

interface OwnBrowserOptions {
  userDataDir: string;
  /** The settings of a new profile. One that exists keeps its own. */
  preferences: object;
  /** Beyond those that every browser of this program gets. */
  args: string[];
}

/** Starts the machine's browser for a purpose of the program's own. It listens on no port, so nobody else can drive it. */
export function startOwnBrowser(
  { executablePath }: Partial<BrowserConfig>,
  { userDataDir: wanted, preferences, args }: OwnBrowserOptions,
): OwnBrowser {
  const { executable, userDataDir } = resolveBrowserLaunch({ executablePath, userDataDir: wanted });
  const preferencesFile = join(userDataDir, 'Default', 'Preferences');
  if (!existsSync(preferencesFile)) {
    mkdirSync(dirname(preferencesFile), { recursive: true, mode: 0o700 });
    writeFileSync(preferencesFile, JSON.stringify(preferences), { mode: 0o600 });
  }
  const child = spawn(
    executable,
    [
      `--user-data-dir=${userDataDir}`,
      '--remote-debugging-pipe',
      '--no-first-run',
      '--no-default-browser-check',
      ...sandboxArguments(),
      ...args,
    ],
    { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], detached: DETACHED },
  );
  // A browser that can't be started shows as a connection that closes at once.
  child.on('error', ignore);
  const [, , , to, from] = child.stdio;
  return { child, cdp: new CdpConnection(new PipeLine(to as Writable, from as Readable)), stderr: keepStderr(child) };
}
