/*
 * Runs one shell command for the agent, in the foreground or as a job. The request is checked,
 * sandboxed where required and started; both of its streams then fill one buffer, which the
 * foreground wait and the job manager share. A foreground command that outlives its time-out is
 * handed to the manager with the same process and buffer, so no output is lost. Clean-up hangs on
 * the child's close event and therefore happens whichever way the run is being watched.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import { timerDelay } from '../../../common/time.ts';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import { readingEnv } from '../../../platform/security/commands/reading-env.ts';
import { createInstructionConsent } from '../../../platform/security/instruction-consent.ts';
import type { SecurityPolicy } from '../../../platform/security/security-policy.ts';
import { appendExecBuf, createExecBuffer, renderExecBuf } from '../exec-buffer.ts';
import { endByForce, KILL_GRACE_MS, sharedJobs, type JobSpec } from '../jobs.ts';
import { mustSandbox, noteSandboxOutcome, prepareSandbox, type Command } from './sandbox.ts';
import { startProcess, type StartedProcess } from './start.ts';

const DEFAULT_TIMEOUT_MS = 60_000;

interface RunArgs {
  command?: string;
  cwd?: string;
  timeout?: number;
  env?: JsonObject;
  background?: boolean;
  notify?: boolean;
  watchdog?: number;
}

interface Run {
  spec: JobSpec;
  /** The turn was stopped while it waited for the command, whose output then proves nothing about the sandbox. */
  aborted: boolean;
}

export async function execRun(args: RunArgs, ctx: ToolContext): Promise<ToolResult> {
  const { security, sessionId, channel, t } = ctx;
  const { command } = args;
  const startedAt = Date.now();
  // Nothing from here to the abort listener in `waitInForeground` awaits, so an abort cannot slip
  // in between the check and the listener.
  if (ctx.signal?.aborted) return fail(t('builtin.commandAborted'));
  if (!command) return fail(t('builtin.execNeedCommand'));
  const dir = args.cwd ? security.checkPath(args.cwd, { mustExist: true, dir: true }) : undefined;
  if (dir && !dir.ok) return fail(dir.reason);

  const cwd = dir?.abs ?? security.workspaceRoot;
  const given = Object.entries(args.env ?? {}).map(([name, value]) => [name, asText(value)]);
  const onlyReads = security.explainCommand(command, { cwd }).rule === 'readOnly';
  // The later spread wins, so a variable given by the caller replaces one from `readingEnv`. When
  // the command does not only read, `false` is spread, which adds nothing.
  const env: Record<string, string> = { ...(onlyReads && readingEnv()), ...Object.fromEntries(given) };
  const request: Command = { command, cwd, env };
  const sandbox = mustSandbox(security) ? prepareSandbox(request, ctx) : undefined;
  if (sandbox && 'refusal' in sandbox) return fail(sandbox.refusal);

  // Must come before the start, so that it covers the command's first writes. The returned
  // function is called once, on close or on a failed start.
  const ended = onlyReads ? undefined : noteInstructions(security);
  let started: StartedProcess;
  try {
    started = startProcess(request, sandbox);
  } catch (error) {
    // No child exists after a throw, so no close event will do this clean-up.
    ended?.();
    sandbox?.dispose();
    return fail(t('builtin.spawnFailed', { message: errorMessage(error) }));
  }

  const buf = createExecBuffer();
  // The watchdog is given in seconds: 30 becomes 30000. A missing one becomes 0, which the job
  // manager takes as off.
  const reporting = { sessionId, channel, notifyOnDone: args.notify, watchdogMs: (args.watchdog ?? 0) * 1000 };
  const run: Run = { spec: { command, cwd, buf, ...started, ...reporting }, aborted: false };
  const { child } = started;
  // Each stream has its own decoder, so a character that is split across chunks stays whole.
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (chunk: string) => appendExecBuf(buf, chunk));
  }
  // The first close listener, so that whoever reports the end finds `sandboxBlocked` settled.
  child.once('close', () => {
    ended?.();
    if (!sandbox) return;
    // Appended before the buffer is rendered below, so both the sandbox check and the final report
    // see the note.
    if (sandbox.exposed?.()) appendExecBuf(buf, `\n${t('builtin.sandboxExposed')}`);
    if (!run.aborted)
      buf.sandboxBlocked = noteSandboxOutcome(command, renderExecBuf(buf, t), Date.now() - startedAt, ctx);
    sandbox.dispose();
  });

  // A time-out of 0 counts as missing and gives the default.
  return args.background ? startJob(run.spec, ctx) : waitInForeground(run, args.timeout || DEFAULT_TIMEOUT_MS, ctx);
}

