#!/usr/bin/env node
import { existsSync } from 'node:fs';
import module from 'node:module';
import { fileURLToPath } from 'node:url';

const root = new URL('../', import.meta.url);
// The desktop has an entry of its own: a second launch must touch no file before it knows that it is one.
const [word, ...args] = process.argv.slice(2);
const entry = word === 'desktop' && !args.includes('--help') && !args.includes('-h') ? 'desktop' : 'cli';
const program = new URL(`dist/node/${entry}.js`, root);

// Windows looks for a program in the current folder first, and there the agent may have put one of the same name.
if (process.platform === 'win32') process.env.NoDefaultCurrentDirectoryInExePath ??= '1';

function giveUp(problem) {
  console.error(`ostrel: ${problem}; run "npm start" in ${fileURLToPath(root)} once.`);
  process.exit(1);
}

/** Runs this same command line on the Node that was installed with the dependencies, and ends as it ends. */
async function handOver() {
  const pinned = fileURLToPath(
    new URL(`node_modules/node/bin/node${process.platform === 'win32' ? '.exe' : ''}`, root),
  );
  if (!existsSync(pinned)) giveUp(`Node 24 or newer is needed, this is ${process.version}`);

  const { spawn } = await import('node:child_process');
  const child = spawn(pinned, process.argv.slice(1), { stdio: 'inherit' });
  // A terminal sends Ctrl+C to both processes; passing it on would deliver it twice.
  process.on('SIGINT', () => process.stdin.isTTY || child.kill('SIGINT'));
  for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal));
  child.on('error', (error) => giveUp(error.message));
  child.on('exit', (code, signal) => {
    if (!signal) process.exit(code);
    process.removeAllListeners(signal);
    process.kill(process.pid, signal);
  });
}

if (Number.parseInt(process.versions.node) < 24) {
  await handOver();
} else if (existsSync(program)) {
  module.enableCompileCache();
  await import(program.href);
} else {
  giveUp('the program is not built yet');
}
