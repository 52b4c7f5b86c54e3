import { dirname, join, relative, resolve, sep } from 'node:path';
import type { SecurityConfig } from '../../../common/config.ts';
import { stringsIn } from '../../../common/json.ts';
import { probe } from '../../foundation/file-probe.ts';
import { configHome, expandHome } from '../../foundation/paths.ts';
import { canonicalizePath, isInside, overlaps } from '../canonical-path.ts';
import { absoluteRoots, type DenySpec, denyReadRoots, tableDenies } from '../deny-read.ts';
import type { SandboxRoots } from '../security-policy.ts';
import { createHostZone } from './host-zone.ts';

/** Whatever is written here runs the next time the user opens a shell, calls git or logs in. */
const STARTUP_FILES = [
  '.zshrc',
  '.zshenv',
  '.zprofile',
  '.zlogin',
  '.bashrc',
  '.bash_profile',
  '.bash_login',
  '.profile',
  '.gitconfig',
  '.envrc',
  '.config',
  'Library/LaunchAgents',
];
const WRITABLE_DATA_DIRS = [
  'apps',
  'skills',
  'mivos',
  'uploads',
  'cache',
  'tmp',
  join('memory', 'artifacts'),
  join('web', 'wallpapers'),
];
/** Every process's environment can be read here, the server's own with its keys among them. */
const PROCESS_SECRETS = /^\/proc\/\d+\/(?:task\/\d+\/)?(?:environ|auxv|mem)$/;
const PROCESSES = '/proc';
const DATA_ROOT_PREFIX = /^~\/\.ostrel(?:\/|$)/;

/** The security section as the file has it: the configuration check reports a wrong type, but does not mend it. */
export type SecuritySettings = { [Key in keyof SecurityConfig]?: unknown };

export interface BoundaryOptions {
  security: SecuritySettings;
  workspaceRoot: string;
  ostrelHome: string;
  home: string;
  sessionWrites: readonly string[];
  hasFullAccess: () => boolean;
}

export type Boundaries = ReturnType<typeof createBoundaries>;

