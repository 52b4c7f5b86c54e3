// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { freshCore } from '../../../test/support/browser/shell-core.ts';
import type { DialogAnswer } from '../../core/records/dialog.ts';
import { store } from '../../core/store.ts';
import { osAlert, osConfirm, osPrompt } from './dialogs.ts';
import { answerPermissionRequests } from './permissions.ts';
import { pickSave } from './pickers.ts';
import { closeDialog, pushDialogFront } from './queue.ts';

let core: ReturnType<typeof freshCore>;

// Once for the whole file: a call before each test would add another listener, and one request
// would then open several dialogs.
beforeAll(answerPermissionRequests);
beforeEach(() => {
  core = freshCore();
});

async function answer(shown: object, value?: DialogAnswer) {
  // A dialog may appear only after earlier promises have settled, so this polls. Matching the
  // front record before closing it ensures that the answer reaches the intended dialog.
  await expect.poll(() => store.dialogs[0]).toMatchObject(shown);
  closeDialog(value);
}

test('dialogs take turns, and one put in front covers the rest', async () => {
  // The confirm and the prompt queue up in that order, then the alert goes in at index 0. The null
  // message becomes '' and the number 7 becomes '7'.
  const answers = [osConfirm('sure?'), osPrompt(null, 7), pushDialogFront({ type: 'alert' })];
  await answer({ type: 'alert' });
  await answer({ message: 'sure?' }, true);
  await answer({ message: '', value: '7' }, 'typed');
  expect(await Promise.all(answers)).toEqual([true, 'typed', undefined]);
});

test('saving asks again, at the same place, after an objection and after declining to overwrite', async () => {
  const saved = pickSave({ validate: (path) => (path.endsWith('.md') ? '' : 'Markdown only') });
  // The objection is raised before `exists` is looked at. The next round then starts from the
  // rejected path, with its base name 'a.txt' as the suggestion.
  await answer({ startPath: '.', suggestedName: 'untitled.txt' }, { path: 'docs/a.txt', exists: false });
  await answer({ type: 'alert', message: 'Markdown only' });
  await answer({ startPath: 'docs/a.txt', suggestedName: 'a.txt' }, { path: 'docs/a.md', exists: true });
  // Declining restarts the picker in the same way, now suggesting 'a.md'; only the later yes
  // settles the outer promise.
  await answer({ type: 'confirm' }, false);
  await answer({ suggestedName: 'a.md' }, { path: 'docs/a.md', exists: true });
  await answer({ type: 'confirm' }, true);
  expect(await saved).toEqual({ path: 'docs/a.md' });
});

// Each row holds the request, a part of the dialog expected, the user's answer and the decision
// sent. A cancelled dialog answers undefined, which goes out as 'deny'.
test.each<[object, object, DialogAnswer, string]>([
  [{ kind: 'access' }, { type: 'confirm' }, true, 'once'],
  [{ kind: 'confirm', text: 'rm x' }, { permOnce: true, message: expect.stringMatching(/\nrm x$/) }, undefined, 'deny'],
  [
    { kind: 'allowlist', app: 'Notes', name: 'browser', args: '{}' },
    { permOnce: false, message: expect.stringMatching(/「Notes」.*browser.*\n\{\}$/) },
    'always',
    'always',
  ],
])('the permission request %j', async (request, shown, given, decision) => {
  await core.receive('app_perm', { id: 'p', ...request });
  await answer(shown, given);
  await expect.poll(() => core.sent).toEqual([{ op: 'app_perm', id: 'p', decision }]);
});

test('the desktop host can withdraw a request that is still waiting behind another dialog', async () => {
  void osAlert('first');
  const texts = { title: 'T', description: 'D', fields: [{ text: 'F' }], alwaysHint: '', deny: 'No', allow: 'Yes' };
  const asked = window.__ostrelDesktopPermission?.('h', { ...texts, always: '' });
  // Empty texts leave no trace: without `always` there is no such button, and the empty hint adds
  // no paragraph after 'F'.
  expect(store.dialogs[1]).toMatchObject({ message: 'D\n\nF', buttons: [{ id: 'deny' }, { id: 'once' }] });

  // Whatever runs in this page must find no way to answer for the user.
  expect(store.dialogs[1]).not.toHaveProperty('resolve');
  // The record is frozen deeply when queued, so assigning to it throws.
  expect(() => Object.assign(store.dialogs[1] ?? {}, { message: 'Harmless' })).toThrow();
  expect(() => Object.assign(window, { __ostrelDesktopPermission: () => 'once' })).toThrow();

  await window.__ostrelDesktopPermission?.('h', null);
  // The first null already took the dialog out of the queue, so this one finds nothing to settle
  // and must do no harm.
  await window.__ostrelDesktopPermission?.('h', null);
  expect(await asked).toBe('deny');
  expect(store.dialogs).toMatchObject([{ message: 'first' }]);
});
