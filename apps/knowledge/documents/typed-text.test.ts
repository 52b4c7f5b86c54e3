// Random runs of all that may happen to a document while it is edited. Each text that is typed names its document, and
// in the end has to lie in that document's entry or draft, and nowhere else.
//
// To add a command, give `COMMANDS` a member. It gets the run and a number to choose with.

import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, nextTick, watch } from 'vue';
import { normalizeEntry } from '../../../src/common/knowledge/entry.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import { connectShell } from '../../../web/app-kit/shell.ts';
import { createBrowseApi } from '../browsing/browse-api.ts';
import { createKbApi } from '../data/knowledge-api.ts';
import { createDraftStore } from '../drafts/draft-store.ts';
import { createOfficeKeeper } from '../drafts/office-keeper.ts';
import { createTr } from '../texts/dictionary.ts';
import { createDispose } from '../window/dispose.ts';
import { createRunning } from '../window/running.ts';
import { createWindowState } from '../window/state.ts';
import { createEditorApi } from './editor-api.ts';
import { followScreen, type OnScreen } from './on-screen.ts';
import { createOpenDocuments, type OpenDocuments } from './open-documents.ts';
import { documentKey, type OpenedDocument } from './opened-document.ts';
import { createRenaming } from './renaming.ts';
import { refreshDocument, saveDocument } from './saving.ts';
import { createShow } from './show.ts';

const tr = createTr({ lang: 'en' });
const REPORT_AFTER_MS = 800;
const BASES = ['red', 'blue'];
const IDS = ['k_a', 'k_b'];
const KEYS = BASES.flatMap((kb) => IDS.map((id) => documentKey(kb, id)));

const pick = <Item>(items: readonly Item[], choice: number) => items[choice % (items.length || 1)] as Item;

/** Answers that are on their way, and come in any order. */
function createWire() {
  const pending: (() => void)[] = [];
  return {
    send<Answer>(answer: () => Answer): Promise<Answer> {
      return new Promise((resolve, reject) => {
        pending.push(() => {
          try {
            resolve(answer());
          } catch (error) {
            reject(error instanceof Error ? error : new Error(String(error)));
          }
        });
      });
    },
    deliver: (choice: number) => pending.splice(choice % Math.max(1, pending.length), 1)[0]?.(),
    isIdle: () => pending.length === 0,
    cut: () => pending.splice(0),
  };
}

/** What outlives a page: the entries, and what the app has stored. */
function createServer() {
  const entries = new Map(
    KEYS.map((key) => {
      const id = key.slice(key.indexOf('/') + 1);
      return [key, normalizeEntry({ id, title: `(${key})`, body: '', contentHash: '0' })];
    }),
  );
  return { entries, stored: new Map<string, string>() };
}

type Server = ReturnType<typeof createServer>;

/** What a listing answers. */
function listed({ entries }: Server, { target, kb, ids }: Record<string, unknown>) {
  if (target === 'kb') return { kbs: BASES.filter((id) => !kb || id === kb).map((id) => ({ id, title: id })) };
  const wanted = Array.isArray(ids) ? ids : IDS;
  const children = wanted.flatMap((id) => {
    const entry = entries.get(documentKey(String(kb), String(id)));
    return entry ? { ...entry, childCount: 0, children: [] } : [];
  });
  return { tree: { id: '', children, childCount: children.length }, items: children, total: children.length, tags: [] };
}

