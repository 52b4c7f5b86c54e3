/*
 * Builds a snapshot of the title bar's tabs from the browse state, with labels, tools and the
 * handlers for picking, closing and adding. The refs are read when it is called, so the result
 * doesn't follow later changes by itself.
 */
import type { Tr } from '../texts/dictionary.ts';
import type { Layout } from '../window/layout.ts';
import type { BrowseApi } from './browse-api.ts';
import type { Menus } from './menus.ts';

interface Context {
  browse: BrowseApi;
  menus: Menus;
  layout: Pick<Layout, 'canCover' | 'docCover' | 'toggleDocCover'>;
  tr: Tr;
}

/** The tabs for the window's title bar. Null until the last ones are back. */
export function titleTabs({ browse, menus, layout, tr }: Context) {
  const { tabs, closing, tabLabel, activateTab, readonly, kb, parentId } = browse;
  const { openTabs, activeTabKey } = tabs;
  const { value: isCovering } = layout.docCover;
  // Only no tabs while booting gives null; no tabs after that gives an object with empty items.
  if (openTabs.value.length === 0 && browse.booting.value) return null;
  return {
    items: openTabs.value.map((tab) => ({
      key: tab.key,
      label: tabLabel(tab),
      on: tab.key === activeTabKey.value,
      dirty: closing.tabUnsaved(tab),
    })),
    addTitle: tr('create'),
    closeTitle: tr('closeTab'),
    tools: [
      layout.canCover.value &&
        openTabs.value.length > 0 && {
          icon: isCovering ? 'arrowsIn' : 'arrowsOut',
          title: tr(isCovering ? 'docCoverRestore' : 'docCover'),
          open: isCovering,
          onClick: layout.toggleDocCover,
        },
    ],
    onPick: activateTab,
    onClose: closing.closeTab,
    onMenu(event: MouseEvent, key: string) {
      // The tab is looked up when the menu is asked for; a key without one opens no menu.
      const tab = tabs.at(key);
      if (tab) menus.tabMenu(event, tab);
    },
    onAdd: kb.value && !readonly.value ? (event: MouseEvent) => menus.tabCreateMenu(event, parentId.value) : null,
  };
}
