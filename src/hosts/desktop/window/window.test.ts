/*
 * Checks the permission dialog and the address rules of the window without starting a browser. A
 * fake window records the scripts it is given and lets a test play the page leaving, so the real
 * dialog code runs against it from question to decision. The texts of the dialog and the two
 * address checks are pure functions, and are compared with tables of expected results.
 */
import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import type { PermRequest } from '../../../common/protocol/payloads/invoke.ts';
import { createI18n, tEnglish as t } from '../../../platform/foundation/i18n/i18n.ts';
import type { AppWindow } from './app-window.ts';
import { isAtHome, isExternalTarget } from './navigation.ts';
import { type PermissionPayload, permissionDialogData, showPermissionDialog } from './permission-dialog.ts';

/** A window whose page answers a question with `answer`, or leaves it open. */
function windowThat(answer?: () => Promise<unknown>) {
  const page = new EventEmitter();
  const scripts: string[] = [];
  const parent = {
    run(script: string) {
      scripts.push(script);
      // The call that takes a question down passes null as its data, so its script ends in `null)`
      // and settles at once. Without `answer` the question itself never settles, which leaves the
      // page or the signal to end it.
      return script.endsWith('null)') ? Promise.resolve('deny') : (answer?.() ?? new Promise(() => {}));
    },
    onPageLeft(listener: () => void) {
      page.on('left', listener);
      return () => void page.off('left', listener);
    },
  } as unknown as AppWindow;
  const ask = (payload: PermissionPayload) => showPermissionDialog({ parent, payload, t });
  return { page, scripts, ask };
}

// "always" counts for an allowlist question alone, so the same answer to a confirm question
// becomes "deny". Undefined is what the optional call in the script yields on a page that has no
// dialog function.
test.each<[PermRequest['kind'], () => Promise<unknown>, string]>([
  ['allowlist', async () => 'always', 'always'],
  ['allowlist', async () => 'once', 'once'],
  ['access', async () => 'once', 'once'],
  ['confirm', async () => 'always', 'deny'],
  ['confirm', async () => 'cancel', 'deny'],
  ['confirm', async () => undefined, 'deny'],
  ['confirm', () => Promise.reject(new Error('navigated')), 'deny'],
])('for %s the answer of %s means "%s"', async (kind, answer, decision) => {
  const { ask, page } = windowThat(answer);
  // A count of 0 proves that the dialog took its listener off the page again, also after a
  // rejected script.
  expect([await ask({ kind }), page.listenerCount('left')]).toEqual([decision, 0]);
});

test('a question ends with the page or with the patience of the server, and leaves the screen', async () => {
  const { ask, page, scripts } = windowThat();
  const asked = ask({ kind: 'confirm' });
  // No wait is needed before this, because the dialog registers its listener before its first
  // await.
  page.emit('left');
  expect(await asked).toBe('deny');

  const server = new AbortController();
  const again = ask({ kind: 'confirm', signal: server.signal });
  server.abort();
  expect(await again).toBe('deny');
  // Two questions give two scripts each: the question, then its removal.
  expect(scripts.map((script) => script.endsWith('null)'))).toEqual([false, true, false, true]);
  // A signal that has already aborted is answered before any script is sent, so the count stays at
  // 4.
  expect(await ask({ kind: 'confirm', signal: server.signal })).toBe('deny');
  expect(scripts).toHaveLength(4);
});

test.each<[PermRequest, object]>([
  [
    { kind: 'allowlist', app: 'Notes', name: 'exec', args: '{"a":"</script>"}' },
    {
      description: 'App: Notes\nTool: exec',
      fields: [{ text: 'It would be called with: {"a":"</script>"}' }],
      always: 'Always Allow',
    },
  ],
  [
    { kind: 'confirm', app: 'Notes', name: 'exec', text: 'rm x' },
    { description: 'App: Notes\nrm x', always: '' },
  ],
  [
    { kind: 'confirm', sid: 's' },
    { description: t('web.nativeActionSummary'), fields: [] },
  ],
  [{ kind: 'config', name: 'security.workspaceRoot', text: 'From a to b' }, { description: 'From a to b' }],
  [
    { kind: 'access', workspace: '/w', args: 'ignored' },
    { description: t('web.nativeAccessSummary'), fields: [], allow: 'Allow for This Chat', alwaysHint: '' },
  ],
])('%j is put as %j', (request, shown) => {
  expect(permissionDialogData(request, t)).toMatchObject(shown);
  expect(permissionDialogData(request, createI18n('zh-CN').t).deny).toBe('拒绝');
});

test('only the shell itself is at home in the window, and only other sites are somewhere else', () => {
  const home = 'http://127.0.0.1:6000';
  const targets = [
    `${home}/?x=1#y`,
    `${home}/raw/a`,
    'http://127.0.0.1:6001/',
    'https://a.test/',
    'mailto:a@b.test',
    '/',
  ];
  // `/raw/a` has the right origin but not the path `/`, so it is neither at home nor external. A
  // bare `/` doesn't parse without a base, and both checks give false.
  expect(targets.map((target) => isAtHome(target, home))).toEqual([true, false, false, false, false, false]);
  expect(targets.map((target) => isExternalTarget(target, home))).toEqual([false, false, true, true, false, false]);
});
