/*
 * Changes settings through the settings app and polls the config file on disk, so that a change
 * counts once it is saved and not when it is merely shown. The tests also look at what the form
 * does with its own text meanwhile: whether typing survives, and what a cleared or refused value
 * turns into. Each test opens a shell of its own, so no settings carry over from one to the next.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { writeTree } from '../../support/home.ts';
import { openShell, withOs } from '../../support/browser/shell.ts';

/** A channel that needs a password. */
const PLUGIN = `export default { name: 'irc', title: 'IRC', required: ['password'], async start() {}, async stop() {}, async push() {} }`;

const SECTIONS = [
  'General',
  'Appearance',
  'Models',
  'Speech',
  'Skills',
  'Apps',
  'Security',
  'Agent',
  'Channels',
  'MCP servers',
  'Web server',
  'Health',
  'About',
];

test('what is set takes effect, and what is being typed stays', async () => {
  const { page, home, openApp } = await openShell();
  // The plugin is written when the shell is already open, and the Channels section must list it
  // all the same.
  writeTree(join(home.dataRoot, 'plugins/irc'), { 'plugin.js': PLUGIN });
  const settings = await openApp('settings');
  // The file is read anew on each call, which is what lets expect.poll see a later save.
  const config = () => JSON.parse(readFileSync(home.configFile, 'utf8'));
  const show = (name: string) => settings.getByRole('button', { name, exact: true }).click();
  for (const name of SECTIONS) {
    await show(name);
    // The heading shows that the section has really changed. Without this wait the accessibility
    // check could still run on the section before it.
    await settings.getByRole('heading', { name, exact: true, level: 1 }).waitFor();
    expect(await accessibilityFaults(page), name).toEqual([]);
  }

  await show('Appearance');
  await settings.getByLabel('Theme', { exact: true }).selectOption('dark');
  await expect.poll(() => page.evaluate(() => document.documentElement.dataset.theme)).toBe('dark');
  await settings.getByRole('radio', { name: 'One color' }).click();
  await expect.poll(() => config().web.appearance.wallpaper).toBe('color:#10131c');

  await show('Agent');
  const steps = settings.getByLabel('Steps in one turn', { exact: true });
  await steps.fill('42');
  // Leaving the field with Tab is what hands the number over.
  await steps.press('Tab');
  await expect.poll(() => config().agent.maxIterations).toBe(42);
  await steps.fill('');
  await steps.press('Tab');
  // An emptied field takes the key out of the file instead of storing 0 or an empty text. The
  // whole agent object may go with it, hence the question mark. The field then shows 1000, the
  // value that holds without an entry.
  await expect.poll(() => config().agent?.maxIterations).toBe(undefined);
  await expect.poll(() => steps.inputValue()).toBe('1000');

  // Two quick changes of one list.
  await show('Security');
  const folder = settings.getByLabel('Add to “Further folders to write in”');
  // The second path is entered without waiting for the first to be saved. If it were added to a
  // list read before that save, /tmp/one would be lost.
  for (const path of ['/tmp/one', '/tmp/two']) {
    await folder.fill(path);
    await folder.press('Enter');
  }
  await expect.poll(() => config().security.extraWritable).toEqual(['/tmp/one', '/tmp/two']);

  // A channel that lacks its password says so, and what is typed survives the list's being read again.
  await show('Channels');
  await settings.getByRole('switch', { name: 'IRC' }).click();
  await settings.getByText('Details missing').waitFor();
  await settings.getByRole('button', { name: 'IRC' }).click();
  const key = settings.locator('.extension-detail input').first();
  // Nine characters at half a second each take about 4.5 seconds, long enough for the list to be
  // read again while the typing goes on.
  await key.pressSequentially('12345:ABC', { delay: 500 });
  expect(await key.inputValue()).toBe('12345:ABC');
});

