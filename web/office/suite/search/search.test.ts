/*
 * Tests the word functions directly, then the whole way from the search field to a command that
 * has run, in a browser page. The second test is one sequence whose steps build on each other.
 */
import { expect, test } from 'vitest';
import { openSmallApp } from '../../../../test/support/browser/office-page.ts';
import { searchWords, withinOneEdit } from './words.ts';

test('words are split at signs and at capitals, and may have one slip', () => {
  expect(searchWords('AutoSum & Co.')).toEqual(['autosum', '&', 'co', 'auto', 'sum']);
  const near = [
    ['pciture', 'picture'],
    ['pictures', 'picture'],
    ['picure', 'picture'],
    ['pixture', 'picture'],
  ] as const;
  // Both directions are tried, as a letter too many and one too few take different branches.
  for (const [a, b] of near) expect([withinOneEdit(a, b), withinOneEdit(b, a)]).toEqual([true, true]);
  // A swap and an extra letter are two slips.
  expect(withinOneEdit('pcitures', 'picture')).toBe(false);
});

test('a command is found by its words, a slip and what else people call it, run, and remembered', async () => {
  const { page } = await openSmallApp('new&lang=en&look=classic');
  const found = (query: string) =>
    page.evaluate((words) => L.ui.searchCommands(words).map(({ label, where }) => `${label} (${where})`), query);
  expect(await found('bold')).toEqual(['Bold (Format)']);
  expect(await found('pianter')).toEqual(['Painter (Main toolbar)']);
  // Bold is not found: old is no beginning of it, and three letters are too few for a slip.
  expect(await found('old')).toEqual(['Old one (File ▸ Recent)']);
  // The synonym is the whole phrase format painter, and Painter alone doesn't contain it.
  expect(await found('brush')).toEqual([]);

  await page.keyboard.press('Alt+q');
  await page.keyboard.type('of');
  // A command that can't be run is shown, and does nothing.
  await page.locator('.cs-pop .dis', { hasText: 'Off' }).waitFor();
  await page.keyboard.press('Enter');
  // With text in the field, Escape clears it but keeps the focus, so the typing below still lands
  // there.
  await page.keyboard.press('Escape');
  await page.keyboard.type('bold');
  // What an input method still composes runs nothing, whatever key ends it.
  const session = await page.context().newCDPSession(page);
  // Key code 229 marks a key that an input method is handling.
  await session.send('Input.dispatchKeyEvent', {
    type: 'keyDown',
    key: 'Enter',
    code: 'Enter',
    windowsVirtualKeyCode: 229,
  });
  expect(await page.locator('.cs-pop').count()).toBe(1);
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('.toolbar [data-cmd=bold]').getAttribute('aria-pressed')).toBe('true');
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('text');
  // Bold is listed here because it was run above.
  await page.keyboard.press('Alt+q');
  await page.locator('.cs-pop', { hasText: 'Recently used' }).getByText('Bold').waitFor();
});
