import type { MenuItem } from '../core/records/menu.ts';
import type { Shell } from './shell.ts';

/** Opens a menu at the pointer after a right click, and under the button that was pressed otherwise. */
export function openMenu({ os }: Shell, event: MouseEvent, items: MenuItem[]): void {
  if (event.type !== 'click' || !(event.currentTarget instanceof Element)) return os.contextMenu(event, items);
  event.stopPropagation();
  const { left, bottom } = event.currentTarget.getBoundingClientRect();
  os.contextMenu({ clientX: left, clientY: bottom }, items);
}
