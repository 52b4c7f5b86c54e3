// The narrow desktop's touch handling. A press on an icon becomes a tap, a menu, a drag or a swipe of the pages.

import { closeCtxMenu } from '../../core/context-menu/context-menu.ts';
import { store } from '../../core/store.ts';
import { folderApps } from '../folders/folders.ts';
import { folderItemMenu, iconMenu } from '../menus/icon-menus.ts';
import { isWithin } from '../within.ts';
import {
  clearDrop,
  dragGrab,
  type DragPoint,
  iconClicksSuppressed,
  suppressIconClicks,
  takeDrag,
} from './drag-state.ts';
import { beginIconDrag, desktopDragDrop, folderIconDragOver, folderIconDrop, iconDragOver, iconDrop } from './drag.ts';
import type { DesktopItem } from './items.ts';
import { desktopItems, desktopNarrow, initializeNarrowLayout } from './layout.ts';
import { desktopEditing, itemClick } from './opening.ts';
import { desktopIconsRef, setPageSnapping, snapDesktopPage, stopPageTurning, trackDragPage } from './paging.ts';

const LONG_PRESS_MS = 550;
/**
 * Distances are in CSS pixels and times in milliseconds. Between 16 and 28 pixels a quick, flat
 * movement is still undecided.
 */
const MOVE_THRESHOLD = 16;
const SWIPE = { withinMs: 200, distance: 28, flatness: 1.25 };
const TAP = { withinMs: 350, distance: 8 };

/** Aborting it removes everything that the running gesture has set up. */
let gesture: AbortController | undefined;

/**
 * Also runs at the start of every gesture and after its regular end, so it has to cope with
 * nothing being under way. The abort handlers run synchronously within the abort.
 */
export function endIconDrag(): void {
  gesture?.abort();
  gesture = undefined;
  stopPageTurning();
  takeDrag();
}

export function toggleDesktopEditing(): void {
  // Arranging can be left at any time, but not entered before the preferences have loaded.
  if (!store.desktopPrefsLoaded && !desktopEditing.value) return;
  endIconDrag();
  initializeNarrowLayout();
  desktopEditing.value = !desktopEditing.value;
}

const startsGesture = (event: PointerEvent) => desktopNarrow.value && event.isPrimary && event.button === 0;
const distanceBetween = (a: DragPoint, b: DragPoint) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY);
/**
 * An event that is not cancelable, as when the browser is already scrolling, is left alone.
 */
const prevent = (event: Event) => event.cancelable && event.preventDefault();

interface PointerHandlers {
  move(event: PointerEvent): void;
  /** Not called when the gesture is cut short from outside. */
  end(event: PointerEvent, released: boolean): void;
}

/**
 * Makes a press the one running gesture. The previous one is ended first, which also empties the
 * drag state, so a caller may begin its drag only after this returns.
 */
function followPointer(press: PointerEvent, { move, end }: PointerHandlers): AbortSignal {
  endIconDrag();
  gesture = new AbortController();
  const { signal } = gesture;
  const own = (event: PointerEvent) => event.pointerId === press.pointerId;
  const finish = (event: PointerEvent) => {
    if (!own(event)) return;
    // The handler runs before endIconDrag, because a drop still needs the drag key that takeDrag
    // empties. A pointercancel arrives with `released` false.
    end(event, event.type === 'pointerup');
    endIconDrag();
  };
  addEventListener('pointermove', (event) => own(event) && move(event), { signal });
  addEventListener('pointerup', finish, { signal });
  addEventListener('pointercancel', finish, { signal });
  return signal;
}

export function desktopPointerDown(press: PointerEvent): void {
  if (!isWithin(press.target, '.dicon, .window, .folder-pop-mask, .desktop-dots')) startDesktopEmptyTap(press);
}

