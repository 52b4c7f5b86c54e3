// Runs the benchmarks whose names hold one of the given words (all without any), each in a process of its own.
import { execFile } from 'node:child_process';
import { globSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { tempHome } from '../test/support/home.ts';
import { cleanUp } from '../test/support/lifetime.ts';

const { values, positionals: words } = parseArgs({
  allowPositionals: true,
  options: { tiny: { type: 'boolean' }, file: { type: 'string' } },
});

async function runHere(file: string): Promise<void> {
  tempHome();
  try {
    await import(pathToFileURL(join(import.meta.dirname, file)).href);
  } finally {
    await cleanUp();
  }
}

function runApart(file: string): Promise<boolean> {
  const env = { ...process.env, BENCH_TINY: values.tiny ? '1' : '' };
  const args = ['--expose-gc', import.meta.filename, '--file', file];
  return new Promise((resolve) => {
    execFile(process.execPath, args, { env, maxBuffer: Infinity }, (error, stdout, stderr) => {
      console.log(`\n# ${file.replace('.bench.ts', '')}\n${stdout}${stderr}`.trimEnd());
      resolve(!error);
    });
  });
}

if (values.file) {
  await runHere(values.file);
} else {
  const files = globSync('**/*.bench.ts', { cwd: import.meta.dirname })
    .filter((file) => words.length === 0 || words.some((word) => file.includes(word)))
    .sort();
  const failed: string[] = [];
  const waiting = files.values();
  async function work(): Promise<void> {
    for (const file of waiting) if (!(await runApart(file))) failed.push(file);
  }
  // At the tiny size nothing is measured, so they need not have the machine to themselves.
  await Promise.all(Array.from({ length: values.tiny ? availableParallelism() / 2 : 1 }, work));
  if (files.length === 0) console.error(`No benchmark is named ${words.join(' or ')}.`);
  if (failed.length > 0) console.error(`\nFailed: ${failed.join(', ')}`);
  process.exitCode = files.length === 0 || failed.length > 0 ? 1 : 0;
}
