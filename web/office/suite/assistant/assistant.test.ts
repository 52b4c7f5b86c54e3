/*
 * Drives a real page to check the assistant from greeting to dismissal, and the Scout class by
 * itself. The tests of the whole assistant go through openWithScout; the one about turns makes its
 * own Scout in the page. The first test is one long story, whose later steps rely on the greeting
 * and the place that earlier ones stored.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../../../test/support/browser/accessibility.ts';
import { openSmallApp } from '../../../../test/support/browser/office-page.ts';
import type { WrennalPage } from '../contract/wrennal.ts';
import type { Scout } from './scout.ts';

declare global {
  var L: WrennalPage & { app: { log: string[] } };
}

interface WithScout {
  L: { Scout: typeof Scout; assistant: { scout: () => Scout | null } };
  dog: Scout;
  heard: unknown[];
}

/** Waits in the page, as a pose may last only a moment. */
const poses = (page: Page, name: string) =>
  page.waitForFunction(
    (wanted) => (globalThis as unknown as WithScout).L.assistant.scout()?.current?.name === wanted,
    name,
  );
/**
 * Rounded, since the places are compared exactly; undefined as long as there is no scout.
 */
const corner = (page: Page) =>
  page.evaluate(() => (globalThis as unknown as WithScout).L.assistant.scout()?.position?.map(Math.round));

/** Opens a page in which he was asked to stay, as he doesn't come by himself under automation. */
async function openWithScout(query?: string): Promise<{ page: Page; url: string }> {
  // The first visit only gives access to this origin's storage. The assistant reads his state when
  // the page starts, so the page is opened again once the wish is stored.
  const opened = await openSmallApp(query);
  await opened.page.evaluate(() => localStorage.setItem('mellori.assistant', '{"on":true}'));
  await opened.page.goto(`${opened.url}?${query ?? 'new&lang=en'}`);
  await opened.page.waitForFunction('globalThis.L?.assistant');
  return opened;
}

test('he greets once a day, helps, takes part in a save, is dragged, and goes when he is sent', async () => {
  const { page, url } = await openWithScout();
  await page.getByText(/^Good (?:morning|afternoon|evening)! .* What would you like to do\?$/).waitFor();
  const search = page.getByRole('button', { name: 'Find a command by name' });
  await search.waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await search.click();
  await page.locator('.cmd-search input:focus').waitFor();
  await page.getByText('Type what you want to do in Search commands, up there.').waitFor();

  // An open balloon keeps him from reacting, so he is stopped first. The replaced command writes
  // no file and only reports a save.
  await page.evaluate(() => {
    (globalThis as unknown as WithScout).L.assistant.scout()?.stop();
    const write = async () => {
      await Promise.resolve();
      window.dispatchEvent(new CustomEvent('mo-saved', { detail: { name: 'a.docx' } }));
    };
    L.ui.cmds.save = { id: 'save', label: '&Save', run: write };
    L.ui.exec('save');
  });
  await poses(page, 'Save');

  const [x = 0, y = 0] = (await corner(page)) ?? [];
  // The press lands within his 154 by 139 pixels. From (75, 100) to (-25, 40), seen from his
  // corner, is 100 to the left and 60 up.
  await page.mouse.move(x + 75, y + 100);
  await page.mouse.down();
  await page.mouse.move(x - 25, y + 40, { steps: 3 });
  await page.mouse.up();
  expect(await corner(page)).toEqual([x - 100, y - 60]);
  await page.reload();
  // The day's greeting is used up, so he comes with Show instead of Greeting.
  await poses(page, 'Show');
  expect(await corner(page)).toEqual([x - 100, y - 60]);

  // Pages of one context share their storage, so sending him off in one must reach the other
  // without a reload.
  const other = await page.context().newPage();
  await other.goto(`${url}?new&lang=en`);
  await other.locator('.scout-agent').waitFor();
  await page.bringToFront();
  await page.locator('.scout-agent').focus();
  await page.keyboard.press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Hide' }).waitFor();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await page.locator('.scout-agent.is-hidden').waitFor({ state: 'attached' });
  await other.locator('.scout-agent.is-hidden').waitFor({ state: 'attached' });
  await page.reload();
  await page.waitForFunction('globalThis.L?.assistant');
  expect(await page.evaluate(() => L.assistant.shown())).toBe(false);
});

test('an embedded page has nothing of him', async () => {
  // The wish for him is stored here too, so only the look can keep him away.
  const { page } = await openWithScout('new&lang=en&look=ostrel');
  // Longer than the 400 ms after which he would come in.
  await page.waitForTimeout(600);
  expect(await page.locator('.scout-agent').count()).toBe(0);
  const traces = await page.evaluate(() => [L.assistant.shown(), L.assistant.scout(), 'showAssistant' in L.ui.cmds]);
  expect(traces).toEqual([false, null, false]);
});

test('requests wait for their turn, cut in, or are dropped', async () => {
  const { page } = await openSmallApp();
  const results = await page.evaluate(async () => {
    const { L, heard } = Object.assign(globalThis as unknown as WithScout, { heard: [] as unknown[] });
    const dog = new L.Scout({ mode: 'inline' });
    dog.speed = 20;
    dog.onend = (name, completed) => heard.push(`${name} ${completed}`);
    const inTurn = [dog.play('LookUp'), dog.play('nonsense'), dog.play('LookDown')];
    heard.push(...(await Promise.all(inTurn)));

    // One who sleeps wakes up properly before he does the next thing; a later one takes an earlier one's place.
    void dog.play('IdleSnooze', { idle: true, loop: true, at: 2 });
    await new Promise(requestAnimationFrame);
    const replaced = dog.play('Save', { next: true });
    const next = dog.play('Print', { next: true });
    heard.push(await replaced, await next);

    const question = dog.ask('Which?', ['one', 'two']);
    await new Promise((done) => setTimeout(done, 60));
    dog.stop();
    heard.push(await question);
    void dog.play('Hide');
    await new Promise(requestAnimationFrame);
    await dog.play('LookUp', { interrupt: true });
    heard.push(dog.hidden);
    dog.destroy();
    return heard;
  });
  // The unknown pose gives false and no onend. Save gives false because Print took its place,
  // while the snooze still ends as completed. A stopped question answers null, and an interrupted
  // Hide leaves him visible.
  expect(results).toEqual([
    'LookUp true',
    'LookDown true',
    true,
    false,
    true,
    'IdleSnooze true',
    'Print true',
    false,
    true,
    null,
    'Hide false',
    'LookUp true',
    false,
  ]);
});
