// `npm run soak [name [count]]`: abuses the built program, each scenario in a process of its own. Linux only.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { tempDir } from '../support/home.ts';
import { cleanUp } from '../support/lifetime.ts';

const SCENARIOS = ['kills', 'browser/editing', 'full-disk', 'endurance', 'browser/windows'];
const LIMIT_MS = 30 * 60_000;
const SMALL_DISK_BYTES = 48 << 20;

const [only, ...rest] = process.argv.slice(2);
if (process.platform !== 'linux' || (only && !SCENARIOS.includes(only))) {
  console.error(`Usage, on Linux: npm run soak [${SCENARIOS.join(' | ')}] [count]`);
  process.exit(2);
}

// Nothing of the developer's own set-up, and no proxy, reaches the program.
const inherited = Object.entries(process.env).filter(
  ([name]) => !/^(OSTREL_|KESSAM_|XDG_|LC_|LANG)|_proxy$/i.test(name),
);

for (const name of only ? [only] : SCENARIOS) {
  const dir = tempDir();
  const env = { ...Object.fromEntries(inherited), HOME: dir, TMPDIR: dir, LANG: 'C.UTF-8' };
  const smallDisk = [
    'bwrap',
    '--die-with-parent',
    '--dev-bind',
    '/',
    '/',
    '--size',
    `${SMALL_DISK_BYTES}`,
    '--tmpfs',
    dir,
  ];
  const scenario = [process.execPath, join(import.meta.dirname, `${name}.soak.ts`), ...rest];
  const [program = '', ...args] = name === 'full-disk' ? [...smallDisk, ...scenario] : scenario;

  const { status, error } = spawnSync(program, args, { env, stdio: 'inherit', timeout: LIMIT_MS });
  console.log(`${name}: ${status === 0 ? 'passed' : `FAILED ${error?.message ?? ''}`}`);
  if (status !== 0) process.exitCode = 1;
  await cleanUp();
}
