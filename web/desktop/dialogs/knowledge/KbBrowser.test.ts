// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { createApp } from 'vue';
import { freshCore } from '../../../../test/support/browser/shell-core.ts';
import { pushDialog } from '../../../services/dialogs/queue.ts';
import SysDialog from '../SysDialog.vue';

test('a destination opens where it was last, gets a new folder once, and answers with the level', async () => {
  const { sent, replyToLast } = freshCore();
  const kb = { id: 'kb', title: 'Notes' };
  // The recent place names the entry p, so the dialog first asks for that entry and only then
  // lists what is in it.
  const recent = [{ kb, parentId: 'p', label: 'Notes / Plans' }];
  const answer = pushDialog({
    type: 'kbdest',
    kbs: [kb],
    recent,
    kb: null,
    stack: [],
    rows: [],
    loading: false,
    error: '',
  });
  const app = createApp(SysDialog);
  app.mount(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => app.unmount());

  const reply = (data: object) => replyToLast('invoke_result', { ok: true, data });
  const button = (text: string) =>
    [...document.querySelectorAll('button')].find((one) => one.textContent.trim() === text);
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  // Waits for the focus to reach the input, because `press` sends its key to whatever element has
  // the focus.
  const beginFolder = async () => {
    button('New Folder')?.click();
    await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('INPUT'));
  };

  // Answers the request for p. Its ancestors and the entry itself become the levels 2026 and
  // Plans, which the crumbs show after the base's title.
  await reply({ ancestors: [{ id: 'y', title: '2026' }], entry: { id: 'p', title: 'Plans' } });
  await reply({ tree: { children: [] } });
  expect(document.querySelector('.pick-crumbs')?.textContent).toBe('Notes2026Plans');

  await beginFolder();
  // Escape has to drop the folder without a request; otherwise a second create would turn up in
  // the list below.
  press('Escape');
  await beginFolder();
  press('Enter');
  // An empty result is enough for the create, since the new row comes from listing the level
  // again.
  await reply({});
  await reply({ tree: { children: [{ id: 'n', title: 'Trips', modality: 'folder' }] } });
  // Skips the two requests of the opening. The lengths must match too, so exactly one create and
  // one list may follow.
  expect(sent.slice(2)).toMatchObject([
    { args: { action: 'create', parent: 'p', title: 'New Folder', modality: 'folder' } },
    { args: { action: 'list', parent: 'p' } },
  ]);

  // Nothing is replied after this click, so the answer must not depend on the rows of Trips having
  // arrived.
  button('Trips')?.click();
  press('Enter');
  expect(await answer).toEqual({ kb, parent: { id: 'n', title: 'Trips' } });
});
