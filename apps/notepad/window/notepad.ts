/*
 * Builds the state of one notepad window and ties it to the window's life. Preferences come first,
 * then tabs, drafts, documents and the ask panel, since the later ones are handed the earlier
 * ones. Edits schedule a draft, the active tab drives the title, and closing or leaving the page
 * sends the last draft. The caller runs start once the object exists, which restores the drafts
 * and then opens the path the window was given.
 */
import { computed, onScopeDispose, type ShallowRef, watchEffect } from 'vue';
import { asText } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { useListener } from '../../../web/widgets/use-listener.ts';
import { createAskPanel } from '../ai/ask-panel.ts';
import { createDocuments } from '../documents/documents.ts';
import { createDrafts } from '../documents/drafts.ts';
import { basename } from '../documents/paths.ts';
import { createPreferences } from '../documents/preferences.ts';
import { createTabs, type Tab } from '../documents/tabs.ts';
import type { Text } from '../texts/texts.ts';

export type Notepad = ReturnType<typeof createNotepad>;

export function createNotepad(shell: Shell, t: Text, container: Readonly<ShallowRef<HTMLElement | null>>) {
  const { os, win } = shell;
  const preferences = createPreferences(shell);
  const tabs = createTabs(os, container, () => t('appTitle'));
  const drafts = createDrafts(shell, tabs);
  const documents = createDocuments(shell, t, tabs, drafts, preferences);
  const panel = createAskPanel(shell, t, tabs, preferences);

  const titleOf = ({ path, dirty }: Tab) => (dirty ? '• ' : '') + (path ? basename(path) : t('untitled'));
  // An edited tab counts if it has a path or any text beyond white space. An untitled tab holding
  // only blanks does not hold up leaving the page.
  const isLost = () => tabs.list.value.some((tab) => tab.dirty && (tab.path || tabs.textOf(tab).trim()));

  tabs.onEdit(drafts.scheduleDraft);
  watchEffect(() => {
    os.setTitle(titleOf(tabs.active.value));
    os.setSub('');
  });

  async function restore(): Promise<void> {
    // Begins before the preferences are read, so both load side by side. A failure counts as no
    // drafts.
    const left = drafts.loadDraftTabs().catch(() => []);
    await preferences.read();
    const restored = await left;
    const { list } = tabs;
    // The user may have begun to write meanwhile.
    const [only, other] = list.value;
    // Drafts replace the tab list only if it is still one clean, untitled tab; otherwise they are
    // added to it, so nothing begun in the meantime is dropped.
    if (restored[0] && only && !other && !only.dirty && !only.path) {
      list.value = restored;
      tabs.activeId.value = restored[0].id;
      tabs.show();
    } else {
      tabs.add(...restored);
    }
    await tabs.ensureEditor();
    tabs.show();
    tabs.focus();
  }

  async function start(): Promise<void> {
    // Restoring is awaited first, so the requested file opens on top of the restored tabs and
    // cannot be replaced by them.
    await documents.inTurn(restore);
    await documents.openPath(asText(win.options.path));
  }

  onScopeDispose(
    os.bus.on('app:reopen', ({ winId, options }) => {
      if (winId === win.id) void documents.openPath(asText(options.path));
    }),
  );
  // What could not be stored meanwhile waits for no further key.
  onScopeDispose(os.bus.on('ws:open', () => void drafts.flushDraft()));
  win.beforeClose = documents.mayClose;
  useListener(window, 'beforeunload', (event) => {
    if (isLost()) event.preventDefault();
  });
  useListener(window, 'pagehide', drafts.sendLast);
  onScopeDispose(() => {
    win.beforeClose = null;
    drafts.sendLast();
    tabs.dispose();
  });

  return {
    shell,
    t,
    tabs,
    drafts,
    documents,
    preferences,
    panel,
    titleOf,
    start,
    busy: computed(() => panel.ask.busy),
  };
}
