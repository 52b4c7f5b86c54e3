// A range read of a very large file, against Node's own line reader over the same file.
import { once } from 'node:events';
import { appendFileSync, createReadStream } from 'node:fs';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { createInterface } from 'node:readline';
import { builtinTools } from '../src/runtime/builtin-tools.ts';
import { toolBench } from '../test/support/tool-context.ts';
import { compare, report, size } from './measure.ts';

const MIB = 1024 * 1024;
const { run, workspace } = toolBench(builtinTools());

function fileOf(name: string, megabytes: number, row: string): string {
  const file = join(workspace, name);
  const block = Buffer.alloc(MIB, row);
  for (let written = 0; written < megabytes; written++) appendFileSync(file, block);
  return file;
}

const ROW = `${'a line of an ordinary log file, '.repeat(2)}\n`;
const large = fileOf('large.log', size(100, 1), ROW);
const small = fileOf('small.log', size(10, 1), ROW);
const oneLine = fileOf('one-line.json', size(100, 1), 'x');

async function readRange(path: string): Promise<void> {
  const { isError, content } = await run('read_file', { path, offset: 1 });
  if (isError) throw new Error(content);
}

async function plainLines(): Promise<void> {
  await once(createInterface({ input: createReadStream(large) }), 'close');
}

/** The highest resident memory in MB, and the longest stall of the event loop in ms, while `work` runs. */
async function watch(work: () => Promise<void>) {
  let peak = process.memoryUsage.rss();
  const delay = monitorEventLoopDelay({ resolution: 1 });
  const sampler = setInterval(() => (peak = Math.max(peak, process.memoryUsage.rss())), 2);
  delay.enable();
  await work();
  delay.disable();
  clearInterval(sampler);
  return { memory: peak / MIB, stall: delay.max / 1e6 };
}

const tenth = await watch(() => readRange(small));
const whole = await watch(() => readRange(large));
const unbroken = await watch(() => readRange(oneLine));
const plain = await watch(plainLines);

const flat = { reference: tenth.memory, target: 1.5, unit: 'MB' };
report('Range read, peak memory for 100 MB against 10 MB', { ours: whole.memory, ...flat });
report('Range read, peak memory for one line of 100 MB', { ours: unbroken.memory, ...flat });
report('Range read, longest stall of the event loop', { ours: whole.stall, reference: plain.stall, target: 3 });
await compare('Range read of 100 MB', { target: 1.5, ours: () => readRange(large), reference: plainLines });
