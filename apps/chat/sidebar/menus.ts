/*
 * Builds the entries of the row menus and hands them to openMenu together with the mouse event.
 * Nothing is changed here: an entry's fn passes the item or folder on to the row actions or to the
 * filing. The lists are built at each opening, so they reflect the membership and the custom
 * folders of that moment.
 */
import { openMenu } from '../../../web/app-kit/open-menu.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { MenuItem } from '../../../web/core/records/menu.ts';
import type { SideFolder } from './folders/descriptors.ts';
import type { Filing } from './folders/filing.ts';
import type { RowActions } from './list/row-actions.ts';
import type { SideItem, SideState } from './state.ts';

/** The menus of the rows. They open at the pointer on a right click, and under their button otherwise. */
export function createMenus(shell: Shell, side: SideState, filing: Filing, actions: RowActions) {
  const { t } = shell;

  function destinations(item: SideItem): MenuItem[] {
    // Undefined for a session that was not filed by hand. The entry for removal then becomes false
    // instead of an item, and no destination is disabled.
    const current = side.membership[item.id];
    // Two steps: the first call fixes the folder while the menu is built, and the function it
    // returns does the move on a click.
    const moveTo = (folderId: string) => () => filing.moveSessionToFolder(item, folderId);
    return [
      !!current && { icon: 'folderMinus', label: t('sidebarRemoveFromFolder'), fn: moveTo('') },
      ...side.customFolders.map(({ id, name }) => ({
        icon: 'folder',
        label: name,
        disabled: id === current,
        fn: moveTo(id),
      })),
      { icon: 'folderPlus', label: t('sidebarNewFolder'), fn: () => filing.createSideFolder(item) },
    ];
  }

  function sideRowMenu(event: MouseEvent, item: SideItem, busy: boolean): void {
    const { id } = item;
    openMenu(shell, event, [
      { icon: 'external', label: t('sidebarOpenWindow'), fn: () => actions.openInWindow(item) },
      { icon: 'edit', label: t('sidebarRename'), fn: () => actions.renameSession(item) },
      { icon: 'brain', label: t('sidebarAutoTitle'), disabled: busy, fn: () => actions.autoTitleSession(id) },
      { icon: 'doc', label: t('mnExportMd'), fn: () => actions.exportSession(id) },
      { icon: 'folder', label: t('sidebarMoveTo'), children: destinations(item) },
      { icon: 'trash', label: t('mnDeleteChat'), danger: true, disabled: busy, fn: () => actions.deleteSession(id) },
    ]);
  }

  function folderMenu(event: MouseEvent, folder: SideFolder): void {
    // Folders of plugins and apps are derived and not stored by the user, so there is nothing to
    // pin, rename or delete.
    if (folder.kind !== 'custom') return;
    openMenu(shell, event, [
      {
        icon: folder.pinned ? 'pinOff' : 'pin',
        label: t(folder.pinned ? 'sidebarUnpinFolder' : 'sidebarPinFolder'),
        fn: () => filing.togglePinFolder(folder),
      },
      { icon: 'edit', label: t('menuRenameFolder'), fn: () => filing.renameSideFolder(folder) },
      { icon: 'trash', label: t('sidebarDeleteFolder'), danger: true, fn: () => filing.deleteSideFolder(folder) },
    ]);
  }

  return { sideRowMenu, folderMenu };
}
