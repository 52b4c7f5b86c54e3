import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { resolve, sep } from 'node:path';
import { asRecord, asText, parseJson } from '../../../common/json.ts';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import { splitLines } from '../../../platform/foundation/line-splitter.ts';
import { pathDenied } from '../../../platform/security/deny-read.ts';
import { pathBelow } from '../relative-path.ts';
import { SKIP_DIRS } from '../skip-dirs.ts';
import {
  displayPath,
  GREP_MAX_SCAN_MS,
  matchText,
  type GrepFindings,
  type GrepMatch,
  type GrepSpec,
} from './search.ts';

const RG_PROBE_MS = 2000;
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

function buildRgArgs({ pattern, ignore_case, glob, absPath, denyRoots }: GrepSpec): string[] {
  const args = ['--json', '--line-number', '--max-filesize', '5M', '--no-ignore', '--no-ignore-vcs', '-e', pattern];
  if (ignore_case) args.push('-i');
  if (glob) args.push('-g', glob);
  // Globs see the search path too: excluding "dist" would empty a search that starts inside it.
  for (const name of SKIP_DIRS.difference(new Set(absPath.split(sep)))) args.push('--glob', `!**/${name}/**`);
  for (const prefix of denyRoots.prefixes) {
    const denied = pathBelow(absPath, prefix);
    if (denied) args.push('--glob', `!${denied}`, '--glob', `!${denied}/**`);
  }
  return [...args, '--', absPath];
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

/** Searches with ripgrep until the limit, the time budget or an abort. Undefined when ripgrep could not do it. */
export async function grepViaRg(spec: GrepSpec, signal?: AbortSignal): Promise<GrepFindings | undefined> {
  const deadline = AbortSignal.timeout(GREP_MAX_SCAN_MS);
  const stop = AbortSignal.any(signal ? [signal, deadline] : [deadline]);
  if (stop.aborted) return { matches: [] };
  const matches: GrepMatch[] = [];
  const denied = new Map<string, boolean>();

  try {
    const rg = spawn('rg', buildRgArgs(spec), {
      cwd: spec.workspaceRoot,
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
    });
    await once(rg, 'spawn');
    const kill = () => killTree(rg, false, 'SIGKILL');
    if (stop.aborted) kill();
    stop.addEventListener('abort', kill);
    // Not readline, which also ends a line at a U+2028 inside the matched text.
    const onOutput = splitLines((json) => {
      const match = matches.length < spec.max && parseRgMatchLine(json);
      if (!match) return;
      if (!denied.has(match.file)) denied.set(match.file, grepFileDenied(match.file, spec));
      if (denied.get(match.file)) return;
      matches.push({ ...match, file: displayPath(match.file, spec.workspaceRoot) });
      if (matches.length === spec.max) kill();
    });
    rg.stdout.on('data', onOutput);
    const [code] = await once(rg, 'close').finally(() => stop.removeEventListener('abort', kill));
    return code === RG_ERROR_EXIT ? undefined : { matches, stopReason: deadline.aborted ? 'time' : undefined };
  } catch {
    // Whatever kept ripgrep from running, the worker can do the same search.
    return undefined;
  }
}
