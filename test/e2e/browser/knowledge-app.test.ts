import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { loadShell, openShell, withOs } from '../../support/browser/shell.ts';

test('each window edits its own document, and unsaved text is back after a reload', async () => {
  const { page, openApp } = await openShell();
  const main = await openApp('knowledge');
  const { kb, lisbon, porto } = await withOs(main, async (os) => {
    const listed = await os.invoke<{ kbs: { id: string }[] }>('knowledge', { action: 'list', target: 'kb' });
    const kb = listed.data?.kbs[0]?.id ?? '';
    const create = async (title: string) => {
      const call = { action: 'create', target: 'entry', kb, title, content: `About ${title}.` };
      const { data } = await os.invoke<{ entry: { id: string } }>('knowledge', call);
      return data?.entry.id ?? '';
    };
    return { kb, lisbon: await create('Lisbon'), porto: await create('Porto') };
  });

  const first = await openApp('knowledge', { kb, id: lisbon });
  expect(await first.getAttribute('data-win-id')).toBe(await main.getAttribute('data-win-id'));
  const second = await openApp('knowledge', { kb, id: porto, forceNew: true });
  const [inFirst, inSecond] = [first, second].map((window) => window.getByRole('textbox', { name: 'Text' }));
  await expect.poll(() => inFirst?.inputValue()).toBe('About Lisbon.');
  await inSecond?.fill('The river is the Douro.');
  await inFirst?.fill('The river is the Tagus.');
  await inFirst?.press('Control+s');
  await first.getByText('Saved', { exact: true }).waitFor();
  await second.getByText('Not saved').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await loadShell(page);
  const after = await openApp('knowledge', { kb, id: porto });
  const text = after.getByRole('textbox', { name: 'Text' });
  await expect.poll(() => text.inputValue()).toBe('The river is the Douro.');
  await after.getByRole('button', { name: 'Lisbon' }).click();
  await expect.poll(() => text.inputValue()).toBe('The river is the Tagus.');
});
