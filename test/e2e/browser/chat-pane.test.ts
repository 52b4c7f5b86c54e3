/*
 * Drives the chat pane inside an app window through a browser, with a scripted model standing
 * behind the server. openChatPane starts the program, the page and the pane together and takes the
 * model's replies in the order in which the turns will use them. The tests then act on the pane as
 * a user would, and compare what the page shows with what the model was sent. Two helpers carry
 * the gestures that recur: dropping a file, and walking through a menu.
 */
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openChatPane, paneOf } from '../../support/browser/chat-pane.ts';
import { SERVER_AWAY } from '../../support/browser/page.ts';
import { loadShell, withOs } from '../../support/browser/shell.ts';
import { tempDir, writeTree } from '../../support/home.ts';
import { call, heldAnswer } from '../../support/model.ts';
import { startWebProgram } from '../../support/program.ts';

/**
 * A DataTransfer can only be built inside the page, so it is made there and passed on as a handle.
 * Only the drop event is dispatched, without the dragenter and dragover of a real drag.
 */
async function dropFile(target: Locator): Promise<void> {
  const dataTransfer = await target.page().evaluateHandle(() => {
    const transfer = new DataTransfer();
    transfer.items.add(new File(['Tea'], 'list.txt'));
    return transfer;
  });
  await target.dispatchEvent('drop', { dataTransfer });
}

/**
 * Opens the pane's own menu for 'tools', or the context menu of the given element, and then clicks
 * the labels one after another. Several labels walk down into a submenu, as 'Close' and then 'All
 * Tabs' do. Menus are looked up in the whole page, not in the pane.
 */
async function choose(pane: Locator, opener: Locator | 'tools', ...labels: string[]): Promise<void> {
  await (opener === 'tools'
    ? pane.getByRole('button', { name: 'Chat options' }).click()
    : opener.click({ button: 'right' }));
  for (const name of labels) await pane.page().locator('.ctx-menu').getByText(name, { exact: true }).click();
}

