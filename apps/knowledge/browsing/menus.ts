// The menus of documents, tags, tabs and the space between them. An entry that makes no sense at its place is left out;
// one that is only barred for now is disabled.

import type { InjectionKey } from 'vue';
import { openMenu } from '../../../web/app-kit/open-menu.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { MenuItem } from '../../../web/core/records/menu.ts';
import type { ConversationApi } from '../ask/conversation-api.ts';
import type { DocumentTab } from '../documents/document-tab.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import { entrySystemPath } from '../entries/files.ts';
import { isFolder, isNativeNote } from '../entries/kinds.ts';
import type { ImportApi } from '../import/import-api.ts';
import type { PersonasApi } from '../personas/personas-api.ts';
import type { StatsApi } from '../statistics/stats-api.ts';
import type { TagsApi } from '../tags/tags-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { DraggedEntry } from '../tree/drag-payloads.ts';
import { pruneNestedSelection, selKey } from '../tree/selection.ts';
import type { PinView } from '../window/views.ts';
import type { BrowseApi } from './browse-api.ts';
import { CREATE_KINDS, type CreateKindName } from './rules/create-kinds.ts';
import { PIN_LABEL } from './rules/tabs.ts';

export type Menus = ReturnType<typeof createMenus>;
/**
 * Unique per module instance, so whoever provides the menus and whoever injects them must both
 * import this very constant.
 */
export const MENUS: InjectionKey<Menus> = Symbol('menus');

/** The views that the tree's menu leads to, in its order. The first two lie over the document for a look. */
export const NAV_VIEWS = [
  ['stats', 'barChart'],
  ['planet', 'sparkles'],
  ['recent', 'history'],
  ['favorites', 'star'],
  ['personas', 'sparkles'],
  ['tags', 'tags'],
  ['trash', 'trash'],
  ['sources', 'settings2'],
] as const satisfies readonly (readonly [PinView, string])[];

/** An entry as a row, a tab or a link knows it. */
export interface MenuEntry {
  id: string;
  /**
   * May be missing or empty. The menu then takes the title from the known metadata, and an empty
   * string as the last resort.
   */
  title?: string;
  /**
   * Tells a folder from a document. A tab passes none, so the known metadata decides there.
   */
  modality?: string;
}

interface Context {
  shell: Shell;
  tr: Tr;
  browse: BrowseApi;
  editor: Pick<EditorApi, 'api' | 'document' | 'openPage' | 'reading'>;
  importing: Pick<ImportApi, 'openImport' | 'openImportFolder'>;
  ask: Pick<ConversationApi, 'addItemsToChat'>;
  statistics: Pick<StatsApi, 'openStatsFor'>;
  personas: Pick<PersonasApi, 'createPersona'>;
  tags: Pick<TagsApi, 'renameTag' | 'deleteTag'>;
  /**
   * Takes no id, which is why the menu opens the entry's document before calling it.
   */
  enrichSel(): Promise<void>;
}

/**
 * Drops a group when none of its children is left, or when it had none to begin with. For a
 * folder, all three entries of `openHow` are false, so that group goes, while `menuView` stays
 * because of its `copyRef`. It looks one level deep, and lets separators and false entries at the
 * top level through to `openMenu`.
 */
const withoutEmptyGroups = (items: readonly MenuItem[]): MenuItem[] =>
  items.filter((item) => !(typeof item === 'object' && item?.children?.every((child) => !child)));

