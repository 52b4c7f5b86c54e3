import { effectScope } from 'vue';
import { connectShell } from '../../../web/app-kit/shell.ts';
import type { MenuItem, MenuRow } from '../../../web/core/records/menu.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import { createBrowseApi } from '../browsing/browse-api.ts';
import { createMenus } from '../browsing/menus.ts';
import { createKbApi } from '../data/knowledge-api.ts';
import { createEditorApi } from '../documents/editor-api.ts';
import { followScreen } from '../documents/on-screen.ts';
import { createOpenDocuments } from '../documents/open-documents.ts';
import { createShow } from '../documents/show.ts';
import { createDraftStore } from '../drafts/draft-store.ts';
import { createOfficeKeeper } from '../drafts/office-keeper.ts';
import { createPlanetApi } from '../planet/planet-api.ts';
import { createSearchApi } from '../search/search-api.ts';
import { createStatsApi } from '../statistics/stats-api.ts';
import { createUpkeep } from '../bases/upkeep.ts';
import type { TextKey, Tr } from '../texts/dictionary.ts';
import type { BrowsePort } from '../window/browse-port.ts';
import { createDispose } from '../window/dispose.ts';
import { deferredPort, forwarders } from '../window/late-binding.ts';
import { createRunning } from '../window/running.ts';
import { createWindowState } from '../window/state.ts';
import { createStatus } from '../window/status.ts';
import { createStandInBases, type StandInEntry } from './stand-in-base.ts';

/** Texts stand for themselves, so that a case doesn't depend on the language. */
export const keysAsTexts = ((key: TextKey) => key) as Tr;

/**
 * The given object is itself the store, not a copy, so a case can look into it or change it while
 * the window is open.
 */
export function memoryStorage(stored: Record<string, unknown> = {}): AppStorage & { stored: Record<string, unknown> } {
  return {
    stored,
    // Only null and undefined give way to the fallback; a stored `false`, 0 or empty text is
    // returned as it is.
    get: async (key, fallback = null) => stored[key] ?? fallback,
    async set(key, value) {
      // Copies the value, so that later changes by the caller don't reach the store. What can't be
      // cloned, such as a function or a Vue proxy, makes the call fail.
      stored[key] = structuredClone(value);
    },
    async remove(key) {
      delete stored[key];
    },
  };
}

/**
 * Derived from the function, so a controller added to its result is in the type at once.
 */
export type StandInWindow = ReturnType<typeof openStandInWindow>;

