/*
 * Walks the feature tour in a real browser, once in English with reduced motion and once in
 * Chinese with its film playing. The first test starts a whole program on a new home and expects
 * the tour to be there without asking for it; the second opens the tour as an app. Both go from
 * step to step on one page, so a line depends on the step that the lines before it left on show.
 * Each ends by checking what takes over from the tour, and the first also reloads the shell to see
 * that the tour stays away.
 */
import { beforeEach, expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp, openShell } from '../../support/browser/shell.ts';
import { tempHome } from '../../support/home.ts';
import { scriptedModel } from '../../support/model.ts';
import { needs } from '../../support/needs.ts';
import { startWebProgram } from '../../support/program.ts';

beforeEach((context) => needs(context, 'chromium'));

test('a new user is greeted by the tour once, walks through it by keyboard, and begins a chat', async () => {
  const { config } = await scriptedModel();
  // Neither the program nor the page needs the other to start, so they start side by side; the
  // server's address is first used below.
  const [server, page] = await Promise.all([
    startWebProgram(tempHome({ ...config, ui: { language: 'en' } })),
    openPage({ reducedMotion: 'reduce' }),
  ]);
  await loadShell(page, server.url);
  const tour = page.getByRole('region', { name: 'Feature Tour' });
  const step = (name: string) => tour.getByRole('region', { name, exact: true });
  await step('Welcome').getByRole('heading', { name: 'An agent that gets things done' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  // Going left from the first step must do nothing. If it wrapped round to the last step, the
  // ArrowRight after it would not arrive at the film.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowRight');
  const film = tour.locator('video');
  // Both locators must match the same element, so this waits for a video that carries a poster.
  // With reduced motion it must then stand still until asked.
  await film.and(page.locator('[poster]')).waitFor();
  expect(await film.evaluate(async (video: HTMLVideoElement) => video.paused)).toBe(true);
  await page.keyboard.press('ArrowRight');
  await film.waitFor({ state: 'detached' });

  const life = step('Scenes').getByRole('article').first();
  const request = life.locator('.scene-action');
  const first = await request.textContent();
  // The first request must be back after three swaps, so this count is tied to the number of
  // examples the card goes round.
  for (let swap = 0; swap < 3; swap++) await life.getByRole('button', { name: 'Another' }).click();
  expect(await request.textContent()).toBe(first);

  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowRight');
  await step('Start').getByRole('button', { name: 'Contact' }).click();
  await tour.getByRole('img', { name: 'User group' }).waitFor();
  await page.keyboard.press('Escape');
  await step('Start').getByRole('button', { name: 'How it works' }).click();
  await tour.getByRole('button', { name: 'Open-source credits' }).click();
  expect(await tour.getByRole('row').count()).toBeGreaterThan(20);
  // An arrow key pressed in the credits must not move the tour. The first Escape then goes back
  // one level, to the page with this heading, and the second returns to Start.
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Escape');
  await tour.getByRole('heading', { name: 'Yours to control' }).waitFor();
  await page.keyboard.press('Escape');
  await step('Start').getByRole('button', { name: 'What can you do?' }).click();
  await page.getByRole('region', { name: 'Chat' }).getByText('five examples').waitFor();
  expect(await tour.count()).toBe(1);

  await page.evaluate(() => shell.store.windows.forEach((win) => (win.options.ephemeral = true)));
  await loadShell(page);
  // Waiting for the chat first means that the zero below is counted on a loaded shell and not on a
  // page that is still empty.
  await page.getByRole('region', { name: 'Chat' }).waitFor();
  expect(await tour.count()).toBe(0);
});

test('the film plays only in its step, and its question goes to the knowledge app', async () => {
  const { page } = await openShell({ config: { ui: { language: 'zh-CN' } } });
  const tour = await openApp(page, 'ostrel-demo-app');
  await page.keyboard.press('ArrowRight');
  const film = tour.locator('video');
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0);
  expect(await film.evaluate((video: HTMLVideoElement) => video.playbackRate)).toBe(2.5);
  // Some stages last less than a second.
  await film.evaluate((video: HTMLVideoElement) => video.pause());
  const current = tour.locator('.film-stages .current strong');
  // The times go forwards and then back, from 18 to 1, so the stage has to follow the film's
  // position and not merely count upwards.
  for (const [time, stage] of [
    [16, '一篇文档，留住知识'],
    [18, '再问一次，有据可查'],
    [1, '一句话，开始积累'],
  ] as const) {
    await film.evaluate((video: HTMLVideoElement, time) => (video.currentTime = time), time);
    await current.and(page.getByText(stage)).waitFor();
  }
  // The new window comes under the second click, which must not do anything there.
  await tour.getByRole('button', { name: '用这句话试一试' }).dblclick();
  await page.getByRole('region', { name: '知识库', exact: true }).getByText('介绍一下知识库能做什么').waitFor();
  // A double click selects a word where it lands, so a selection of type Range would mean that the
  // second click reached the new window's text.
  expect(await page.evaluate(() => getSelection()?.type)).not.toBe('Range');

  await openApp(page, 'ostrel-demo-app');
  await tour.getByRole('button', { name: '跳过导览' }).click();
  await tour.waitFor({ state: 'detached' });
  await page.getByRole('region', { name: '对话', exact: true }).waitFor();
});