/** A tap on the empty desktop ends the arranging. */
function startDesktopEmptyTap(press: PointerEvent): void {
  // Shortly after an icon gesture a tap here is ignored, so that it does not end the arranging by
  // accident.
  if (!startsGesture(press) || iconClicksSuppressed()) return;
  const strayed = (event: PointerEvent) => distanceBetween(press, event) > TAP.distance;
  followPointer(press, {
    // Straying aborts the gesture at once, so `end` is not called and coming back does not make it
    // a tap.
    move: (event) => strayed(event) && endIconDrag(),
    end(event, released) {
      const tapped = released && !strayed(event) && event.timeStamp - press.timeStamp < TAP.withinMs;
      if (tapped) desktopEditing.value = false;
    },
  });
}

/** `pickup` begins the drag at once, as a grip does. */
export function iconPointerDown(press: PointerEvent, item: DesktopItem, { pickup = false } = {}): void {
  const handle = press.target instanceof Element && press.target.closest<HTMLElement>('.dicon');
  if (!handle || !startsGesture(press)) return;
  press.preventDefault();
  press.stopPropagation();
  trackIconPress(press, item, handle, pickup || desktopEditing.value);
}

/**
 * Runs one press as a small state machine. 'pressed' can turn into any other phase and 'menu' only
 * into 'dragging', while 'panning' and 'dragging' last until the pointer is released or the
 * gesture is aborted.
 */
function trackIconPress(press: PointerEvent, item: DesktopItem, handle: HTMLElement, dragAtOnce: boolean): void {
  const area = desktopIconsRef.value;
  const inFolder = isWithin(handle, '.folder-pop');
  const startScroll = area?.scrollLeft ?? 0;
  let phase: 'pressed' | 'menu' | 'panning' | 'dragging' = 'pressed';
  let last = press;
  let ghost: HTMLElement | undefined;

  const signal = followPointer(press, { move, end });
  holdPointer(handle, press.pointerId, signal);
  const longPress = setTimeout(openMenu, LONG_PRESS_MS);
  // Runs however the gesture ends, so the timer, the ghost and the page snapping are restored in
  // this one place.
  signal.addEventListener('abort', () => {
    clearTimeout(longPress);
    ghost?.remove();
    setPageSnapping(true);
  });
  if (dragAtOnce) beginDrag();

  function openMenu(): void {
    // The timer keeps running after a drag or a swipe has begun, and must not open a menu over it.
    if (phase !== 'pressed') return;
    phase = 'menu';
    (inFolder ? folderItemMenu : iconMenu)({ clientX: last.clientX, clientY: last.clientY }, item);
  }

  function beginDrag(): void {
    phase = 'dragging';
    closeCtxMenu();
    // The grab point comes from the original press, not from where the finger has got to, and the
    // ghost needs it before it can be placed.
    beginIconDrag(press, item);
    ghost = document.body.appendChild(ghostOf(handle));
    moveGhost(ghost, last);
  }

  function move(event: PointerEvent): void {
    prevent(event);
    last = event;
    if (phase === 'pressed' || phase === 'menu') {
      if (distanceBetween(press, event) < MOVE_THRESHOLD) return;
      // A touch that has gone 20 across and 5 down after 100 ms is undecided, and at 30 across it
      // pans. The same movement after 250 ms drags. Inside a folder, or once the menu is open, it
      // drags in any case.
      if (phase !== 'pressed' || inFolder || !isQuickAndFlat(press, event)) beginDrag();
      // A finger reports every few pixels, so each swipe passes through the distance at which a drag would begin.
      else if (distanceBetween(press, event) < SWIPE.distance) return;
      else phase = 'panning';
    }
    if (ghost) follow(ghost, event);
    else if (area) {
      // Snapping would pull the strip back to a page while it follows the finger.
      setPageSnapping(false);
      area.scrollLeft = startScroll - (event.clientX - press.clientX);
    }
  }

  function end(event: PointerEvent, released: boolean): void {
    const moved = distanceBetween(press, event);
    // A drag that began at once has no 'pressed' phase, so it counts as a tap if it ends within 8
    // pixels of the press.
    const tapped = phase === 'pressed' ? moved < MOVE_THRESHOLD : dragAtOnce && moved <= TAP.distance;
    if (tapped) {
      // For an app or a file this returns before the suppression below, which leaves the following
      // click to do its work.
      if (!released || item.kind !== 'folder') return;
      itemClick(item);
    }
    // A cancelled swipe is sent back to the scroll position it started from.
    if (phase === 'panning') snapDesktopPage(released ? undefined : startScroll);
    if (phase === 'dragging' && released && !tapped) drop(event);
    // Also after opening a folder: the click that follows would land on whatever its pop-up has put under the finger.
    suppressIconClicks();
  }
}

