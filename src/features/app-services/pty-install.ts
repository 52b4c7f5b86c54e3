import { spawn } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { nowIso } from '../../common/time.ts';
import { tEnglish, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import { ensureDir } from '../../platform/foundation/paths.ts';
import { nativePrefix, ownPtyFolders, PTY_MARKER, PTY_PACKAGE, type PtyLibrary, tryLoadPty } from './pty-library.ts';

const INSTALL_TIMEOUT_MS = 600_000;
const ERROR_TAIL_CHARS = 2000;
const NPM_ARGS = ['install', PTY_PACKAGE, '--prefix', '.', '--no-save', '--omit=dev', '--no-update-notifier'];
/** The library comes prebuilt, so nothing that was downloaded needs to run while it is installed. */
const NPM_RESTRAINTS = ['--ignore-scripts', '--no-audit', '--no-fund'];

export type OnPtyProgress = (progress: { phase: 'install' | 'ready'; message: string }) => void;

/** The installations under way, by data root. A second request shares the first one's progress and outcome. */
const installing = new Map<string, { listeners: Set<OnPtyProgress>; outcome: Promise<PtyLibrary> }>();

/** The browser edition's pseudo-terminal library, which is installed first when there is none that fits. */
export async function ensurePtyLibrary(
  ostrelRoot: string,
  onProgress?: OnPtyProgress,
  t = tEnglish,
  programRoot?: string,
): Promise<PtyLibrary> {
  let job = installing.get(ostrelRoot);
  if (!job) {
    const present = tryLoadPty(ostrelRoot);
    if (present) return present;
    const listeners = new Set(onProgress && [onProgress]);
    const report: OnPtyProgress = (progress) => listeners.forEach((listener) => listener(progress));
    job = {
      listeners,
      outcome: install(ostrelRoot, report, t, programRoot).finally(() => installing.delete(ostrelRoot)),
    };
    installing.set(ostrelRoot, job);
  }
  if (onProgress) job.listeners.add(onProgress);
  return job.outcome;
}

async function install(
  ostrelRoot: string,
  report: OnPtyProgress,
  t: Translate,
  programRoot?: string,
): Promise<PtyLibrary> {
  const prefix = nativePrefix(ostrelRoot);
  const write = (name: string, value: object) =>
    writeFileSync(join(prefix, name), `${JSON.stringify(value, null, 2)}\n`);

  async function installedBy(fill: () => Promise<unknown>): Promise<PtyLibrary | null> {
    // Whatever cannot be removed is overwritten, or shows when the result is loaded.
    await Promise.allSettled(
      ['node_modules', PTY_MARKER].map((name) => rm(join(prefix, name), { recursive: true, force: true })),
    );
    await fill();
    if (!existsSync(join(prefix, 'package.json'))) write('package.json', { name: 'ostrel-native', private: true });
    write(PTY_MARKER, { pkg: PTY_PACKAGE, abi: process.versions.modules, at: nowIso() });
    return tryLoadPty(ostrelRoot);
  }

  ensureDir(prefix);
  report({ phase: 'install', message: t('services.ptyInstalling', { pkg: PTY_PACKAGE }) });
  // The program itself may come with the library, and then nothing has to be downloaded.
  const own = Object.entries(ownPtyFolders(programRoot));
  const copyOwn = () =>
    Promise.all(own.map(([name, folder]) => cp(folder, join(prefix, 'node_modules', name), { recursive: true })));
  const library =
    (own.length > 0 && (await installedBy(copyOwn).catch(() => null))) ||
    (await installedBy(() => runNpm(prefix, (message) => report({ phase: 'install', message }), t)));
  if (!library) throw new Error(t('services.ptyUnloadable', { pkg: PTY_PACKAGE }));
  report({ phase: 'ready', message: t('services.ptyReady') });
  return library;
}

function runNpm(prefix: string, onLine: (line: string) => void, t: Translate): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const pkg = PTY_PACKAGE;
  const args = [...NPM_ARGS, ...NPM_RESTRAINTS];
  // On Windows npm is a batch file, which only the command interpreter can run.
  const [program, ...words] = process.platform === 'win32' ? ['cmd.exe', '/d', '/c', 'npm', ...args] : ['npm', ...args];
  const npm = spawn(program ?? 'npm', words, { cwd: prefix, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
  let errorTail = '';

  function reportLastLine(output: string): void {
    const line = output.trim().split('\n').at(-1);
    if (line) onLine(line.slice(0, 200));
  }

  const timer = setTimeout(() => {
    npm.kill('SIGKILL');
    reject(new Error(t('services.ptyTimeout', { pkg })));
  }, INSTALL_TIMEOUT_MS);
  npm.stdout.setEncoding('utf8').on('data', reportLastLine);
  npm.stderr.setEncoding('utf8').on('data', (output: string) => {
    errorTail = (errorTail + output).slice(-ERROR_TAIL_CHARS);
    reportLastLine(output);
  });
  npm.on('error', ({ message }) => reject(new Error(t('services.ptyNoNpm', { pkg, message }))));
  npm.on('close', (code, signal) => {
    if (code === 0) return resolve();
    const failed = t('services.ptyInstallFailed', { pkg, status: code ?? signal ?? '' });
    reject(new Error([failed, errorTail.trim().slice(-300)].filter(Boolean).join('\n')));
  });
  return promise.finally(() => clearTimeout(timer));
}
