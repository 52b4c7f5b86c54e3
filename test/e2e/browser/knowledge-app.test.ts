/*
 * Checks that two knowledge windows keep separate bases and documents, and that unsaved typing
 * survives a reload. One entry is made in each of two bases; the edit to Lisbon is saved, the edit
 * to Porto is not, and after the reload both are opened in turn.
 */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { noteText, saveByKey } from '../../support/browser/knowledge-app.ts';
import { loadShell, openShell, withOs } from '../../support/browser/shell.ts';

async function write(window: Locator, text: string): Promise<void> {
  const page = window.page();
  // The click puts the focus into the note, so that Control+a selects its text and not the page.
  await noteText(window).locator('p').first().click();
  await page.keyboard.press('Control+a');
  await page.keyboard.type(text);
}

test('each window keeps its own base and document, and unsaved text is back after a reload', async () => {
  const { page, openApp } = await openShell();
  const main = await openApp('knowledge');
  const [lisbon, porto] = await withOs(main, async (os) => {
    const invoke = async <Data>(call: object) => (await os.invoke<Data>('knowledge', { ...call })).data as Data;
    const { kbs } = await invoke<{ kbs: { id: string }[] }>({ action: 'list', target: 'kb' });
    const other = await invoke<{ kb: { id: string } }>({ action: 'create', target: 'kb', title: 'The north' });
    const create = async (kb = '', title = '') => {
      const call = { action: 'create', target: 'entry', kb, title, content: `About ${title}.` };
      return { kb, id: (await invoke<{ entry: { id: string } }>(call)).entry.id };
    };
    return [await create(kbs[0]?.id, 'Lisbon'), await create(other.kb.id, 'Porto')] as const;
  });

  const first = await openApp('knowledge', lisbon);
  // Opening an entry reuses the window that is there; the second window below needs forceNew.
  expect(await first.getAttribute('data-win-id')).toBe(await main.getAttribute('data-win-id'));
  await expect.poll(() => noteText(first).innerText()).toContain('About Lisbon.');
  await write(first, 'The river is the Tagus.');
  await saveByKey(first);
  const second = await openApp('knowledge', { ...porto, forceNew: true });
  await write(second, 'The river is the Douro.');
  // The reload must come while the text is still unsaved, which this mark confirms.
  await second.getByText('Not saved').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await loadShell(page);
  const after = await openApp('knowledge', porto);
  await expect.poll(() => noteText(after).innerText()).toContain('The river is the Douro.');
  await openApp('knowledge', lisbon);
  // One window now serves both documents, so going to Lisbon first asks about Porto. Lisbon's text
  // appears after the answer.
  await page.getByRole('dialog').getByText('Save the changes to “Porto”?').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Save', exact: true }).click();
  await expect.poll(() => noteText(after).innerText()).toContain('The river is the Tagus.');
});
