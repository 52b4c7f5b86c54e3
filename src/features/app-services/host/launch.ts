import { mkdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { SKILL_FILE } from '../../../agent/skills/loader.ts';
import { parseFrontmatter } from '../../../common/frontmatter.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { BUNDLED_SKILLS_DIR, entryFile } from '../../../platform/foundation/install-tree.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import { isEmbeddedNode, resolveNodeBinary } from '../../../platform/foundation/process/runtime-probe.ts';
import { linuxRequiresBwrap } from '../../../platform/foundation/sandbox-mode.ts';
import { canonicalizePath, isInside } from '../../../platform/security/canonical-path.ts';
import type { SandboxRequest } from '../../../platform/security/command-sandbox.ts';
import { denyReadList } from '../../../platform/security/deny-read.ts';
import { type PipedChild, spawnPiped } from '../../../platform/security/piped-child.ts';
import { desktopPtyPrefix } from '../pty-library.ts';

export const SERVICE_FILE = 'service.js';

export interface ServiceApp {
  name: string;
  dir: string;
  hasService: boolean;
  /** Overrides what its manifest declares. */
  network?: boolean;
}

type SandboxRecord = Partial<Pick<SandboxRequest, 'denyReads' | 'denyWrites' | 'logsDir' | 'workspace'>>;

export interface LaunchOptions {
  paths: Pick<Paths, 'root' | 'web'>;
  getWorkspace?: () => string;
  getSandbox?: (app: ServiceApp) => SandboxRecord;
  resolveRuntime?: () => string | null;
  isEmbedded?: () => boolean;
  getDesktopPtyPrefix?: () => string;
  hostExecutable?: string;
  /** Only an app that lies in here counts as shipped, whatever it calls itself. */
  bundledDir?: string;
}

export interface Launched extends PipedChild {
  /** The prebuilt pseudo-terminal library, which only the desktop's own terminal gets. */
  ptyPrefix: string;
  logsDir?: string;
}

/** Starts the runner for an app: confined, unless it is the shipped terminal, whose job is the user's own shell. */
export function launchService(app: ServiceApp, options: LaunchOptions, t: Translate): Launched {
  const { paths, bundledDir = BUNDLED_SKILLS_DIR, hostExecutable = process.execPath } = options;
  const { isEmbedded = isEmbeddedNode, resolveRuntime = resolveNodeBinary } = options;
  const shippedKind = isInside(canonicalizePath(app.dir), canonicalizePath(bundledDir)) ? app.name : '';
  const desktopTerminal = shippedKind === 'terminal' && isEmbedded();
  const executable = desktopTerminal ? hostExecutable : resolveRuntime();
  if (!executable) throw new Error(t('services.nodeMissing'));

  const workspace = options.getWorkspace?.() ?? '';
  const ptyPrefix = desktopTerminal ? (options.getDesktopPtyPrefix ?? desktopPtyPrefix)() : '';
  const sandbox = shippedKind === 'terminal' ? null : (options.getSandbox?.(app) ?? {});
  const env = {
    OSTREL_ROOT: paths.root,
    OSTREL_APP: app.name,
    // Bubblewrap hides the host's process, and itself ends the service when the host dies.
    ...(!(sandbox && linuxRequiresBwrap()) && { OSTREL_HOST_PID: String(process.pid) }),
    ...(workspace && { OSTREL_WORKSPACE: workspace }),
    ...(desktopTerminal && { OSTREL_PTY_PREFIX: ptyPrefix, ELECTRON_RUN_AS_NODE: '1' }),
  };
  const confinement = sandbox && {
    workspace: app.dir,
    writeRoots: [appDataDir(app, paths), shippedKind === 'screen-recorder' ? sandbox.workspace || workspace : ''],
    denyReads: sandbox.denyReads ?? denyReadList({ ostrelHome: paths.root }),
    // The manifest grants the service its rights.
    denyWrites: [...(sandbox.denyWrites ?? []), join(app.dir, SKILL_FILE)],
    logsDir: sandbox.logsDir,
    network: app.network ?? declaresNetwork(app.dir),
  };
  const argv = [executable, entryFile('service-runner'), join(app.dir, SERVICE_FILE)];
  return { ...spawnPiped({ argv, cwd: app.dir, env }, confinement), ptyPrefix, logsDir: sandbox?.logsDir };
}

function appDataDir({ name }: ServiceApp, paths: LaunchOptions['paths']): string {
  const folder = basename(name);
  // These two would name the data of all apps.
  if (folder === '.' || folder === '..') return '';
  const dir = join(paths.web, 'appdata', folder);
  try {
    mkdirSync(dir, { recursive: true });
  } catch {
    // Many services store nothing, and one that does reports its own failure.
  }
  return dir;
}

function declaresNetwork(dir: string): boolean {
  try {
    const { network = '' } = parseFrontmatter(readFileSync(join(dir, SKILL_FILE), 'utf8')).meta;
    return ['true', '1', 'yes'].includes(network.trim().toLowerCase());
  } catch {
    // What has not been declared is not allowed.
    return false;
  }
}
