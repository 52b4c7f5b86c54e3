/*
 * Takes a shell and a market on the loopback interface through both directions of trade. First an
 * app is searched for, installed and launched from the market's window, then an app that is
 * already in the shell is submitted through the form, which must first reject incomplete input.
 * The accessibility checks run while dialogs and forms are open, so their places in the sequence
 * matter.
 */
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { openShell } from '../../support/browser/shell.ts';
import { loopbackMarket } from '../../support/market.ts';

const APP = 'export default { mount({ el }) { el.textContent = "Let us play"; } }';

test('an app of one’s own is submitted, and another is found, installed and opened', async () => {
  const market = await loopbackMarket();
  const manifest = '---\nname: chess\ntype: ostrel-app\ndescription: Chess\nversion: 1.2.0\nicon: ♟\n---\n';
  await market.stock('chess', '1.2.0', { 'SKILL.md': manifest, 'app.js': APP });
  const { page, openApp } = await openShell({
    config: market.config,
    apps: { 'note-pad': { code: APP, manifest: 'title: 小记\nversion: 1.0.0\nicon: 🌵\ncategory: tools' } },
  });
  const mivo = await openApp('mivo');
  await mivo.getByRole('searchbox').fill('keeps');
  await mivo.getByRole('button', { name: /Notes/ }).click();
  await mivo.getByRole('button', { name: 'Install' }).click();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.locator('.sys-dialog-mask').getByRole('button', { name: 'OK' }).click();
  await mivo.getByRole('button', { name: 'Launch' }).click();
  await page.getByText('Let us play').waitFor();

  await page.evaluate(() => shell.openWindow('mivo', { submit: 'note-pad' }));
  const form = page.getByRole('dialog', { name: 'Submit to Mivo Warehouse' });
  // The title in the manifest is Chinese, so the suggested English name is expected to follow the
  // id: note-pad becomes Note Pad.
  expect(await form.getByLabel('English name').inputValue()).toBe('Note Pad');
  await form.getByRole('button', { name: 'Check & preflight' }).click();
  await form.getByText('Changelog is required').waitFor();
  await form.getByLabel(/^Changelog/).fill('The first version');
  const shot = { name: 'one.png', mimeType: 'image/png', buffer: Buffer.alloc(9000, 7) };
  // Both files have the same bytes and differ in name and type alone, so the refusal of the second
  // rests on these.
  await form
    .getByLabel('Add screenshots')
    .setInputFiles([shot, { ...shot, name: 'x.pdf', mimeType: 'application/pdf' }]);
  await page.getByText('"x.pdf" is not an image').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await form.getByRole('button', { name: 'Check & preflight' }).click();
  // The form says so only for a moment before it goes.
  const submitted = form.getByText('Submitted — now in review').waitFor();
  // The wait has begun before the click, so a short-lived message cannot be missed.
  await Promise.all([submitted, form.getByRole('button', { name: 'Submit', exact: true }).click()]);
  expect(market.releases.get('note-pad')?.version).toBe('1.0.0');
  await form.waitFor({ state: 'detached' });
  await mivo.getByRole('heading', { name: '小记' }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
});
