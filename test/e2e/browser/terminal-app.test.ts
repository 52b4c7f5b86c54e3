/*
 * Checks terminals from both ends: bash through the window's keyboard and screen, and zsh through
 * a channel opened straight from the page. Each test writes the shell's startup file into the
 * temporary home before a terminal opens, because a shell reads it once, at its start.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';

test('a window runs the user’s own shell, keeps its size, and ends what floods it', async () => {
  const { page, home, openApp } = await openShell();
  writeFileSync(join(home.dir, '.bashrc'), 'hi() { echo hello from bashrc; }\nPS1="long prompt> "\n');
  const window = await openApp('terminal');
  const text = () => window.locator('.xterm-rows').innerText();
  // The awaited prompt has the form name@host$ and not the PS1 set above: the user's functions are
  // loaded, but the prompt shown is another.
  await expect.poll(text).toMatch(/\w@[\w-]+[$#]/);
  const run = async (command: string) => {
    await page.keyboard.type(command);
    await page.keyboard.press('Enter');
  };
  await run('hi; stty size');
  // stty prints rows before columns, so its first number must equal the count of row elements on
  // the screen.
  const rows = await window.locator('.xterm-rows > div').count();
  await expect.poll(text).toMatch(new RegExp(`hello from bashrc\\s+${rows} \\d+`));
  await run('yes');
  await page.waitForTimeout(1500);
  const start = Date.now();
  await page.keyboard.press('Control+c');
  // The typed line holds the sum unsolved, so end-23 can come from the shell's output but not from
  // the echo of the typing.
  await run('echo end-$((20+3))');
  await expect.poll(text).toContain('end-23');
  expect(Date.now() - start).toBeLessThan(5000);
  expect(await accessibilityFaults(page)).toEqual([]);

  await run('exit');
  await window.getByRole('button', { name: 'Reconnect' }).click();
  // A prompt at the very end of the text shows that a new shell is waiting after the old one has
  // exited.
  await expect.poll(text).toMatch(/[$#]\s*$/);
});

test('zsh finds the user’s files and history, and all of a long output arrives', async () => {
  const { home, openApp } = await openShell();
  writeFileSync(join(home.dir, '.zshrc'), 'RPROMPT=right\nWORD=zshrc\n');
  const window = await openApp('terminal');
  const output = await withOs(window, async (os) => {
    const channel = await os.service.open('terminal', { shell: '/usr/bin/zsh', cols: 120, rows: 30 });
    const decoder = new TextDecoder();
    let [text, size] = ['', 0];
    // The exit listener is in place before the command is sent, so the end can't be missed.
    const done = new Promise((resolve) => channel.onExit(resolve));
    channel.onData((bytes) => {
      size += bytes.length;
      // Every chunk is counted, but just the last 3000 characters are kept; the line with the
      // variables follows the three million x's and so survives.
      text = (text + (typeof bytes === 'string' ? bytes : decoder.decode(bytes))).slice(-3000);
    });
    // The four backslashes become two in the string and one inside the shell's quotes, so tr
    // receives \0 and turns the zero bytes into x.
    channel.send('head -c 3000000 /dev/zero | tr "\\\\0" x; echo; echo "$WORD:$ZDOTDIR:$HISTFILE:"; exit\n');
    await done;
    return { text, size };
  });
  expect(output.size).toBeGreaterThan(3_000_000);
  expect(output.text).toContain(`zshrc:${home.dir}:`);
  expect(output.text).not.toContain('ostrel-terminal');
});
