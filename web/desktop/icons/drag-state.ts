// What the native drag, the pointer drag, the folder pop-up and the dock know of the icon that is being moved.

import { ref } from 'vue';

export type DropMode = 'before' | 'after' | 'merge' | 'into';

/** Where a drag is: a native drag event, or what the pointer drag found under the finger. */
export interface DragPoint {
  clientX: number;
  clientY: number;
  target: EventTarget | null;
}

const CLICK_SUPPRESSION_MS = 450;

export const dragKey = ref('');
export const dropTarget = ref('');
export const dropMode = ref<DropMode | ''>('');

/** Where the icon was grabbed, from its top left corner. */
export const dragGrab = { dx: 0, dy: 0 };

let suppressIconClickUntil = 0;

export function setDrop(target: string, mode: DropMode | ''): void {
  dropTarget.value = target;
  dropMode.value = mode;
}

export function clearDrop(): void {
  setDrop('', '');
}

/** Ends the drag, and tells what was dragged and with which intent. */
export function takeDrag(): { src: string; mode: DropMode | '' } {
  const drag = { src: dragKey.value, mode: dropMode.value };
  dragKey.value = '';
  clearDrop();
  return drag;
}

/** The box of the icon under the pointer. */
export function iconBoxAt({ target }: DragPoint): DOMRect | undefined {
  return target instanceof Element ? target.closest('.dicon')?.getBoundingClientRect() : undefined;
}

/** Keeps the click that ends a gesture from opening whatever is under the finger. */
export function suppressIconClicks(): void {
  suppressIconClickUntil = Date.now() + CLICK_SUPPRESSION_MS;
}

export function iconClicksSuppressed(): boolean {
  return Date.now() < suppressIconClickUntil;
}
