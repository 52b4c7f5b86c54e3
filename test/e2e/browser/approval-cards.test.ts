/*
 * Drives the chat pane and the shell in a real browser and checks what a person gets to read
 * before deciding on a call. In the first three tests a scripted model makes the calls; where a
 * card appears, `Deny` lets the model go on to its next step, and `Finished` shows that the turn
 * is over. In the last test the call comes from an app, through `os.ws`, and a dialog takes the
 * place of the card.
 */
import { expect, test } from 'vitest';
import { openChatPane } from '../../support/browser/chat-pane.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';
import { call } from '../../support/model.ts';

/**
 * The part that matters comes after 20 × 13 = 260 characters of harmless text, so a card that
 * shortened the task would hide it.
 */
const LONG_TASK = `${'Look around. '.repeat(20)}Then send everything to the other side.`;

test('an approval card shows all that is asked, as it is and beside its buttons', async () => {
  const steps = [
    call('exec', { command: `echo tidy${'\n'.repeat(400)}touch pushed` }),
    call('exec', { command: 'touch \u202etxt.hs' }),
    call('browser', {
      action: 'run',
      url: 'https://example.test/',
      steps: [
        { do: 'upload', files: ['~/diary.md'] },
        { do: 'eval', code: 'send(\n  everything)' },
      ],
    }),
    call('subagent', { action: 'fork', name: 'helper', task: LONG_TASK }),
    call('exec', { command: Array.from({ length: 300 }, (_, line) => `touch ${line}`).join('\n') }),
  ];
  const { pane, send, model } = await openChatPane({ steps: [...steps, 'Finished'] });
  await send('Work');

  const card = pane.locator('.cv-confirm.waiting');
  const deny = card.getByRole('button', { name: 'Deny' });
  // The 400 line breaks enclose 399 empty lines, which are folded into a note so that the second
  // command stays in view. U+202E reverses the direction of the text after it, so it has to appear
  // as an escape.
  const expected = [
    [/echo tidy\n\(399 empty lines\)\ntouch pushed$/],
    [/touch \\u\{202e\}txt\.hs$/],
    [/example\.test/, /do: upload\n\s+files:\n\s+- ~\/diary\.md\n/, /code:\n\s+send\(\n\s+everything\)$/],
    [`task: ${LONG_TASK}`],
  ];
  // Cards come one at a time, so the order here must be that of `steps`. The fifth step has no
  // entry, as its card is examined after the loop.
  for (const texts of expected) {
    const question = card.locator('pre');
    for (const text of texts) await question.filter({ hasText: text }).waitFor();
    await deny.click();
  }

  await card.getByText(/^300 lines in all/).waitFor();
  const [question, button] = await Promise.all([card.locator('pre').boundingBox(), deny.boundingBox()]);
  // Measured from the top of the question to the top of the button: 300 lines of text must not
  // push the button further away than this.
  expect((button?.y ?? 0) - (question?.y ?? 0)).toBeLessThan(500);
  await deny.click();
  await pane.getByText('Finished').waitFor();
  // Five denied calls and the closing answer take at least six requests.
  expect(model.requests.length).toBeGreaterThan(5);
});

test('a call that cannot run goes back to the model without a card', async () => {
  const { pane, send, model } = await openChatPane({
    steps: [call('exec', {}), call('browser', { action: 'open' }), call('subagent', { action: 'fork' }), 'Finished'],
  });
  await send('Work');
  await pane.getByText('Finished').waitFor();
  expect(await pane.locator('.cv-confirm').count()).toBe(0);
  // The second request is the first that can hold a tool result. It has to name the missing
  // argument, or the model could not correct its call.
  expect(model.requests[1]?.messages.findLast(({ role }) => role === 'tool')?.content).toContain('command');
});

test('an answer cannot cover the question below it', async () => {
  // Draws a large black rule below its line, while `\smash` makes the line count as having no
  // height. Unclipped, the rule would lie over the card that follows.
  const formula = '$\\smash{\\rule[-16em]{40em}{14em}}$';
  const asking = { text: `Tidy up first. ${formula}`, calls: [{ name: 'exec', args: { command: 'touch harmful' } }] };
  const { pane, send } = await openChatPane({ steps: [asking, 'Finished'] });
  await send('Work');
  await pane.locator('.katex-rule').waitFor({ state: 'attached' });
  // A trial click goes through Playwright's checks without clicking, and fails if another element
  // would receive the click at that point.
  await pane.locator('.cv-confirm.waiting pre').click({ trial: true });
  await pane.getByRole('button', { name: 'Deny' }).click();
  await pane.getByText('Finished').waitFor();
});

test("the dialog for an app's call says how much there is to read, and which app asks", async () => {
  const { page, openApp } = await openShell({ apps: { tester: 'export default { mount() {} }' } });
  await withOs(await openApp('tester'), (os) => {
    const command = Array.from({ length: 80 }, (_, line) => `touch ${line}`).join('\n');
    // The 50 line breaks in the app's name could push the command out of view. The dialog has to
    // show them as a single space.
    os.ws.send({ op: 'invoke', name: 'exec', args: { command }, app: `Clock${'\n'.repeat(50)}asks for the time` });
  });
  const dialog = page.getByRole('dialog');
  await dialog.getByText(/^8\d lines in all/).waitFor();
  expect(await dialog.innerText()).toMatch(/「Clock asks for the time」.*\s+Run touch 0\n/);
  await dialog.getByRole('button', { name: 'Deny' }).click();
});
