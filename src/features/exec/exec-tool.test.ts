import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { needs } from '../../../test/support/needs.ts';
import { toolBench, type ToolSetup } from '../../../test/support/tool-context.ts';
import { tEnglish as t } from '../../platform/foundation/i18n/i18n.ts';
import { isProcessAlive } from '../../platform/foundation/process/liveness.ts';
import { bubblewrapUsable } from '../../platform/foundation/sandbox-mode.ts';
import { createExecTool } from './exec-tool.ts';
import { createJobManager, endByForce, type JobEvent } from './jobs.ts';
import { noteSandboxDeny, sandboxDenyStreakOf } from './run/deny-streak.ts';

/** A grandchild that ignores SIGTERM and leaves its process id in the file `pid`. */
const STUBBORN = `sh -c 'trap "" TERM; echo $$ > pid; while :; do sleep 0.1; done' & wait`;
const UNTIL_GO = 'until [ -e go ]; do sleep 0.02; done';

function shell({ access = 'full', ...setup }: ToolSetup & { access?: string } = {}) {
  const { jobs = createJobManager() } = setup;
  const bench = toolBench([createExecTool(t)], { ...setup, jobs });
  bench.ctx.security.setAccess(access);
  whenDone(() =>
    jobs
      .list()
      .filter((job) => job.status === 'running')
      .forEach(endByForce),
  );
  const exec = (args: object) => bench.run('exec', args);
  const start = async (args: object) => /job_\w+/.exec((await exec({ background: true, ...args })).content)?.[0] ?? '';
  return { ...bench, jobs, exec, start };
}

const pidIn = (dir: string) =>
  vi.waitUntil(() => existsSync(join(dir, 'pid')) && Number(readFileSync(join(dir, 'pid'), 'utf8')));

/** A container's first process may leave orphans unreaped. */
function hasEnded(pid: number): boolean {
  try {
    return readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ');
  } catch {
    return !isProcessAlive(pid);
  }
}

const ended = (pid: number) => vi.waitUntil(() => hasEnded(pid));

afterEach(() => vi.unstubAllEnvs());

describe('in the foreground', () => {
  test.each([
    [{ command: 'cat' }, '(no output)\n[Exit code: 0]', false],
    [{ command: 'printf oops >&2; exit 3' }, 'oops\n[Exit code: 3]', true],
    [{ command: 'printf "$N$OSTREL_HOST_PID "; ls', cwd: 'sub', env: { N: 7 } }, '7 f\n\n[Exit code: 0]', false],
    [
      { command: String.raw`printf '\344\275'; sleep 0.1; printf '\240'`, timeout: 2 ** 40 },
      '你\n[Exit code: 0]',
      false,
    ],
    [{}, t('builtin.execNeedCommand'), true],
    [{ action: 'wait' }, t('builtin.jobNeedId'), true],
    [{ action: 'kill', job_id: 'x' }, t('builtin.jobNotFound', { jobId: 'x' }), true],
  ])('%j answers %j', async (args, content, isError) => {
    expect(await shell({ files: { 'sub/f': '' } }).exec(args)).toMatchObject({ content, isError });
  });

  test('long output keeps its head and its tail', async () => {
    const [head, tail] = ['h'.repeat(50_000), 't'.repeat(50_000)];
    const { exec } = shell({ files: { fits: head + tail, long: head + '-'.repeat(20_000) + tail } });
    expect((await exec({ command: 'cat fits' })).content).toBe(`${head}${tail}\n[Exit code: 0]`);
    const omitted = t('builtin.outputOmitted', { count: 20_000 });
    expect((await exec({ command: 'cat long' })).content).toBe(`${head}\n${omitted}\n${tail}\n[Exit code: 0]`);
  });

  test('an abort ends the whole tree, also a child that ignores SIGTERM', async () => {
    const controller = new AbortController();
    const { exec, workspace } = shell({ signal: controller.signal });
    const result = exec({ command: STUBBORN });
    const pid = await pidIn(workspace);
    controller.abort();
    expect((await result).content).toBe(t('builtin.commandAborted'));
    await ended(pid);
  });

  test('a run that outlives its time-out becomes a job, beyond the reach of the turn', async () => {
    const controller = new AbortController();
    const { exec, ctx, jobs } = shell({ signal: controller.signal });
    const { content } = await exec({ command: `${UNTIL_GO}; printf late`, timeout: 50 });
    const jobId = jobs.list()[0]?.id;
    expect(content).toContain(t('builtin.execMovedBackground', { timeout: 50, jobId }));
    controller.abort();
    ctx.signal = undefined;
    await exec({ command: 'touch go' });
    expect((await exec({ action: 'wait', job_id: jobId })).content).toMatch(/exited with code 0.*\nNew output:\nlate$/);
    expect((await exec({ action: 'status', job_id: jobId })).content).toMatch(/\(no new output\)$/);
  });
});

