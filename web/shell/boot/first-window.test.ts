// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { store } from '../../core/store.ts';
import { bootAppResolve } from './boot-gate.ts';
import { migrateOnboardingMark, openFirstWindow } from './first-window.ts';

const opened = () => store.windows.map((win) => win.appId);

// A mark left in `localStorage` by one test would make the next open the chat where it expects the
// tour.
beforeEach(() => {
  freshCore();
  localStorage.clear();
});

test.each([
  ['notes', 'notes'],
  ['clock', 'mivo.clock'],
  ['mivo.notes', ''],
  ['off', ''],
])('a link to "%s" opens "%s"', (id, app) => {
  // The disabled `off` is found before `mivo.off` and hides it, so that link opens nothing.
  // `mivo.notes` already has the prefix and gets no second lookup.
  const apps = [
    listedApp('notes'),
    listedApp('mivo.clock'),
    listedApp('off', { enabled: false }),
    listedApp('mivo.off'),
  ];
  expect(bootAppResolve(id, apps)).toBe(app);
});

test('a first start waits for set-up and the app list, and shows the tour once', () => {
  store.needsSetup = true;
  expect(openFirstWindow()).toBe(false);
  store.needsSetup = false;
  // With the list still empty the tour app cannot be found, so the decision is put off.
  expect(openFirstWindow()).toBe(false);

  store.apps = [listedApp('ostrel-demo-app')];
  expect([openFirstWindow(), opened()]).toEqual([true, ['ostrel-demo-app']]);
  // An open window would end the decision early, before the mark left by the tour could lead to
  // the chat.
  store.windows = [];
  expect([openFirstWindow(), opened()]).toEqual([true, ['chat']]);
});

test('a user of an earlier version gets the chat, even without an app list', () => {
  localStorage.setItem('ostrel.os.onboarded', 'true');
  migrateOnboardingMark();
  expect([openFirstWindow(), opened()]).toEqual([true, ['chat']]);
});
