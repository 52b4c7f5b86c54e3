// The documents of a window, and the one editor that shows them in turn.

import type { EditorState, TransactionSpec } from '@codemirror/state';
import { computed, nextTick, ref, shallowReactive, type ShallowRef, shallowRef } from 'vue';
import type { TextFile } from '../../../web/app-kit/text-file.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { modeFromPath, tabPathKey } from './paths.ts';

export type CodeEditor = Awaited<ReturnType<Os['codeEditor']>>;

export interface Tab {
  id: string;
  /** Empty for a document that only the drafts hold. */
  path: string;
  file: TextFile | null;
  /** A file's tab: edited since it was read or written. A draft: edited since it was stored. */
  dirty: boolean;
  /** When the draft was stored, in milliseconds; 0 for one that was not. */
  draftAt: number;
  /** The text to begin with. */
  begin: string;
  /** What the editor had when it left the tab: text, cursor and undo. */
  kept: { state: EditorState; scrollTop: number } | null;
}

// Runs for the life of the page, so that no two windows have a tab of the same id.
let lastId = 0;

export function makeTab({ path = '', text = '', draftAt = 0, file = null }: Partial<NewTab> = {}): Tab {
  const id = `t${++lastId}`;
  return shallowReactive({ id, path, file, dirty: false, draftAt, begin: text, kept: null });
}

interface NewTab {
  path: string;
  text: string;
  draftAt: number;
  file: TextFile | null;
}

export type Tabs = ReturnType<typeof createTabs>;

export function createTabs(
  os: Pick<Os, 'codeEditor'>,
  container: Readonly<ShallowRef<HTMLElement | null>>,
  label: () => string,
) {
  const first = makeTab();
  const list = shallowRef<readonly Tab[]>([first]);
  const activeId = ref(first.id);
  const active = computed(() => list.value.find(({ id }) => id === activeId.value) ?? list.value[0]!);
  const stats = ref({ chars: 0, lines: 0 });
  const editListeners = new Set<() => void>();
  let editor: CodeEditor | undefined;
  let creating: Promise<void> | undefined;
  /** The tab whose document the editor has. */
  let shown: Tab | undefined;
  /** The program is changing the text, which is no edit of the user's. */
  let ownChange = false;

  function ensureEditor(): Promise<void> {
    creating ??= nextTick().then(async () => {
      const { path, begin } = active.value;
      const options = { value: begin, mode: modeFromPath(path), lineNumbers: true, onEdit };
      editor = await os.codeEditor(container.value, options);
      editor.editor.contentDOM.ariaLabel = label();
      show();
    });
    return creating;
  }

  function onEdit(): void {
    count();
    if (!ownChange) touch(active.value);
  }

  /** The tab has a text that is not stored yet. */
  function touch(tab: Tab): void {
    tab.dirty = true;
    for (const listener of editListeners) listener();
  }

  function count(): void {
    const doc = editor?.editor.state.doc;
    if (doc) stats.value = { chars: doc.length, lines: doc.length > 0 ? doc.lines : 0 };
  }

  /** Puts away what the editor has, for when its tab is shown again. */
  function stash(): void {
    if (!editor || !shown) return;
    const { state, scrollDOM } = editor.editor;
    shown.kept = { state, scrollTop: scrollDOM.scrollTop };
  }

  /** Brings the active tab into the editor. */
  function show(): void {
    const tab = active.value;
    if (!editor || shown === tab) return;
    stash();
    shown = tab;
    // For a new document the editor takes the mode that it had last.
    editor.setMode(modeFromPath(tab.path));
    if (tab.kept) {
      const { state, scrollTop } = tab.kept;
      editor.editor.setState(state);
      editor.setMode(modeFromPath(tab.path));
      editor.editor.requestMeasure({ read() {}, write: (_, view) => (view.scrollDOM.scrollTop = scrollTop) });
    } else {
      editor.setValue(tab.begin);
    }
    count();
  }

  const stateOf = (tab: Tab) => (tab === shown ? editor?.editor.state : tab.kept?.state);
  const textOf = (tab: Tab) => stateOf(tab)?.doc.toString() ?? tab.begin;

  /** Changes a tab's text as an edit that undo takes back. */
  function change(tab: Tab, edit: TransactionSpec): void {
    ownChange = true;
    try {
      if (tab === shown && editor) editor.editor.dispatch(edit);
      else if (tab.kept) tab.kept = { ...tab.kept, state: tab.kept.state.update(edit).state };
    } finally {
      ownChange = false;
    }
  }

  return {
    list,
    activeId,
    active,
    stats,
    ensureEditor,
    show,
    change,
    touch,
    editor: () => editor,
    focus: () => editor?.focus(),
    textOf,
    /** Stands for the text as it is now; the same document gives the same one. */
    versionOf: (tab: Tab): unknown => stateOf(tab)?.doc ?? tab.begin,

    add(...tabs: readonly Tab[]): void {
      list.value = [...list.value, ...tabs];
    },

    onEdit(listener: () => void): void {
      editListeners.add(listener);
    },

    /** Begins a tab anew with another text, without a way back to the old one. */
    begin(tab: Tab, text: string): void {
      Object.assign(tab, { begin: text, kept: null, dirty: false });
      if (tab !== shown) return;
      editor?.setMode(modeFromPath(tab.path));
      editor?.setValue(text);
      count();
    },

    /** The mode goes by the path, which has changed. */
    renewMode: (tab: Tab) => tab === shown && editor?.setMode(modeFromPath(tab.path)),

    /** Puts in another text, as an edit of the part that differs, so that the cursor stays where it can. */
    replaceText(tab: Tab, text: string): void {
      const before = textOf(tab);
      if (!stateOf(tab)) tab.begin = text;
      let from = 0;
      while (from < before.length && before[from] === text[from]) from++;
      let [end, to] = [before.length, text.length];
      while (end > from && to > from && before[end - 1] === text[to - 1]) [end, to] = [end - 1, to - 1];
      const changes = { from, to: end, insert: text.slice(from, to) };
      // By this event, undo takes it for a step of its own, also right after something was typed.
      if (before !== text) change(tab, { changes, userEvent: 'input.replace' });
    },

    byPath(path: string): Tab | undefined {
      const key = tabPathKey(path);
      return key ? list.value.find((tab) => tabPathKey(tab.path) === key) : undefined;
    },

    dispose(): void {
      stash();
      editor?.dispose();
      editor = undefined;
    },
  };
}
