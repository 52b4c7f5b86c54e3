/*
 * Opens a real shell that holds one small app and clicks the toggle of its chat pane. The same
 * locators can be had for any other window, since they are all scoped to the window passed in.
 */
import type { Locator } from 'playwright-core';
import { openShell, type ShellSetup } from './shell.ts';

const NOTES = {
  manifest: 'title: Notes\npick-chat: true\nwindow: 1100x760',
  code: `export default { mount({ el }) {
    el.innerHTML = '<main style="height: 100%; padding: 24px"><h1>Notes</h1><p>Buy oat milk.</p></main>';
    el.ondrop = () => (el.querySelector('p').textContent = 'Dropped on the app');
  } };`,
};

/** The parts of a window's chat pane. */
export function paneOf(window: Locator) {
  const pane = window.locator('.win-pick-chat');
  const input = pane.getByRole('textbox', { name: /^(Message|消息)$/ });
  async function send(text: string): Promise<void> {
    await input.pressSequentially(text);
    await input.press('Enter');
  }
  return { window, pane, input, send, toggle: window.locator('.t-tool[aria-pressed]') };
}

/** The real shell with a small app whose chat pane is open. */
export async function openChatPane(setup: ShellSetup = {}) {
  // The order of the spreads matters: `apps` comes after `...setup`, so the app here survives a
  // setup with apps of its own, while a setup's own `notes` entry replaces it.
  const shell = await openShell({ ...setup, apps: { notes: NOTES, ...setup.apps } });
  const parts = paneOf(await shell.openApp('notes'));
  await parts.toggle.click();
  return { ...shell, ...parts };
}
