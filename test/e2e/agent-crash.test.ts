/*
 * Kills the program in the middle of a command and checks two things: that the command does not
 * outlive it, and that the session can be resumed with a complete history. A scripted model first
 * asks for the command and then, in the second program, answers the follow-up.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir, tempHome } from '../support/home.ts';
import { call, scriptedModel } from '../support/model.ts';
import { runProgram, startProgram } from '../support/program.ts';

/** A zombie has ended too; in a container nobody may be there to reap it. */
function isRunning(pid: string): boolean {
  try {
    // The state letter follows the command name in brackets, as in `12 (sleep) Z 1`. A process
    // that is gone has no such file, so reading throws and counts as ended.
    return !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, 'utf8'));
  } catch {
    return false;
  }
}

test.runIf(process.platform === 'linux')(
  'after SIGKILL during a command, the command dies and the session resumes whole',
  async () => {
    const workspaceRoot = tempDir();
    const pidFile = join(workspaceRoot, 'pid');
    // The ignored TERM is inherited by `sleep`, so a polite signal would not end it. The process
    // number is written to another file and renamed, so that the test never reads a file that is
    // still empty.
    const command = "trap '' TERM; sleep 600 & echo $! > pid.part; mv pid.part pid; wait";
    const model = await scriptedModel([call('exec', { command }), 'Picking up.']);
    const home = tempHome({ ...model.config, security: { workspaceRoot, approval: 'auto' } });

    const first = startProgram(home, []);
    first.child.stdin.write('Run it\n');
    // Killing earlier could hit the program before the command had started, and prove nothing.
    await expect.poll(() => existsSync(pidFile)).toBe(true);
    const pid = readFileSync(pidFile, 'utf8').trim();
    expect(isRunning(pid)).toBe(true);
    await first.stop('SIGKILL');
    await expect.poll(() => isRunning(pid)).toBe(false);

    const { stdout } = await runProgram(home, ['resume'], { input: 'Go on\n' });
    expect(stdout).toContain('Picking up.');
    // The first two messages are skipped. The interrupted call must have a tool message with its
    // own id, although the command never returned, before the new user message follows.
    expect(model.requests[1]?.messages.slice(2)).toMatchObject([
      { role: 'user', content: 'Run it' },
      { role: 'assistant', tool_calls: [{ id: 'call_1' }] },
      { role: 'tool', tool_call_id: 'call_1' },
      { role: 'user', content: 'Go on' },
    ]);
  },
);