/** What the command writes of instructions waits for the user's yes, unless the user lets everything pass. */
function noteInstructions(security: SecurityPolicy): (() => void) | undefined {
  if (!security.ostrelHome || security.approvalMode() === 'allow') return undefined;
  const roots = [security.workspaceRoot, ...security.sandboxRoots().write];
  return createInstructionConsent(security.ostrelHome).commandStarts(roots);
}

function startJob(spec: JobSpec, { jobs = sharedJobs, logger, t }: ToolContext): ToolResult {
  const job = jobs.track(spec, logger);
  if (job) return ok(t('builtin.jobStarted', { jobId: job.id, pid: spec.child.pid ?? '-' }));
  // Nobody is left to hear of this process, but an error event without a listener would end the program.
  spec.child.on('error', () => {});
  // The close listener set in `execRun` is still attached, so the sandbox is disposed of once the
  // process has ended.
  endByForce(spec);
  return fail(t('builtin.jobLimit', { max: jobs.maxRunning }));
}

/** Waits for the end of the command, or hands it to the job manager when it outlives the time-out. */
function waitInForeground(run: Run, timeout: number, ctx: ToolContext): Promise<ToolResult> {
  const { jobs = sharedJobs, logger, signal, t } = ctx;
  const { child, detached, buf } = run.spec;
  const { promise, resolve } = Promise.withResolvers<ToolResult>();
  const afterOutput = (...notes: string[]) => [renderExecBuf(buf, t) || t('builtin.noOutput'), ...notes].join('\n');
  // Only the first call counts, since a promise settles once. After an abort any result is
  // replaced by the aborted message, whichever event delivers it.
  const settle = (result: ToolResult) => resolve(run.aborted ? fail(t('builtin.commandAborted')) : result);
  let timedOut = false;

  // With a free job slot the caller gets its answer now and the command runs on; the close
  // listener below still fires later, but its result is dropped. With no slot the process is
  // killed, and that listener reports the time-out together with the last output.
  let timer = setTimeout(() => {
    const job = jobs.track(run.spec, logger);
    if (job) return settle(ok(afterOutput(t('builtin.execMovedBackground', { timeout, jobId: job.id }))));
    timedOut = true;
    endByForce(run.spec);
  }, timerDelay(timeout));

  const onAbort = () => {
    run.aborted = true;
    // Otherwise the time-out could hand the dying process to the job manager during the grace
    // period. Reusing `timer` lets the `finally` below cancel the forced kill when the command
    // ends in time.
    clearTimeout(timer);
    killTree(child, detached, 'SIGTERM');
    timer = setTimeout(endByForce, KILL_GRACE_MS, run.spec);
  };
  signal?.addEventListener('abort', onAbort);

  child.on('error', ({ message }) => settle(fail(t('builtin.execFailed', { message }))));
  child.once('close', (code) => {
    if (timedOut) return settle(fail(afterOutput(t('builtin.execTimeout', { timeout }))));
    const text = afterOutput(
      ...(buf.sandboxBlocked ? [t('builtin.sandboxBlocked')] : []),
      t('builtin.exitCode', { code }),
    );
    // A command ended by a signal may have the code null, which counts as a failure like any
    // number but 0.
    settle(code === 0 ? ok(text) : fail(text));
  });

  return promise.finally(() => {
    clearTimeout(timer);
    // Once the command has become a background job, stopping the turn no longer touches it.
    signal?.removeEventListener('abort', onAbort);
  });
}
