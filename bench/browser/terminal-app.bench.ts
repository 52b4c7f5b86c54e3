/*
 * Compares printing a large file by a command in the terminal with writing the same lines straight
 * into a bare emulator laid over it. The output goes to a file in the home folder, while the page
 * gets only one line and the total length, and repeats the line itself.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openShell, withOs } from '../../test/support/browser/shell.ts';
import { inTurns, report, size } from '../measure.ts';

const { page, home, openApp } = await openShell();
const LINE = 'drwxr-xr-x 2 user user 4096 Dec 24 18:00 \x1b[34ma folder with a name\x1b[0m, and an ordinary file.txt\n';
const file = join(home.dir, 'output.txt');
const output = LINE.repeat(size(50_000_000, 100_000) / LINE.length);
writeFileSync(file, output);
const window = await openApp('terminal');
// Without a terminal driver in between, the line needs a carriage return of its own.
await page.evaluate(
  `globalThis.given = ${JSON.stringify({ line: LINE.replace('\n', '\r\n'), length: output.length })}`,
);

/** The milliseconds that an emulator in the terminal's place takes for the output when all of it is at hand. */
const printAlone = () =>
  withOs(window, async (os, el) => {
    const { line, length } = (globalThis as unknown as { given: { line: string; length: number } }).given;
    const host = document.createElement('div');
    host.style.cssText = 'position: absolute; inset: 0; z-index: 1';
    el.querySelector('.terminal-screen')?.parentElement?.append(host);
    const { term } = await os.terminal(host, { fontSize: 13 });
    const piece = new TextEncoder().encode(line.repeat(500));
    const written: Promise<void>[] = [];
    const start = performance.now();
    // A piece is 500 lines of 98 bytes, or 49,000 bytes. Each turn waits for the piece sent 99
    // before it, so at most about 4.9 MB is on its way.
    for (let sent = 0; sent < length; sent += piece.length) {
      written.push(new Promise((done) => term.write(piece, done)));
      // The emulator drops what waits beyond 50 MB.
      await written.at(-100);
    }
    await Promise.all(written);
    const took = performance.now() - start;
    term.dispose();
    host.remove();
    return took;
  });

const rows = window.locator('.xterm-rows');
let run = 0;

/** The milliseconds from the start of the command until its last line shows. */
async function printByCommand(): Promise<number> {
  run++;
  await window.locator('.xterm-screen').click();
  // The shell works out the sum, so the typed command itself never contains the end-101 that is
  // waited for.
  await page.keyboard.type(`clear; cat ${file}; echo end-$((100+${run}))`);
  const start = performance.now();
  await page.keyboard.press('Enter');
  while (!(await rows.innerText()).includes(`end-${100 + run}`)) await page.waitForTimeout(50);
  return performance.now() - start;
}

const times = await inTurns({ reference: printAlone, ours: printByCommand }, 3);
report('50 MB of output in the terminal, against the emulator alone', { ...times, target: 2 });
