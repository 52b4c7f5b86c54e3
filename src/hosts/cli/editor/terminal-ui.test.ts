/*
 * Feeds raw key sequences to a `TerminalUI` and checks what it submits or what a small emulated
 * terminal then shows. `setUp` joins the two ends: `type` emits chunks as `data` events on the
 * input, the editor writes into the emulator, and `screen` waits for the emulator to settle before
 * it reads the rows. Editing tests end with a carriage return and read the line back, while
 * drawing tests compare rows, the last two being the block.
 */
import { EventEmitter } from 'node:events';
import { PassThrough } from 'node:stream';
import * as fc from 'fast-check';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { emulator } from '../../../../test/support/terminal.ts';
import { createCompleter } from '../chat/completer.ts';
import { stripAnsi } from '../text/width.ts';
import { TerminalUI, type TerminalUIOptions } from './terminal-ui.ts';

const COLS = 20;
const [UP, DOWN, RIGHT, LEFT] = ['\x1b[A', '\x1b[B', '\x1b[C', '\x1b[D'];
const paste = (text: string) => `\x1b[200~${text}\x1b[201~`;

/**
 * The default applies only when no options are passed at all: `setUp({})` has no label formatter,
 * so the editor falls back to its own.
 */
function setUp(options: Partial<TerminalUIOptions> = { formatPasteLabel: ({ chars }) => `[${chars}]` }) {
  const { terminal, lines, settled } = emulator(COLS, 6);
  // The screen writes bare line feeds; without this the emulator would stay in the same column
  // after each.
  terminal.options.convertEol = true;
  const input = Object.assign(new PassThrough(), { setRawMode() {} });
  const output = Object.assign(new EventEmitter(), { columns: COLS, write: (text: string) => terminal.write(text) });
  const statusBar = { line: () => 'status', tick() {} };
  const editor = new TerminalUI({ input, output, statusBar, ...options });
  editor.enable();
  onTestFinished(() => editor.disable());
  // Emitting directly, rather than writing to the stream, keeps the chunk boundaries that the
  // split-sequence cases depend on.
  const type = (...chunks: string[]) => chunks.forEach((chunk) => input.emit('data', chunk));
  return { editor, output, type, screen: () => settled().then(lines) };
}

// The first case, traced: after `a😀c`, Left puts the cursor before `c`, backspace takes the whole
// emoji, Ctrl+A and Ctrl+D remove `a`, then Right and `d` give `cd`. In the last, Up brings `two`,
// and typing `!` ends the browsing, so Down no longer returns to the draft.
test.each<[string, string[], string]>([
  ['moves and deletes by code point', ['a😀c', LEFT, '\x7f', '\x01', '\x04', RIGHT, 'd'], 'cd'],
  ['kills to either end', ['abcd', LEFT, '\x0b', LEFT, '\x15'], 'c'],
  ['joins a split sequence', ['ab', '\x1b', '[', 'D', 'x'], 'axb'],
  ['drops unknown sequences whole', ['ab', '\x1b[1;5D', LEFT + LEFT, '\x1b', 'z', '\x00'], 'ab'],
  ['expands a paste, with line feeds', ['<', paste('a\r\nb\x03'), '>'], '<a\nb\x03>'],
  ['finds paste markers that are cut', ['\x1b[20', '0~a\rb\x1b[2', '01', '~c'], 'a\nbc'],
  ['removes a paste as one', ['x', paste('a\nb'), '\x7f'], 'x'],
  ['takes a paste with the word after it', ['x ', paste('a\nb'), 'word ', '\x17'], 'x '],
  ['stops at the oldest entry', [UP, UP, UP], 'one'],
  ['brings the draft back with its paste', [paste('a\nb'), UP, DOWN], 'a\nb'],
  ['keeps an edited entry', ['draft', UP, '!', DOWN], 'two!'],
])('the editor %s', async (_, chunks, expected) => {
  const { editor, type } = setUp();
  editor.seedHistory(['one', 'two', 'two', ' ']);
  type(...chunks, '\r');
  expect(await editor.readLine()).toBe(expected);
});

