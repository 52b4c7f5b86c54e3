/*
 * Runs the chat pane in a browser against a scripted model and checks what a reader would see.
 * Each test hands `openChatPane` the steps that the model plays, sends one message, and then looks
 * at the pane and, where it matters, at the workspace or the requests the model received. Progress
 * is awaited by what appears in the page, and `pausedText` holds a reply open so that its state in
 * mid-stream can be tested.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openChatPane } from '../../support/browser/chat-pane.ts';
import { call } from '../../support/model.ts';

const RICH = [
  '## Result\n\n```js\nconst answer = 42;\n```\n\n',
  '| a | b |\n|---|---|\n| 1 | 2 |\n\nEuler: $e^{i\\pi} = -1$\n\n',
  '```mermaid\ngraph LR\n  A --> B\n```\n\n<img src=x onerror="window.hacked = 1"> Go on [yes/no]',
];

/** A streamed text that stops after `first` until it is released. */
function pausedText(first: string[], rest: string[]) {
  // The generator yields `first` and then hangs on the promise whose resolver the caller gets as
  // `release`. A release that comes before the generator reaches the `await` is not lost, since a
  // resolved promise lets it pass.
  const { promise, resolve } = Promise.withResolvers<void>();
  async function* text() {
    yield* first;
    await promise;
    yield* rest;
  }
  return { step: { text: text() }, release: resolve };
}

test('a reply is typeset as it streams, and markup in it stays text', async () => {
  const { step, release } = pausedText(RICH, [' The end.']);
  const { page, pane, send } = await openChatPane({ steps: [step] });
  await send('Show <b>me</b>');

  // One selector for each kind of content in RICH: code, table, formula and diagram. They are
  // awaited under `.streaming` before `release`, so only typesetting in mid-reply can satisfy
  // them.
  const parts = ['.hljs-keyword', 'td', '.katex', '.diagram-box svg'];
  for (const part of parts) await pane.locator(`.streaming ${part}`).first().waitFor();
  release();
  const reply = pane.locator('.cv-md:not(.streaming)');
  for (const part of parts) await reply.locator(part).first().waitFor();

  expect(await reply.innerText()).toContain('<img src=x onerror="window.hacked = 1"> Go on [yes/no] The end.');
  expect(await pane.locator('.cv-bubble').innerText()).toBe('Show <b>me</b>');
  // This would be 1 if the image had become an element and its handler had run.
  expect(await page.evaluate('window.hacked')).toBeUndefined();
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('a turn with a plan, an approval, a question, a file and a sub-agent', async () => {
  const question = { prompt: 'Which colour?', type: 'single', options: [{ label: 'Red' }, { label: 'Blue' }] };
  const { page, pane, send, model, workspace } = await openChatPane({
    files: { 'report.txt': 'All well' },
    steps: [
      call('plan', { action: 'set', steps: [{ intent: 'Make the file', verify: 'It exists' }, { intent: 'Report' }] }),
      call('exec', { command: 'touch made' }),
      call('clarify', { questions: [question] }),
      call('send_file', { path: 'report.txt' }),
      call('subagent', { action: 'fork', name: 'counter', task: 'Count' }),
      ...Array<string>(8).fill('Finished'),
    ],
  });
  await send('Work');

  await pane.getByRole('button', { name: 'Allow', exact: true }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await pane.getByRole('button', { name: 'Allow', exact: true }).click();

  const submit = pane.getByRole('button', { name: 'Submit' });
  expect(await submit.isDisabled()).toBe(true);
  await pane.getByRole('radio', { name: 'Blue' }).check();
  expect(await accessibilityFaults(page)).toEqual([]);
  await submit.click();
  await pane.locator('.cv-confirm.waiting').getByRole('button', { name: 'Allow', exact: true }).click();

  await pane.getByText('Finished').first().waitFor();
  expect(existsSync(join(workspace, 'made'))).toBe(true);
  // Requests count from zero: 0 is answered with the plan, 1 with the command and 2 with the
  // question, so request 3 is the first to bring the chosen colour back, as its last tool message.
  expect(model.requests[3]?.messages.findLast(({ role }) => role === 'tool')?.content).toContain('Blue');
  expect(await pane.locator('.cv-plan').innerText()).toContain('1. Make the file');
  await pane.getByText('Sub-agent · counter').waitFor();

  // The wait starts before the click, or a quick download could pass unnoticed.
  const download = page.waitForEvent('download');
  await pane.locator('.cv-file').getByRole('button', { name: 'Download' }).click();
  expect((await download).suggestedFilename()).toBe('report.txt');
});

test('the log follows a reply until the reader scrolls up, and then offers the way down', async () => {
  const lines = (from: number) => Array.from({ length: 60 }, (_, n) => `Line ${from + n}.\n\n`);
  const { step, release } = pausedText(lines(0), lines(60));
  const { page, pane, send } = await openChatPane({ steps: [step] });
  const log = pane.getByRole('log');
  // Pixels hidden below the visible part: 0 at the very end, with a little room for fractions in
  // `scrollTop`.
  const below = () => log.evaluate((el) => el.scrollHeight - el.scrollTop - el.clientHeight);
  await send('Count');
  await pane.getByText('Line 50.').waitFor();
  await expect.poll(below).toBeLessThan(2);

  // The wheel scrolls what lies under the pointer, so the pointer has to be over the log first.
  await log.hover();
  await page.mouse.wheel(0, -10_000);
  await expect.poll(() => log.evaluate((el) => el.scrollTop)).toBe(0);
  release();
  await pane.getByRole('button', { name: 'Copy' }).waitFor();
  expect(await log.evaluate((el) => el.scrollTop)).toBe(0);
  await pane.getByRole('button', { name: 'New messages' }).click();
  await expect.poll(below).toBeLessThan(2);
});