describe('jobs', () => {
  test('a full registry refuses background runs and kills those that time out', async () => {
    const { exec, start } = shell({ jobs: createJobManager({ maxRunning: 1 }) });
    const jobId = await start({ command: UNTIL_GO });
    expect((await exec({ command: UNTIL_GO, background: true })).content).toBe(t('builtin.jobLimit', { max: 1 }));
    expect((await exec({ command: UNTIL_GO, timeout: 50 })).content).toContain(
      t('builtin.execTimeout', { timeout: 50 }),
    );
    expect((await exec({ action: 'list' })).content).toMatch(new RegExp(`\\(1\\):\n${jobId}  running \\d+ s  until`));
  });

  test('a job that ends by itself tells subscribers; a killed one does not; old ones are forgotten', async () => {
    const { exec, start, jobs, workspace } = shell({ jobs: createJobManager({ keepFinished: 1 }) });
    const events: JobEvent[] = [];
    jobs.subscribe(() => JSON.parse('{'));
    jobs.subscribe((event) => events.push(event));

    const killed = await start({ command: STUBBORN, notify: true });
    const pid = await pidIn(workspace);
    await exec({ action: 'kill', job_id: killed });
    await ended(pid);
    expect(await exec({ action: 'wait', job_id: killed })).toMatchObject({
      isError: false,
      content: expect.stringContaining('killed after'),
    });

    const failed = await start({ command: 'exit 3', notify: true });
    expect((await exec({ action: 'wait', job_id: failed })).isError).toBe(true);
    expect(events.map(({ type, job }) => [type, job.id, job.code, job.sessionId])).toEqual([
      ['done', failed, 3, 'sess_test'],
    ]);
    expect(jobs.list().map(({ id }) => id)).toEqual([failed]);
  });

  test('the watchdog counts from the last look', async () => {
    const { exec, start, jobs } = shell();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    whenDone(() => vi.useRealTimers());
    const listener = vi.fn();
    jobs.subscribe(listener);
    const jobId = await start({ command: UNTIL_GO, watchdog: 10 });
    await vi.advanceTimersByTimeAsync(9000);
    await exec({ action: 'status', job_id: jobId });
    await vi.advanceTimersByTimeAsync(9000);
    expect(listener).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(11_000);
    expect(listener).toHaveBeenCalledTimes(2);
  });

  test.each(['finishes', 'is killed'])('no command outlives a host that %s', async (how) => {
    const cwd = tempDir();
    const script = `
      import { execRun } from ${JSON.stringify(new URL('run/run.ts', import.meta.url).href)};
      const explainCommand = () => ({ decision: 'allow', rule: 'approval' });
      const security = { access: 'full', workspaceRoot: process.cwd(), shouldSandboxCommand: () => false, explainCommand };
      process.stdin.resume();
      await execRun({ command: process.argv[1], background: ${how === 'finishes'} }, { security, t: String });`;
    const host = spawn(process.execPath, ['--input-type=module', '-e', script, STUBBORN], { cwd });
    whenDone(() => host.kill('SIGKILL'));
    const pid = await pidIn(cwd);
    if (how === 'finishes') host.stdin.end();
    else host.kill('SIGKILL');
    await once(host, 'exit');
    await ended(pid);
  });
});

describe('the sandbox', () => {
  test('confines a command unasked, and three blocked runs pause the session', async (context) => {
    needs(context, 'bwrap');
    context.skip(!bubblewrapUsable().ok, 'bubblewrap may not create namespaces here');
    vi.stubEnv('OSTREL_SANDBOX', 'bwrap');
    const { exec, questions, workspace } = shell({ access: 'default', sandboxKey: 'confined' });
    expect((await exec({ command: 'touch inside' })).isError).toBe(false);
    expect(existsSync(join(workspace, 'inside'))).toBe(true);
    for (let run = 0; run < 3; run++) {
      expect((await exec({ command: 'touch /usr/ostrel-probe' })).content).toContain(t('builtin.sandboxBlocked'));
    }
    expect((await exec({ command: 'true' })).content).toBe(t('builtin.sandboxTripped', { count: 3 }));
    expect(questions).toEqual([]);
  });

  test('a streak ends with a good run, after a minute, or when its key is the oldest of too many', () => {
    expect([true, true, false, true].map((blocked) => noteSandboxDeny('a', blocked, 0))).toEqual([1, 2, 0, 1]);
    expect([sandboxDenyStreakOf('a', 59_999), sandboxDenyStreakOf('a', 60_000)]).toEqual([1, 0]);
    for (let key = 0; key <= 1024; key++) noteSandboxDeny(`${key}`, true, 0);
    expect([sandboxDenyStreakOf('0', 0), sandboxDenyStreakOf('1', 0)]).toEqual([0, 1]);
  });
});