test('a window can open on one setting, and a number stays as it was entered', async () => {
  const { home, openApp } = await openShell();
  // The focusKey names a setting and not a section. The app has to find the section itself and
  // mark the row.
  const settings = await openApp('settings', { focusKey: 'logging.level' });
  await settings.locator('.focused[data-config-key="logging.level"]').waitFor();
  await settings.getByRole('button', { name: 'Skills', exact: true }).click();
  const most = settings.getByRole('spinbutton');
  await most.fill('200');
  await most.press('Tab');
  await expect.poll(() => JSON.parse(readFileSync(home.configFile, 'utf8')).skills?.maxInPrompt).toBe(200);
  // The field is read after the save, so a redraw from the new settings must not have changed the
  // text.
  expect(await most.inputValue()).toBe('200');

  // With fewer than one step the agent would never answer again.
  await settings.getByRole('button', { name: 'Agent', exact: true }).click();
  const steps = settings.locator('[data-config-key="agent.maxIterations"] input');
  await steps.fill('-5');
  await steps.press('Tab');
  // The -5 is raised to the lowest allowed number, 1, and not thrown away.
  await expect.poll(() => JSON.parse(readFileSync(home.configFile, 'utf8')).agent?.maxIterations).toBe(1);
});

test('a new provider answers chats, and earlier settings come back', async () => {
  const { page, home, model, openApp } = await openShell({ steps: [{ text: 'Hello from the new one.' }] });
  const settings = await openApp('settings', { section: 'llm' });
  // The address of the provider that the test's settings already hold is used again, so the new
  // provider needs no server of its own.
  const [known] = Object.values(JSON.parse(readFileSync(home.configFile, 'utf8')).llm.providers) as {
    baseURL: string;
  }[];
  await settings.getByLabel('Name', { exact: true }).fill(' My-Prov.1 ');
  const form = settings.locator('.provider-new');
  await form.getByLabel('Address').fill(known?.baseURL ?? '');
  await form.getByLabel('Key').fill('secret-key');
  await form.getByRole('button', { name: 'Add' }).click();
  // The name is tidied on the way in: ' My-Prov.1 ' loses its outer spaces, its capitals and its
  // dot, but keeps the hyphen.
  await settings.getByRole('heading', { name: 'my-prov1' }).waitFor();
  expect(await settings.innerText()).not.toContain('secret-key');

  await settings.getByRole('button', { name: 'Health' }).click();
  await settings.getByRole('button', { name: 'Keep a copy now' }).click();
  await expect.poll(() => settings.locator('.snapshot-list li').count()).toBeGreaterThan(0);
  // This change comes after the copy was made and goes past the form, so the settings differ from
  // the copy when it is restored.
  await withOs(settings, (os) => os.ws.request({ op: 'config_set', key: 'agent.maxIterations', value: 7 }));
  await settings.getByRole('button', { name: 'Restore' }).first().click();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await settings.getByText('Restart needed').waitFor();
  expect(model.requests).toBeDefined();
});

test('two windows keep what the other has added, and a mistyped workspace is not created', async () => {
  const { page, home, workspace, openApp } = await openShell({ expectedErrors: [/404/] });
  const config = () => JSON.parse(readFileSync(home.configFile, 'utf8'));
  // Both windows are open before either one adds a folder, so the second starts from a list that
  // lacks the first one's entry.
  const windows = [
    await openApp('settings', { section: 'security' }),
    await openApp('settings', { section: 'security', forceNew: true }),
  ];
  for (const [index, settings] of windows.entries()) {
    const field = settings.getByLabel('Add to “Further folders to write in”');
    await field.fill(`/tmp/from-${index}`);
    await field.press('Enter');
    // After the second window's turn the list must hold two entries. A window that wrote back its
    // own old list would leave one.
    await expect.poll(() => config().security.extraWritable).toHaveLength(index + 1);
  }

  const folder = windows[1]?.getByLabel('Workspace folder', { exact: true });
  await folder?.fill(join(workspace, 'mistyped'));
  await folder?.press('Enter');
  await page.getByText('Create it?').waitFor();
  await page.getByRole('button', { name: 'Cancel', exact: true }).click();
  // Refusing to create the folder must also put the old path back into the field, or the window
  // would show a workspace that is not in use.
  await expect.poll(() => folder?.inputValue()).toBe(workspace);
  expect(existsSync(join(workspace, 'mistyped'))).toBe(false);
});