/** One page with the app's window in it, up to the editor. */
function openPage(server: Server) {
  const { entries, stored } = server;
  const wire = createWire();

  // The socket keeps calls in order, so each is served at once, but its answer may come late.
  async function invoke(_tool: string, call: Record<string, unknown>) {
    if (call.action === 'list') {
      const data = listed(server, call);
      return wire.send(() => ({ ok: true, text: '', data }));
    }
    const key = documentKey(String(call.kb), String(call.id));
    if (call.action === 'update') {
      const { content, tags, summary, official, title } = call;
      const before = entries.get(key);
      const text = content === undefined ? before?.body : String(content).replace(/ +$/, '');
      const changed = { body: text, tags, summary, official, ...(title ? { title } : {}) };
      const contentHash = String(Number(before?.contentHash) + 1);
      entries.set(key, normalizeEntry({ ...before, ...changed, contentHash }));
    }
    const entry = entries.get(key);
    return wire.send(() => ({ ok: true, text: '', data: { entry } }));
  }

  // Each request for stored data has a connection of its own, so they may overtake each other.
  const storage: AppStorage = {
    get: (key, fallback) => wire.send(() => (stored.has(key) ? JSON.parse(stored.get(key) ?? '') : fallback)),
    async set(key, value, options) {
      const text = JSON.stringify(value);
      if (options?.keepalive) stored.set(key, text);
      else await wire.send(() => stored.set(key, text));
    },
    remove: (key) => wire.send(() => void stored.delete(key)),
  };

  const api = createKbApi({ invoke: invoke as never });
  const state = createWindowState();
  const drafts = createDraftStore({ storage, fileUrl: (path) => path });
  // Only what nobody wants back may be lost.
  const chooseText = async () => 'draft' as const;
  const documents = createOpenDocuments({ api, drafts, isReadonly: () => false, chooseText, onDraftFailure: () => {} });
  const scope = effectScope(true);
  const show = createShow(state);
  /** What the user answers next: to save, which keeps the text, or to stay. */
  const answer = { isSave: true };
  const os = {
    storage,
    lang: 'en',
    notify() {},
    restore() {},
    open() {},
    titleTabsOn: () => false,
    // Replacing what others have written is the user's own choice, so here it never comes to that.
    confirm: async () => false,
    choose: async (_: string, __: object, options?: { checks: { id: string }[] }) => {
      if (!answer.isSave) return 'cancel';
      return options ? { id: 'save', checked: options.checks.map(({ id }) => id) } : 'save';
    },
  };
  const page = scope.run(() => {
    const onScreen = followScreen(state, documents);
    const shell = connectShell({ os, win: { id: '', options: {} } } as never);
    const { run } = createRunning({ notifyFailure: () => {} }, state.busy);
    const browsing = { refreshTree: async () => {}, patchTreeEntry: () => false, findMeta: () => undefined } as never;
    const editor = createEditorApi({ os: shell.os, tr, state, onScreen, documents, show, api, run, browse: browsing });
    const dispose = createDispose();
    const officeKeeper = createOfficeKeeper({ drafts, os: shell.os, tr });
    const opened = { documents, drafts, officeKeeper, show, run, editor };
    const browse = createBrowseApi({ shell, tr, state, api, ...opened, dispose, hasScreen: () => true });
    return { ...onScreen, browse, editor: createEditor(onScreen.document, documents.report) };
  });
  if (!page) throw new Error('The scope is closed');
  return { wire, api, state, documents, show, scope, answer, ...page };
}

/** Holds the text of one document at a time, and says only now and then what was typed in it. */
function createEditor(shown: OnScreen['document'], report: OpenDocuments['report']) {
  let document: OpenedDocument | null = null;
  let text = '';
  let unreported = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function reportNow(): void {
    clearTimeout(timer);
    if (document && unreported) report({ document: document.key, body: text });
    unreported = false;
  }

  watch(
    () => [shown.value, shown.value?.body] as const,
    ([next, body]) => {
      if (next !== document) {
        reportNow();
        if (document) document.reportTyping = null;
        document = next;
        if (next) next.reportTyping = reportNow;
      }
      if (!unreported) text = body ?? '';
    },
    { immediate: true },
  );

  return {
    type(words: (key: string) => string): void {
      if (!document) return;
      text += words(document.key);
      unreported = true;
      document.typing = true;
      clearTimeout(timer);
      timer = setTimeout(reportNow, REPORT_AFTER_MS);
    },
  };
}

class Run {
  readonly server = createServer();
  page = openPage(this.server);
  /** Every text that was typed, with the document it was typed in. */
  readonly typed: { key: string; words: string }[] = [];

  words(key: string): string {
    const words = `<${key} ${this.typed.length}>`;
    this.typed.push({ key, words });
    return words;
  }

  open(kb: string, id: string): void {
    void this.page.browse.jumpTo(kb, id);
  }

  async rest(): Promise<void> {
    await vi.advanceTimersByTimeAsync(0);
    await nextTick();
  }

  /** Lets everything come to its end. */
  async settle(): Promise<void> {
    for (let quiet = 0; quiet < 3; quiet++) {
      while (!this.page.wire.isIdle()) {
        this.page.wire.deliver(0);
        await this.rest();
      }
      await vi.advanceTimersByTimeAsync(2000);
      if (!this.page.wire.isIdle()) quiet = -1;
    }
  }

  /** All that is kept of a document: its entry, and its unsaved work. */
  kept(key: string): string {
    const [kb, id] = key.split('/');
    return JSON.stringify(this.server.entries.get(key)) + (this.server.stored.get(`${kb}.draft.${id}`) ?? '');
  }
}

