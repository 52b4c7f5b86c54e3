/*
 * Turns a request for a command into a launch under Seatbelt or bubblewrap: the argument list,
 * environment and directories to start it with. Both wrappers work inside a run root, resolve
 * paths and environment through `resolveRequest`, and then look for guarded files under the
 * writable roots. The launch owns that run root and, for bubblewrap, two watchers as well, so its
 * `dispose` has to be called when the command is over.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { realOrSame } from '../canonical-path.ts';
import type { ExtraEnv } from '../env-names.ts';
import { instructionsIn, namesInstructions } from '../instruction-files.ts';
import { buildBubblewrapArgs } from './bubblewrap.ts';
import { createMasks, enclosure, keepCovered } from './covers.ts';
import { sandboxEnv } from './environment.ts';
import { type Confinement, type SandboxLaunch, withRunRoot } from './launch.ts';
import { disarmNewRepositories, findGuarded } from './guarded.ts';
import { buildSeatbeltProfile, SANDBOX_BIN } from './seatbelt.ts';

export interface SandboxRequest extends Confinement {
  /** A shell command line. */
  command?: string;
  /** A program and its arguments, run as they are in place of `command`. */
  argv?: readonly string[];
  /** The workspace by default. */
  cwd?: string;
  extraEnv?: ExtraEnv;
  /** Lets names in `extraEnv` pass that look like credentials. */
  keepSecretExtra?: boolean;
  /** Created if missing, and closed to writes. */
  logsDir?: string;
  /** The command's `HOME`; "tmp" means its temporary directory. */
  home?: string;
  platform?: NodeJS.Platform;
  /** The host's environment. */
  env?: NodeJS.ProcessEnv;
  /** A bubblewrap to use on Linux, whatever the mode. */
  bwrap?: string;
}

const RUN_ROOT_PREFIX = 'ostrel-sb-';

export function wrapInSeatbelt(request: SandboxRequest): SandboxLaunch {
  return withRunRoot(RUN_ROOT_PREFIX, ({ root, tmp, dispose }) => {
    const { cwd, env, confinement } = resolveRequest(request, tmp);
    const profile = join(root, 'profile.sb');
    // A command that names instruction files is allowed to write them; for others they are
    // read-only. Only the text of `command` is looked at, so a request with just `argv` is tested
    // as an empty string.
    const mayInstruct = namesInstructions(request.command ?? '');
    const readOnly = mayInstruct
      ? []
      : [...findGuarded(writableRoots(confinement)).instructions, instructionsIn(confinement.workspace)];
    writeFileSync(profile, buildSeatbeltProfile({ ...confinement, tmp, readOnly }), { mode: 0o600 });
    // The `--` ends the options of the sandbox program, and `-f` keeps zsh from reading the user's
    // startup files.
    const argv = [SANDBOX_BIN, '-f', profile, '--', ...commandArgv(request, '/bin/zsh', '-f')];
    return { argv, env, cwd, tmp, dispose };
  });
}