/** Where reading and writing end. The path check and the command sandbox both draw their lines from here. */
export function createBoundaries({
  security,
  workspaceRoot,
  ostrelHome,
  home,
  sessionWrites,
  hasFullAccess,
}: BoundaryOptions) {
  const dataRoot = ostrelHome && resolve(ostrelHome);
  const inDataRoot = (...names: string[]) => (dataRoot ? names.map((name) => join(dataRoot, name)) : []);
  const allowOstrelHome = security.allowOstrelHome !== false;
  const hostReadable = stringsIn(security.hostReadable).filter(Boolean).map(userPath);
  const [hostRoot = ''] = stringsIn([security.hostOstrelRoot]).filter(Boolean).map(userPath);

  const hostZone = createHostZone({ host: hostRoot, home: dataRoot, readable: hostReadable });
  const auditWriteDenies = inBothForms(inDataRoot('logs'));
  const startupWriteDenies = inBothForms(STARTUP_FILES.map((name) => join(home, name)));
  const denySpec = denyReadRoots({ denyRead: security.denyRead, ostrelHome: dataRoot, home });
  /** What lies there is told to the agent, or runs, in times to come. */
  const lastingRoots = () => inDataRoot('skills', 'apps', 'mivos').map(canonicalizePath);
  const extraWrites = absoluteRoots(security.extraWritable, dataRoot, home);

  const protectedKeyPaths = () =>
    [...inDataRoot('.secretkey', 'logs/.logkey'), join(configHome(home), '.secretkey')].map(canonicalizePath);
  const ostrelWriteRoots = () => (allowOstrelHome ? inDataRoot(...WRITABLE_DATA_DIRS).map(canonicalizePath) : []);
  const writeRoots = () => [...ostrelWriteRoots(), ...extraWrites, ...sessionWrites];

  /** The keys stay out of reach under full access, and whatever the configured list leaves out. */
  function denyTable(extraPrefixes: string[]): DenySpec {
    const { prefixes, globs } = hasFullAccess() ? { prefixes: [], globs: [] } : denySpec;
    return { prefixes: [...new Set([...prefixes, ...protectedKeyPaths(), ...extraPrefixes])], globs: [...globs] };
  }

  /** Tools show the data root as `~/.ostrel`, wherever it is, so that is what the model writes back. */
  function mapOstrelPrefix(path: string): string {
    if (!dataRoot || !DATA_ROOT_PREFIX.test(path)) return path;
    const literal = userPath(path);
    if ([dataRoot, ...hostReadable].some((root) => isInside(literal, root))) return path;
    return join(dataRoot, path.replace(DATA_ROOT_PREFIX, ''));
  }

  /** A test for canonical paths; one is good for all the paths of a decision. */
  function readBlocker(): (real: string) => boolean {
    const table = denyTable(hostZone.logKeys);
    return (real) => PROCESS_SECRETS.test(real) || tableDenies(table, real);
  }

  /** Whether something that may not be read lies in or around a canonical directory. */
  function holdsBlocked(dir: string): boolean {
    const { prefixes, globs } = readDenySpec();
    const literals = globs.map(({ source }) => /^\^((?:[^\\.(*$]|\\.)*)/.exec(source)?.[1]?.replaceAll('\\', '') ?? '');
    return (
      [PROCESSES, ...literals].some((path) => overlaps(dir, path.replace(/\/[^/]*$/, '') || path)) ||
      prefixes.some((path) => overlaps(dir, path) && probe(path, { followLinks: false }) !== undefined)
    );
  }

  const readDenySpec = () => denyTable(hostZone.hostDenyRoots());

  /** The folder of the app that a canonical path lies in. */
  function appOf(real: string): string | undefined {
    const root = inDataRoot('apps', 'mivos')
      .map(canonicalizePath)
      .find((each) => real !== each && isInside(real, each));
    return root && join(root, relative(root, real).split(sep)[0] ?? '');
  }

  return {
    workspaceRoot,
    dataRoot,
    allowOstrelHome,
    auditWriteDenies,
    startupWriteDenies,
    hasFullAccess,
    hostDenied: hostZone.hostDenied,
    readBlocker,
    holdsBlocked,
    appOf,
    isGranted: (dir: string) => sessionWrites.includes(dir),
    readDenySpec,

    /** The absolute form of a path as a tool was given it. */
    locate: (path: string) => resolve(workspaceRoot, expandHome(mapOstrelPrefix(path))),

    writableRoots: () => [canonicalizePath(workspaceRoot), ...writeRoots()],

    sandboxRoots: (): SandboxRoots => {
      const denyWrite = [...new Set([...auditWriteDenies, ...hostZone.readable])];
      if (hasFullAccess()) return { write: [], denyRead: [], denyWrite };
      const { prefixes, globs } = readDenySpec();
      return {
        write: writeRoots().filter((root) => !lastingRoots().includes(root)),
        denyRead: [...prefixes, ...globs],
        denyWrite: [...denyWrite, ...startupWriteDenies],
      };
    },

    sessionWriteDirFor: (dir: unknown): string => {
      if (typeof dir !== 'string' || !dir) return '';
      const real = canonicalizePath(resolve(workspaceRoot, expandHome(dir)));
      const tooWide = dirname(real) === real || isInside(canonicalizePath(home), real);
      const holdsOurData = dataRoot !== '' && overlaps(real, canonicalizePath(dataRoot)) && appOf(real) !== real;
      return tooWide || holdsOurData || readBlocker()(real) || real.split(sep).includes('.git') ? '' : real;
    },
  };
}

function userPath(path: string): string {
  return resolve(expandHome(path));
}

function inBothForms(paths: string[]): string[] {
  return [...new Set(paths.flatMap((path) => [path, canonicalizePath(path)]))];
}
