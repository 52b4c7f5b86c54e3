import type { MenuItem } from '../../../web/core/records/menu.ts';
import type { DocumentTab } from '../documents/document-tab.ts';
import { isFolder } from '../entries/kinds.ts';
import type { Tr } from '../texts/dictionary.ts';
import { selKey } from '../tree/selection.ts';
import type { PinView } from '../window/views.ts';
import type { BrowseApi } from './browse-api.ts';
import { CREATE_KINDS, type CreateKindName } from './rules/create-kinds.ts';
import { PIN_LABEL } from './rules/tabs.ts';

/** The views that the tree's menu leads to, in its order. */
const NAV_VIEWS = [
  ['stats', 'barChart'],
  ['planet', 'sparkles'],
  ['recent', 'history'],
  ['favorites', 'star'],
  ['personas', 'sparkles'],
  ['tags', 'tags'],
  ['trash', 'trash'],
  ['sources', 'settings2'],
] as const satisfies readonly (readonly [PinView, string])[];

/** What can be made anew below a document, or at the top. */
export function createItems({ createEntry, scope, hasScreen }: BrowseApi, tr: Tr, parent = ''): MenuItem[] {
  const names = Object.keys(CREATE_KINDS) as CreateKindName[];
  return names
    .filter((name) => name !== 'canvas' || hasScreen('canvas'))
    .map((name) => ({
      label: tr(CREATE_KINDS[name].label),
      icon: CREATE_KINDS[name].icon,
      disabled: scope.scopeAll.value && name !== 'text' && name !== 'folder',
      fn: () => createEntry(name, parent),
    }));
}

export const viewItems = ({ setView, view, scope, hasScreen }: BrowseApi, tr: Tr): MenuItem[] =>
  NAV_VIEWS.filter(([name]) => hasScreen(name)).map(([name, icon]) => ({
    label: tr(PIN_LABEL[name]),
    icon,
    checked: view.value === name,
    disabled: name === 'planet' && scope.scopeAll.value,
    fn: () => setView(name),
  }));

/** Ways to close a tab, and others with it. */
export function tabCloseItems({ tabs, closing }: BrowseApi, tr: Tr, key: string): MenuItem[] {
  const { length } = tabs.openTabs.value;
  const at = tabs.openTabs.value.findIndex((tab) => tab.key === key);
  return [
    { label: tr('closeTab'), fn: () => closing.closeTab(key) },
    { label: tr('closeTabsLeft'), disabled: at <= 0, fn: () => closing.closeTabsFrom(key, 'left') },
    {
      label: tr('closeTabsRight'),
      disabled: at < 0 || at === length - 1,
      fn: () => closing.closeTabsFrom(key, 'right'),
    },
    { label: tr('closeOtherTabs'), disabled: length < 2, fn: () => closing.closeTabsFrom(key, 'others') },
    { label: tr('closeAllTabs'), disabled: length === 0, fn: () => closing.closeTabsFrom(key, 'all') },
  ];
}

/** What can be done with an entry of the tree or of a list. */
export function entryItems(
  browse: BrowseApi,
  tr: Tr,
  entry: { id: string; title: string; modality?: string },
): MenuItem[] {
  const { openEntry, openInNewWindow, isFav, toggleFav, rename, readonly, selection, deleteSelection } = browse;
  const isFavorite = isFav(entry.id);
  return [
    !isFolder(entry) && {
      label: tr('openInNewTab'),
      icon: 'plus',
      fn: () => openEntry(entry.id, null, { newTab: true }),
    },
    !isFolder(entry) && { label: tr('openInNewWindow'), icon: 'external', fn: () => openInNewWindow(entry.id) },
    {
      label: tr(isFavorite ? 'unfav' : 'fav'),
      icon: isFavorite ? 'starOff' : 'star',
      fn: () => toggleFav(entry),
    },
    !readonly.value && '-',
    !readonly.value && { label: tr('create'), icon: 'filePlus', children: createItems(browse, tr, entry.id) },
    !readonly.value && { label: tr('rename'), icon: 'edit', fn: () => rename.start(entry) },
    !readonly.value && {
      label: tr('del'),
      icon: 'trash',
      danger: true,
      fn() {
        selection.ensureRowSelected(selKey(entry));
        return deleteSelection();
      },
    },
  ];
}

/** A tab's own menu. */
export const tabItems = (browse: BrowseApi, tr: Tr, tab: DocumentTab): MenuItem[] => [
  ...tabCloseItems(browse, tr, tab.key),
  ...(tab.id ? ['-' as const, ...entryItems(browse, tr, tab).slice(1, 3)] : []),
];
