import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { resolve, sep } from 'node:path';
import { promisify } from 'node:util';
import { asRecord, asText, parseJson } from '../../../common/json.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import { splitLines } from '../../../platform/foundation/line-splitter.ts';
import { prepareSandboxedSpawn, type SandboxRequest } from '../../../platform/security/command-sandbox.ts';
import { pathDenied } from '../../../platform/security/deny-read.ts';
import { seemsEmptier } from '../../../platform/security/sandbox/bubblewrap.ts';
import { pathBelow } from '../relative-path.ts';
import { SKIP_DIRS } from '../skip-dirs.ts';
import {
  displayPath,
  GREP_MAX_FILE_SIZE,
  GREP_MAX_SCAN_MS,
  matchText,
  type GrepFindings,
  type GrepMatch,
  type GrepSpec,
} from './search.ts';

const RG_PROBE_MS = 2000;
/** It binds only the files that a search comes upon, not one that it is given by name. */
const MAX_FILE_SIZE = ['--max-filesize', String(GREP_MAX_FILE_SIZE)];
/** A pattern that ripgrep's grammar rejects, or a file that it could not read. */
const RG_ERROR_EXIT = 2;

let installed: Promise<boolean> | undefined;

/** Whether ripgrep is to be used. It is looked for once. */
export async function detectRg(): Promise<boolean> {
  if (process.env.OSTREL_GREP_FORCE === 'worker') return false;
  return (installed ??= probeRg().catch(() => false));
}

async function probeRg(): Promise<boolean> {
  const probe = spawn('rg', ['--version'], { stdio: 'ignore', windowsHide: true });
  const timer = setTimeout(killTree, RG_PROBE_MS, probe, false, 'SIGKILL');
  const [code] = await once(probe, 'exit').finally(() => clearTimeout(timer));
  return code === 0;
}

function buildRgArgs(spec: GrepSpec): string[] {
  const args = ['--json', '--line-number', '--crlf', ...MAX_FILE_SIZE, '-e', spec.pattern];
  if (spec.ignore_case) args.push('-i');
  return [...args, ...placeArgs(spec)];
}

/** Where to look, for a search as for a listing. */
function placeArgs({ glob, absPath, denyRoots }: GrepSpec): string[] {
  const args = ['--no-ignore', '--no-ignore-vcs'];
  if (glob) args.push('-g', glob);
  // Globs see the search path too: excluding "dist" would empty a search that starts inside it.
  for (const name of SKIP_DIRS.difference(new Set(absPath.split(sep)))) args.push('--glob', `!**/${name}/**`);
  for (const prefix of denyRoots.prefixes) {
    const denied = pathBelow(absPath, prefix);
    if (denied) args.push('--glob', `!${denied}`, '--glob', `!${denied}/**`);
  }
  return [...args, '--', absPath];
}

/** The files that a search of the folder passes over for their size, in so far as they can be listed in time. */
async function oversizedFiles(spec: GrepSpec, stop: AbortSignal): Promise<string[]> {
  if (!probe(spec.absPath)?.isDirectory()) return [];
  const [all, searched] = await Promise.all([listFiles(spec, [], stop), listFiles(spec, MAX_FILE_SIZE, stop)]);
  return all && searched ? [...all.difference(searched)].filter((file) => !grepFileDenied(file, spec)) : [];
}

async function listFiles(spec: GrepSpec, limits: string[], signal: AbortSignal): Promise<Set<string> | undefined> {
  const args = ['--files', ...limits, ...placeArgs(spec)];
  try {
    const listing = promisify(execFile)('rg', args, { signal, maxBuffer: 64 * 1024 * 1024, windowsHide: true });
    return new Set((await listing).stdout.split('\n').filter(Boolean));
  } catch {
    // Without the list, the search itself is none the worse.
    return undefined;
  }
}

/** A match with the file as ripgrep names it. */
function parseRgMatchLine(json: string): GrepMatch | undefined {
  const { type, data } = asRecord(parseJson(json));
  const { path, line_number: line, lines } = asRecord(data);
  const file = asText(asRecord(path).text);
  if (type !== 'match' || !file || typeof line !== 'number') return undefined;
  return { file, line, text: matchText(asText(asRecord(lines).text)) };
}

/** The globs only save ripgrep work; this decides what may be shown. */
function grepFileDenied(file: string, { absPath, denyRoots }: GrepSpec): boolean {
  const abs = resolve(absPath, file);
  const dirs = pathBelow(absPath, abs)?.split('/').slice(0, -1) ?? [];
  return dirs.some((name) => SKIP_DIRS.has(name)) || pathDenied(abs, { roots: denyRoots });
}

/**
 * Searches with ripgrep until the limit, the time budget or an abort. Undefined when ripgrep could not do it. A command
 * that is still running could put a link to a protected file before it, which `confinement` keeps it from reading.
 */
export async function grepViaRg(
  spec: GrepSpec,
  { signal, confinement }: { signal?: AbortSignal; confinement?: SandboxRequest },
): Promise<GrepFindings | undefined> {
  if (confinement && seemsEmptier(spec.absPath)) return undefined;
  const deadline = AbortSignal.timeout(GREP_MAX_SCAN_MS);
  const stop = AbortSignal.any(signal ? [signal, deadline] : [deadline]);
  if (stop.aborted) return { matches: [] };
  const matches: GrepMatch[] = [];
  const denied = new Map<string, boolean>();

  const argv = ['rg', ...buildRgArgs(spec)];
  const launch = confinement ? prepareSandboxedSpawn({ ...confinement, argv }) : null;
  if (launch && 'unavailable' in launch) return undefined;
  try {
    const skipped = oversizedFiles(spec, stop);
    const [program = '', ...args] = launch?.argv ?? argv;
    const rg = spawn(program, args, {
      cwd: spec.workspaceRoot,
      env: launch?.env,
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
    });
    await once(rg, 'spawn');
    const kill = () => killTree(rg, false, 'SIGKILL');
    if (stop.aborted) kill();
    stop.addEventListener('abort', kill);
    // Not readline, which also ends a line at a U+2028 inside the matched text.
    let isComplete = false;
    const onOutput = splitLines((json) => {
      isComplete ||= json.includes('"type":"summary"');
      const match = matches.length < spec.max && parseRgMatchLine(json);
      if (!match) return;
      if (!denied.has(match.file)) denied.set(match.file, grepFileDenied(match.file, spec));
      if (denied.get(match.file)) return;
      matches.push({ ...match, file: displayPath(match.file, spec.workspaceRoot) });
      if (matches.length === spec.max) kill();
    });
    rg.stdout.on('data', onOutput);
    const [code] = await once(rg, 'close').finally(() => stop.removeEventListener('abort', kill));
    // A sandbox that could not be set up ends like a search that has found nothing.
    if (code === RG_ERROR_EXIT || (code === 1 && !isComplete)) return undefined;
    const stopReason = deadline.aborted ? 'time' : undefined;
    const names = (await skipped).map((file) => displayPath(file, spec.workspaceRoot));
    return { matches, stopReason, skipped: names };
  } catch {
    // Whatever kept ripgrep from running, the worker can do the same search.
    return undefined;
  } finally {
    launch?.dispose();
  }
}
