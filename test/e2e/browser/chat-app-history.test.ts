/*
 * Covers sessions that already have a past or get interrupted: very long ones, one held by another
 * process, a server killed in mid-turn and a page reload. Sessions are written to the home folder
 * or built up by talking, then disturbed, and the chat must show the same messages, queue and
 * draft afterwards. Several tests depend on the disturbance coming at an exact moment, so they
 * first wait for a visible sign that the chat has reached it.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { chatIn, heldAnswer, heldSession, storedSession } from '../../support/browser/chat-app.ts';
import { SERVER_AWAY } from '../../support/browser/page.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';
import { call } from '../../support/model.ts';
import { startWebProgram } from '../../support/program.ts';

test('in a session of 2,000 messages, paging keeps the place and the outline reaches the first question', async () => {
  const { home, openApp } = await openShell();
  const chat = chatIn(await openApp('chat', { sid: storedSession(home, 1000) }));
  await chat.answered('Answer 999');
  // Only the newest 100 of the 1,000 questions are loaded, 900 to 999, which makes `Question 900`
  // the topmost one and a good anchor.
  expect(await chat.questions.count()).toBe(100);

  const anchor = chat.questions.getByText('Question 900', { exact: true });
  // Scrolling and measuring happen in one call inside the page. With two calls, older messages
  // could arrive in between and shift the anchor before its position was taken.
  const before = await anchor.evaluate((bubble) => {
    bubble.closest('.cv-log')?.scrollTo({ top: 0 });
    return bubble.getBoundingClientRect().top;
  });
  await expect.poll(() => chat.questions.count()).toBe(200);
  expect(Math.abs(((await anchor.boundingBox())?.y ?? 0) - before)).toBeLessThan(2);
  // The questions that came in were older ones, so they must not be announced as new.
  expect(await chat.button('New messages').count()).toBe(0);

  await chat.button('Questions in This Chat').click();
  const outline = chat.window.getByRole('navigation', { name: 'Questions in This Chat' });
  // The outline lists all 1,000 questions although the log holds just 200 at this point.
  expect(await outline.getByRole('button').count()).toBe(1000);
  expect(await outline.locator('[aria-current="true"]').innerText()).toMatch(/Question 90[01]/);
  // An exact match is needed, since `Question 3` is also the start of `Question 30` and `Question
  // 300`.
  await outline.getByText('Question 3', { exact: true }).click();
  const target = chat.questions.getByText('Question 3', { exact: true });
  const offset = async () => ((await target.boundingBox())?.y ?? NaN) - ((await chat.log.boundingBox())?.y ?? NaN);
  await expect.poll(async () => Math.abs(await offset())).toBeLessThan(60);
  await outline.waitFor({ state: 'detached' });
});

test('the last question of a long session is edited, a reply is branched from, and the whole is exported', async () => {
  // The rewritten answer points to an image that is in no folder, so a 404 from the page is part
  // of this test.
  const expectedErrors = [/404/];
  const { page, home, openApp, server } = await openShell({
    steps: ['Rewritten. ![chart](chart.png)'],
    expectedErrors,
  });
  const sid = storedSession(home, 1000);
  const chat = chatIn(await openApp('chat', { sid }));
  await chat.answered('Answer 999');

  await chat.button('Edit and ask again').click();
  await chat.window.locator('.edit-box .composer-input').fill('A better question');
  await page.keyboard.press('Enter');
  await chat.answered('Rewritten.');
  // The edited question takes the place of `Question 999` and is not added after it.
  expect((await chat.questions.allInnerTexts()).slice(-2)).toEqual(['Question 998', 'A better question']);
  expect(await chat.replies.getByText('Answer 999').count()).toBe(0);

  // Returns the file name and the text of one export. Waiting for the download starts before the
  // menu is used, so that the event can't be missed.
  async function exported(entry: string) {
    const [download] = await Promise.all([page.waitForEvent('download'), chat.titleMenu(entry)]);
    return [download.suggestedFilename(), readFileSync(await download.path(), 'utf8')];
  }
  // `Question 0` is far above what the window has loaded, so finding it shows that the export
  // covers the whole session.
  expect(await exported('Export as Markdown')).toEqual([`${sid}.md`, expect.stringContaining('Question 0')]);
  const [name, html] = await exported('Export as HTML');
  expect(name).toBe(`${sid}.html`);
  expect(html).toMatch(/^<!doctype html>\n<html lang="en">[^]*<main class="doc">[^]*path=chart\.png/);
  // The image address keeps its path but must not carry the server's token, since an exported page
  // can be passed on to others.
  expect(html).not.toContain(server.token);

  await chat.replies.getByText('Answer 998').click({ button: 'right' });
  await chat.window.getByRole('menuitem', { name: 'Branch from Here' }).click();
  const branch = chatIn(page.locator('.window').nth(1));
  await branch.answered('Answer 998');
  // The branch ends with the reply it was made from, so the edited question that followed is not
  // in it.
  expect(await branch.questions.last().innerText()).toBe('Question 998');
  expect(await branch.sid()).not.toBe(await chat.sid());
});

test('a session that another process holds can be read, and taken over', async () => {
  const { page, home, openApp } = await openShell({ steps: ['Mine now.'] });
  const chat = chatIn(await openApp('chat', { sid: heldSession(home, 1).id }));

  // The test process itself plays the other holder, hence its own process id in the notice.
  await chat.window.getByText(`PID ${process.pid}`).waitFor();
  await chat.answered('Answer 0');
  expect(await chat.input.count()).toBe(0);
  expect(await accessibilityFaults(page)).toEqual([]);

  await chat.button('Take Over').click();
  await chat.say('Go on');
  await chat.answered('Mine now.');
});

test('when the server stops in mid-turn, neither the queue nor what is being typed is lost', async () => {
  // The first answer is never released, so the server dies with that turn open. The other two are
  // left for the queued and the typed message after the restart.
  const steps = [heldAnswer('Cut short'), 'Queued, answered.', 'Typed, answered.'];
  const { page, home, server, openApp } = await openShell({ steps, expectedErrors: [SERVER_AWAY] });
  const chat = chatIn(await openApp('chat'));
  await chat.say('Begin');
  await chat.replies.getByText('Cut short').waitFor();
  await chat.say('Queued');

  // A process can't catch SIGKILL, so the server gets no chance to end the turn or say goodbye.
  await server.stop('SIGKILL');
  await chat.window.getByText('Reconnecting').waitFor();
  // With no server to take it, the message must stay in the composer, where the check below finds
  // it.
  await chat.say('Typed');
  await page.locator('.toast', { hasText: 'Not sent' }).waitFor();
  expect(await chat.input.innerText()).toBe('Typed');

  // Opened while the server is away, this window has no session yet. It must get one of its own
  // after the restart without being opened again.
  const unbound = chatIn(await openApp('chat', { forceNew: true }));
  await unbound.window.getByText('couldn’t be opened').waitFor();
  // The same port is used so that the page, which is not reloaded, finds the server at the address
  // it knows.
  await startWebProgram(home, { port: server.port });
  expect(await unbound.sid()).not.toBe(await chat.sid());

  // The queued message goes out by itself once the connection is back, while the typed one waits
  // for Enter.
  await chat.answered('Queued, answered.');
  await chat.input.press('Enter');
  await chat.answered('Typed, answered.');
  expect(await chat.questions.allInnerTexts()).toEqual(['Begin', 'Queued', 'Typed']);
});

test('a waiting approval and a draft survive a reload', async () => {
  const steps = [call('exec', { command: 'touch made' }), 'Made it.'];
  const { page, openApp } = await openShell({ steps, config: { security: { approval: 'ask' } } });
  const before = chatIn(await openApp('chat'));
  await before.say('Make it');
  await before.button('Allow').waitFor();
  const sid = await before.sid();
  await before.input.fill('Then what?');

  // Loading the page again wipes its memory, so the approval and the draft have to come back from
  // what was kept outside it. The session id taken above is what leads back to them.
  await loadShell(page);
  const chat = chatIn(await openApp('chat', { sid }));
  await chat.button('Allow').click();
  await chat.answered('Made it.');
  expect(await chat.input.innerText()).toBe('Then what?');
});
