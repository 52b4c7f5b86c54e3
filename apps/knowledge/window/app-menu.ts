/*
 * Builds the window's menu and title bar from the current state of browsing, editor and layout,
 * and hands them to the shell in three calls. Labels, `enabled` and `checked` are plain values
 * worked out during the call, so a later change of state shows only after `applyMenu` has run
 * again. The click handlers pass the work on to the controllers.
 */
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import { NAV_VIEWS } from '../browsing/menus.ts';
import { CREATE_KINDS } from '../browsing/rules/create-kinds.ts';
import { PIN_LABEL } from '../browsing/rules/tabs.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import { isBoard } from '../entries/kinds.ts';
import type { ImportApi } from '../import/import-api.ts';
import type { SearchApi } from '../search/search-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Layout } from './layout.ts';

interface Context {
  os: Pick<Os, 'setMenu' | 'setTitleActions' | 'setTitleMenu'>;
  tr: Tr;
  browse: BrowseApi;
  editor: Pick<EditorApi, 'saveEntry' | 'revertEdit' | 'find' | 'isWriting' | 'document'>;
  search: Pick<SearchApi, 'focusField'>;
  importing: Pick<ImportApi, 'openImport'>;
  layout: Layout;
}

/** The menu bar's menu and what the title bar offers, as things stand now. Their accelerators are the window's keys. */
export function applyMenu({ os, tr, browse, editor, search, importing, layout }: Context): void {
  const { kb, readonly, view, createEntry, newLink, setView } = browse;
  const { focusSwitch, toggleFocus, chatPlace, setChatPlace } = layout;
  // Whatever creates something needs an open base that may be written to; new entries, links and
  // the import share this condition.
  const canCreate = !!kb.value && !readonly.value;
  const { value: focus } = focusSwitch;

  // An item for one kind of entry. Kinds without a key of their own pass an empty `accel`.
  const make = (name: 'text' | 'folder' | 'docx' | 'xlsx' | 'pptx', accel = '') => {
    const { label, icon } = CREATE_KINDS[name];
    return { label: tr(label), icon, accel, enabled: canCreate, onClick: () => createEntry(name) };
  };
  // Waits for the view to change before it asks for the focus; if the change fails, the focus
  // stays where it is.
  async function findEverywhere(): Promise<void> {
    await setView('search');
    search.focusField();
  }
  // A board counts as text even while nothing is being written, but only in the browse view: with
  // a board open behind the search view this is false.
  const isInText = view.value === 'browse' && (editor.isWriting.value || isBoard(editor.document.value?.entry));

  os.setMenu([
    {
      label: tr('title'),
      items: [
        make('text', 'mod+n'),
        make('folder'),
        make('docx'),
        make('xlsx'),
        make('pptx'),
        { label: tr('newLink'), icon: 'link', enabled: canCreate, onClick: () => newLink() },
        {
          label: `${tr('import')}…`,
          icon: 'upload',
          accel: 'mod+i',
          enabled: canCreate,
          onClick: () => importing.openImport(),
        },
        '-',
        { label: tr('save'), icon: 'save', accel: 'mod+s', onClick: editor.saveEntry },
        {
          label: `${tr('discardChanges')}…`,
          icon: 'undo',
          enabled: editor.isWriting.value && editor.document.value?.dirty === true,
          onClick: editor.revertEdit,
        },
        { label: tr(focus.label), icon: focus.icon, accel: 'mod+\\', checked: focus.on, onClick: toggleFocus },
        '-',
        {
          label: tr('findInDoc'),
          icon: 'search',
          accel: 'mod+f',
          // One key for two searches: inside a text it looks through the document, anywhere else
          // it leads to the search view. The choice was made when the menu was built.
          onClick: () => (isInText ? editor.find.start() : findEverywhere()),
        },
        {
          label: tr('replaceInDoc'),
          accel: 'mod+alt+f',
          enabled: isInText,
          // Unlike finding, replacing has no counterpart outside a text, so the item is disabled
          // there.
          onClick: () => editor.find.start(true),
        },
        { label: tr('searchAll'), icon: 'search', accel: 'mod+shift+f', onClick: findEverywhere },
        '-',
        ...NAV_VIEWS.filter(([name]) => !['stats', 'planet', 'sources'].includes(name)).map(([name, icon]) => ({
          label: tr(PIN_LABEL[name]),
          icon,
          enabled: !!kb.value,
          onClick: () => setView(name),
        })),
        '-',
        { label: tr('refresh'), icon: 'refresh', accel: 'mod+r', onClick: browse.refreshAll },
      ],
    },
  ]);

  // Shared by the steps back and forward. The focus button goes without it and so isn't marked
  // `wideOnly`.
  const step = { align: 'leading', wideOnly: true } as const;
  os.setTitleActions([
    { icon: focus.icon, title: tr(focus.label), align: 'leading', open: focus.on, onClick: toggleFocus },
    { ...step, icon: 'chevronLeft', title: tr('navBack'), enabled: browse.canBack(), onClick: browse.navBack },
    {
      ...step,
      icon: 'chevronRight',
      title: tr('navForward'),
      enabled: browse.canForward(),
      onClick: browse.navForward,
    },
  ]);

  // A single item carries both places for the chat, and `value` tells which one holds now.
  os.setTitleMenu([
    {
      kind: 'chatPlace',
      label: tr('kbLayout'),
      value: chatPlace.value,
      right: tr('chatPlaceRight'),
      rightTitle: tr('chatPlaceEnd'),
      center: tr('chatPlaceCenter'),
      centerTitle: tr('chatPlaceMid'),
      onClick: setChatPlace,
    },
  ]);
}
