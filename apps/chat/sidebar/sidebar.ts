/*
 * Creates the parts of the sidebar around one shared state, joins them by callbacks and returns
 * them with the methods that the chat window calls. The order of creation follows what they need:
 * the folder store and lists precede the root list, and filing and the tracking of the current
 * session come after it. Then the bus handlers are set up and the first load begins. Queries and
 * events change the state, and the rows are computed from it.
 */
import { computed, onScopeDispose } from 'vue';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { SidebarHost, SidebarPort } from '../window/sidebar-port.ts';
import { trackCurrent } from './current.ts';
import { createDragging } from './folders/dragging.ts';
import { createFiling } from './folders/filing.ts';
import { createFolderLists } from './folders/folder-lists.ts';
import { createFolderStore } from './folders/folder-store.ts';
import { dropSession, raiseSideSubCount } from './list/edits.ts';
import { followSessions } from './list/live.ts';
import { sessionQuerier } from './list/query.ts';
import { createRootList } from './list/root-list.ts';
import { createRowActions } from './list/row-actions.ts';
import { buildSideRows } from './list/rows.ts';
import { createMenus } from './menus.ts';
import { createPrefs } from './prefs.ts';
import { blankItem, copiesOf, createSideState } from './state.ts';

export type Sidebar = ReturnType<typeof createSidebar>;

/** Puts the sidebar of one window together. It runs in a component's setup, and ends with that component. */
export function createSidebar(shell: Shell, host: SidebarHost) {
  const { bus, state, ws } = shell.os;
  const side = createSideState();
  const query = sessionQuerier(shell);
  const { loadSidePrefs, saveSidePrefs } = createPrefs(shell, side, () => host.narrow());
  // The callback is hoisted but reads root, which is assigned two lines further on, so the store
  // must not call it while it is being created.
  const store = createFolderStore(shell, side, requeryIfShown);
  const lists = createFolderLists(shell, side, { query, store, saveSidePrefs, currentSid: () => host.session.sid });
  const root = createRootList(side, query, lists.scheduleOpenFolders);
  const filing = createFiling(shell, side, { store, lists, saveSidePrefs, requery: root.requery });
  const actions = createRowActions(shell, host, side);
  const current = trackCurrent(host, side, { root, lists, filing });

  function requeryIfShown(): void {
    if (side.open) root.requery();
  }

  /** Without the list there are no plugin folders, and those sessions stand among the others. */
  async function loadSidePlugins(): Promise<void> {
    const reply = await shell.request('plugins_list').catch(() => null);
    side.plugins = reply?.items ?? [];
  }

  function openSidePanel(): void {
    // The page's first list of the latest sessions, by which those in later ones can be told as new.
    if (!side.ready && state.sessions.length === 0) ws.send({ op: WS_OPS.sessionList });
    // Reopening refreshes gently and leaves a list of several pages alone. Before the first load
    // has ended there is nothing to keep, so the first page is asked for.
    if (side.ready) root.refreshSessions();
    else void root.loadSessions(true);
    void lists.reconcileMembership();
    current.revealActive();
  }

  function toggleSide(): void {
    side.open = !side.open;
    // Must follow the flip, since saving reads side.open to learn what to remember.
    saveSidePrefs();
    if (side.open) openSidePanel();
  }

  async function start(): Promise<void> {
    // These come before the first query, which leaves out filed sessions and the channels of
    // enabled plugins. Run earlier, it would list those sessions in the root as well.
    await Promise.all([loadSidePrefs(), store.syncChatFolders(), loadSidePlugins()]);
    if (side.open) openSidePanel();
  }

  async function onReconnect(): Promise<void> {
    await Promise.all([store.syncChatFolders(), loadSidePlugins()]);
    // Loads from the start even when several pages were held, because events may have been missed
    // while the connection was down.
    if (side.open) await root.loadSessions(true);
  }

  followSessions(shell.os, side, {
    refreshSessions: root.refreshSessions,
    // Removes the held copies and then the folder entry, which would otherwise outlive the
    // session.
    removeSideItem(sid) {
      dropSession(side, sid);
      store.unfile([sid]);
    },
  });
  onScopeDispose(bus.on('ws:open', () => void onReconnect()));
  onScopeDispose(
    bus.on('ev:config_saved', ({ key }) => {
      // Plugin settings decide which plugin folders exist, so the root list is queried again only
      // after the new list of plugins is in.
      if (key.startsWith('plugins.')) void loadSidePlugins().then(requeryIfShown);
    }),
  );
  // Not awaited: setup returns at once with an empty state, and the loads fill it later.
  void start();

  const port: SidebarPort = {
    isOpen: () => side.open,
    toggleSide,
    stubOf: (sid) => side.stubs.get(sid),
    // The patch goes over the old stub, and that over blank fields. A first touch without a
    // lastTime thus gets the present time, while a later one keeps the time the stub had.
    touchSideStub: (sid, patch) => side.stubs.set(sid, blankItem(sid, { ...side.stubs.get(sid), ...patch })),
    dropSideStub: (sid) => side.stubs.delete(sid),
    revealActive: current.revealActive,
    // The open session may be held in several places as separate records, so the count is raised
    // on each copy.
    raiseSideSubCountFromChips: (count) =>
      copiesOf(side, host.session.sid).forEach((item) => raiseSideSubCount(item, count)),
    deleteSessionById: actions.deleteSession,
  };

  return {
    ...port,
    side,
    narrow: () => host.narrow(),
    sideRows: computed(() => buildSideRows(side, lists.sideFolders.value)),
    root,
    lists,
    filing,
    current,
    menus: createMenus(shell, side, filing, actions),
    dragging: createDragging(side, filing),
    saveSidePrefs,
  };
}
