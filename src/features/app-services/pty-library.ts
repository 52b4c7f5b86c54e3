import { readdirSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type * as NodePty from '@lydell/node-pty';
import { asRecord, isRecord, type JsonObject } from '../../common/json.ts';
import { PACKAGE_ROOT } from '../../platform/foundation/install-tree.ts';
import { readJsonSafe } from '../../platform/foundation/json-file.ts';

export const PTY_MODULE = '@lydell/node-pty';
export const PTY_VERSION = '1.1.0';
export const PTY_PACKAGE = `${PTY_MODULE}@${PTY_VERSION}`;
export const PTY_MARKER = '.pty-ok';
export const DESKTOP_PTY_DIR = 'desktop/native';

const DESKTOP_TARGETS = ['darwin-arm64', 'darwin-x64', 'win32-x64', 'linux-x64'];

export type PtyLibrary = typeof NodePty;

/** Where the browser edition installs the library on first use. */
export function nativePrefix(ostrelRoot: string): string {
  return join(ostrelRoot, 'native');
}

export function desktopPtyTarget(platform: string = process.platform, arch: string = process.arch): string {
  return DESKTOP_TARGETS.find((target) => target === `${platform}-${arch}`) ?? '';
}

/** The folders of the copy that the program itself has among its packages, by name; none unless it is the pinned version. */
export function ownPtyFolders(programRoot = PACKAGE_ROOT): Record<string, string> {
  try {
    const library = dirname(createRequire(join(programRoot, 'package.json')).resolve(`${PTY_MODULE}/package.json`));
    if (asRecord(readJsonSafe(join(library, 'package.json'))).version !== PTY_VERSION) return {};
    // Its native part is a package of its own for each platform, which lies beside it.
    const [scope, name = ''] = PTY_MODULE.split('/');
    const parts = readdirSync(dirname(library)).filter((folder) => folder.startsWith(name));
    return Object.fromEntries(parts.map((folder) => [`${scope}/${folder}`, join(dirname(library), folder)]));
  } catch {
    // The program is installed without it, which is no reason to go without a terminal.
    return {};
  }
}

/** Where the desktop edition carries its prebuilt copy; empty where it has none. */
export function desktopPtyPrefix(programRoot = PACKAGE_ROOT, platform?: string, arch?: string): string {
  const target = desktopPtyTarget(platform, arch);
  return target && join(programRoot, DESKTOP_PTY_DIR, target);
}

/** Where a service loads the library from. */
export function runtimePtyPrefix(ostrelRoot: string, env = process.env): string {
  return env.OSTREL_PTY_PREFIX?.trim() || nativePrefix(ostrelRoot);
}

export function readPtyOk(prefix: string): JsonObject | null {
  const marker = readJsonSafe(join(prefix, PTY_MARKER));
  return isRecord(marker) ? marker : null;
}

/** The marker of a prebuilt copy, if that copy fits this machine and this desktop runtime. */
export function bundledPtyInfo(
  prefix: string,
  platform: string = process.platform,
  arch: string = process.arch,
  hostRuntime = process.versions.electron ?? '',
): JsonObject | null {
  const marker = prefix && readPtyOk(prefix);
  if (!marker) return null;
  const { name, version } = asRecord(readJsonSafe(join(prefix, 'node_modules', PTY_MODULE, 'package.json')));
  const isPinned = marker.pkg === PTY_PACKAGE && name === PTY_MODULE && version === PTY_VERSION;
  const fits =
    marker.platform === platform && marker.arch === arch && (!hostRuntime || marker.hostRuntime === hostRuntime);
  return isPinned && fits ? marker : null;
}

export function loadPty(prefix: string): PtyLibrary {
  // By its path: a search by name could find another version in some folder above.
  return createRequire(join(prefix, 'package.json'))(join(prefix, 'node_modules', PTY_MODULE)) as PtyLibrary;
}

/** The browser edition's copy, if it was installed for this runtime and loads. */
export function tryLoadPty(ostrelRoot: string): PtyLibrary | null {
  const prefix = nativePrefix(ostrelRoot);
  const marker = readPtyOk(prefix);
  if (marker?.abi !== process.versions.modules || marker.pkg !== PTY_PACKAGE) return null;
  try {
    return loadPty(prefix);
  } catch {
    // A damaged copy is as good as none: it gets installed again.
    return null;
  }
}
