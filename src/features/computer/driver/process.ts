import { spawn } from 'node:child_process';
import { Socket } from 'node:net';
import { asNumber, asRecord, asText, parseJson } from '../../../common/json.ts';
import { splitLines } from '../../../platform/foundation/line-splitter.ts';
import { DesktopError, ERR, UnansweredError, UnsentError } from '../errors.ts';
import type { DriverSpec, Rpc } from './protocol.ts';

const STDERR_KEPT = 4096;
const STDERR_SHOWN = 400;
const QUIT_TIMEOUT_MS = 2000;
/** How long the last words of a dead driver are waited for. An application that it started may hold the pipe open. */
const LAST_WORDS_MS = 200;

export interface DriverProcess {
  pid: number | undefined;
  startedAt: number;
  rawRpc: Rpc;
  /** The end of what it wrote on standard error. */
  lastWords(): string;
  /** Asks it to quit, then ends it. */
  stop(): Promise<void>;
}

interface DriverSetup {
  nextId(): number;
  rpcTimeoutMs: number;
  onExit(): void;
}

interface Pending {
  resolve(result: object): void;
  reject(error: DesktopError): void;
}

/** One life of a driver: any number of calls at once, matched to their replies by id. */
export function spawnDriver(spec: DriverSpec, { nextId, rpcTimeoutMs, onExit }: DriverSetup): DriverProcess {
  const child = spawn(spec.command, spec.args, {
    env: { ...process.env, ...spec.env },
    cwd: spec.cwd,
    windowsHide: true,
  });
  const pending = new Map<number, Pending>();
  let stderr = '';
  let gone = false;
  const lastWords = () => stderr.slice(-STDERR_SHOWN);

  function onDriverExit(): void {
    if (gone) return;
    gone = true;
    const status = `code=${child.exitCode} signal=${child.signalCode ?? 'none'}`;
    const error = new UnansweredError(ERR.DRIVER, `desktop driver exited (${status})${stderr && `: ${lastWords()}`}`);
    for (const call of pending.values()) call.reject(error);
    onExit();
  }

  function onLine(line: string): void {
    const { id, result, error } = asRecord(parseJson(line));
    const call = pending.get(asNumber(id));
    const { code, message } = asRecord(error);
    if (error) call?.reject(new DesktopError(asText(code) || ERR.DRIVER, asText(message)));
    else call?.resolve(asRecord(result));
  }

  const rawRpc: Rpc = async (method, params, { signal, timeoutMs } = {}) => {
    if (gone) throw new UnsentError(ERR.DRIVER, 'desktop driver not running');
    if (signal?.aborted) throw new UnsentError(ERR.TIMEOUT, 'aborted');

    const id = nextId();
    const limit = timeoutMs || rpcTimeoutMs;
    const { promise, resolve, reject } = Promise.withResolvers<object>();
    const giveUp = (message: string) => reject(new UnansweredError(ERR.TIMEOUT, message));
    const onAbort = () => giveUp('aborted');
    const timer = setTimeout(giveUp, limit, `driver rpc "${method}" timed out after ${limit}ms`);
    signal?.addEventListener('abort', onAbort);
    pending.set(id, { resolve, reject });
    child.stdin.write(`${JSON.stringify({ id, method, params })}\n`, (error) => {
      if (error) reject(new UnsentError(ERR.DRIVER, `driver write failed: ${error.message}`));
    });
    try {
      return await promise;
    } finally {
      pending.delete(id);
      clearTimeout(timer);
      signal?.removeEventListener('abort', onAbort);
    }
  };

  async function stop(): Promise<void> {
    // A driver that cannot answer is what the signal is for.
    await rawRpc('quit', {}, { timeoutMs: QUIT_TIMEOUT_MS }).catch(() => {});
    child.kill('SIGTERM');
    onDriverExit();
  }

  const kill = () => child.kill('SIGKILL');
  process.on('exit', kill);
  child.stdout.on('data', splitLines(onLine));
  child.stderr.setEncoding('utf8').on('data', (text: string) => (stderr = (stderr + text).slice(-STDERR_KEPT)));
  // Each write reports its own failure.
  child.stdin.on('error', () => {});
  child.on('error', (error) => (stderr += error.message));
  child.on('exit', () => setTimeout(onDriverExit, LAST_WORDS_MS).unref());
  child.on('close', () => {
    process.off('exit', kill);
    onDriverExit();
  });

  // An idle driver must not keep the host alive; the timer of a pending call does.
  child.unref();
  for (const pipe of child.stdio) if (pipe instanceof Socket) pipe.unref();

  return { pid: child.pid, startedAt: Date.now(), rawRpc, lastWords, stop };
}
