import { isAbsolute, resolve } from 'node:path';
import { asTexts } from '../../../common/json.ts';
import { DENY_READ } from '../../../platform/foundation/config/default-lists.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { denyReadRoots, type DenySpec } from '../../../platform/security/deny-read.ts';
import type { Core } from '../core.ts';
import { HttpError } from '../http/answers.ts';
import {
  isComputerRoot,
  isDataRootPath,
  isNamedTilde,
  isOutsideAbsPath,
  normalizeBrowserPath,
  OUTSIDE,
  readDenied,
  resolveOstrelPath,
  resolveOutsidePath,
  resolveWorkspacePath,
  withSlashes,
  type PathFailure,
  type PathResolution,
  type ResolvedPath,
  type ResolveOptions,
} from './paths.ts';

/**
 * Browsing may reach the whole computer and follow links out of a root; a write stays inside the two roots. So does a
 * change, which moves, removes or replaces an entry: where that is a link, it is the link that has to lie there.
 */
export type Access = 'browse' | 'write' | 'change';

const SYMLINK_POLICIES = { browse: 'authorize', write: 'deny', change: 'keep' } as const;

/** What one request may reach. Made anew for each, since it holds a reading of the file system. */
export interface FileScope {
  workspaceRoot: string;
  dataRoot: string;
  denyRoots: DenySpec;
  /** The computer root is no place on disk, and so is always "outside" here. */
  resolveBrowserPath(path: unknown, access: Access): PathResolution;
  /** The same, with a failure thrown as the HTTP answer to it. */
  require(path: unknown, access: Access): ResolvedPath;
}

export function createFileScope(core: Core, workspaceRoot = core.settings.workspaceRoot): FileScope {
  const { paths, settings, desktopProfile } = core;
  const { security } = settings.config;
  const denyRoots = denyReadRoots({
    denyRead: [...new Set([...DENY_READ, ...asTexts(security.denyRead)])],
    ostrelHome: paths.root,
  });
  const policy = desktopProfile && settings.createSecurity();

  function locate(given: string, access: Access): PathResolution {
    const symlinkPolicy = SYMLINK_POLICIES[access];
    const options: ResolveOptions = { workspaceRoot, ostrelRoot: paths.root, denyRoots, symlinkPolicy };
    const isName = isNamedTilde(given, workspaceRoot, access === 'browse');
    const path = isName ? given : normalizeBrowserPath(given, options);
    if (isComputerRoot(path)) return OUTSIDE;
    if (isDataRootPath(path)) return resolveOstrelPath(paths.root, path, { ...options, all: security.allowOstrelHome });

    const inWorkspace = resolveWorkspacePath(workspaceRoot, path, options);
    if (inWorkspace.ok || access !== 'browse') return inWorkspace;
    if (isOutsideAbsPath(path)) return resolveOutsidePath(path, options);
    // Windows has two more absolute forms: rooted by a backslash, and a network share.
    const abs = resolve(path);
    const readable = isAbsolute(path) && !readDenied(abs, options) && probe(abs)?.isFile();
    return readable ? { ok: true, abs, rel: withSlashes(abs) } : inWorkspace;
  }

  function resolveBrowserPath(path: unknown, access: Access): PathResolution {
    const result = locate(typeof path === 'string' ? path : '', access);
    return result.ok && policy?.hostDenied(result.abs, { write: access !== 'browse' }) ? OUTSIDE : result;
  }

  return {
    workspaceRoot,
    dataRoot: paths.root,
    denyRoots,
    resolveBrowserPath,
    require(path, access) {
      const result = resolveBrowserPath(path, access);
      if (!result.ok) throw fileError(settings.t, result);
      return result;
    },
  };
}

export function fileError(t: Translate, { code, target = '?' }: Omit<PathFailure, 'ok'>): HttpError {
  if (code === 'invalid') return new HttpError(400, t('web.filePathInvalid'));
  return new HttpError(
    403,
    code === 'outside' ? t('web.fileOutsideWorkspace') : t('web.fileSymlinkDenied', { target }),
  );
}
