/*
 * Runs an MCP server as a child process and exchanges messages with it over its pipes. Opening
 * starts the child and wires its streams: complete stdout lines go to the owner, while sending
 * writes to stdin. A spawn error, a write error and an exit all end in `fail`, which keeps the
 * first one, reports it once to the owner and leaves it for later sends to throw. Opening must
 * therefore come before sending, and after an abort sends are refused too.
 */
import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { McpServerDef } from '../../../common/config.ts';
import { jsonLine, parseJson } from '../../../common/json.ts';
import { killTree } from '../../../platform/foundation/kill-tree.ts';
import { splitLines } from '../../../platform/foundation/line-splitter.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { SandboxRequest } from '../../../platform/security/command-sandbox.ts';
import { denialRecorder, onChildGone, type PipedChild, spawnPiped } from '../../../platform/security/piped-child.ts';
import type { Transport, TransportOwner } from './transport.ts';

const STDERR_TAIL_CHARS = 2000;
/** A pipe mostly breaks because the server is exiting, and the exit says more about why. */
const EXIT_GRACE_MS = 1000;

export interface McpSandbox extends Partial<
  Pick<SandboxRequest, 'workspace' | 'writeRoots' | 'denyReads' | 'denyWrites' | 'logsDir'>
> {
  /** False starts servers bare. */
  enabled?: boolean;
}

export function launchMcpStdio(def: McpServerDef, sandbox: McpSandbox = {}): PipedChild {
  const { command = '', args = [], cwd, env } = def;
  const { enabled, workspace, writeRoots = [], ...closed } = sandbox;
  // Either the server's definition or the caller can switch confinement off, but only with an
  // explicit false; a missing value leaves it on.
  const confined = def.sandbox !== false && enabled !== false;
  return spawnPiped(
    { argv: [command, ...args], cwd: cwd || undefined, env },
    confined
      ? {
          ...closed,
          workspace: workspace || cwd || process.cwd(),
          writeRoots: [...packageCaches(), ...writeRoots],
          network: true,
          home: homedir(),
          keepSecretExtra: true,
        }
      : null,
  );
}

/** Most servers are started through a package runner, which downloads into these. */
function packageCaches(): string[] {
  const dirs = ['.npm', '.cache'].map((name) => join(homedir(), name));
  for (const dir of dirs) {
    try {
      mkdirSync(dir, { recursive: true });
    } catch {
      // A server that needs the folder will say so itself.
    }
  }
  return dirs;
}

interface StdioOptions {
  name: string;
  logger?: Logger;
  sandbox?: McpSandbox;
}

/** The server is a child process, and each message is one line of JSON. */
export function stdioTransport(
  def: McpServerDef,
  owner: TransportOwner,
  { name, logger, sandbox }: StdioOptions,
): Transport {
  let server: PipedChild | undefined;
  let failure = '';
  let stderrTail = '';

  function fail(message: string): void {
    // After a broken pipe the exit usually follows, so only the first message counts. Without a
    // server, before `open` or after `abort`, nothing is reported.
    if (!server || failure) return;
    failure = message;
    owner.fail(message);
  }

  function readLine(line: string): void {
    const message = parseJson(line);
    // A line that does not parse is logged, cut to 200 characters, and skipped, so stray output
    // does not end the connection.
    if (message === undefined) logger?.warn('mcp.parse', { server: name, line: line.slice(0, 200) });
    else owner.handleMessage(message);
  }

  return {
    open() {
      server = launchMcpStdio(def, sandbox);
      const { child, sandboxed } = server;
      const recordDenial = denialRecorder('mcp', name, sandbox?.logsDir);
      child.on('error', ({ message }) => fail(`spawn failed: ${message}`));
      child.stdin.on('error', ({ message }) => {
        // If the exit is reported during the wait, this later call finds `failure` set and does
        // nothing. The unref keeps the timer from holding the process open.
        setTimeout(() => fail(`write failed: ${message}`), EXIT_GRACE_MS).unref();
      });
      child.stdout.on('data', splitLines(readLine));
      child.stderr.setEncoding('utf8').on('data', (text: string) => {
        // Joined before it is cut, so the tail holds the newest characters even when they arrive
        // in many small chunks.
        stderrTail = (stderrTail + text).slice(-STDERR_TAIL_CHARS);
        if (sandboxed) recordDenial(text);
      });
      onChildGone(child, (code, signal) => {
        // Trimmed first, or a final newline would give an empty last line: "a\nboom\n" yields
        // "boom".
        const lastWords = stderrTail.trim().split('\n').at(-1);
        fail(`process exited (code ${code ?? signal})${lastWords ? `: ${lastWords}` : ''}`);
      });
    },

    async send(message) {
      if (!server || failure) throw new Error(failure || 'process not running');
      server.child.stdin.write(jsonLine(message));
    },

    abort() {
      if (!server) return;
      const { child, sandboxed } = server;
      // Cleared before the child is ended, so that the exit caused below finds no server in `fail`
      // and is not reported.
      server = undefined;
      // Also reaches a server behind a launcher that does not pass signals on.
      child.stdin.end();
      // Both are null only while the child has neither exited nor died of a signal, so one already
      // gone is not signalled again.
      if (child.exitCode === null && child.signalCode === null) killTree(child, sandboxed, 'SIGTERM');
    },

    get pid() {
      return server?.child.pid;
    },
  };
}