/** Null when a deny-read entry is a pattern: bubblewrap masks paths only, and the pattern must not be left open. */
export function wrapInBubblewrap(request: SandboxRequest, bwrap: string): SandboxLaunch | null {
  // Answered before the run root is made, so a null leaves nothing to dispose of.
  if (request.denyReads?.some((entry) => entry instanceof RegExp)) return null;
  return withRunRoot(RUN_ROOT_PREFIX, ({ root, tmp, dispose }) => {
    const { cwd, env, confinement } = resolveRequest(request, tmp);
    // The flags keep bash from reading startup files, which could change what the command does.
    // The tuple type guarantees a first element for `SHELL` below.
    const shell: [string, ...string[]] = existsSync('/bin/bash') ? ['/bin/bash', '--noprofile', '--norc'] : ['/bin/sh'];
    const masks = createMasks(join(root, 'mask'));
    // Patterns were refused above, so this drops nothing and only narrows the type to strings.
    const denyReads = confinement.denyReads.filter((entry) => typeof entry === 'string');
    const command = commandArgv(request, ...shell);
    const writable = writableRoots(confinement);
    const { repositories, instructions } = findGuarded(writable);
    const mayInstruct = namesInstructions(request.command ?? '');
    // Naming instruction files opens those alone: the repositories' guarded paths stay read-only
    // either way.
    const { argv, covered } = buildBubblewrapArgs({
      ...confinement,
      denyReads,
      readOnly: mayInstruct ? repositories : [...repositories, ...instructions],
      bwrap,
      tmp,
      cwd,
      home: env.HOME,
      masks,
      argv: command,
    });
    const keeper = keepCovered(covered, masks, tmp);
    // Comes after the keeper, whose `cover` it is given for repositories that appear while the
    // command runs.
    const endWatch = disarmNewRepositories(writable, repositories, keeper.cover);
    return {
      argv: [...enclosure(bwrap), ...argv],
      env: { ...env, SHELL: shell[0] },
      cwd,
      tmp,
      exposed: keeper.failed,
      // The inner `dispose()` is the one from `withRunRoot`, as a method's name is not in scope in
      // its own body. It comes last because the masks lie under the run root that it removes.
      dispose() {
        keeper.stop();
        endWatch();
        dispose();
      },
    };
  });
}

/**
 * An absent `writeWorkspace` counts as true. With false, a workspace `/w` and a root `/o` give
 * only `/o`.
 */
function writableRoots({ workspace, writeWorkspace = true, writeRoots = [] }: Confinement): string[] {
  return writeWorkspace ? [workspace, ...writeRoots] : [...writeRoots];
}

/** Both sandboxes match real paths. */
function resolveRequest(request: SandboxRequest, tmp: string) {
  const { writeRoots = [], denyReads = [], denyWrites = [], logsDir = '', home = '', keepSecretExtra } = request;
  // Made before the paths are resolved, so that a new log directory has a real path to find.
  if (logsDir) mkdirSync(logsDir, { recursive: true, mode: 0o700 });
  const workspace = realUserPath(request.workspace);
  // Closes a path both as written and where its links lead; the set below merges the two when they
  // agree. Empty entries must go first, because `resolve('')` is the current directory, which
  // would then be closed too.
  const closed = [...denyWrites, logsDir].filter(Boolean).flatMap((path) => [resolve(path), realUserPath(path)]);
  const confinement = {
    workspace,
    writeWorkspace: request.writeWorkspace,
    network: request.network,
    ownVarTmp: request.ownVarTmp,
    writeRoots: writeRoots.filter(Boolean).map(realUserPath),
    denyWrites: [...new Set(closed)],
    denyReads: [
      ...denyReads.flatMap((entry) => (entry && typeof entry === 'string' ? [realUserPath(entry)] : [])),
      ...denyReads.filter((entry) => entry instanceof RegExp),
    ],
  };
  // Only the exact word `tmp` is special. Without a `home` this stays empty, and `sandboxEnv`
  // settles what that means.
  const childHome = home === 'tmp' ? tmp : expandUser(home);
  const env = sandboxEnv(request.env ?? process.env, request.extraEnv ?? {}, { tmp, home: childHome, keepSecretExtra });
  return { cwd: request.cwd ? realUserPath(request.cwd) : workspace, env, confinement };
}

/**
 * A non-empty `argv` wins over `command` and gets no shell. Otherwise the shell `/bin/sh` and the
 * command `ls` give `/bin/sh -c ls`.
 */
function commandArgv({ argv = [], command = '' }: SandboxRequest, ...shell: string[]): readonly string[] {
  return argv.length > 0 ? argv : [...shell, '-c', command];
}

/**
 * `~/x` becomes `x` under the home directory, and a lone `~` the home directory itself. `~name/x`
 * is left alone.
 */
function expandUser(path: string): string {
  return /^~(?:[\\/]|$)/.test(path) ? join(homedir(), path.slice(2)) : path;
}

/**
 * The tilde is expanded first, since the file system would take it for an ordinary name.
 */
function realUserPath(path: string): string {
  return realOrSame(expandUser(path));
}
