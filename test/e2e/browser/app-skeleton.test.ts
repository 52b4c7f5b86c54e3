/*
 * Checks the starter code for new apps on two roads. The first test puts the generated code
 * straight into a shell, verifies it and uses it by hand. The second lets a scripted agent create
 * and verify the app with its own commands in a started web program, and then reads the
 * verification report out of what the model was sent.
 */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { AppVerifyResult } from '../../../src/common/app-verify.ts';
import { asText } from '../../../src/common/json.ts';
import { appJsTemplate } from '../../../src/features/app-package/skeleton.ts';
import { openShell } from '../../support/browser/shell.ts';
import { confinedChromium } from '../../support/chromium.ts';
import { tempDir, tempHome } from '../../support/home.ts';
import { call, scriptedModel } from '../../support/model.ts';
import { needs } from '../../support/needs.ts';
import { startWebProgram } from '../../support/program.ts';
import { connectSocket } from '../../support/socket.ts';

beforeEach((context) => needs(context, 'chromium'));

test('a new app passes verification, counts, says so, and asks the agent', async () => {
  // The title contains quotation marks, so the generated code must escape it properly to run at
  // all. The model has a single answer, which the second question below relies on.
  const { page, openApp } = await openShell({
    steps: ['**Done**'],
    config: { ui: { language: 'en' } },
    apps: { starter: appJsTemplate('My "first" app') },
  });
  const { ok, selfTest } = await page.evaluate<AppVerifyResult>('__ostrelVerify("starter", {})');
  // Comparing the case names as well as the verdict shows that both self-tests really ran.
  expect([ok, selfTest?.cases?.map(({ name }) => name)]).toEqual([true, ['storage', 'ask-mock']]);

  const window = await openApp('starter');
  await window.getByRole('button', { name: '+1' }).click();
  await page.locator('.toast', { hasText: 'Count saved: 1' }).filter({ hasText: 'My "first" app' }).waitFor();

  const send = window.getByRole('button', { name: 'Send', exact: true });
  expect(await send.isDisabled()).toBe(true);
  await window.locator('.ask-row input').fill('Do it');
  await page.keyboard.press('Enter');
  await window.locator('.answer strong', { hasText: 'Done' }).waitFor();

  // The answer shows before its turn is over.
  await expect.poll(() => send.isEnabled()).toBe(true);
  // The input still holds the first question, so Enter sends it again. The script's one answer is
  // used up by then, and the model's failure has to show as text in the app.
  await page.keyboard.press('Enter');
  await window.getByText('The script has run out.').first().waitFor();
  // A failed answer is something the app handles, so it must not count as an error of the app
  // itself.
  expect(await page.evaluate(() => shell.store.windows.some(({ appError }) => appError))).toBe(false);
});

test("the agent's own commands make an app that passes in the built server's browser", async () => {
  const commands = ['app new starter', 'app verify starter --shot'];
  // The model calls for one command per turn and then ends with 'Done', so it is asked three times
  // in all.
  const model = await scriptedModel([...commands.map((command) => call('ostrel', { command })), 'Done']);
  const workspaceRoot = tempDir();
  const browser = { executablePath: confinedChromium(), headless: true };
  const { port, token } = await startWebProgram(tempHome({ ...model.config, browser, security: { workspaceRoot } }));
  const socket = await connectSocket(`ws://127.0.0.1:${port}/ws?token=${token}`);
  const { sid } = await socket.ask('session_new', {}, 'session');
  socket.send('chat', { sid, content: 'Make an app' });
  // The agent stops at a question before it goes on, and the id in the reply must be the one that
  // came with that question.
  socket.send('confirm', { sid, id: (await socket.next('confirm')).id, allow: true });

  // Every request repeats the conversation so far. The second holds one tool result, from making
  // the app, and the third holds two; dropping the first of each request leaves just the
  // verification's result.
  const results = () =>
    model.requests.flatMap(({ messages }) => messages.filter(({ role }) => role === 'tool').slice(1));
  await expect.poll(results).not.toEqual([]);
  const report = JSON.parse(asText(results()[0]?.content)) as AppVerifyResult & { screenshot: { path: string } };
  expect(report).toMatchObject({ ok: true, app: 'starter', via: 'cdp', selfTest: { cases: { length: 2 } } });
  expect(report.warnings ?? []).toEqual([]);
  // The path in the report is relative to the workspace, and an empty image file would not do.
  expect(statSync(join(workspaceRoot, report.screenshot.path)).size).toBeGreaterThan(0);
});
