/*
 * Compiles the macOS driver from its Swift source on the user's machine and takes pictures with
 * the system's own capture program. Asking for the spec only works out the path of the binary;
 * compiling waits for prepare, which must finish before the command is run. Later starts find the
 * binary and skip the build.
 */
import { execFile } from 'node:child_process';
import { createHash, randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { errorMessage } from '../../../common/errors.ts';
import { asNumber, asRecord, asText } from '../../../common/json.ts';
import { assetFile } from '../../../platform/foundation/install-tree.ts';
import { DesktopError, ERR } from '../errors.ts';
import type { DesktopPlatform } from './adapter.ts';

const SOURCE = assetFile('features/computer/assets/darwin-driver.swift');
const NEEDS_TOOLS =
  'failed to compile darwin desktop driver (needs Xcode Command Line Tools; install: xcode-select --install): ';

const run = promisify(execFile);

/** Named after its source, so that a changed driver is built anew. */
function driverBinPath(): string {
  const tag = createHash('sha1').update(readFileSync(SOURCE)).digest('hex').slice(0, 8);
  return join(homedir(), '.ostrel', 'data', 'desktop', 'bin', `darwin-driver-${tag}`);
}

async function ensureCompiled(compiler: string, binary: string): Promise<void> {
  if (existsSync(binary)) return;
  await mkdir(dirname(binary), { recursive: true });
  // Two builds may meet, and one may be cut short: only a whole program gets the name.
  const draft = `${binary}.${randomUUID()}`;
  try {
    await run(compiler, ['-O', '-o', draft, SOURCE], { timeout: 180_000 });
    // The draft lies in the same directory, so the rename is a single step within one file system,
    // and the check for an existing binary cannot meet a half-written one.
    await rename(draft, binary);
  } catch (error) {
    // With force, a draft that was never written raises no second error to hide the first.
    await rm(draft, { force: true });
    // What the compiler wrote on standard error says more than the general message. Its last 400
    // characters are kept.
    throw new DesktopError(
      ERR.DRIVER,
      NEEDS_TOOLS + (asText(asRecord(error).stderr) || errorMessage(error)).slice(-400),
    );
  }
}

export function createDarwinPlatform({
  swiftc = '/usr/bin/swiftc',
  screencapture = '/usr/sbin/screencapture',
} = {}): DesktopPlatform {
  return {
    driverSpec() {
      const command = driverBinPath();
      return { command, args: [], prepare: () => ensureCompiled(swiftc, command) };
    },
    async captureShot({ rpc }, { app, path, signal }) {
      // Without a window the whole screen is the next best picture.
      const found = app ? await rpc('window_id', { app }, { signal, timeoutMs: 10_000 }).catch(() => null) : null;
      // A failed lookup and an absent id end alike: without a window id the -l option is left out.
      const windowId = asNumber(found?.windowId);
      await run(screencapture, ['-x', '-t', 'jpg', ...(windowId ? ['-l', String(windowId)] : []), path], {
        timeout: 20_000,
      });
      return { path };
    },
  };
}
