// What verification runs in the mounted window, and what it gets hold of there.

import { markRaw } from 'vue';
import type { AssistantMessage } from './ai/ask-panel.ts';
import type { AppModule } from '../../web/shell/api/app-api.ts';
import { en } from './texts/en.ts';
import { zhCN } from './texts/zh-CN.ts';
import type { Notepad } from './window/notepad.ts';

type SelfTest = NonNullable<AppModule['selfTest']>;
type TestHandle = ReturnType<typeof testHandle>;

/** What the window record carries for the test. */
interface TestedWindow {
  __notepad?: TestHandle;
}

/**
 * Has to run before selfTest, which is given only os and reaches the handle by way of os.__win.
 */
export function exposeTestHandle(notepad: Notepad): void {
  const { os, win } = notepad.shell;
  // markRaw keeps Vue from wrapping the handle in a reactive proxy, should the window record be
  // reactive.
  Object.assign(win, { __notepad: markRaw(testHandle(notepad)) } satisfies TestedWindow);
  Object.assign(os, { __win: win });
}

function testHandle({ tabs, drafts, documents, preferences, panel }: Notepad) {
  const { active } = tabs;
  return {
    /** The window's state, with the active tab's own fields beside it. */
    state: {
      // These are getters so that a test reads the present value each time. Plain fields would
      // stay at what they were when the handle was made.
      get tabs() {
        return tabs.list.value;
      },
      get activeId() {
        return active.value.id;
      },
      get path() {
        return active.value.path;
      },
      get text() {
        return tabs.textOf(active.value);
      },
      get dirty() {
        return active.value.dirty;
      },
      get draftAt() {
        return active.value.draftAt;
      },
      get saving() {
        return documents.saving.value;
      },
      get savedFlash() {
        return documents.savedFlash.value;
      },
      get stats() {
        return tabs.stats.value;
      },
      get fontSize() {
        return preferences.fontSize.value;
      },
      get recent() {
        return preferences.recent.value;
      },
      get aiOpen() {
        return preferences.aiOpen.value;
      },
      ask: panel.ask,
    },
    get ed() {
      return tabs.editor();
    },
    setEditorText(text: string, { dirty = false } = {}): void {
      // replaceText counts as the program's own change and leaves the mark alone, so the lines
      // below set it. touch also tells the edit listeners, as typing would.
      tabs.replaceText(active.value, text);
      if (dirty) tabs.touch(active.value);
      else active.value.dirty = false;
    },
    runAiAction: panel.runAiAction,
    sendAsk: panel.sendAsk,
    applyAskMsg: panel.applyAskMsg,
    ...documents,
    ensureEditor: tabs.ensureEditor,
    flushDraft: drafts.flushDraft,
    loadDraftTabs: drafts.loadDraftTabs,
    rememberRecent: preferences.rememberRecent,
    setFontSize: preferences.setFontSize,
    fontLarger: preferences.fontLarger,
    fontSmaller: preferences.fontSmaller,
    fontReset: preferences.fontReset,
    /** Puts everything back as it is now. */
    snapshot: () => snapshot({ tabs, preferences, panel }),
  };
}

/**
 * Keeps the tabs themselves and not their texts. A case must therefore open a tab of its own
 * before it changes any text.
 */
function snapshot({ tabs, preferences, panel }: Pick<Notepad, 'tabs' | 'preferences' | 'panel'>): () => void {
  const [list, activeId] = [tabs.list.value, tabs.activeId.value];
  // The marks are copied out because the list holds the same tab objects that go on changing.
  const marks = list.map(({ dirty, draftAt }) => ({ dirty, draftAt }));
  const { fontSize, recent, aiOpen } = preferences;
  const [size, files, open] = [fontSize.value, recent.value, aiOpen.value];
  const ask = { ...panel.ask };
  return () => {
    tabs.list.value = list;
    tabs.activeId.value = activeId;
    // Replacing the list and the id doesn't move the editor, so the tab has to be shown here. The
    // marks follow after it, so that they hold whatever showing the tab does to them.
    tabs.show();
    for (const [at, tab] of list.entries()) Object.assign(tab, marks[at]);
    [fontSize.value, recent.value, aiOpen.value] = [size, files, open];
    Object.assign(panel.ask, ask);
  };
}

