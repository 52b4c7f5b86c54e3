// @vitest-environment happy-dom

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { effectScope, nextTick, reactive } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { WindowOptions } from '../../../web/core/records/window.ts';
import { createDrafts } from './drafts.ts';
import { createComposerFields } from './fields.ts';
import { createStoredDraft } from './stored-draft.ts';

/**
 * It isn't reset between tests, so no two windows share an id, and `takePlace` tells a window from
 * the others by its id.
 */
let windowCount = 0;
const stored = new Map<string, string>();
/**
 * Reactive, because the stored draft watches `voice` to notice a dictation that begins, goes on or
 * ends.
 */
const store = reactive({
  voice: null as { text: string; partial: string } | null,
  voiceClose: '',
  windows: [] as { id: number; options: WindowOptions }[],
});

beforeEach(() => {
  vi.useFakeTimers();
  stored.clear();
  Object.assign(store, { voice: null, windows: [] });
  // Vitest runs the returned function after each test.
  return () => vi.useRealTimers();
});

/** The composer of a window on that session, or on a new one. */
function openComposer(sid = '') {
  const win = reactive({ id: ++windowCount, options: {} });
  store.windows.push(win);
  // Empty text removes the entry, so an emptied draft shows up in `drafts()` as a missing key, not
  // as ''.
  const write = (id: string, text: string) => (text ? stored.set(id, text) : stored.delete(id));
  const composerDraft = { write, read: (id: string) => stored.get(id) ?? '' };
  const os = { state: store, composerDraft, voice: { targets: () => true }, pick: { reveal: () => {} } };
  const shell = { win, os } as unknown as Shell;
  const state = reactive({ sid, readonly: false, isNew: !sid });
  const fields = createComposerFields(shell);
  // Outside a component the watchers need a scope of their own. Stopping it runs `leaveDraft`,
  // just as closing a window would.
  const scope = effectScope();
  const draft = scope.run(() => createStoredDraft(shell, state, fields, () => state.isNew));
  // The watchers exist by now, but this text equals the draft they already know, so filling it in
  // schedules no write.
  fields.content.input = draft?.readChatDraft() ?? '';
  const remembered = draft && createDrafts(fields, draft);
  onTestFinished(() => scope.stop());

  return {
    state,
    draft,
    content: fields.content,
    close() {
      // The window leaves the list before its scope stops, so its new-chat draft no longer counts
      // as taken when the next window looks for one.
      store.windows.splice(store.windows.indexOf(win), 1);
      scope.stop();
    },
    // The whole storage, with what every window of the test has written.
    drafts: () => Object.fromEntries(stored),
    goTo: (next: string) => remembered?.across(() => void (state.sid = next)),
    async dictate(words: string) {
      // The empty voice has to reach the watcher first, because that is when the text from before
      // the dictation is recorded. Without the wait, `words` would already be part of it.
      Object.assign(store, { voice: { text: '', partial: '' }, voiceClose: 'open' });
      await nextTick();
      store.voice = { text: '', partial: words };
      fields.content.input += words;
      // The write is scheduled by a watcher that has not run yet, so the synchronous variant would
      // find no timer.
      await vi.runAllTimersAsync();
    },
    async endDictation(voiceClose: 'commit' | 'drop') {
      Object.assign(store, { voice: null, voiceClose });
      await nextTick();
    },
  };
}

test('the draft of a new chat stays one until something has been said, and is written when the page hides', () => {
  const { state, content, drafts } = openComposer();
  content.input = 'abc';
  window.dispatchEvent(new Event('pagehide'));
  // A session id alone does not move the draft: `isNew` still holds, so it stays under 'chat-new'.
  state.sid = 's1';
  expect(drafts()).toEqual({ 'chat-new': 'abc' });

  // Emptying is written at once, without the timer, which removes 'chat-new' before the chat gets
  // its own key.
  content.input = '';
  state.isNew = false;
  expect(drafts()).toEqual({});
  content.input = 'And then';
  vi.runAllTimers();
  expect(drafts()).toEqual({ 'chat:s1': 'And then' });
});

