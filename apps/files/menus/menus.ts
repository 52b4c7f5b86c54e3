// The menus of the menu bar and those at the pointer.

import { onScopeDispose, watchEffect } from 'vue';
import { isAbsBrowserPath } from '../../../src/common/browser-path.ts';
import { openMenu } from '../../../web/app-kit/open-menu.ts';
import type { MenuItem } from '../../../web/core/records/menu.ts';
import { cwdLabel } from '../browse/browser.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import { isTextEditable, markdownMenuVisible, type Row } from '../list/kinds.ts';
import type { FilesWindow } from '../window/files-window.ts';

export type Menus = ReturnType<typeof createMenus>;

/**
 * Builds the menu bar, the shortcuts and the pointer menus from one set of commands. The menu bar
 * is set anew by an effect whenever something it read changes, while pointer menus are put
 * together at the moment they open. Must be called inside a Vue scope, since the effect and the
 * shortcuts end with it.
 */
export function createMenus(
  { shell, t, trash, browser, list, selection, changes, commands }: FilesWindow,
  { chooseFiles, openFilter }: { chooseFiles(): void; openFilter(): void },
) {
  const { os } = shell;
  // These stay refs after being taken apart, so read `.value` at the time of use; a value stored
  // here would go on describing the first folder.
  const { cwd, isReadOnly, isTrashCwd, places } = browser;
  const { selectedEntries, primarySelected } = selection;
  const { clipboard } = changes;

  const isSingle = () => selectedEntries.value.length === 1;
  // Decides whether a paste is offered. `act.paste` looks at the folder again when it runs, as a
  // shortcut gets there without this check.
  const canPaste = () => !isReadOnly.value && clipboard.value !== null;
  // A function, because the wording depends on whether the trash is on show when the menu is
  // built.
  const removeLabel = () => t(isTrashCwd.value ? 'hardRemove' : 'remove');
  const reload = () => browser.refresh({ byUser: true });

  /** Runs a command on the one selected entry. */
  const onPrimary = (command: (row: Row) => unknown) => () => {
    const row = primarySelected.value;
    // `primarySelected` gives a row even when several are chosen, so the count has to be checked
    // as well: with three rows selected, a command for one entry does nothing.
    if (row && isSingle()) void command(row);
  };
  const onSelected = (command: (rows: readonly Row[]) => unknown) => () => {
    // Hands over the array as it is now. A later change of the selection makes a new array, so a
    // command still under way keeps the rows it began with.
    if (selectedEntries.value.length > 0) void command(selectedEntries.value);
  };
  const inFolder = (command: (folder: string) => unknown) => () => {
    // The folder is read when the command runs, not when the menu was built, so the command goes
    // to the folder then on show.
    if (!isReadOnly.value) void command(cwd.value);
  };
  // Wraps the other helpers, as in `ifWritable(onSelected(remove))`: first the folder must be
  // writable, then there must be rows, and only then does the command run. Each check is made at
  // the call.
  const ifWritable = (command: () => unknown) => () => {
    if (!isReadOnly.value) command();
  };

  // Takes a list so that the whole selection and the single row of a row menu go the same way. The
  // labels come from `trash.labelOf`, not from the row itself.
  const remove = (rows: readonly Row[]) =>
    changes.remove(rows.map((row) => ({ path: row.path, label: trash.labelOf(row) })));

  // Shared by the menu bar, the shortcuts and the pointer menus. Every command here checks its own
  // conditions, so a caller needs no check to avoid an empty selection. `copy` has no check for
  // writing, since it leaves the folder as it is.
  const act = {
    open: onPrimary(commands.openEntry),
    preview: onPrimary(commands.previewEntry),
    rename: ifWritable(onPrimary(changes.renameEntry)),
    remove: ifWritable(onSelected(remove)),
    cut: ifWritable(onSelected((rows) => changes.take('cut', rows))),
    copy: onSelected((rows) => changes.take('copy', rows)),
    paste: inFolder(changes.paste),
    duplicate: ifWritable(onSelected(changes.duplicate)),
    mkdir: inFolder(changes.mkdir),
    newFile: inFolder(changes.newFile),
    openWithSystem: onSelected((rows) => rows.forEach(({ path }) => void commands.openWithSystem(path))),
    revealInSystem: onSelected((rows) => rows.forEach(({ path }) => void commands.revealInSystem(path))),
  };

  /** Goes up with every change of what the menu bar shows. */
  watchEffect(() => {
    const row = primarySelected.value;
    const single = isSingle();
    // Also vouches for `row`: TypeScript carries the check over to `row.name` in the entry for
    // editing, which works only as long as both are constants.
    const file = single && row !== undefined && !row.dir;
    const some = selectedEntries.value.length > 0;
    const writable = !isReadOnly.value;
    const listed = list.sortedEntries.value.length > 0;
    const { recent } = places.places.value;
    // Stands in both the file menu and the edit menu.
    const pathItems = [
      { label: t('copyRelPath'), enabled: single, onClick: onPrimary(commands.copyRelativePath) },
      { label: t('copyAbsPath'), enabled: single, onClick: onPrimary(commands.copyAbsolutePath) },
    ];

    // Refs read while this list is built count as well, such as the undo stack and
    // `browser.atRoot`, so undo is enabled as soon as there is something to undo.
    os.setMenu([
      {
        label: shell.t('mnFile'),
        items: [
          { label: t('mnOpen'), accel: 'mod+o', enabled: single, onClick: act.open },
          { label: t('preview'), accel: 'mod+y', enabled: file, onClick: act.preview },
          os.local && { label: t('openWithSystem'), enabled: some, onClick: act.openWithSystem },
          os.local && { label: t('revealInSystem'), enabled: some, onClick: act.revealInSystem },
          { label: t('edit'), enabled: file && isTextEditable(row.name), onClick: onPrimary(commands.editInNotepad) },
          { label: t('download'), accel: 'mod+s', enabled: file, onClick: onPrimary(commands.download) },
          { label: t('toDesktop'), enabled: single, onClick: onPrimary(commands.toDesktop) },
          ...pathItems,
          { label: t('openTerminal'), enabled: single, onClick: onPrimary(commands.copyTerminalCommand) },
          { label: t('getInfo'), enabled: single, onClick: onPrimary(commands.showInfo) },
          '-',
          { label: shell.t('mnNewFolder'), accel: 'mod+shift+n', enabled: writable, onClick: act.mkdir },
          { label: t('newFile'), accel: 'mod+n', enabled: writable, onClick: act.newFile },
          { label: t('upload'), accel: 'mod+u', enabled: writable, onClick: chooseFiles },
          '-',
          { label: t('rename'), accel: 'mod+e', enabled: writable && single, onClick: act.rename },
          { label: removeLabel(), accel: 'mod+backspace', enabled: writable && some, onClick: act.remove },
          { label: t('emptyTrash'), enabled: writable && isTrashCwd.value, onClick: changes.emptyTrash },
        ],
      },
      {
        label: t('editMenu'),
        items: [
          { label: t('undo'), accel: 'mod+z', enabled: changes.undoStack.value.length > 0, onClick: changes.undo },
          '-',
          { label: t('cut'), accel: 'mod+x', enabled: writable && some, onClick: act.cut },
          { label: t('copy'), accel: 'mod+c', enabled: some, onClick: act.copy },
          { label: t('paste'), accel: 'mod+v', enabled: canPaste(), onClick: act.paste },
          { label: t('duplicate'), accel: 'mod+d', enabled: writable && some, onClick: act.duplicate },
          '-',
          ...pathItems,
        ],
      },
      {
        label: shell.t('mnView'),
        items: [
          { label: t('mnSelectAll'), accel: 'mod+a', enabled: listed, onClick: selection.selectAll },
          { label: t('mnInvertSel'), accel: 'mod+shift+i', enabled: listed, onClick: selection.invertSel },
          '-',
          { label: shell.t('mnGoUp'), accel: 'mod+arrowup', enabled: !browser.atRoot.value, onClick: browser.up },
          { label: t('filterPlaceholder'), accel: 'mod+f', onClick: openFilter },
          { label: shell.t('mnRefresh'), accel: 'alt+r', onClick: reload },
        ],
      },
      {
        label: t('recent'),
        items:
          recent.length > 0
            ? [
                ...recent.map(({ path }) => ({
                  label: cwdLabel(path, t),
                  icon: 'history',
                  onClick: () => browser.load(path),
                })),
                '-' as const,
                { label: t('clearRecent'), onClick: places.clearRecent },
              ]
            : [{ label: t('recentEmpty'), enabled: false }],
      },
    ]);
  });

  // These work whatever the menu bar allows, and look for themselves whether there is anything to do.
  const keys: Record<string, () => unknown> = {
    'mod+a': selection.selectAll,
    'mod+shift+i': selection.invertSel,
    'mod+c': act.copy,
    'mod+x': act.cut,
    'mod+v': act.paste,
    'mod+z': changes.undo,
    'mod+f': openFilter,
    'mod+n': act.newFile,
    'mod+d': act.duplicate,
  };
  // `add` gives back what undoes it, and that is left to the scope; otherwise the shortcuts would
  // outlive the window's scope.
  for (const [accel, run] of Object.entries(keys)) onScopeDispose(os.shortcuts.add(accel, run));

  /** Opening by the host's own programs, for one path. */
  const systemItems = (path: string): MenuItem[] =>
    commands.canUseSystem(path)
      ? [
          { icon: 'external', label: t('openWithSystem'), fn: () => commands.openWithSystem(path) },
          { icon: 'reveal', label: t('revealInSystem'), fn: () => commands.revealInSystem(path) },
        ]
      : [];
  // Gives `false` when there is nothing to paste; `MenuItem` allows that, so the lists can hold
  // conditions in place.
  const pasteItem = (): MenuItem => canPaste() && { icon: 'clipboard', label: t('paste'), fn: act.paste };

  // For a row that is the whole selection. Some items act on `row`, but cut, copy and duplicate go
  // through `act` and so act on the selection; the two agree only because `openRowMenu` selects
  // the row first and comes here for a single one.
  function menuItems(row: Row): MenuItem[] {
    const writable = !isReadOnly.value;
    const { path, name, dir } = row;
    return [
      dir
        ? { icon: 'folder', label: t('mnOpen'), fn: () => commands.openEntry(row) }
        : { icon: 'eye', label: t('preview'), fn: () => commands.previewEntry(row) },
      markdownMenuVisible(row, 1) && { icon: 'fileMd', label: t('mdEdit'), fn: () => commands.openMarkdown(row) },
      ...systemItems(path),
      !dir && isTextEditable(name) && { icon: 'edit', label: t('edit'), fn: () => commands.editInNotepad(row) },
      !dir && { icon: 'download', label: t('download'), fn: () => commands.download(row) },
      { icon: 'ostrel', label: t('askOstrel'), fn: () => commands.askOstrel(row) },
      { icon: 'link', label: t('toDesktop'), fn: () => commands.toDesktop(row) },
      {
        icon: 'pin',
        label: t(places.isFavorite(path) ? 'removeFavorite' : 'addFavorite'),
        // One call both adds and removes; the label above tells which it will be, as of the
        // opening of the menu.
        fn: () => places.toggleFavoritePath(path),
      },
      '-',
      writable && { icon: 'scissors', label: t('cut'), fn: act.cut },
      { icon: 'copy', label: t('copy'), fn: act.copy },
      pasteItem(),
      writable && { icon: 'copy', label: t('duplicate'), fn: act.duplicate },
      '-',
      { icon: 'copy', label: t('copyRelPath'), fn: () => commands.copyRelativePath(row) },
      { icon: 'clipboard', label: t('copyAbsPath'), fn: () => commands.copyAbsolutePath(row) },
      { icon: 'terminal', label: t('openTerminal'), fn: () => commands.copyTerminalCommand(row) },
      { icon: 'info', label: t('getInfo'), fn: () => commands.showInfo(row) },
      writable && '-',
      writable && { icon: 'edit', label: t('rename'), fn: () => changes.renameEntry(row) },
      writable && { icon: 'trash', label: removeLabel(), danger: true, fn: () => remove([row]) },
    ];
  }

  // Holds only commands that take any number of rows. They all go through `act`, which reads the
  // selection when an item is chosen.
  function multipleItems(): MenuItem[] {
    const writable = !isReadOnly.value;
    return [
      os.local && { icon: 'external', label: t('openWithSystem'), fn: act.openWithSystem },
      os.local && { icon: 'reveal', label: t('revealInSystem'), fn: act.revealInSystem },
      writable && { icon: 'scissors', label: t('cut'), fn: act.cut },
      { icon: 'copy', label: t('copy'), fn: act.copy },
      pasteItem(),
      writable && { icon: 'copy', label: t('duplicate'), fn: act.duplicate },
      writable && { icon: 'trash', label: removeLabel(), danger: true, fn: act.remove },
    ];
  }

  // Doesn't check anything itself: each menu that uses it first makes sure that the folder on show
  // is writable.
  const emptyItem = (): MenuItem => ({
    icon: 'close',
    label: t('emptyTrash'),
    danger: true,
    fn: changes.emptyTrash,
  });

  return {
    act,
    reload,

    openRowMenu(event: MouseEvent, row: Row): void {
      // Has to come before the menu is chosen. With a and b selected, a click on c selects c alone
      // and opens the menu for one row; a click on a keeps both and opens the menu for several.
      if (!selection.isSel(row.path)) selection.only(row);
      os.contextMenu(event, isSingle() ? menuItems(row) : multipleItems());
    },

    openBlankMenu(event: MouseEvent): void {
      // The menu is about the folder itself, so no rows may stay selected that its commands don't
      // concern.
      selection.clearSel();
      const writable = !isReadOnly.value;
      os.contextMenu(event, [
        ...systemItems(cwd.value),
        pasteItem(),
        writable && { icon: 'folderPlus', label: shell.t('mnNewFolder'), fn: act.mkdir },
        writable && { icon: 'plus', label: t('newFile'), fn: act.newFile },
        writable && { icon: 'paperclip', label: t('upload'), gesture: true, fn: chooseFiles },
        list.sortedEntries.value.length > 0 && { icon: 'check', label: t('mnSelectAll'), fn: selection.selectAll },
        { icon: 'refresh', label: shell.t('mnRefresh'), fn: reload },
        writable && isTrashCwd.value && emptyItem(),
      ]);
    },

    // Knows a favorite by its path alone, without a row, hence `copyPathString` here. The path
    // must be a favorite already, because the item that removes it is a toggle.
    openFavoriteMenu(event: MouseEvent, path: string): void {
      os.contextMenu(event, [
        { icon: 'folder', label: t('mnOpen'), fn: () => browser.load(path) },
        ...systemItems(path),
        { icon: 'pin', label: t('removeFavorite'), fn: () => places.toggleFavoritePath(path) },
        { icon: 'clipboard', label: t('copyAbsPath'), fn: () => commands.copyPathString(path) },
      ]);
    },

    openTrashMenu(event: MouseEvent): void {
      // The trash is emptied from here whichever folder is on show, so `isTrashCwd` isn't asked,
      // unlike in the menu of the blank space.
      os.contextMenu(event, [
        { icon: 'trash', label: t('mnOpen'), fn: () => browser.load(TRASH_ROOT) },
        !isReadOnly.value && emptyItem(),
      ]);
    },

    /** The folders that a long trail leaves out. */
    openCrumbMenu(event: MouseEvent, hidden: readonly { label: string; path: string }[]): void {
      openMenu(
        shell,
        event,
        hidden.map(({ label, path }) => ({ icon: 'folder', label, fn: () => browser.load(path) })),
      );
    },
  };
}

/** The clipboard holds entries of the computer, which a paste copies. */
export const holdsComputerPaths = (paths: readonly string[] | undefined) => paths?.some(isAbsBrowserPath) ?? false;
