import type { Shell } from '../../../web/app-kit/shell.ts';
import { deepActiveElement } from '../../../web/widgets/active-element.ts';
import { selectAll as selectAllCards } from '../board/gestures/keys.ts';
import type { Boards } from '../board/session/boards.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import { isBoard } from '../entries/kinds.ts';
import type { PlanetTools } from '../planet/planet-tools.ts';
import type { Dispose } from './dispose.ts';
import type { WindowState } from './state.ts';

interface Context {
  os: Pick<Shell['os'], 'shortcuts' | 'modalTarget' | 'sidePane'>;
  state: Pick<WindowState, 'appEl' | 'view' | 'tab'>;
  browse: Pick<BrowseApi, 'navBack' | 'navForward' | 'actions' | 'tree' | 'treeEl' | 'selection'>;
  boards: Pick<Boards, 'of'>;
  editor: Pick<EditorApi, 'document' | 'find' | 'isWriting' | 'openPage' | 'saveEntry'>;
  planetTools: Pick<PlanetTools, 'linkFrom' | 'enriching'>;
  dispose: Dispose;
}

/** Each closes itself by Escape while the keyboard is in it. */
const POP_UPS = '[role="dialog"], .pop-anchor.open, .planet-dock';
const TEXT_FIELDS = 'input, textarea, [contenteditable]:not([contenteditable="false"])';

const isTyping = () => deepActiveElement()?.matches(TEXT_FIELDS) === true;

/** The window's keys, but for those of its menu. Escape comes here only when no field and no pop-up had a use for it. */
export function registerKeys({ os, state, browse, boards, editor, planetTools, dispose }: Context): void {
  const { view, tab: page, appEl } = state;
  const { tree, treeEl, selection, actions } = browse;
  const { linkFrom, enriching } = planetTools;
  const isBrowsing = () => view.value === 'browse';

  /** The topmost one. The keyboard may have left it, as when the button that had it was disabled. */
  const openPopUp = () =>
    [appEl.value, os.modalTarget]
      .flatMap((root) => [...(root?.querySelectorAll(POP_UPS) ?? [])])
      .findLast((element) => element.checkVisibility());

  /** What Escape does. The first that applies is all that happens. */
  const escapes: readonly (readonly [applies: () => unknown, act: () => unknown])[] = [
    [openPopUp, () => openPopUp()?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))],
    // In a narrow window the tree lies over the document.
    [() => os.sidePane.state.narrow && os.sidePane.state.overlayOpen, () => os.sidePane.toggle(false)],
    [() => linkFrom.value, () => (linkFrom.value = null)],
    [() => view.value === 'planet' && enriching.planetProposal.value, () => (enriching.planetProposal.value = null)],
    [() => isBrowsing() && page.value !== 'content' && !isTyping(), () => editor.openPage('content')],
    [() => isBrowsing() && editor.find.open.value, editor.find.close],
    [() => tree.treeFilterOn.value, () => tree.toggleFilter(false)],
    [() => selection.selN.value > 1, selection.clearSel],
    // There is no reading state to go back to.
    [() => isBrowsing() && editor.isWriting.value, editor.saveEntry],
  ];

  function selectAll(): void {
    if (!isBrowsing() || isTyping()) return;
    const { value: document } = editor.document;
    if (treeEl.value?.contains(deepActiveElement())) actions.selectAllTree();
    else if (!document) actions.selectAllBrowse();
    else if (isBoard(document.entry)) selectAllCards(boards.of(document));
  }

  const keys = {
    escape: () => escapes.find(([applies]) => applies())?.[1](),
    'mod+a': selectAll,
    'mod+[': browse.navBack,
    'mod+]': browse.navForward,
  };
  for (const [key, act] of Object.entries(keys)) dispose.add(os.shortcuts.add(key, act));
}
