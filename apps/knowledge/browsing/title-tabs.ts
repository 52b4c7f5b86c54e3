import type { Tr } from '../texts/dictionary.ts';
import type { BrowseApi } from './browse-api.ts';
import type { Menus } from './menus.ts';

/** The tabs for the window's title bar. Null without any. */
export function titleTabs({ tabs, closing, tabLabel, activateTab, readonly, kb }: BrowseApi, menus: Menus, tr: Tr) {
  const { openTabs, activeTabKey } = tabs;
  if (openTabs.value.length === 0) return null;
  return {
    items: openTabs.value.map((tab) => ({
      key: tab.key,
      label: tabLabel(tab),
      on: tab.key === activeTabKey.value,
      dirty: closing.tabUnsaved(tab),
    })),
    addTitle: tr('create'),
    closeTitle: tr('closeTab'),
    onPick: activateTab,
    onClose: closing.closeTab,
    onMenu(event: MouseEvent, key: string) {
      const tab = tabs.at(key);
      if (tab) menus.tabMenu(event, tab);
    },
    onAdd: kb.value && !readonly.value ? (event: MouseEvent) => menus.createMenu(event) : null,
  };
}
