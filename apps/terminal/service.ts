import { StringDecoder } from 'node:string_decoder';
import type { IPty } from '@lydell/node-pty';
import { asRecord, asText, type JsonObject } from '../../src/common/json.ts';
import type { ServiceContext } from '../../src/features/app-services/runner/sdk.ts';
import { terminalShellOptions } from './service/shell-prompt.ts';

/** While more than this waits to be drawn, the command shell is held back. */
const MOST_UNDRAWN = 1024 * 1024;

/** Output that follows other output so soon goes out together. A pseudo-terminal gives it in thousands of crumbs. */
const GATHER_MS = 6;

/** Those of the terminal in which the server was started. Programs would take them for this one's. */
const FOREIGN = ['TMUX', 'STY', 'TERM_PROGRAM', 'TERM_PROGRAM_VERSION'];

interface Size {
  cols: number;
  rows: number;
}

interface Session {
  /** Null while the shell starts. */
  pty: IPty | null;
  size: Size;
  input: string[];
  decoder: StringDecoder;
  /** Output that is about to be sent. */
  output: string;
  gathering?: ReturnType<typeof setTimeout> | undefined;
  sent: number;
  /** Undefined for a client that never reports, which is not held back. */
  drawn?: number;
  isPaused: boolean;
}

function defaultShell(): string {
  if (process.platform === 'win32') return process.env.COMSPEC || 'powershell.exe';
  return process.env.SHELL || '/bin/bash';
}

const workingDirectory = (): string =>
  process.env.OSTREL_WORKSPACE || process.env.HOME || process.env.USERPROFILE || process.cwd();

/** A new size; what it leaves out stays. */
function sizeFrom(message: JsonObject, { cols, rows }: Size): Size | null {
  const inner = asRecord(message.resize);
  if (message.resize === undefined && message.ctrl !== 'resize') return null;
  return {
    cols: Number(message.cols) || Number(inner.cols) || cols,
    rows: Number(message.rows) || Number(inner.rows) || rows,
  };
}

/** Runs a command shell for each channel. */
export function start({ createService }: ServiceContext): void {
  for (const name of FOREIGN) delete process.env[name];
  const service = createService();
  const sessions = new Map<string, Session>();

  /** Holds the shell back, or lets it go on, by what the window has yet to draw. */
  function balance(session: Session): void {
    const waiting = session.drawn === undefined ? 0 : session.sent - session.drawn;
    if (waiting > MOST_UNDRAWN !== session.isPaused) {
      session.isPaused = !session.isPaused;
      if (session.isPaused) session.pty?.pause();
      else session.pty?.resume();
    }
  }

  /** Sends what has gathered. After a pause, the first output goes out at once. */
  function flush(ch: string, session: Session): void {
    session.gathering = undefined;
    if (session.output === '') return;
    service.send(ch, session.output);
    session.sent += Buffer.byteLength(session.output);
    session.output = '';
    session.gathering = setTimeout(() => flush(ch, session), GATHER_MS);
    balance(session);
  }

  service.onOpen(async (ch, given) => {
    const args = asRecord(given);
    const size = { cols: Number(args.cols) || 80, rows: Number(args.rows) || 24 };
    const session: Session = {
      pty: null,
      size,
      input: [],
      decoder: new StringDecoder('utf8'),
      output: '',
      sent: 0,
      isPaused: false,
    };
    sessions.set(ch, session);
    const program = asText(args.shell).trim() || defaultShell();
    const options = terminalShellOptions(program);
    let pty: IPty;
    try {
      const cwd = asText(args.cwd) || workingDirectory();
      pty = await service.createPty(program, options.args, { ...size, cwd, env: options.env });
    } catch (error) {
      options.cleanup();
      sessions.delete(ch);
      throw error;
    }
    pty.onExit(({ exitCode }) => {
      options.cleanup();
      clearTimeout(session.gathering);
      if (sessions.get(ch) !== session) return;
      flush(ch, session);
      clearTimeout(session.gathering);
      sessions.delete(ch);
      service.exit(ch, exitCode);
    });
    if (sessions.get(ch) !== session) {
      pty.kill();
      return;
    }
    session.pty = pty;
    pty.onData((output) => {
      session.output += output;
      if (!session.gathering) flush(ch, session);
    });
    // What came while the shell was starting.
    if (session.size !== size) pty.resize(session.size.cols, session.size.rows);
    for (const text of session.input.splice(0)) pty.write(text);
  });

  service.onData((ch, bytes) => {
    const session = sessions.get(ch);
    const text = session?.decoder.write(bytes);
    if (!session || !text) return;
    if (session.pty) session.pty.write(text);
    else session.input.push(text);
  });

  service.onCtrl((ch, message) => {
    const session = sessions.get(ch);
    if (!session) return;
    if (typeof message.drawn === 'number') {
      session.drawn = message.drawn;
      balance(session);
    }
    const size = sizeFrom(message, session.size);
    if (!size) return;
    session.size = size;
    try {
      session.pty?.resize(size.cols, size.rows);
    } catch {
      // The shell has just ended.
    }
  });

  service.onClose((ch) => {
    const session = sessions.get(ch);
    sessions.delete(ch);
    try {
      session?.pty?.kill();
    } catch {
      // It has ended by itself.
    }
  });
}
