/*
 * Starts drag sorting on an element and registers its destruction with `manage`; the caller's
 * options are spread last, so they can replace the default animation of 150 ms.
 */
import type Sortable from 'sortablejs';
import type { WindowRecord } from '../../core/records/window.ts';
import { manage } from '../../core/windows/resources.ts';
import { loadLib } from '../libs/load-lib.ts';

/** Lets the user reorder the children of `el` by dragging. */
export async function createManagedSortable(
  win: WindowRecord | null,
  el: HTMLElement | null | undefined,
  options: Sortable.Options = {},
) {
  if (!el) throw new Error('os.sortable: missing container element');
  const sortable = (await loadLib('sortable')).create(el, { animation: 150, ...options });
  return manage(win, { sortable }, () => sortable.destroy());
}
