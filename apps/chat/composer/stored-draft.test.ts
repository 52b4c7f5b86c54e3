// @vitest-environment happy-dom

import { expect, onTestFinished, test, vi } from 'vitest';
import { effectScope, nextTick, reactive } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { createComposerFields } from './fields.ts';
import { createStoredDraft } from './stored-draft.ts';

function openComposer(sid: string) {
  vi.useFakeTimers();
  const stored = new Map<string, string>();
  const store = reactive({ voice: null as { text: string; partial: string } | null, voiceClose: '' });
  const write = (id: string, text: string) => (text ? stored.set(id, text) : stored.delete(id));
  const shell = { os: { state: store, composerDraft: { write }, voice: { targets: () => true } } } as unknown as Shell;
  const state = reactive({ sid, readonly: false });
  const fields = createComposerFields(shell);
  const scope = effectScope();
  const draft = scope.run(() => createStoredDraft(shell, state, fields));
  onTestFinished(() => {
    scope.stop();
    vi.useRealTimers();
  });

  return {
    state,
    draft,
    content: fields.content,
    close: () => scope.stop(),
    drafts: () => Object.fromEntries(stored),
    async dictate(words: string) {
      Object.assign(store, { voice: { text: '', partial: '' }, voiceClose: 'open' });
      await nextTick();
      store.voice = { text: '', partial: words };
      fields.content.input += words;
      await vi.runAllTimersAsync();
    },
    async endDictation(voiceClose: 'commit' | 'drop') {
      Object.assign(store, { voice: null, voiceClose });
      await nextTick();
    },
  };
}

test('a draft follows its chat to the session id, is written when the page hides, and goes with its text', () => {
  const { state, content, drafts } = openComposer('');
  content.input = 'abc';
  window.dispatchEvent(new Event('pagehide'));
  expect(drafts()).toEqual({ 'chat-new': 'abc' });

  state.sid = 's1';
  expect(drafts()).toEqual({ 'chat:s1': 'abc' });
  content.input = '';
  expect(drafts()).toEqual({});
});

test('a cancelled dictation is left out of the draft, and what is typed afterwards is stored again', async () => {
  const { content, drafts, dictate, endDictation, close } = openComposer('s1');
  content.input = 'Hello';
  await dictate(' there');
  expect(drafts()).toEqual({ 'chat:s1': 'Hello there' });

  await endDictation('drop');
  expect(drafts()).toEqual({ 'chat:s1': 'Hello' });
  content.input = 'Hello, you';
  vi.runAllTimers();
  expect(drafts()).toEqual({ 'chat:s1': 'Hello, you' });

  content.input = 'Bye';
  close();
  expect(drafts()).toEqual({ 'chat:s1': 'Bye' });
});

test('a dictation stays with the session in which it began', async () => {
  const { state, content, draft, drafts, dictate, endDictation } = openComposer('s1');
  await dictate('Spoken');
  draft?.mutedDuring(() => {
    content.input = '';
    state.sid = 's2';
  });
  content.input = 'Typed';
  await endDictation('commit');
  expect(drafts()).toEqual({ 'chat:s1': 'Spoken', 'chat:s2': 'Typed' });
});
