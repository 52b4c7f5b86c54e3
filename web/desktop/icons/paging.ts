// The pages of the narrow desktop, which scroll sideways and snap.

import { ref, shallowRef } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';
import { isWithin } from '../within.ts';
import { clearDrop, dragKey, type DragPoint } from './drag-state.ts';
import { desktopNarrow, desktopPages } from './layout.ts';

const PAGE_TURN = { edge: 30, firstMs: 650, nextMs: 700 };

export const desktopIconsRef = shallowRef<HTMLElement | null>(null);
export const desktopPage = ref(0);

let turnTimer: ReturnType<typeof setTimeout> | undefined;
let turnDirection = 0;

const existingPage = (page: number) => clamp(page, 0, desktopPages.value.length - 1);

/** The page that is in sight. It may be the spare one of a drag that has just ended. */
export function pageAtScroll(scrollLeft = desktopIconsRef.value?.scrollLeft ?? 0): number {
  const width = desktopIconsRef.value?.clientWidth;
  return width ? Math.round(scrollLeft / width) : 0;
}

export function onDesktopIconsScroll(): void {
  desktopPage.value = existingPage(pageAtScroll());
}

export function showPage(page: number): void {
  const area = desktopIconsRef.value;
  desktopPage.value = existingPage(page);
  if (area && desktopNarrow.value) area.scrollLeft = desktopPage.value * area.clientWidth;
}

/** Leaves a page that has just gone. */
export function keepPageInRange(): void {
  if (desktopPage.value !== existingPage(desktopPage.value)) showPage(desktopPage.value);
}

/** Snapping has to be off while a finger moves the pages, or the browser would pull them back at every step. */
export function setPageSnapping(on: boolean): void {
  desktopIconsRef.value?.style.setProperty('scroll-snap-type', on ? null : 'none');
}

export function snapDesktopPage(scrollLeft?: number): void {
  const page = pageAtScroll(scrollLeft);
  setPageSnapping(true);
  showPage(page);
}

/** Turns the pages for as long as a dragged icon is held at the left or right edge. */
export function trackDragPage(point: DragPoint): void {
  const direction = edgeAt(point);
  if (direction === turnDirection) return;
  stopPageTurning();
  turnDirection = direction;
  if (direction) turnTimer = setTimeout(turnPage, PAGE_TURN.firstMs);
}

export function stopPageTurning(): void {
  clearTimeout(turnTimer);
  turnDirection = 0;
}

function edgeAt({ clientX, clientY, target }: DragPoint): number {
  if (!desktopNarrow.value || !dragKey.value || isWithin(target, '.folder-pop, .window')) return 0;
  const box = desktopIconsRef.value?.getBoundingClientRect();
  if (!box || clientY < box.top || clientY > box.bottom) return 0;
  if (clientX <= box.left + PAGE_TURN.edge) return -1;
  return clientX >= box.right - PAGE_TURN.edge ? 1 : 0;
}

function turnPage(): void {
  showPage(desktopPage.value + turnDirection);
  clearDrop();
  turnTimer = setTimeout(turnPage, PAGE_TURN.nextMs);
}