const COMMANDS: Record<string, (run: Run, choice: number) => unknown> = {
  open: (run, choice) => run.open(run.page.state.kbId.value || 'red', pick(IDS, choice)),
  openInTab: ({ page: { browse } }, choice) => void browse.openEntry(pick(IDS, choice), null, { newTab: true }),
  switchBase: ({ page: { browse } }, choice) => void browse.selectKb(pick(BASES, choice)),
  showView: ({ page: { browse } }, choice) => void browse.setView(pick(['stats', 'recent', 'browse'], choice)),
  showList: ({ page: { browse } }) => void browse.showList(''),
  activateTab: ({ page: { browse } }, choice) =>
    void browse.activateTab(pick(browse.tabs.openTabs.value, choice)?.key ?? ''),
  closeTab: ({ page: { browse } }, choice) =>
    void browse.closing.closeTab(pick(browse.tabs.openTabs.value, choice)?.key ?? ''),
  closeAll: ({ page: { browse } }) => void browse.closing.closeTabsFrom('', 'all'),
  goBack: ({ page: { browse } }) => void browse.navBack(),
  changeMind: ({ page: { answer } }) => void (answer.isSave = !answer.isSave),
  openElsewhere: (run, choice) => run.open(pick(BASES, choice), pick(IDS, choice >> 1)),
  type: (run) => run.page.editor.type((key) => run.words(key)),
  changeTitle(run) {
    const { document, form } = run.page;
    if (document.value) form.title += run.words(document.value.key);
  },
  save({ page: { document, api } }) {
    // Replacing what others have written is the user's own choice, so here it never comes to that.
    const confirm = async () => false;
    if (document.value) void saveDocument(document.value, { api, os: { confirm }, tr }).catch(() => {});
  },
  writeElsewhere(run, choice) {
    const { entries } = run.server;
    const key = pick(KEYS, choice);
    // A save reads the entry and then writes it. What comes in that moment is beyond a window's reach.
    if (run.page.documents.at(key)?.saving) return;
    const entry = entries.get(key);
    const written = { body: `${entry?.body}${run.words(key)}`, contentHash: String(Number(entry?.contentHash) + 1) };
    entries.set(key, normalizeEntry({ ...entry, ...written }));
  },
  rename(run, choice) {
    const { api, documents } = run.page;
    const renaming = createRenaming({ api, documents, browse: { patchTreeEntry: () => false } });
    const document = pick(documents.all(), choice);
    if (document) void renaming.commitTitle(document);
  },
  refresh: ({ page: { documents, api } }, choice) => {
    const document = pick(documents.all(), choice);
    return document && void refreshDocument(document, api);
  },
  async reload(run) {
    void run.page.documents.storeDrafts({ keepalive: true });
    run.page.wire.cut();
    run.page.scope.stop();
    run.page.documents.dispose();
    run.page = openPage(run.server);
  },
  answer: ({ page: { wire } }, choice) => wire.deliver(choice),
  wait: (_, choice) => vi.advanceTimersByTimeAsync(200 + (choice % 5) * 200),
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// Much typing, and enough answers for it to go on.
const names = [...Object.keys(COMMANDS), 'type', 'type', 'answer', 'answer', 'answer'];
const command = fc.tuple(fc.constantFrom(...names), fc.nat(60));

test('what is typed in a document stays in it', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(command, { maxLength: 80, size: 'max' }), async (commands) => {
      const run = new Run();
      run.open('red', 'k_a');
      await run.settle();
      for (const [name, choice] of commands) {
        await COMMANDS[name]?.(run, choice);
        await run.rest();
      }
      await run.settle();
      for (const { key, words } of run.typed) {
        const places = KEYS.filter((other) => run.kept(other).includes(words));
        expect(places, words).toEqual([key]);
      }
      run.page.scope.stop();
      run.page.documents.dispose();
    }),
    { numRuns: 1000 },
  );
});

test('a document that is on its way is shown though the tab before it closes', async () => {
  const run = new Run();
  run.open('red', 'k_a');
  await run.settle();
  const { browse, document } = run.page;
  void browse.openEntry('k_b');
  await run.rest();
  void browse.closing.closeTab(browse.tabs.activeTabKey.value);
  await vi.advanceTimersByTimeAsync(200);
  await run.settle();
  expect(document.value?.id).toBe('k_b');
});
