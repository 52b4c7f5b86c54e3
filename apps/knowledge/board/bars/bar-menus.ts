import { menuAnchor, popBesideBar } from '../../../../src/common/board/geometry/popovers.ts';
import { openMenu } from '../../../../web/app-kit/open-menu.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import type { MenuItem } from '../../../../web/core/records/menu.ts';

/** In pixels, as the shell draws its menus. */
const MENU = { width: 220, row: 34, separator: 9, padding: 10 };

const boxOf = (element: unknown) => (element instanceof Element ? element.getBoundingClientRect() : null);

/** Opens a menu of the toolbar under its button, or above it when the window has no room below. */
export function openToolbarMenu(shell: Shell, event: MouseEvent, items: MenuItem[]): void {
  const at = menuAnchor(boxOf(event.currentTarget), items.filter(Boolean).length, innerHeight);
  if (!at) return openMenu(shell, event, items);
  event.stopPropagation();
  shell.os.contextMenu({ clientX: at.x, clientY: at.y }, items);
}

/** Opens a menu beside the whole bar, so that it covers less of what it arranges; under its button when there is no room. */
export function openMenuBesideBar(shell: Shell, event: MouseEvent, items: MenuItem[]): void {
  const { currentTarget: button } = event;
  const bar = button instanceof Element ? boxOf(button.closest('.board-bar')) : null;
  const h = items.reduce((sum, item) => sum + (item === '-' ? MENU.separator : item ? MENU.row : 0), MENU.padding);
  const host = { left: 0, top: 0, right: innerWidth, bottom: innerHeight };
  const at = popBesideBar(bar, boxOf(button), host, { w: MENU.width, h });
  if (!at || !bar || (at.left < bar.right && at.left + MENU.width > bar.left)) return openMenu(shell, event, items);
  event.stopPropagation();
  shell.os.contextMenu({ clientX: at.left, clientY: at.top }, items);
}
