// Pinning and reordering by dragging apps onto the dock.

import { ref } from 'vue';
import { setAppDragData } from '../../chat/entry/app-drag.ts';
import { store } from '../../core/store.ts';
import { dragKey, takeDrag } from '../icons/drag-state.ts';
import { isAppKey } from '../icons/items.ts';
import { pinDockAt } from '../prefs/dock-prefs.ts';
import { isWithin } from '../within.ts';
import { type DockItem, pinnedItems } from './items.ts';

export const dockDragUid = ref('');

/** The pinned item before which a drop would land; -1 while no drag is over the dock. */
export const dockDropIndex = ref(-1);

let dockDragKey = '';

function dockDragSrc(): string {
  return dockDragKey || (isAppKey(dragKey.value) ? dragKey.value : '');
}

export function dockDragStart({ dataTransfer }: DragEvent, item: DockItem): void {
  dockDragUid.value = item.uid;
  dockDragKey = item.key;
  if (dataTransfer) dataTransfer.effectAllowed = 'copyMove';
  setAppDragData(dataTransfer, item.app);
}

export function dockDragEnd(): void {
  dockDragUid.value = '';
  dockDragKey = '';
  dockDropIndex.value = -1;
}

export function dockDragOver({ clientX, dataTransfer }: DragEvent): void {
  if (!dockDragSrc()) return;
  if (dataTransfer) dataTransfer.dropEffect = 'move';
  const pins = pinnedItems.value.length;
  const boxes = [...document.querySelectorAll('.dock-item')].slice(0, pins).map((icon) => icon.getBoundingClientRect());
  const before = boxes.findIndex(({ left, width }) => clientX < left + width / 2);
  dockDropIndex.value = before < 0 ? pins : before;
}

export function dockDragLeave({ relatedTarget }: DragEvent): void {
  if (!isWithin(relatedTarget, '.dock, .mb-dock')) dockDropIndex.value = -1;
}

export function dockDrop(): void {
  const src = dockDragSrc();
  const index = dockDropIndex.value;
  dockDragEnd();
  takeDrag();
  if (!src || index < 0) return;
  // The stored list may hold pins that are not shown, such as those of apps that were uninstalled.
  const next = pinnedItems.value[index];
  pinDockAt(src, next ? store.dockPins.indexOf(next.key) : store.dockPins.length);
}
