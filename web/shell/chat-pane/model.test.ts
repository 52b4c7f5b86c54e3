// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { nextTick, reactive } from 'vue';
import { freshCore, listedApp } from '../../../test/support/browser/shell-core.ts';
import { store } from '../../core/store.ts';
import { createWindowRecord } from '../../core/windows/create.ts';
import { usePaneCompose } from './compose.ts';
import { usePaneModel } from './model.ts';
import { usePaneTabs } from './tabs.ts';

/**
 * Sets up a knowledge window whose default model, p/unlisted, is missing from the list of models,
 * so the select has to add it. The record is reactive because the tests later set kbId and expect
 * the tabs to follow.
 */
function knowledgeWindow() {
  const core = freshCore();
  Object.assign(store, { apps: [listedApp('knowledge')], models: ['p/a', 'p/b'], defaultModel: 'p/unlisted' });
  const win = reactive(Object.assign(createWindowRecord('knowledge', {}), { kbSendAsk() {} }));
  const compose = usePaneCompose(win);
  const tabs = usePaneTabs(win, compose, () => {});
  usePaneModel(win, tabs);
  return { ...core, win, compose, tabs };
}

test('a model is remembered until the session exists, and asked of the server from then on', async () => {
  const { win, tabs, sent, replyToLast } = knowledgeWindow();
  expect(win.subSelect?.options).toEqual(['p/unlisted', 'p/a', 'p/b']);
  await win.subSelect?.onChange?.('p/a');
  await nextTick();
  // Without a session id the choice stays on the tab as wantedModel, so the list of sent requests
  // is still empty.
  expect([win.subSelect?.value, sent]).toEqual(['p/a', []]);

  const { session } = tabs.ensurePickChat();
  session.sid = 's1';
  session.state.model = 'p/a';
  // The request goes out before onChange first waits, so replyToLast finds it. Awaiting onChange
  // by itself would hang, as nothing would answer.
  await Promise.all([win.subSelect?.onChange?.('p/b'), replyToLast('error', { message: 'No such model' })]);
  expect([win.subSelect?.value, store.toasts[0]?.body]).toEqual(['p/a', 'No such model']);
  await Promise.all([win.subSelect?.onChange?.('p/b'), replyToLast('model_set', { model: 'p/b' })]);
  expect(win.subSelect?.value).toBe('p/b');
});

test('each knowledge base has its own tabs, and words go along to a new one without their chips', async () => {
  const { win, compose, tabs } = knowledgeWindow();
  win.kbId = 'first';
  tabs.ensurePickChat();
  tabs.addTab();
  compose.writePickCompose({ draft: 'When?<@quote:Quoted|Quoted>', context: [{ text: 'Quoted' }] });
  async function shownFor(kbId: string) {
    win.kbId = kbId;
    // The watcher that binds the other base's tab runs only after this tick.
    await nextTick();
    return [tabs.tabs.value.length, compose.live.value.draft, compose.pickPins.value.length];
  }
  expect(await shownFor('second')).toEqual([1, 'When?', 0]);
  // The first base has its primary tab and the added one, and gets back the draft with its chip.
  expect(await shownFor('first')).toEqual([2, 'When?<@quote:Quoted|Quoted>', 1]);
});
