import { spawn } from 'node:child_process';
import { entryFile } from '../../../platform/foundation/install-tree.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { encodeLine, type HostLine, readLines, type ServiceLine } from './protocol.ts';

const KILL_GRACE_MS = 1000;
const MAX_LOGGED_CHARS = 400;

/** None of these is called once the child has been stopped or lost. */
interface Listeners {
  onLine: (line: ServiceLine) => void;
  /** The process ended by itself with that code or signal, or it or one of its pipes failed. */
  onLost: (cause: Error | string | number) => void;
}

export type ServiceChild = ReturnType<typeof spawnChild>;

/** One run of the service. */
export function spawnChild(node: string, logger: Logger | undefined, { onLine, onLost }: Listeners) {
  const env = { ...process.env, OSTREL_HOST_PID: String(process.pid) };
  const child = spawn(node, [entryFile('knowledge-service')], { env, windowsHide: true });
  const gone = new Promise<void>((resolve) => child.once('exit', () => resolve()).once('close', () => resolve()));
  const { pid = 0 } = child;
  let held = true;

  function stop(): Promise<void> {
    held = false;
    child.stdin.end();
    // A start that failed has no id, and the signal would go to our own process group.
    if (!pid) return Promise.resolve();
    child.kill('SIGTERM');
    const timer = setTimeout(() => child.kill('SIGKILL'), KILL_GRACE_MS);
    return gone.then(() => clearTimeout(timer));
  }

  for (const part of [child, child.stdin, child.stdout, child.stderr]) {
    part.on('error', (error: Error) => {
      if (!held) return;
      logger?.warn(EVENTS.knowledge.serviceError, { error: error.message });
      void stop();
      onLost(error);
    });
  }
  child.on('exit', (code, signal) => {
    logger?.info(EVENTS.knowledge.serviceExit, { pid, code, signal, expected: !held });
    if (!held) return;
    held = false;
    onLost(code ?? signal ?? -1);
  });
  child.stdout.on(
    'data',
    readLines<ServiceLine>((line) => held && onLine(line)),
  );
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    logger?.warn(EVENTS.knowledge.serviceError, { error: text.slice(0, MAX_LOGGED_CHARS) });
  });

  return {
    pid,
    /** Settles when the process has gone. */
    stop,

    /** False when its input is closed. */
    send(line: HostLine): boolean {
      if (!child.stdin.writable) return false;
      child.stdin.write(encodeLine(line));
      return true;
    },
  };
}
