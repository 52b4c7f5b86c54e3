import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { globToRegExp } from '../../common/glob.ts';
import { asList, isFilledText } from '../../common/json.ts';
import { DENY_READ } from '../foundation/config/default-lists.ts';
import { configHome } from '../foundation/paths.ts';
import { canonicalGlob, canonicalizePath, isInside } from './canonical-path.ts';

/** Canonical path prefixes, and patterns over whole canonical paths. Plain data, so it can be sent to a worker. */
export interface DenySpec {
  prefixes: string[];
  globs: RegExp[];
}

export type DenyReadEntry = string | RegExp;

export interface DenyReadOptions {
  /** The configured entries; anything but a list means the built-in ones. */
  denyRead?: unknown;
  ostrelHome?: string;
  home?: string;
}

/**
 * These hold provider keys, the access token or a browser's cookies. A list stored by an older version must not expose
 * them.
 */
const ALWAYS_DENIED = [
  // A browser packaged as a snap keeps its profiles here, the agent's own among them.
  '~/snap/chromium/common',
  '~/snap/brave/common',
  '~/.ostrel/config-backups',
  '~/.ostrel/im-connections',
  '<vh>/config-backups',
  '<vh>/im-connections',
  '<vh>/desktop-profiles',
  '<vh>/run/web.json',
  '<vh>/run/restart.json',
];

/** Expands a leading `<vh>` (the data root) or `~` in an entry of `denyRead` or `extraWritable`. */
export function expandDenyToken(item: string, ostrelHome: string, home: string): string {
  const entry = item.trim();
  const [prefix, token] = /^(<vh>|~)(?:[\\/]|$)/.exec(entry) ?? [];
  if (!prefix) return entry;
  const base = token === '~' ? home : ostrelHome || join(configHome(home), 'data');
  return join(base, entry.slice(prefix.length));
}

/** The canonical directories that a list of entries names. */
export function absoluteRoots(list: unknown, ostrelHome = '', home = ''): string[] {
  return expandEntries(asList(list), ostrelHome, home).map(canonicalizePath);
}

export function denyReadRoots({ denyRead, ostrelHome = '', home = '' }: DenyReadOptions = {}): DenySpec {
  const configured: readonly unknown[] = Array.isArray(denyRead) ? denyRead : DENY_READ;
  const prefixes = new Set<string>();
  const globs = new Set<string>();
  for (const path of expandEntries([...configured, ...ALWAYS_DENIED], ostrelHome, home)) {
    if (/[*?]/.test(path)) globs.add(canonicalGlob(path)).add(path);
    else prefixes.add(canonicalizePath(path));
  }
  return { prefixes: [...prefixes], globs: [...globs].map(globToRegExp) };
}

/** The same table in the form that command sandboxes take. */
export function denyReadList(options?: DenyReadOptions): DenyReadEntry[] {
  const { prefixes, globs } = denyReadRoots(options);
  return [...prefixes, ...globs];
}

/** Whether a path may not be read. Pass `roots` when testing many: without it the table is built for each call. */
export function pathDenied(abs: string, options: DenyReadOptions & { roots?: DenySpec } = {}): boolean {
  return abs !== '' && tableDenies(options.roots ?? denyReadRoots(options), canonicalizePath(abs));
}

/** The deny test for a path that is canonical already. */
export function tableDenies({ prefixes, globs }: DenySpec, real: string): boolean {
  return prefixes.some((prefix) => isInside(real, prefix)) || globs.some((glob) => glob.test(real));
}

function expandEntries(entries: readonly unknown[], ostrelHome: string, home: string): string[] {
  return entries.filter(isFilledText).map((entry) => resolve(expandDenyToken(entry, ostrelHome, home || homedir())));
}