export function createMenus(context: Context) {
  const { shell, tr, browse, editor, importing, ask, statistics, personas, tags, enrichSel } = context;
  const { os } = shell;
  const { openEntry, selection, moving, rename, readonly, kb, findMeta, tabs, closing, tree } = browse;
  // Evaluated while the items are built, so a menu that is already open keeps the state it was
  // opened with.
  const barred = () => !kb.value || readonly.value;
  const menu = (event: MouseEvent, items: MenuItem[]) => openMenu(shell, event, withoutEmptyGroups(items));

  /** What can be made anew below a document, or at the top. */
  function createKinds(parent: string): MenuItem[] {
    // The order of the keys in `CREATE_KINDS` is the order in the menu. The cast is needed because
    // `Object.keys` is typed as plain strings.
    const names = Object.keys(CREATE_KINDS) as CreateKindName[];
    return names
      .filter((name) => name !== 'canvas' || browse.hasScreen('canvas'))
      .map((name) => ({
        label: tr(CREATE_KINDS[name].label),
        icon: CREATE_KINDS[name].icon,
        disabled: barred(),
        fn: () => browse.createEntry(name, parent),
      }));
  }

  /** The browser shows its file dialog only while the click is being handled. */
  const importItems = (parent: string): MenuItem[] => [
    {
      label: `${tr('import')} · ${tr('importPickFiles')}`,
      icon: 'typeTxt',
      gesture: true,
      disabled: barred(),
      fn: () => importing.openImport(parent),
    },
    {
      label: `${tr('import')} · ${tr('importPickFolder')}`,
      icon: 'typeFolder',
      gesture: true,
      disabled: barred(),
      fn: () => importing.openImportFolder(parent),
    },
  ];

  // Shared by the submenu of an entry, the menu beside the tabs and the one for empty space. An
  // empty parent stands for the top.
  const createHere = (parent = ''): MenuItem[] => [...createKinds(parent), ...importItems(parent)];

  // Called from the click handlers, so it sees the selection as it is at the click. Moving,
  // renaming and adding to the chat work on this pruned list, while opening in tabs or with the
  // system takes the plain ids.
  const selected = () =>
    pruneNestedSelection(
      selection.selectedIds.value.map((id) => ({ id })),
      tree.index.value,
    );

  // Never fails for an entry without known metadata: title and path are then empty strings.
  function itemOf(id: string): DraggedEntry {
    const { title = '', path = '' } = findMeta(id) ?? {};
    return { kind: 'entry', id, title, path };
  }

  /** Some commands are about the open document. False when another window has it, and comes forward instead. */
  async function openFirst({ id }: MenuEntry, act: () => unknown): Promise<void> {
    // The commands passed as `act` carry no id and work on whatever document is open, so they must
    // not run when the opening gave false. A document that is open already is not opened again.
    if (browse.openId.value === id || (await openEntry(id))) await act();
  }

  // Reads the entries side by side, then opens their paths one after another. Of three entries of
  // which one has no path, two are opened and nothing is said; the notice comes when no path is
  // left at all.
  async function openWithSystem(ids: readonly string[]): Promise<void> {
    const base = kb.value?.id ?? '';
    // The catch belongs to the single read. One failure would otherwise reject the whole
    // `Promise.all`, whereas now that entry falls back to its known metadata.
    const entries = await Promise.all(ids.map((id) => editor.api.getEntry(base, id).catch(() => findMeta(id))));
    const paths = entries.map((entry) => entrySystemPath(entry, base)).filter(Boolean);
    // There is no need to return here, as the loop below has nothing to go through.
    if (paths.length === 0) os.notify(tr('openWithSystemNone'), '', { type: 'info', channel: 'toast' });
    for (const path of paths) await os.openWithSystem(path);
  }

  /** Ways to close a tab, and others with it. */
  function tabCloseItems(key: string): MenuItem[] {
    const { length } = tabs.openTabs.value;
    // Gives -1 when the tab is gone, which disables both the left and the right entry below. With
    // three tabs, position 0 bars closing to the left, and position 2 bars closing to the right
    // because it equals 3 - 1.
    const at = tabs.openTabs.value.findIndex((tab) => tab.key === key);
    // Returns a handler instead of closing at once, since the items are built before anything is
    // clicked.
    const from = (which: Parameters<typeof closing.closeTabsFrom>[1]) => () => closing.closeTabsFrom(key, which);
    return [
      { label: tr('closeTab'), fn: () => closing.closeTab(key) },
      { label: tr('closeTabsLeft'), disabled: at <= 0, fn: from('left') },
      { label: tr('closeTabsRight'), disabled: at < 0 || at === length - 1, fn: from('right') },
      { label: tr('closeOtherTabs'), disabled: length < 2, fn: from('others') },
      { label: tr('closeAllTabs'), disabled: length === 0, fn: from('all') },
    ];
  }

  // With a `tabKey` the menu belongs to a tab: it gains the group for closing and loses
  // `openInNewTab`. The entry for deletion works on the selection and not on `entry`, so the
  // callers have to select the entry before this menu is used.
  function entryItems(entry: MenuEntry, tabKey = ''): MenuItem[] {
    const { id } = entry;
    const known = findMeta(id);
    // An empty title counts as missing here, hence `||`. The modality below gives way only when it
    // is null or undefined.
    const title = entry.title || known?.title || '';
    const isDocument = !isFolder({ modality: entry.modality ?? known?.modality });
    const isFavorite = browse.isFav(id);
    // Can be true only for the open document. For another one the menu offers the text, and the
    // click opens that document first.
    const showsText = browse.openId.value === id && editor.document.value?.chosen === 'text';
    const disabled = readonly.value;
    return [
      !!tabKey && { label: tr('close'), icon: 'close', children: tabCloseItems(tabKey) },
      { label: tr('newChildDoc'), icon: 'plus', disabled, children: createHere(id) },
      {
        label: tr('addToChat'),
        icon: 'chat',
        // The title found above replaces the one from `itemOf`, which is empty when the metadata
        // is not known. From a tab, `focusAsk` is false.
        fn: () => ask.addItemsToChat([{ ...itemOf(id), title }], { focusAsk: !tabKey }),
      },
      { label: tr('rename'), icon: 'pen', disabled, fn: () => rename.start({ id, title }) },
      { label: tr('moveTo'), icon: 'move', disabled, fn: () => moving.pickMove([{ id }]) },
      { label: tr(isFavorite ? 'unfav' : 'fav'), icon: 'star', fn: () => browse.toggleFav({ id }) },
      {
        label: tr('openHow'),
        icon: 'external',
        children: [
          isDocument &&
            !tabKey && { label: tr('openInNewTab'), icon: 'plus', fn: () => openEntry(id, null, { newTab: true }) },
          isDocument && { label: tr('openInNewWindow'), icon: 'appWindow', fn: () => browse.openInNewWindow(id) },
          isDocument && os.local && { label: tr('openWithSystem'), icon: 'external', fn: () => openWithSystem([id]) },
        ],
      },
      {
        label: tr('menuView'),
        icon: 'eye',
        children: [
          isDocument &&
            !isNativeNote(known) && {
              label: tr(showsText ? 'backToPreview' : 'viewIndex'),
              icon: showsText ? 'eye' : 'fileText',
              // Null takes the choice of the text back. Which way it goes was settled when the
              // menu was built, together with the label and the icon.
              fn: () => openFirst(entry, () => editor.reading.show(showsText ? null : 'text')),
            },
          isDocument && {
            label: tr('tabHistory'),
            icon: 'history',
            fn: () => openFirst(entry, () => editor.openPage('history')),
          },
          isDocument && {
            label: tr('tabRelated'),
            icon: 'link',
            fn: () => openFirst(entry, () => editor.openPage('related')),
          },
          isDocument && {
            label: tr('viewStats'),
            icon: 'barChart',
            // Passes the id along, so unlike its neighbours it does not need the document to be
            // open.
            fn: () => statistics.openStatsFor({ entryId: id }, title),
          },
          { label: tr('copyRef'), icon: 'copy', fn: () => shell.copy(`${kb.value?.id}/${id}`) },
        ],
      },
      {
        label: tr('menuAi'),
        icon: 'sparkles',
        children: [
          { label: tr('createPersona'), icon: 'sparkles', disabled, fn: () => personas.createPersona(id, title) },
          isDocument && { label: tr('enrich'), icon: 'sparkles', disabled, fn: () => openFirst(entry, enrichSel) },
        ],
      },
      { label: tr('del'), icon: 'trash', danger: true, disabled, fn: browse.deleteSelection },
    ];
  }

  function multiItems(): MenuItem[] {
    // Taken when the menu is built. Opening in tabs and with the system use this list even if the
    // selection changes before the click.
    const ids = selection.selectedIds.value;
    // Folders are left out of opening in tabs. If nothing but folders is selected, that entry is
    // disabled.
    const documents = ids.filter((id) => !isFolder(findMeta(id)));
    const disabled = readonly.value;
    return [
      { label: tr('addToChat'), icon: 'chat', fn: () => ask.addItemsToChat(selected().map(({ id }) => itemOf(id))) },
      {
        label: tr('openInNewTab'),
        icon: 'plus',
        disabled: documents.length === 0,
        async fn() {
          // One at a time, because each opening changes the tabs. Without `newTab`, a document
          // could take the place of the one opened just before it.
          for (const id of documents) await openEntry(id, null, { newTab: true });
        },
      },
      os.local && { label: tr('openWithSystem'), icon: 'external', fn: () => openWithSystem(ids) },
      { label: tr('moveTo'), icon: 'move', disabled, fn: () => moving.pickMove(selected()) },
      {
        label: tr('renameMany'),
        icon: 'pen',
        disabled,
        fn: () => rename.renameMany(selected().map(({ id }) => itemOf(id))),
      },
      { label: tr('del'), icon: 'trash', danger: true, disabled, fn: browse.deleteSelection },
      { label: tr('clearSel'), icon: 'close', fn: selection.clearSel },
    ];
  }

  return {
    menu,
    createHere,

    // Views without a screen are left out. Without a knowledge base all that remain are disabled,
    // and `planet` is disabled as well while the scope covers everything.
    viewItems: (): MenuItem[] =>
      NAV_VIEWS.filter(([name]) => browse.hasScreen(name)).map(([name, icon]) => ({
        label: tr(PIN_LABEL[name]),
        icon,
        checked: browse.view.value === name,
        disabled: !kb.value || (name === 'planet' && browse.scope.scopeAll.value),
        fn: () => browse.setView(name),
      })),

    createMenu: (event: MouseEvent, parent = '') => menu(event, createHere(parent)),

    /** Beside the tabs, where a document that is there already can be opened as well. */
    tabCreateMenu: (event: MouseEvent, parent = '') =>
      menu(event, [
        ...createHere(parent),
        '-',
        { label: tr('openFile'), icon: 'search', fn: () => os.focusTitleSearch({ center: true }) },
      ]),

    /** The menu of a row, or of all that are selected when the row is one of them. */
    entryMenu(event: MouseEvent, entry: MenuEntry): void {
      // Has to come before the next line, which counts the selection to choose between the two
      // menus. Deletion relies on it too.
      selection.ensureRowSelected(selKey({ id: entry.id }));
      menu(event, selection.selN.value > 1 ? multiItems() : entryItems(entry));
    },

    tabMenu(event: MouseEvent, { key, id, title }: DocumentTab): void {
      // Narrows the selection to the tab's own document. Otherwise deleting from this menu would
      // hit whatever was selected in the tree. A tab without an id leaves the selection alone and
      // gets just the entries for closing.
      if (id) selection.setSel([selKey({ id })], selKey({ id }));
      menu(event, id ? entryItems({ id, title }, key) : tabCloseItems(key));
    },

    tagMenu(event: MouseEvent, { tag, count }: { tag: string; count: number }): void {
      // The commands for tags expect the tag under `name`. Filtering stays possible in a readonly
      // knowledge base, renaming and deleting do not.
      const known = { name: tag, count };
      menu(event, [
        { label: tr('tagFilterDocs', { tag }), icon: 'filter', fn: () => browse.openTagList(tag) },
        { label: tr('tagRename'), icon: 'edit', disabled: readonly.value, fn: () => tags.renameTag(known) },
        {
          label: tr('tagDelete'),
          icon: 'trash',
          danger: true,
          disabled: readonly.value,
          fn: () => tags.deleteTag(known),
        },
      ]);
    },

    /** For the space around the rows of the tree, or of a list, whose folder is then the parent of what is made. */
    spaceMenu(event: MouseEvent, { inList = false, parent = '' } = {}): void {
      // A click beside the rows is about none of them, so no earlier selection is left for a later
      // command to act on.
      selection.clearSel();
      const { selectAllBrowse, selectAllTree } = browse.actions;
      menu(event, [
        {
          label: tr('createPersona'),
          icon: 'sparkles',
          disabled: barred(),
          // No entry is named here. The title is that of the knowledge base, or its id when the
          // title is empty, or the word for the root when there is neither.
          fn: () => personas.createPersona('', kb.value?.title || kb.value?.id || tr('root')),
        },
        { label: tr('create'), icon: 'plus', disabled: barred(), children: createHere(parent) },
        { label: tr('selectAll'), icon: 'check', fn: inList ? selectAllBrowse : selectAllTree },
        { label: tr('refresh'), icon: 'refresh', fn: browse.refreshAll },
      ]);
    },
  };
}
