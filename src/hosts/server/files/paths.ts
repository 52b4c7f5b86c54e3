import { existsSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { COMPUTER_ROOT, DATA_ROOT } from '../../../common/file-api.ts';
import { isFilledText } from '../../../common/json.ts';
import { expandHome } from '../../../platform/foundation/paths.ts';
import { canonicalizePath, isInside, nearestExisting, realOrSame } from '../../../platform/security/canonical-path.ts';
import { denyReadRoots, pathDenied, tableDenies, type DenySpec } from '../../../platform/security/deny-read.ts';

/** What can be reached of the data root when `security.allowOstrelHome` is off. */
const OSTREL_BROWSABLE = ['uploads', 'mounts', 'generated', 'fetchd', 'web/wallpapers'];

export interface ResolvedPath {
  ok: true;
  /** On disk, as written: links in it are not replaced. */
  abs: string;
  /** In the browser's form. */
  rel: string;
  /** The path leaves its root through a link, to the real path `target`. */
  viaSymlink?: true;
  target?: string;
}

export interface PathFailure {
  ok: false;
  code: 'invalid' | 'outside' | 'symlink_denied';
  target?: string;
}

export type PathResolution = ResolvedPath | PathFailure;

export interface Roots {
  workspaceRoot?: string;
  ostrelRoot?: string;
}

export interface ResolveOptions extends Roots {
  /**
   * Reads may follow a link out of its root; writes never do. What moves or removes an entry keeps to the entry: it
   * follows the links among the folders above, and not the entry's own.
   */
  symlinkPolicy?: 'authorize' | 'deny' | 'keep';
  /** Whether such a link may lead outside both roots. */
  readOutside?: boolean;
  denyRoots?: DenySpec;
}

const INVALID: PathFailure = { ok: false, code: 'invalid' };
export const OUTSIDE: PathFailure = { ok: false, code: 'outside' };

/** Where the entry itself lies: the links among its folders are resolved, its own is not. */
export function entryPath(abs: string): string {
  return join(canonicalizePath(dirname(abs)), basename(abs));
}

export const withSlashes = (path: string) => path.replaceAll(sep, '/');

export function isComputerRoot(path: string): boolean {
  return path.trim() === COMPUTER_ROOT;
}

export function isOutsideAbsPath(path: string): boolean {
  return /^(?:\/|[a-z]:[/\\])/i.test(path.trim());
}

export function isDataRootPath(path: string): boolean {
  return `${path.trim()}/`.startsWith(`${DATA_ROOT}/`);
}

function normalizeApiPath(path: string): string {
  return path.trim().replaceAll('\\', '/');
}

/**
 * Whether "~" is meant as a name in the workspace, where a command that was quoted too well leaves such a folder. The
 * home directory itself can only be read.
 */
export function isNamedTilde(path: string, workspaceRoot: string, toRead: boolean): boolean {
  const [first, ...below] = path.trim().split('/');
  if (first !== '~' || isDataRootPath(path)) return false;
  return (!toRead && below.length === 0) || existsSync(join(workspaceRoot, '~'));
}

/** Gives an absolute path that lies in one of the roots that root's form. The data root wins where they nest. */
export function normalizeBrowserPath(path: string, { ostrelRoot, workspaceRoot }: Roots): string {
  if (isComputerRoot(path)) return COMPUTER_ROOT;
  const abs = isDataRootPath(path) ? '' : expandHome(path.trim());
  if (!isAbsolute(abs)) return path;
  const inData = ostrelRoot && relativeTo(ostrelRoot, abs);
  return inData ? dataRootForm(inData) : (workspaceRoot && relativeTo(workspaceRoot, abs)) || abs;
}

export function resolveWorkspacePath(root: string, rel: unknown, options: ResolveOptions = {}): PathResolution {
  if (!isUsable(rel)) return INVALID;
  const abs = resolve(root, rel);
  if (!isInside(abs, resolve(root)) || readDenied(abs, options)) return OUTSIDE;

  const resolved: ResolvedPath = { ok: true, abs, rel: withSlashes(relative(root, abs)) || '.' };
  const { symlinkPolicy } = options;
  const itself = symlinkPolicy === 'keep' && abs !== resolve(root);
  // A dangling link counts as its target: that is where a write through it would land.
  const real = itself ? entryPath(abs) : canonicalizePath(abs);
  if (isInside(real, canonicalizePath(root))) return resolved;
  if (symlinkPolicy !== 'authorize') return OUTSIDE;
  const target = withSlashes(real);
  if (!authorizeSymlinkTarget(real, options)) return { ok: false, code: 'symlink_denied', target };
  return { ...resolved, viaSymlink: true, target };
}

export function resolveOstrelPath(
  dataRoot: string,
  path: string,
  { all = false, ...options }: ResolveOptions & { all?: boolean } = {},
): PathResolution {
  if (!isDataRootPath(path)) return INVALID;
  const below = path.trim() === DATA_ROOT ? '.' : path.trim().slice(DATA_ROOT.length + 1);
  const result = resolveWorkspacePath(dataRoot, below, { ostrelRoot: dataRoot, ...options });
  if (!result.ok) return result;
  if (!all && !OSTREL_BROWSABLE.some((subtree) => `${result.rel}/`.startsWith(`${subtree}/`))) return OUTSIDE;
  return { ...result, rel: dataRootForm(result.rel) };
}

/** An absolute path outside both roots; for reading only. */
export function resolveOutsidePath(raw: unknown, options: ResolveOptions = {}): PathResolution {
  if (!isUsable(raw) || !isOutsideAbsPath(normalizeApiPath(raw))) return INVALID;
  const abs = resolve(normalizeApiPath(raw));
  const existing = nearestExisting(abs);
  if (!existsSync(existing)) return INVALID;
  if (!isInside(realOrSame(abs), realOrSame(existing)) || readDenied(abs, options)) return OUTSIDE;
  return { ok: true, abs, rel: withSlashes(abs) };
}

/** Whether a read may follow a link out of its root to this real path. */
function authorizeSymlinkTarget(real: string, options: ResolveOptions): boolean {
  if (readDenied(real, options)) return false;
  if ([options.ostrelRoot, options.workspaceRoot].some((root) => root && isInside(real, realOrSame(root)))) return true;
  return options.readOutside !== false && resolveOutsidePath(real, options).ok;
}

/** A link is denied for what it leads to, and for its own place. */
export function readDenied(abs: string, { denyRoots, ostrelRoot }: ResolveOptions): boolean {
  const roots = denyRoots ?? denyReadRoots({ ostrelHome: ostrelRoot });
  return pathDenied(abs, { roots }) || tableDenies(roots, entryPath(abs));
}

/** The browser path of something that lies at `rel` below the browser path `rootRel`. */
export function joinBrowserRel(rootRel: string, rel: string): string {
  const root = rootRel.replaceAll('\\', '/') || '.';
  const below = rel.replaceAll('\\', '/').replace(/^\/+/, '');
  if (!below) return root;
  return root === '.' ? below : `${root.replace(/\/+$/, '')}/${below}`;
}

function isUsable(path: unknown): path is string {
  return isFilledText(path) && !path.includes('\0');
}

function dataRootForm(rel: string): string {
  return rel === '.' ? DATA_ROOT : `${DATA_ROOT}/${rel}`;
}

function relativeTo(root: string, abs: string): string | undefined {
  const rel = relative(root, abs);
  return rel.split(sep)[0] === '..' || isAbsolute(rel) ? undefined : withSlashes(rel) || '.';
}