test('each new chat has a draft of its own, and what a closed window has left goes to the next', () => {
  const [one, two] = [openComposer(), openComposer()];
  one.content.input = 'One';
  two.content.input = 'Two';
  // No timer has run, so both texts reach the storage only through the disposal.
  one.close();
  two.close();
  const old = openComposer('s1');
  expect(old.content.input).toBe('');
  // All three stay open, so each has to take a different draft, and nothing is left for the third.
  expect([openComposer(), openComposer(), openComposer()].map(({ content }) => content.input)).toEqual([
    'One',
    'Two',
    '',
  ]);

  // The server had nothing of the session that the window was restored with.
  const third = openComposer();
  third.content.input = 'Three';
  third.close();
  // The composer is empty, so the window goes on with a draft left behind, and its text is copied
  // in. With text of its own it would begin a new one.
  old.state.isNew = true;
  expect(old.content.input).toBe('Three');
});

test('a cancelled dictation is left out of the draft, and what is typed afterwards is stored again', async () => {
  const { content, drafts, dictate, endDictation, close } = openComposer('s1');
  content.input = 'Hello';
  await dictate(' there');
  expect(drafts()).toEqual({ 'chat:s1': 'Hello there' });

  // 'Hello there' is still in the composer here; only the stored text goes back to the 'Hello'
  // from before the dictation.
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
  // While muted, neither the emptied composer nor the new session id causes a write, and the
  // dictation keeps pointing at 's1'.
  draft?.mutedDuring(() => {
    content.input = '';
    state.sid = 's2';
  });
  content.input = 'Typed';
  // No timer has run since 'Typed'. Ending a dictation that belongs to another session first
  // flushes the pending draft of 's2', then stores 'Spoken' under 's1'.
  await endDictation('commit');
  expect(drafts()).toEqual({ 'chat:s1': 'Spoken', 'chat:s2': 'Typed' });
});

test.each(['Half a thought, and the other half', ''])(
  'a window that comes back to a chat has %j from another window',
  (text) => {
    const one = openComposer('s1');
    one.content.input = 'Half a thought';
    one.goTo('s2');
    const two = openComposer('s1');
    expect(two.content.input).toBe('Half a thought');
    two.content.input = text;
    two.goTo('s3');
    one.goTo('s1');
    expect(one.content.input).toBe(text);
    // Leaving once more shows that the older 'Half a thought' is not written back over what the
    // other window left.
    one.goTo('s2');
    expect(one.drafts()).toEqual(text ? { 'chat:s1': text } : {});
  },
);

test('a window that leaves a chat without having written there keeps the draft of another', () => {
  const [one, two] = [openComposer('s1'), openComposer('s1')];
  two.content.input = 'A long thought';
  vi.runAllTimers();
  // `one` is still empty, and an empty composer is not stored on leaving, since that would erase
  // the text of `two`.
  one.goTo('s2');
  expect(one.drafts()).toEqual({ 'chat:s1': 'A long thought' });
  one.goTo('s1');
  expect(one.content.input).toBe('A long thought');
});

test.each(['Half a thought, and the other half', ''])(
  'a window that only showed a draft leaves it as another has it, which is %j',
  (text) => {
    stored.set('chat:s1', 'Half a thought');
    const [one, two, three] = [openComposer('s1'), openComposer('s1'), openComposer('s1')];
    one.goTo('s2');
    one.goTo('s1');
    three.content.input = text;
    vi.runAllTimers();
    // The text of `two` is still what it read on opening, so closing writes nothing, even though
    // the storage has moved on.
    two.close();
    one.goTo('s2');
    expect(one.drafts()).toEqual(text ? { 'chat:s1': text } : {});
    one.goTo('s1');
    expect(one.content.input).toBe(text);
  },
);

test.each(['stays', 'comes back'])('a window that has stored its draft and %s leaves what another one adds', (road) => {
  const one = openComposer('s1');
  one.content.input = 'A long';
  vi.runAllTimers();
  if (road === 'comes back') {
    one.goTo('s2');
    one.goTo('s1');
  }
  const two = openComposer('s1');
  two.content.input = 'A long thought';
  vi.runAllTimers();
  // `one` still shows 'A long', which is what it last stored or read, so it has nothing of its own
  // to save over the longer text.
  one.goTo('s2');
  expect(one.drafts()).toEqual({ 'chat:s1': 'A long thought' });
  one.goTo('s1');
  expect(one.content.input).toBe('A long thought');
});