/** The controllers of a window up to its menus, over bases in memory. Whoever opens it closes it. */
export function openStandInWindow(
  bases: Readonly<Record<string, readonly StandInEntry[]>>,
  { stored = {}, answers = {} }: { stored?: Record<string, unknown>; answers?: Record<string, unknown> } = {},
) {
  const tool = createStandInBases(bases);
  const storage = memoryStorage(stored);
  const notices: string[][] = [];
  const questions: string[] = [];
  const opened: unknown[] = [];
  let menu: readonly MenuItem[] = [];
  // Notes the question even when no answer is prepared, in which case it resolves to undefined.
  // Answers are looked up when asked, so a case may change them between two questions.
  const asked = async (kind: string) => {
    questions.push(kind);
    return answers[kind];
  };
  const os = {
    storage,
    lang: 'en',
    invoke: tool.invoke,
    fileUrl: (path: string) => path,
    notify: (title: string, body = '', { type = '' } = {}) => void notices.push([title, body, type]),
    confirm: () => asked('confirm'),
    choose: () => asked('choose'),
    prompt: () => asked('prompt'),
    // Each menu replaces the one before; `menuRows` and `choose` see only the latest.
    contextMenu: (_: unknown, items: readonly MenuItem[]) => (menu = items),
    open: (_: string, options: unknown) => void opened.push(options),
    restore() {},
    setStatus() {},
    setTitleSearch() {},
    bus: { on: () => () => {} },
    titleTabsOn: () => true,
    local: false,
    t: (key: string) => key,
  };

  // Detached, so that no scope around it stops the effects; `close` has to do it.
  const scope = effectScope(true);
  const dispose = createDispose();
  const state = createWindowState();
  const controllers = scope.run(() => {
    const tr = keysAsTexts;
    // The cast hides from the type checker that `os` and `win` are partial. If a controller starts
    // to use another method of `os`, it has to be added above, or the case fails only when it
    // runs.
    const shell = connectShell({ os, win: { id: '', options: {} } } as never);
    const api = createKbApi(shell.os);
    const drafts = createDraftStore(shell.os);
    const isReadonly = (kb: string) => state.kbs.value.find(({ id }) => id === kb)?.visibility === 'readonly';
    // Picks the draft whenever a choice of texts is asked for, without an entry in `questions`.
    const questionsOfDrafts = { chooseText: async () => 'draft' as const, onDraftFailure() {} };
    const documents = createOpenDocuments({ api, drafts, isReadonly, ...questionsOfDrafts });
    const show = createShow(state);
    const { run } = createRunning(shell, state.busy);
    // The editor needs browsing and browsing needs the editor. The editor therefore gets
    // forwarders to a port, and the port is bound once `browse` exists; nothing may need these
    // functions before that.
    const port = deferredPort<BrowsePort>('browse');
    const browsing = forwarders(port, 'refreshTree', 'patchTreeEntry', 'jumpTo', 'findMeta', 'showList', 'openTagList');
    const onScreen = followScreen(state, documents);
    const editor = createEditorApi({ os: shell.os, tr, state, onScreen, documents, show, api, run, browse: browsing });
    const officeKeeper = createOfficeKeeper({ drafts, os: shell.os, tr });
    const kept = { documents, drafts, officeKeeper, show, run, editor };
    const browse = createBrowseApi({ shell, tr, state, api, ...kept, dispose, hasScreen: () => true });
    port.bind(browse);
    const { refreshAll } = browse;
    const status = createStatus(shell.os);
    const upkeep = createUpkeep({ shell, tr, state, api, run, refreshAll, status });
    const search = createSearchApi({ shell, tr, state, api, browse, run, status });
    const planet = createPlanetApi({ os: shell.os, tr, state, api, browse });
    const statistics = createStatsApi({ shell, tr, state, api, browse, search, openGaps: () => planet.openPlanet() });
    const others = {
      importing: { openImport: async () => {}, openImportFolder: async () => {} },
      ask: { addItemsToChat() {} },
      statistics: { openStatsFor: async () => {} },
      personas: { createPersona() {} },
      tags: { renameTag: async () => {}, deleteTag: async () => {} },
      enrichSel: async () => {},
    };
    const menus = createMenus({ shell, tr, browse, editor, ...others });
    return { documents, drafts, editor, browse, menus, upkeep, search, planet, statistics };
  });
  // `scope.run` gives undefined for a stopped scope; the check also narrows the type for the code
  // below.
  if (!controllers) throw new Error('The scope is closed');

  /** The rows of the menu that was opened last, or of one of its groups. */
  function menuRows(...groups: string[]): MenuRow[] {
    let rows = menu.filter((item): item is MenuRow => typeof item === 'object' && item !== null);
    for (const group of groups) {
      // An unknown group gives no rows instead of an error, and so do the groups after it.
      const { children = [] } = rows.find(({ label }) => label === group) ?? {};
      rows = children.filter((item): item is MenuRow => typeof item === 'object' && item !== null);
    }
    return rows;
  }

  return {
    ...controllers,
    state,
    tool,
    storage,
    notices,
    questions,
    opened,
    answers,
    menuRows,
    menuLabels: (...groups: string[]) => menuRows(...groups).map(({ label }) => label),
    /** Chooses a row by the names on the way to it. */
    async choose(...names: string[]): Promise<void> {
      // `choose('Group', 'Row')` looks in the group for the row and awaits its `fn`. A name that
      // isn't there does nothing, so a case has to check the effect.
      await menuRows(...names.slice(0, -1))
        .find(({ label }) => label === names.at(-1))
        ?.fn?.();
    },
    /** What a user would have typed. */
    type(id: string, body: string): void {
      // Sets the body of the open document directly. An id that isn't open is ignored.
      const document = controllers.documents.all().find((open) => open.id === id);
      if (document) document.body = body;
    },
    /** The ids of the documents in tabs, or the kinds of other tabs. */
    tabs: () => controllers.browse.tabs.openTabs.value.map(({ id, folderId, kind }) => id || folderId || kind),
    close(): void {
      // Clean-up runs while the effects of the scope are still active.
      dispose.run();
      scope.stop();
    },
  };
}

/** As much of an event as the controllers look at. */
export const standInEvent = { type: 'contextmenu', clientX: 0, clientY: 0 } as MouseEvent;
