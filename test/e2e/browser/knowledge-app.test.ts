import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { loadShell, openShell, withOs } from '../../support/browser/shell.ts';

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
  expect(await first.getAttribute('data-win-id')).toBe(await main.getAttribute('data-win-id'));
  const second = await openApp('knowledge', { ...porto, forceNew: true });
  const [inFirst, inSecond] = [first, second].map((window) => window.getByRole('textbox', { name: 'Text' }));
  await expect.poll(() => inFirst?.inputValue()).toBe('About Lisbon.');
  await inSecond?.fill('The river is the Douro.');
  await inFirst?.fill('The river is the Tagus.');
  await inFirst?.press('Control+s');
  await first.getByText('Saved', { exact: true }).waitFor();
  await second.getByText('Not saved').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await loadShell(page);
  const after = await openApp('knowledge', porto);
  const text = after.getByRole('textbox', { name: 'Text' });
  await expect.poll(() => text.inputValue()).toBe('The river is the Douro.');
  await openApp('knowledge', lisbon);
  await expect.poll(() => text.inputValue()).toBe('The river is the Tagus.');
});