export const selfTest: SelfTest = async ({ os, assert, mock }) => {
  // Finds what exposeTestHandle left on the window record.
  const pad = (os as typeof os & { __win?: TestedWindow }).__win?.__notepad;
  if (!pad) throw new Error('The notepad has not been mounted');
  const { state } = pad;
  const restore = pad.snapshot();
  const { notify, pickSave } = os;
  // The cases provoke messages, such as the one for a path in use. They are silenced until the
  // end.
  os.notify = (() => {}) as unknown as typeof notify;
  const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``;
  // The text goes out both as a streamed event and as the final result, so the panel gets it
  // whichever of the two it uses.
  const answer = (text: string) =>
    mock.ask((_prompt, options) => {
      (options as { onEvent?: (event: object) => void }).onEvent?.({ e: 'delta', text: fenced(text) });
      return { text: fenced(text), sid: 't' };
    });
  // Searches from the end, so the latest answer with this text is found.
  const answered = (text: string) =>
    state.ask.msgs.findLast((message): message is AssistantMessage => {
      return message.role === 'assistant' && message.text.includes(text);
    });

  try {
    await pad.ensureEditor();
    await assert.case('storage-side', async () => {
      await os.storage.set('notepad.aiOpen', true);
      assert.equal(await os.storage.get('notepad.aiOpen', false), true);
    });
    await assert.case('draft-autosave', async () => {
      pad.newDoc();
      pad.setEditorText('draft-hello', { dirty: true });
      // Forced, so that the record is written even if the texts match those stored last.
      await pad.flushDraft({ force: true });
      assert.match(JSON.stringify(await os.storage.get('notepad.draft')), /"draft-hello"/);
    });
    await assert.case('font-size', async () => {
      pad.setFontSize(16);
      assert.equal(state.fontSize, 16);
      assert.equal(await os.storage.get('notepad.fontSize'), 16);
      pad.fontReset();
      assert.equal(state.fontSize, 14);
    });
    await assert.case('multi-tab', () => {
      // Compared with the number before, because the window may already have tabs of the user and
      // of earlier cases.
      const before = state.tabs.length;
      pad.newDoc();
      pad.newDoc();
      assert.equal(state.tabs.length, before + 2);
    });
    await assert.case('save-path-conflict', async () => {
      pad.newDoc();
      // The path is set by hand, without a file. This is enough for byPath, which looks only at
      // the tabs' paths.
      state.tabs.at(-1)!.path = 'notes/shared.txt';
      pad.newDoc();
      pad.setEditorText('second tab', { dirty: true });
      let told: unknown;
      // Stands in for the dialog: it has the path validated and then cancels with null, so
      // doSaveAs writes nothing. The "./" falls away in the key, which makes the path equal to the
      // first tab's.
      os.pickSave = async (options) => {
        told = await options?.validate?.('./notes/shared.txt');
        return null;
      };
      await pad.doSaveAs();
      assert.equal(told, (os.lang === 'zh-CN' ? zhCN : en).pathInUse);
      // Goes past the dialog to show that writeTo refuses the path by itself. The line below
      // checks that the refusal left path, mark and text as they were.
      assert.equal(await pad.writeTo('./notes/shared.txt'), false);
      assert.deepEqual([state.path, state.dirty, state.text], ['', true, 'second tab']);
    });
    await assert.case('recent-files', async () => {
      const path = '/tmp/notepad-recent-test.txt';
      pad.rememberRecent(path);
      assert.ok(state.recent.some((entry) => entry.path === path));
      const stored = (await os.storage.get('notepad.recent')) as { path: string }[];
      assert.equal(stored[0]?.path, path);
    });
    await assert.case('ai-action-sidebar', async () => {
      // The answer has to be in place before the action asks for it.
      answer('HELLO-AI');
      pad.newDoc();
      pad.setEditorText('seed');
      await pad.runAiAction('polish');
      assert.ok(state.aiOpen);
      const message = answered('HELLO-AI');
      assert.ok(message);
      // Applies the answer to the tab opened above, and the editor must then hold its text.
      if (message) pad.applyAskMsg(message);
      assert.match(pad.ed?.getValue(), /HELLO-AI/);
    });
    await assert.case('ask-sidebar', async () => {
      answer('from-ask');
      state.ask.q = 'rewrite please';
      await pad.sendAsk();
      assert.ok(answered('from-ask'));
    });
  } finally {
    // The tabs go back first, so the forced write stores the user's drafts without those of the
    // cases. The real notify and pickSave return last, which keeps this part silent too.
    restore();
    await pad.flushDraft({ force: true });
    Object.assign(os, { notify, pickSave });
  }
};
