// Brings the checkout up to date: dependencies, with --system the programs that the tests need, then the build.
// It runs before anything is installed, on any Node from 20 up, so it is plain JavaScript without dependencies.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findSystemProgram, SYSTEM_PROGRAMS } from './system-programs.js';

const WINDOWS = process.platform === 'win32';
const PINNED_NODE = join('node_modules', 'node', 'bin', WINDOWS ? 'node.exe' : 'node');
const BUILD_INPUTS = ['package.json', 'package-lock.json', 'scripts', 'src', 'web', 'apps'];
const WINDOWS_SANDBOX = 'vendor/mxc/win-x64/wxc-exec.exe';

function run(command, args, options = {}) {
  // On Windows npm is a batch file, which only a shell can start.
  const { status, error } = spawnSync(command, args, {
    stdio: 'inherit',
    shell: WINDOWS && command === 'npm',
    ...options,
  });
  if (status === 0) return;
  console.error(`Set-up stopped: "${command} ${args.join(' ')}" failed${error ? ` (${error.message})` : ''}.`);
  process.exit(status ?? 1);
}

/** Does `work` unless `stampFile` shows that it was already done for the same inputs. */
function unlessFresh(stampFile, inputs, work) {
  const stamp = createHash('sha256').update(inputs).digest('hex');
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return;
  work();
  writeFileSync(stampFile, stamp);
}

/** The name, size and time of every file under `path`, tests and generated modules aside. */
function describeTree(path) {
  const stats = statSync(path);
  if (stats.isDirectory()) return readdirSync(path).flatMap((name) => describeTree(join(path, name)));
  return /\.(test|generated)\.ts$/.test(path) ? [] : [`${path} ${stats.size} ${stats.mtimeMs}`];
}

function installSystemPrograms() {
  const packages = Object.entries(SYSTEM_PROGRAMS).flatMap(([name, program]) =>
    findSystemProgram(name) ? [] : program.packages,
  );
  if (packages.length === 0) return;
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    run('apt-get', ['update', '-qq'], { env });
    run('apt-get', ['install', '-qq', '--yes', '--no-install-recommends', ...packages], { env });
  } else {
    console.log('Some tests need programs that this machine lacks, and will be skipped. On Debian:');
    console.log(`  sudo apt-get install ${packages.join(' ')}`);
  }
}

/** The program checks this file against its pinned digest before every use. */
function fetchWindowsSandbox() {
  const cwd = mkdtempSync(join(tmpdir(), 'ostrel-setup-'));
  run('npm', ['pack', '--silent', '@microsoft/mxc-sdk@1.0.1'], { cwd });
  run('tar', ['-xzf', 'microsoft-mxc-sdk-1.0.1.tgz', 'package/bin/x64/wxc-exec.exe'], { cwd });
  mkdirSync(dirname(WINDOWS_SANDBOX), { recursive: true });
  copyFileSync(join(cwd, 'package/bin/x64/wxc-exec.exe'), WINDOWS_SANDBOX);
  rmSync(cwd, { recursive: true });
}

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

unlessFresh('node_modules/.installed', readFileSync('package-lock.json'), () => {
  run('npm', ['ci', '--include=dev', '--loglevel=error']);
});
if (WINDOWS && !existsSync(WINDOWS_SANDBOX)) fetchWindowsSandbox();
if (process.argv.includes('--system')) installSystemPrograms();
unlessFresh('dist/.built', BUILD_INPUTS.flatMap(describeTree).join('\n'), () => {
  run(PINNED_NODE, ['scripts/build.ts', '--clean']);
});
