import { openMenu } from '../../../web/app-kit/open-menu.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { BrowseApi } from './browse-api.ts';
import { createItems, tabItems } from './menus.ts';

/** The tabs for the window's title bar. Null without any. */
export function titleTabs(shell: Shell, tr: Tr, browse: BrowseApi) {
  const { tabs, closing, tabLabel, activateTab, readonly, kb } = browse;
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
      if (tab) openMenu(shell, event, tabItems(browse, tr, tab));
    },
    onAdd: kb.value && !readonly.value ? (event: MouseEvent) => openMenu(shell, event, createItems(browse, tr)) : null,
  };
}
