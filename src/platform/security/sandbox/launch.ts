import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DenyReadEntry } from '../deny-read.ts';

/** What a confined command may touch. */
export interface Confinement {
  workspace: string;
  /** The workspace is writable unless this is false. */
  writeWorkspace?: boolean;
  writeRoots?: readonly string[];
  /** May be neither read nor written. Only Seatbelt can honour a pattern; the others refuse to run. */
  denyReads?: readonly DenyReadEntry[];
  /** May not be written, removed or moved away. */
  denyWrites?: readonly string[];
  /** Off by default. Under bubblewrap, "outbound" is the same as "all". */
  network?: boolean | 'outbound' | 'all';
  /** Under bubblewrap, /var/tmp is an empty, writable directory that ends with the command. */
  ownVarTmp?: boolean;
}

/**
 * Start `argv` without a shell, in `cwd`, with exactly `env`, and as the leader of its own process group where
 * there are such. Call `dispose` when it has closed, or could not be started.
 */
export interface SandboxLaunch {
  argv: string[];
  env: Record<string, string>;
  cwd: string;
  /** The command's own temporary directory: the one place that is always writable. */
  tmp: string;
  dispose: () => void;
  /** Whether the command was ended because a protected file had come into its sight and could not be hidden again. */
  exposed?: () => boolean;
  kind?: 'mxc';
  /** Where given, the way to end the command and everything it started. */
  kill?: (pid: number | undefined) => void;
}

export interface RunRoot extends Pick<SandboxLaunch, 'tmp' | 'dispose'> {
  /** Holds the sandbox's own files, which the command must not be able to change. */
  root: string;
}

/** Prepares a launch in a fresh directory, which is removed again if that fails. */
export function withRunRoot(prefix: string, prepare: (run: RunRoot) => SandboxLaunch): SandboxLaunch {
  // The real path, because on macOS the temporary directory lies behind a link and the rules name real paths.
  const root = realpathSync(mkdtempSync(join(tmpdir(), prefix)));
  const dispose = () => removeRunRoot(root);
  try {
    const tmp = join(root, 'tmp');
    mkdirSync(tmp);
    return prepare({ root, tmp, dispose });
  } catch (error) {
    dispose();
    throw error;
  }
}

export function removeRunRoot(root: string): void {
  try {
    rmSync(root, { recursive: true, force: true });
  } catch {
    // A command can leave behind what we may not remove; that is litter, and no reason to fail its caller.
  }
}
