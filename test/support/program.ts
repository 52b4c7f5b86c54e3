import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import type { TempHome } from './home.ts';
import { whenDone } from './lifetime.ts';

export const LAUNCHER = join(import.meta.dirname, '../../bin/ostrel.js');

/** Starts the built program in `home`. It is ended with the test, if it still runs. */
export function startProgram(home: TempHome, args: string[], env: NodeJS.ProcessEnv = {}) {
  const child = spawn(process.execPath, [LAUNCHER, ...args], { cwd: home.dir, env: { ...home.env, ...env } });
  const output = { stdout: '', stderr: '' };
  child.stdout.setEncoding('utf8').on('data', (text: string) => (output.stdout += text));
  child.stderr.setEncoding('utf8').on('data', (text: string) => (output.stderr += text));
  // The program may end without reading its input.
  child.stdin.on('error', () => {});
  const ended = once(child, 'close').then(() => ({ ...output, status: child.exitCode }));

  async function stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    if (child.exitCode !== null || child.signalCode !== null) return;
    const lastResort = setTimeout(() => child.kill('SIGKILL'), 10_000);
    child.kill(signal);
    await once(child, 'exit');
    clearTimeout(lastResort);
  }

  /** Waits until standard output matches, and fails with all that was printed if the program ends first. */
  async function printed(pattern: RegExp): Promise<RegExpExecArray> {
    for (let over = false; ;) {
      const match = pattern.exec(output.stdout);
      if (match) return match;
      if (over) throw new Error(`The program ended without printing ${pattern}:\n${output.stdout}${output.stderr}`);
      over = await Promise.race([once(child.stdout, 'data').then(() => false), ended.then(() => true)]);
    }
  }

  whenDone(stop);
  return { child, output, ended, printed, stop };
}

/** Runs the built program to its end. */
export function runProgram(home: TempHome, args: string[], options: { input?: string; env?: NodeJS.ProcessEnv } = {}) {
  const program = startProgram(home, args, options.env);
  program.child.stdin.end(options.input);
  return program.ended;
}

/** Starts the built web server and waits until it listens. `url` opens the shell, signed in. */
export async function startWebProgram(home: TempHome, { port = 0, token = 'test-access-token', env = {} } = {}) {
  const program = startProgram(home, ['web', '--port', String(port), '--token', token], env);
  const [origin, boundPort] = await program.printed(/http:\/\/(?:127\.0\.0\.1|localhost):(\d+)/);
  return { ...program, origin, port: Number(boundPort), token, url: `${origin}/?token=${token}` };
}
