// Puts a window together. This is the one place that knows all controllers.
//
// - A controller is a factory in the folder of its concern, such as `createEditorApi`. It takes by name what it needs,
//   and its file exports the key under which components find it. Create it here, and `provide` it. What it needs of
//   browsing, which comes last, it takes as `Pick<BrowsePort, …>` from `forwarders(browsePort, …)`.
// - A screen is a component for one of the views. Add it to `screens.ts`; it draws the service that it takes with
//   `useService`.
// - Its texts go into the file of its folder in `texts/`, its styles into that in `styles/`.
//
// State lives here and in the controllers, never in a module: two windows share the modules.

import { computed, onBeforeUnmount, provide, watch, watchEffect } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { whenConnected } from '../../../web/app-kit/when-connected.ts';
import { CONVERSATION, createConversationApi } from '../ask/conversation-api.ts';
import { createUpkeep, UPKEEP } from '../bases/upkeep.ts';
import { BROWSE, createBrowseApi } from '../browsing/browse-api.ts';
import { createDragging, DRAGGING } from '../browsing/dragging.ts';
import { createMenus, MENUS } from '../browsing/menus.ts';
import { titleTabs } from '../browsing/title-tabs.ts';
import { CITATIONS, createCitations } from '../citations/citations.ts';
import { createGeneration, GENERATION } from '../board/generation/generation.ts';
import { BOARD_FILES, createBoardFiles } from '../board/files/board-files.ts';
import { createRecordings, RECORDINGS } from '../board/recording/recordings.ts';
import { BOARDS, createBoards } from '../board/session/boards.ts';
import { createKbApi } from '../data/knowledge-api.ts';
import { BROWSE_OPERATIONS, createEditorApi, EDITOR } from '../documents/editor-api.ts';
import { createEnriching } from '../documents/enriching.ts';
import { createDraftQuestions } from '../drafts/questions.ts';
import { createDraftStore } from '../drafts/draft-store.ts';
import { createOfficeKeeper, OFFICE_KEEPER } from '../drafts/office-keeper.ts';
import { followScreen } from '../documents/on-screen.ts';
import { createOpenDocuments } from '../documents/open-documents.ts';
import { createShow } from '../documents/show.ts';
import { createImportApi, IMPORTING } from '../import/import-api.ts';
import { createPersonasApi, PERSONAS } from '../personas/personas-api.ts';
import { createPlanetApi, PLANET } from '../planet/planet-api.ts';
import { createPlanetTools, PLANET_TOOLS } from '../planet/planet-tools.ts';
import { createSearchApi, SEARCH } from '../search/search-api.ts';
import { createStatsApi, STATS } from '../statistics/stats-api.ts';
import { createTagsApi, TAGS } from '../tags/tags-api.ts';
import { createTr } from '../texts/dictionary.ts';
import { applyMenu } from './app-menu.ts';
import type { BrowsePort } from './browse-port.ts';
import { createDispose } from './dispose.ts';
import { deferredPort, forwarders } from './late-binding.ts';
import { registerKeys } from './keys.ts';
import { createLayout, LAYOUT } from './layout.ts';
import { guardLeaving } from './leaving.ts';
import { openWith } from './open-options.ts';
import { createRunning, RUNNING } from './running.ts';
import { SCREENS } from './screens.ts';
import { createWindowState } from './state.ts';
import { createStatus, STATUS } from './status.ts';
import type { View } from './views.ts';
import { keepWindowRecord } from './window-record.ts';

/** How far the side column's handle reaches over its edge, in pixels. */
const SIDE_GUTTER = 3;

