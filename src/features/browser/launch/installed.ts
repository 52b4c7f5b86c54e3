import { homedir } from 'node:os';
import { delimiter, join, posix, win32 } from 'node:path';
import { expandHome } from '../../../platform/foundation/paths.ts';
import { isExecutableFile } from '../../../platform/foundation/process/runtime-probe.ts';

/** In the order in which names are tested: a Brave or Edge path may well contain "chrome". */
const KINDS = ['brave', 'edge', 'chromium', 'chrome'] as const;

export type KnownKind = (typeof KINDS)[number];
export type BrowserKind = KnownKind | 'unknown';

export interface InstalledBrowser {
  kind: KnownKind;
  path: string;
}

/** The machine that is searched; this one by default. */
export interface Host {
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
  home?: string;
}

export const NO_BROWSER =
  'Chrome/Chromium/Edge not found. Install a Chromium-based browser or set browser.executablePath in config.';

const macApp = (name: string) => `/Applications/${name}.app/Contents/MacOS/${name}`;

/** Paths and commands, the preferred first. */
const CANDIDATES = {
  darwin: () => ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser', 'Google Chrome Canary'].map(macApp),
  linux: () => [
    'google-chrome-stable',
    'google-chrome',
    'chromium-browser',
    'chromium',
    'microsoft-edge',
    'brave-browser',
  ],
  win32(env: NodeJS.ProcessEnv) {
    const programs = [env.PROGRAMFILES || 'C:\\Program Files', env['PROGRAMFILES(X86)'] || 'C:\\Program Files (x86)'];
    const under = (roots: (string | undefined)[], file: string) =>
      roots.flatMap((root) => (root ? win32.join(root, file) : []));
    return [
      ...under([...programs, env.LOCALAPPDATA], 'Google\\Chrome\\Application\\chrome.exe'),
      ...under(programs, 'Microsoft\\Edge\\Application\\msedge.exe'),
    ];
  },
};

const USER_DATA_DIRS: Record<KnownKind, { darwin: string; win32: string; linux: string }> = {
  chrome: { darwin: 'Google/Chrome', win32: 'Google\\Chrome', linux: 'google-chrome' },
  chromium: { darwin: 'Chromium', win32: 'Chromium', linux: 'chromium' },
  edge: { darwin: 'Microsoft Edge', win32: 'Microsoft\\Edge', linux: 'microsoft-edge' },
  brave: {
    darwin: 'BraveSoftware/Brave-Browser',
    win32: 'BraveSoftware\\Brave-Browser',
    linux: 'BraveSoftware/Brave-Browser',
  },
};

/** The kind that an executable's path, a bundle id, a desktop entry or a ProgId speaks of. */
export function detectBrowserKind(name: string): BrowserKind {
  const lower = name.toLowerCase();
  return KINDS.find((kind) => lower.includes(kind)) ?? 'unknown';
}

/** As {@link detectBrowserKind}; a browser that names no maker is treated as Chrome. */
export function kindOrChrome(name: string): KnownKind {
  const kind = detectBrowserKind(name);
  return kind === 'unknown' ? 'chrome' : kind;
}

/** The Chromium-family browsers of the machine, the preferred first. */
export function listInstalledBrowsers({
  platform = process.platform,
  env = process.env,
}: Host = {}): InstalledBrowser[] {
  const candidates = CANDIDATES[platform === 'darwin' || platform === 'win32' ? platform : 'linux'](env);
  return candidates.flatMap((candidate) => {
    const path = (/[/\\]/.test(candidate) ? [candidate] : onPath(candidate, env)).find(isExecutableFile);
    // By the file's own name: the folders above it may hold a user's name.
    return path ? { kind: kindOrChrome(win32.basename(candidate)), path } : [];
  });
}

function onPath(command: string, { PATH = '' }: NodeJS.ProcessEnv): string[] {
  return PATH.split(delimiter).flatMap((dir) => (dir ? join(dir, command) : []));
}

/** The configured executable, which has to be usable; without one, the preferred installed browser. */
export function findChromeExecutable(explicit = ''): string | null {
  const path = expandHome(explicit.trim());
  if (!path) return listInstalledBrowsers()[0]?.path ?? null;
  if (!isExecutableFile(path)) throw new Error(`browser executable not found or not executable: ${path}`);
  return path;
}

/** Where a browser keeps the user's real profile. */
export function systemUserDataDir(
  kind: KnownKind,
  { platform = process.platform, env = process.env, home = homedir() }: Host = {},
): string {
  const dirs = USER_DATA_DIRS[kind];
  if (platform === 'darwin') return posix.join(home, 'Library/Application Support', dirs.darwin);
  if (platform !== 'win32') return posix.join(env.XDG_CONFIG_HOME || posix.join(home, '.config'), dirs.linux);
  return win32.join(env.LOCALAPPDATA || win32.join(home, 'AppData\\Local'), dirs.win32, 'User Data');
}
