/*
 * Runs a program in a pseudo-terminal and feeds its output to a headless emulator, so that tests
 * check the rendered screen instead of raw escape sequences. Keys go to the pseudo-terminal,
 * output comes back through the emulator, and the text is read from the emulator's buffer.
 */
import { spawn } from '@lydell/node-pty';
import xterm from '@xterm/headless';
import { expect } from 'vitest';
import type { TempHome } from './home.ts';
import { whenDone } from './lifetime.ts';

/** A terminal emulator that can be read back. */
export function emulator(cols = 80, rows = 24) {
  const terminal = new xterm.Terminal({ cols, rows, allowProposedApi: true, scrollback: 5000 });
  whenDone(() => terminal.dispose());

  /** Every row, the scrollback included, without the empty ones at the end. */
  function lines(): string[] {
    // Looked up on each call, because a program can switch between the normal and the alternate
    // buffer.
    const { active } = terminal.buffer;
    const all = Array.from({ length: active.length }, (_, y) => active.getLine(y)?.translateToString(true) ?? '');
    // Rows `a`, empty, `b`, empty give a last index of 2, so three rows stay and the gap is kept.
    // With nothing on the screen the index is -1 and the result is empty.
    return all.slice(0, all.findLastIndex(Boolean) + 1).map((line) => line.trimEnd());
  }

  // The emulator parses writes later and in order, so the callback of an empty write runs once
  // everything before it is on the screen.
  return { terminal, lines, settled: () => new Promise<void>((done) => terminal.write('', done)) };
}

/** Runs a program in a pseudo-terminal, as a person would see it. */
export function startInTerminal(home: TempHome, [file = '', ...args]: string[], env: NodeJS.ProcessEnv = {}) {
  const { terminal, lines, settled } = emulator();
  const { cols, rows } = terminal;
  const pty = spawn(file, args, { cols, rows, name: 'xterm-256color', cwd: home.dir, env: { ...home.env, ...env } });
  pty.onData((data) => terminal.write(data));

  let running = true;
  const ended = new Promise<number>((resolve) =>
    pty.onExit(({ exitCode }) => {
      running = false;
      resolve(exitCode);
    }),
  );
  // The kill is skipped after a normal exit; either way the cleanup waits for the exit event.
  whenDone(async () => {
    if (running) pty.kill('SIGKILL');
    await ended;
  });

  const text = () => lines().join('\n');
  const shows = (wanted: string | RegExp) => expect.poll(text).toMatch(wanted);
  return {
    lines,
    text,
    shows,
    // The exit can come before the last output is parsed, hence the wait before the status is
    // given.
    ended: () => ended.then(async (status) => (await settled(), status)),
    type: (keys: string) => pty.write(keys),
    /** Types a line once `prompt` has appeared. */
    async answer(prompt: string | RegExp, line: string) {
      await shows(prompt);
      pty.write(`${line}\r`);
    },
    // Both sides must have the same size, or the program would lay out its output for another
    // width than the emulator wraps at.
    resize(newCols: number, newRows: number) {
      terminal.resize(newCols, newRows);
      pty.resize(newCols, newRows);
    },
  };
}
