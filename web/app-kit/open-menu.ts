import type { MenuItem } from '../core/records/menu.ts';
import type { Shell } from './shell.ts';

/** Opens a menu at the pointer after a right click, and under the button that was pressed otherwise. */
export function openMenu({ os }: Shell, event: MouseEvent, items: MenuItem[]): void {
  // An editor's page counts from its own corner.
  const frame = event.view?.frameElement?.getBoundingClientRect();
  const { x = 0, y = 0 } = frame ?? {};
  const button = event.type === 'click' ? (event.currentTarget as Element | null) : null;
  if (!button && !frame) return os.contextMenu(event, items);
  event.preventDefault();
  event.stopPropagation();
  const { left, bottom } = button?.getBoundingClientRect() ?? { left: event.clientX, bottom: event.clientY };
  os.contextMenu({ clientX: x + left, clientY: y + bottom }, items);
}
