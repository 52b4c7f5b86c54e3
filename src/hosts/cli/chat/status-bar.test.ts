/*
 * Runs a real status bar in a child process on a terminal, and checks the screen before and after
 * it is disabled.
 */
import { test } from 'vitest';
import { tempHome } from '../../../../test/support/home.ts';
import { startInTerminal } from '../../../../test/support/terminal.ts';

test('rows that are reserved for input stand still above the status, and go with it', async () => {
  const script = `
    import { StatusBar } from ${JSON.stringify(new URL('status-bar.ts', import.meta.url))};
    const bar = new StatusBar(() => ({ used: 0, total: 0, model: 'model', cwd: '/w' }), { reservedInputLines: 2 });
    bar.enable();
    for (let line = 1; line <= 50; line++) console.log('line', line);
    process.stdin.once('data', () => {
      bar.disable();
      console.log('Goodbye');
      process.exit();
    });`;
  const screen = startInTerminal(tempHome(), [process.execPath, '--input-type=module', '-e', script]);
  await screen.shows(/\nline 50\n\n\n\n● 0K {2}│ {2}model {2}│ {2}\/w$/);
  // Any input makes the script disable the bar and leave.
  screen.type('\r');
  await screen.shows(/\nline 50\n+Goodbye$/);
});