function isQuickAndFlat(press: PointerEvent, move: PointerEvent): boolean {
  // With 20 across, 15 down is flat (20 > 18.75) and 16 down is not.
  const flat = Math.abs(move.clientX - press.clientX) > SWIPE.flatness * Math.abs(move.clientY - press.clientY);
  const quick = move.timeStamp - press.timeStamp < SWIPE.withinMs;
  return press.pointerType !== 'mouse' && flat && quick;
}

/** Keeps the browser from scrolling, and from showing its own menu, while the gesture lasts. */
function holdPointer(handle: HTMLElement, pointerId: number, signal: AbortSignal): void {
  // Browsers treat touchmove listeners on the window as passive by default, and a passive listener
  // cannot prevent scrolling.
  for (const target of [handle, window]) target.addEventListener('touchmove', prevent, { passive: false, signal });
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener('contextmenu', swallow, { capture: true, signal });
  // A touch is first captured by the element pressed, often a child of the handle. Moving the
  // capture makes that child lose it, and its event bubbles up to here without meaning the end.
  handle.addEventListener('lostpointercapture', ({ target }) => target === handle && endIconDrag(), { signal });
  signal.addEventListener(
    'abort',
    () => handle.hasPointerCapture(pointerId) && handle.releasePointerCapture(pointerId),
  );
  try {
    handle.setPointerCapture(pointerId);
  } catch {
    // The pointer is gone already. The window's listeners still see the gesture out.
  }
}

/**
 * The copy loses its key, so that aim cannot take it for a real icon, and gets a fixed width
 * because it no longer sits in its cell.
 */
function ghostOf(handle: HTMLElement): HTMLElement {
  const ghost = handle.cloneNode(true) as HTMLElement;
  ghost.removeAttribute('data-icon-key');
  ghost.classList.add('desktop-drag-ghost');
  ghost.inert = true;
  ghost.style.width = `${handle.offsetWidth}px`;
  return ghost;
}

function moveGhost(ghost: HTMLElement, { clientX, clientY }: DragPoint): void {
  Object.assign(ghost.style, { left: `${clientX - dragGrab.dx}px`, top: `${clientY - dragGrab.dy}px` });
}

/** What is under the finger, with the intent set as if a native drag had passed over it. */
function aim({ clientX, clientY }: PointerEvent) {
  // The captured pointer reports the handle as its target, so what lies beneath has to be looked
  // up by position.
  const target = document.elementFromPoint(clientX, clientY);
  const point = { clientX, clientY, target };
  const key = target?.closest<HTMLElement>('.dicon')?.dataset.iconKey;
  const inFolder = isWithin(target, '.folder-pop');
  const candidates: DesktopItem[] = inFolder ? folderApps.value : desktopItems.value;
  const item = candidates.find((candidate) => candidate.key === key);
  if (item) (inFolder ? folderIconDragOver : iconDragOver)(point, item);
  else clearDrop();
  return { point, item, inFolder };
}

function follow(ghost: HTMLElement, event: PointerEvent): void {
  moveGhost(ghost, event);
  trackDragPage(aim(event).point);
}

function drop(event: PointerEvent): void {
  // Aims once more at the point of release, since the page may have moved under a resting finger.
  // This also sets the intent that the drop handlers read.
  const { point, item, inFolder } = aim(event);
  if (item && inFolder) folderIconDrop(item);
  else if (item) iconDrop(point, item);
  else if (isWithin(point.target, '.desktop')) desktopDragDrop(point);
}