/** To be called in the setup of the window's root component. */
export function createKnowledgeWindow(shell: Shell) {
  const { os, win } = shell;
  const { sidePane } = os;
  const dispose = createDispose();
  const state = createWindowState();
  const { kbId, layoutHold, booting } = state;

  const releaseLayout = os.holdLayout();
  watch(layoutHold, (held) => held || releaseLayout());
  sidePane.declare({ storeKey: 'sideWidth', default: 280, min: 200, gutter: SIDE_GUTTER });
  dispose.add(sidePane.release);

  const tr = createTr(os);
  // In a narrow window the tree lies over what it leads to. A change of the open document is no reason to close it.
  watch(
    () => [state.sel.value?.id, state.view.value].join(),
    () => sidePane.state.narrow && sidePane.toggle(false),
  );

  const api = createKbApi(os);
  const running = createRunning(shell, state.busy);
  const { run } = running;
  const status = createStatus(os);
  provide(RUNNING, running);
  provide(STATUS, status);
  const browsePort = deferredPort<BrowsePort>('browse');
  const drafts = createDraftStore(os);
  const isReadonly = (kb: string) => state.kbs.value.find(({ id }) => id === kb)?.visibility === 'readonly';
  const documents = createOpenDocuments({ api, drafts, isReadonly, ...createDraftQuestions(shell, tr) });
  dispose.add(documents.dispose);
  const onScreen = followScreen(state, documents);
  const show = createShow(state);

  const browsing = forwarders(browsePort, ...BROWSE_OPERATIONS);
  const editor = createEditorApi({ os, tr, state, onScreen, documents, show, api, run, browse: browsing });
  // A board is shown as the document that it is.
  const hasScreen = (view: View) => view in SCREENS || view === 'canvas';
  const officeKeeper = createOfficeKeeper({ drafts, os, tr });
  const opened = { documents, drafts, officeKeeper, show, run, editor };
  const browse = createBrowseApi({ shell, tr, state, api, ...opened, dispose, hasScreen });
  browsePort.bind(browse);
  provide(EDITOR, editor);
  provide(OFFICE_KEEPER, officeKeeper);
  provide(BROWSE, browse);
  const search = createSearchApi({ shell, tr, state, api, browse, run, status });
  const planet = createPlanetApi({ os, tr, state, api, browse });
  const openGaps = () => planet.openPlanet({ lens: 'gaps' });
  const statistics = createStatsApi({ shell, tr, state, api, browse, search, openGaps });
  provide(SEARCH, search);
  provide(STATS, statistics);
  provide(PLANET, planet);
  const boards = createBoards({
    documents,
    drafts,
    os,
    isReadonly,
    save: editor.save,
    api,
    browse,
    run,
    untitled: tr('canvasTitle'),
  });
  provide(BOARDS, boards);
  provide(BOARD_FILES, createBoardFiles({ shell, tr, api, boards, editor, browse, status }));
  provide(RECORDINGS, createRecordings({ shell, tr, api, boards }));
  provide(GENERATION, createGeneration({ os, tr, boards, api }));
  const citations = createCitations({ os, tr, state, api, browse, boards, editor, dispose });
  const asking = { shell, tr, state, api, browse, editor, search, citations, dispose, status };
  const conversation = createConversationApi(asking);
  provide(CITATIONS, citations);
  provide(CONVERSATION, conversation);
  const changing = { shell, tr, state, api, browse, editor, run, status };
  const planetTools = createPlanetTools({ ...changing, planet, ask: conversation });
  provide(PLANET_TOOLS, planetTools);

  const { refreshAll, refreshTree } = browse;
  const importing = createImportApi({ shell, tr, state, api, status, refreshTree });
  const tags = createTagsApi({ ...changing, search });
  const personas = createPersonasApi({ ...changing, ask: conversation });
  const commands = { importing, tags, personas, statistics, ask: conversation, enrichSel: createEnriching(changing) };
  const menus = createMenus({ ...changing, ...commands });
  provide(UPKEEP, createUpkeep({ ...changing, refreshAll }));
  provide(IMPORTING, importing);
  provide(TAGS, tags);
  provide(PERSONAS, personas);
  provide(MENUS, menus);
  const dragging = createDragging({ tr, browse, importing });
  provide(DRAGGING, dragging);
  const layout = createLayout({ shell, state, tabs: browse.tabs, dispose });
  provide(LAYOUT, layout);

  keepWindowRecord({ win, state, editor, statistics, planet, dispose });
  registerKeys({ os, state, browse, boards, editor, planetTools, dispose });
  guardLeaving({ shell, tr, browse, importing, documents, officeKeeper, dispose });
  watchEffect(() => applyMenu({ os, tr, browse, editor, search, importing, layout }));

  const opens = { state, browse, search, conversation };
  async function start(): Promise<void> {
    await run(() => whenConnected(os, browse.refreshKbs));
    await Promise.all([browse.restoreScope(), editor.restore(), layout.restore()]);
    await openWith(win.options, opens);
    // The document or the base may be gone.
    if (!kbId.value) await openWith({}, opens);
    await layout.restoreChat();
  }

  /** Opens what could not be opened for want of a connection. */
  async function openLate(): Promise<void> {
    if (kbId.value) return;
    await run(browse.refreshKbs);
    await openWith(win.options, opens);
  }

  /** One thing after another, so that what the window began with doesn't take the place of what was asked since. */
  let opening = start()
    .catch(running.fail)
    .finally(() => {
      // Whatever came of it, the window shows what there is.
      booting.value = false;
      layoutHold.value = false;
    });
  dispose.add(
    os.bus.on('app:reopen', ({ winId, options }) => {
      if (winId === win.id) opening = opening.then(() => openWith(options, opens)).catch(running.fail);
    }),
  );
  dispose.add(os.bus.on('ev:knowledge_changed', (event) => browse.applyKnowledgeChange(event)));
  dispose.add(
    os.bus.on('ws:open', () => {
      opening = opening.catch(() => undefined).then(openLate);
      browse.applyKnowledgeChange();
    }),
  );
  onBeforeUnmount(dispose.run);

  const tabsInTitle = computed(() => os.titleTabsOn());
  watchEffect(() => os.setTitleTabs(tabsInTitle.value ? titleTabs({ browse, menus, layout, tr }) : null));

  return { state, sidePane, tabsInTitle, dashOn: statistics.dashOn, refuseDrop: dragging.refuse };
}