test('a quote and a dropped file reach the model, and a drop beside the pane reaches the app', async () => {
  const { page, window, pane, input, send, model } = await openChatPane({
    steps: [{ text: 'Noted', usage: { prompt_tokens: 60_000, completion_tokens: 1 } }],
  });
  // The heading lies outside the pane, so this drop has to reach the app's own handler.
  await dropFile(window.getByRole('heading', { name: 'Notes' }));
  await window.getByText('Dropped on the app').waitFor();

  await withOs(window, (os) => os.addToChat('Buy oat milk.'));
  await dropFile(input);
  // The file must stand in the composer before the message goes, or the question could leave
  // without it.
  await input.getByText('list.txt').waitFor();
  await send('Why?');
  await pane.getByText('Noted').waitFor();
  // JSON.stringify writes a line break as a backslash and an n, which is why the pattern escapes
  // the backslash. The order matters too: the quote, then the file, then the typed words.
  expect(JSON.stringify(model.requests[0]?.messages)).toMatch(
    /<<<\\nBuy oat milk.\\n>>>.*\(uploaded file: uploads\/\d+-list.txt\)\\nWhy\?/,
  );
  expect(await pane.locator('.cv-bubble > *').allInnerTexts()).toEqual(['Buy oat milk.', 'list.txt', 'Why?']);
  expect((await input.innerText()).trim()).toBe('');

  await window.locator('.ctx-ring').click();
  await expect.poll(() => window.locator('.ctx-usage-bar > i').count()).toBeGreaterThan(0);
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('tabs keep their own drafts, and closed chats come back from the history', async () => {
  const { page, pane, input, send, toggle } = await openChatPane({ steps: ['First answer'] });
  const tabs = pane.locator('.win-pick-tab');
  await send('First');
  await pane.getByText('First answer').waitFor();
  await input.pressSequentially('unsent');
  // Several elements may carry this title, and a click on an ambiguous locator fails, so the last
  // match is taken.
  await pane.getByTitle('New chat').last().click();
  await expect.poll(() => input.innerText()).toBe('');
  await tabs.first().click();
  await expect.poll(() => input.innerText()).toBe('unsent');

  await choose(pane, tabs.first(), 'Rename');
  await page.getByRole('dialog').getByRole('textbox').fill('Shopping');
  await page.keyboard.press('Enter');
  await tabs.getByText('Shopping').waitFor();
  // The wait is set up before the menu is used, since a download that starts earlier would be
  // missed.
  const download = page.waitForEvent('download');
  await choose(pane, tabs.first(), 'Export as Markdown');
  expect((await download).suggestedFilename()).toMatch(/\.md$/);

  await choose(pane, tabs.first(), 'Close', 'All Tabs');
  await pane.waitFor({ state: 'hidden' });
  // Closing all tabs hid the pane. Opened again, it has to start with one fresh tab and no
  // leftover draft.
  await toggle.click();
  expect([await tabs.allInnerTexts(), await input.innerText()]).toEqual([['New chat'], '']);

  await choose(pane, 'tools', 'History');
  await pane.getByRole('menuitem', { name: 'Shopping' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await pane.getByRole('menuitem', { name: 'Shopping' }).click();
  await pane.getByText('First answer').waitFor();

  await choose(pane, 'tools', 'History');
  await choose(pane, pane.getByRole('menuitem', { name: 'Shopping' }), 'Delete Chat');
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  await pane.waitFor({ state: 'hidden' });
});

test('the open pane, its width, a draft and a waiting approval survive a reload', async () => {
  const { page, pane, input, send, openApp } = await openChatPane({
    steps: [call('exec', { command: 'touch made' }), 'Made'],
  });
  await send('Make it');
  await pane.getByRole('button', { name: 'Deny' }).waitFor();
  await input.pressSequentially('and then');
  // The listener stands before the key press, and the reload waits for the response. Otherwise the
  // page could load again before the new width is stored.
  const saved = page.waitForResponse(/pickChatWidth/);
  await pane.getByRole('separator').press('ArrowLeft');
  await saved;

  await loadShell(page);
  const again = paneOf(await openApp('notes'));
  await expect.poll(() => again.input.innerText()).toBe('and then');
  // The pane starts 320 wide, and one press of ArrowLeft on its separator adds 16, which gives
  // 336.
  expect((await again.pane.boundingBox())?.width).toBe(336);
  await choose(again.pane, 'tools', 'History');
  await again.pane.getByRole('menuitem').first().click();
  await again.pane.getByRole('button', { name: 'Allow', exact: true }).click();
  // The match is exact because a loose one ignores case and accepts parts of a text, so the
  // command 'touch made' would satisfy it before the tool has run.
  await again.pane.getByText('Made', { exact: true }).waitFor();
});

test('when the server dies in mid-turn, nothing typed is lost and the chat goes on afterwards', async () => {
  const held = heldAnswer('Never');
  const { page, pane, input, send, server, home } = await openChatPane({
    steps: [held.step, 'Back', 'Again'],
    expectedErrors: [SERVER_AWAY],
  });
  await send('Work');
  // Waiting until the model has been asked makes sure that the kill falls into a running turn.
  await held.asked;
  await server.stop('SIGKILL');
  // Until the page knows that the connection is gone, it could still take the next message as
  // sendable.
  await page.waitForFunction(() => !shell.store.connected);
  await send('Still there?');
  expect(await input.innerText()).toBe('Still there?');

  // The same home and the same port let the open page find its server and its chat again without a
  // reload.
  await startWebProgram(home, { port: server.port });
  await pane.getByRole('button', { name: 'Send' }).click();
  await pane.getByText('Back', { exact: true }).waitFor();
  expect(await pane.locator('.cv-bubble, .cv-md').allInnerTexts()).toEqual(['Work', 'Still there?', 'Back']);
});

test('an app that asks in its own way shares its composer record and its session with the pane', async () => {
  const { page, window, input, send } = await openChatPane();
  // The fields are set by a string that runs in the page, so the type checker does not see them.
  // kbSendAsk shows the text it is given as a notice, which lets the test read it without any
  // model reply.
  await page.evaluate(`Object.assign(shell.store.windows[0], {
    kbCompose: { draft: '', mentions: [], pending: [], scope: { kind: 'kb', id: 'docs', title: 'Handbook' } },
    kbMentionKinds: ['entry'],
    kbMentionSearch: () => [{ kind: 'entry', id: 'k_1', kb: 'docs' }],
    kbMentionLabel: () => 'Holidays',
    kbSendAsk({ wire, chat }) {
      chat.pushNotice('info', wire);
      shell.store.windows[0].kbResetComposer();
    },
  })`);
  await input.getByText('Handbook').waitFor();
  await input.press('End');
  await input.pressSequentially('@');
  await window.getByRole('option', { name: 'Holidays' }).click();
  await send('When?');
  expect(await window.locator('.cv-notice').innerText()).toBe(
    '(cited knowledge entry: k_1 | knowledge base: docs)\nWhen?',
  );

  // hover needs exactly one match, so it also shows that the mention's chip went with the message
  // while the scope's chip stayed.
  await input.locator('.composer-chip').hover();
  await input.locator('.composer-x').click();
  expect(await page.evaluate('shell.store.windows[0].kbCompose.scope')).toBeNull();
});

test('the pane stands where its app puts it, and tells the app what it covers', async () => {
  const { page, window, pane } = await openChatPane();
  const body = window.locator('.win-body');
  // Puts fields on the window and measures the result: the pane's left edge relative to the
  // window, the pane's width, the body's width, and the two style values for gap and covered end.
  // Fields pile up from call to call, so the last two calls still have w at 1000 and the side at
  // 'mid'.
  async function layoutWith(fields: object) {
    await page.evaluate((fields) => void Object.assign(shell.store.windows[0] ?? {}, fields), fields);
    const [frame, box, content] = await Promise.all([window.boundingBox(), pane.boundingBox(), body.boundingBox()]);
    const covered = await body.evaluate(({ style }) =>
      ['gap', 'cover-end'].map((name) => style.getPropertyValue(`--pick-chat-${name}`)),
    );
    return [box && frame && box.x - frame.x, box?.width, content?.width, ...covered];
  }
  // With 1000 there is room for both: the body shrinks to 1000 - 320 = 680 and the pane begins
  // there. With 600 the body keeps its full width, and the pane lies over its last 320, starting
  // at 280.
  expect(await layoutWith({ w: 1000 })).toEqual([680, 320, 680, '0px', '0px']);
  expect(await layoutWith({ w: 600 })).toEqual([280, 320, 600, '0px', '320px']);
  expect(await layoutWith({ w: 1000, pickChatSide: 'mid' })).toEqual([0, 320, 1000, '320px', '0px']);
  expect(await layoutWith({ pickChatWide: true })).toEqual([0, 1000, 1000, '0px', '0px']);
  // A pane that is not visible has no bounding box, hence null for the edge and undefined for the
  // width.
  expect(await layoutWith({ docCover: true })).toEqual([null, undefined, 1000, '0px', '0px']);
});

test('the agent can read a folder that comes with the first message of a tab', async () => {
  const { page, pane, send, model } = await openChatPane({
    steps: [call('read_file', { path: 'mounts/site/a.txt' }), 'Read.'],
  });
  // The folder is written to a temporary directory and handed to the browser's file input. The
  // agent is to find it under mounts, by the folder's own name.
  const folder = join(writeTree(tempDir(), { 'site/a.txt': 'Only in the browser' }), 'site');
  await pane.locator('input[webkitdirectory]').setInputFiles(folder);
  // The gauge's place appears with the session.
  await page.locator('.win-pick-gauge').waitFor({ state: 'attached' });
  await send('Read it');

  await pane.getByText('Read.').waitFor();
  // The second request follows the tool call, so its last message carries what read_file returned.
  expect(model.requests[1]?.messages.at(-1)?.content).toContain('Only in the browser');
});