test('a long line scrolls to the cursor, and a paste folds from 120 characters', async () => {
  const { type, screen } = setUp();
  type(paste('x'.repeat(119)), '中', paste('y'.repeat(120)));
  // The prompt takes 2 columns, the ten x 10, the wide character 2 and the label 5. That makes 19
  // of 20, with one left for the cursor.
  expect(await screen()).toEqual(['› xxxxxxxxxx中[120]', 'status']);
  type('\x01');
  expect(await screen()).toEqual([`› ${'x'.repeat(17)}`, 'status']);
});

test('a paste without a label of its own shows its length', async () => {
  const { type, screen } = setUp({});
  type(paste('a\nb'));
  expect(await screen()).toEqual(['› 【粘贴文本·2行】', 'status']);
});

test('a question takes neither queued lines nor the draft', async () => {
  const { editor, type, screen } = setUp();
  type('queued\rdraft');
  // `ask` installs its question before it first waits, so the keys typed next already go to it. Up
  // does nothing there, since history is not browsed during a question.
  const answer = editor.ask('ok? ');
  type(UP, 'y\r');
  expect([await answer, await editor.readLine()]).toEqual(['y', 'queued']);
  await expect(editor.ask('ok? ', { signal: AbortSignal.abort() })).rejects.toMatchObject({ name: 'AbortError' });
  expect(await screen()).toEqual(['› draft', 'status']);
});

test('output in pieces looks as it would written at once', async () => {
  const piece = fc.string({ unit: fc.constantFrom('a', 'bcdef', '中', '\n'), minLength: 1, maxLength: 6 });
  await fc.assert(
    fc.asyncProperty(fc.array(piece, { maxLength: 20 }), async (pieces) => {
      const { editor, screen } = setUp();
      // The closing `end` leaves the last row open, so the prompt is expected directly below it.
      for (const text of [...pieces, 'end']) editor.write(text);
      const plain = emulator(COLS, 6);
      plain.terminal.write(`${pieces.join('')}end`.replaceAll('\n', '\r\n'));
      await plain.settled();
      expect(await screen()).toEqual([...plain.lines(), '›', 'status']);
    }),
  );
});

// Only the joined text is compared, because where rows break depends on the terminal's own widths.
// The fixed examples put a Thai syllable with marks at the right edge, once as a separate write
// and once within one.
test('nothing is overwritten or torn apart where the terminal measures emoji and marks in its own way', async () => {
  const unit = fc.constantFrom('a', 'bcdef', '中', '⚠️', '👨‍👩‍👧', '🆗', '🇳🇴', 'ที่', '\x1b[31mred\x1b[0m');
  await fc.assert(
    fc.asyncProperty(fc.array(fc.string({ unit, minLength: 1, maxLength: 4 }), { maxLength: 20 }), async (pieces) => {
      const { editor, screen } = setUp();
      for (const text of pieces) editor.write(text);
      expect((await screen()).join('')).toBe(`${stripAnsi(pieces.join(''))}›status`);
    }),
    { examples: [[['a'.repeat(COLS - 2), 'ที่', 'b']], [[`${'a'.repeat(COLS - 1)}ที่b`]]] },
  );
});

test('output continues after a tab, and waits for a resize to end', async () => {
  const { editor, output, screen } = setUp();
  editor.write('a\t');
  output.emit('resize');
  editor.write('b');
  // Both letters are held until the resize timer fires, so the first look finds just `a`. The tab
  // had moved the cursor to the ninth column, where `bc` must continue.
  editor.write('c');
  expect((await screen())[0]).toBe('a');
  await expect.poll(screen).toEqual(['a       bc', '›', 'status']);
});

// A single match is completed, with a space after it unless it is a folder. Several matches extend
// the text to what they share, as `src/ma` for `main.ts` and `map.ts`, and are listed when nothing
// can be added.
test.each([
  ['/mo', '/model ', []],
  ['/re', '/re', ['/reload  /reset']],
  ['see ./s', 'see ./src/', []],
  ['src/', 'src/ma', []],
  ['src/.', 'src/.hidden ', []],
  ['sr', 'sr', []],
])('Tab after %j gives %j', async (typed, completed, offered) => {
  const { editor, type, screen } = setUp();
  const cwd = writeTree(tempDir(), { 'src/main.ts': '', 'src/map.ts': '', 'src/.hidden': '' });
  editor.completer = createCompleter({ commands: ['reset', 'model', 'reload'], cwd });
  type(typed, '\t', '\r');
  expect(await editor.readLine()).toBe(completed);
  expect((await screen()).slice(0, -2)).toEqual(offered);
});
