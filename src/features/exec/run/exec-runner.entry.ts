// Leads the process group of one command, and ends that group should the host die without doing so itself.
import { spawn } from 'node:child_process';
import { closeSync, readFileSync, writeSync } from 'node:fs';
import { constants } from 'node:os';
import type { ExecRunnerSpec } from './spawn.ts';

const SPEC_FD = 3;
const STDERR_FD = 2;
const HOST_POLL_MS = 1000;
const CANNOT_START = 127;

function endGroup(): void {
  process.kill(-process.pid, 'SIGKILL');
}

function giveUp(error: unknown): never {
  writeSync(STDERR_FD, `${error instanceof Error ? error.message : String(error)}\n`);
  process.exit(CANNOT_START);
}

function watchHost(hostPid: number): void {
  // The host never writes to our input, so its end is the quickest sign; the poll covers a pipe that outlived the host.
  process.stdin.on('end', endGroup).on('error', endGroup).resume();
  setInterval(() => {
    if (process.ppid !== hostPid) endGroup();
  }, HOST_POLL_MS);
}

try {
  const { file, args, cwd, env, shell } = JSON.parse(readFileSync(SPEC_FD, 'utf8')) as Required<ExecRunnerSpec>;
  closeSync(SPEC_FD);
  // The command holds the host's own pipes: the run stays open, and killable, for as long as any of its children does.
  spawn(file, args, { cwd, env, shell, stdio: ['ignore', 'inherit', 'inherit'] })
    .on('error', giveUp)
    .on('exit', (code, signal) => process.exit(signal ? 128 + constants.signals[signal] : code));
  watchHost(Number(process.env.OSTREL_HOST_PID));
} catch (error) {
  giveUp(error);
}
