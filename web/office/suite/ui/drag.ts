/*
 * Follows one pointer drag at a time, from the press to a release, which calls `up`, or to a
 * break, which calls `cancel` with a reason. The module holds the cancel function of the running
 * drag, so a new press can end the old one. Window listeners and pointer capture work side by
 * side, and one abort signal removes them together. Both endings clean up before the caller's
 * callback, which therefore finds no drag running.
 */
import { brushOn } from './brush.ts';

/**
 * 'new' is another press, 'button' a second button, 'lost-release' a release that went unheard,
 * and 'lost' a pointer or capture taken away; 'api' comes from `dragCancel`.
 */
export type CancelReason = 'new' | 'button' | 'lost-release' | 'lost' | 'undo' | 'esc' | 'blur' | 'api';

/** Positions are those of the window, in CSS pixels. */
export interface DragState<Data = Record<string, unknown>> {
  x0: number;
  y0: number;
  x: number;
  y: number;
  dx: number;
  dy: number;
  /** The pointer has gone far enough to mean it. */
  moved: boolean;
  /** The caller's own. */
  data: Data;
}

export interface DragSpec<Data = Record<string, unknown>> {
  /**
   * Distance in pixels before `move` is first called, 4 if left out.
   */
  threshold?: number;
  /** Gets the pointer's events; false for nobody. */
  capture?: Element | false;
  /** Shows everywhere while dragging; false leaves it alone. */
  cursor?: string | false;
  move?: (event: PointerEvent, state: DragState<Data>) => void;
  /**
   * Also called for a press that hardly moved; `state.moved` tells a click from a drag.
   */
  up?: (event: PointerEvent, state: DragState<Data>) => void;
  cancel?: (state: DragState<Data>, reason: CancelReason) => void;
}

const MODIFIERS = new Set(['Shift', 'Control', 'Alt', 'Meta', 'AltGraph', 'CapsLock']);
const SUPPRESS_MS = 1500;

let cancelRunning: ((reason: CancelReason) => void) | null = null;
let cursorRule: HTMLStyleElement | null = null;

function setPageCursor(cursor: string): void {
  cursorRule ??= document.head.appendChild(document.createElement('style'));
  // An empty cursor empties the rule, and the style element stays for the next drag.
  cursorRule.textContent = cursor && `*,*::before,*::after{cursor:${cursor} !important}`;
}

export function dragging(): boolean {
  return cancelRunning !== null;
}

export function dragCancel(): void {
  cancelRunning?.('api');
}

/** Follows the pointer from a press until its release. Null for any but the primary button. */
export function drag<Data = Record<string, unknown>>(
  press: PointerEvent,
  spec: DragSpec<Data>,
): DragState<Data> | null {
  if (press.button !== 0) return null;
  cancelRunning?.('new');
  const target = press.target as Element;
  // False must pass through as "nobody", so just a missing value falls back to the target.
  const capture = spec.capture ?? target;
  const own = spec.cursor ?? getComputedStyle(target).cursor;
  const cursor = own === 'auto' ? false : own;
  const { clientX: x0, clientY: y0, pointerId } = press;
  const state: DragState<Data> = { x0, y0, x: x0, y: y0, dx: 0, dy: 0, moved: false, data: {} as Data };
  const listening = new AbortController();

  function end(): void {
    cancelRunning = null;
    // The listeners go before the capture is released, or the loss of capture would count as a
    // cancel after the end.
    listening.abort();
    if (cursor) setPageCursor('');
    try {
      if (capture && capture.hasPointerCapture(pointerId)) capture.releasePointerCapture(pointerId);
    } catch {
      // The element has left the page, and the capture with it.
    }
  }
  function cancel(reason: CancelReason): void {
    end();
    spec.cancel?.(state, reason);
  }
  function follow(event: PointerEvent): void {
    const { clientX: x, clientY: y } = event;
    Object.assign(state, { x, y, dx: x - x0, dy: y - y0 });
  }

  function onMove(event: PointerEvent): void {
    if (event.pointerId !== pointerId) return;
    // `buttons` is a bit mask in which 1 is the primary button. With the secondary one pressed too
    // it is 3, and 3 & ~1 leaves 2, so the drag ends and button 2 is silenced.
    if (event.buttons & ~1) {
      cancel('button');
      suppress(event.buttons & 2 ? 2 : 1);
      return;
    }
    // The primary button is up although no release was heard, as can happen outside the window.
    if (!(event.buttons & 1)) {
      cancel('lost-release');
      return;
    }
    follow(event);
    // With the default of 4, an offset of 3 and 2 (about 3.6) still waits, while 3 and 3 (about
    // 4.2) starts. Once started, coming back near the press doesn't stop the moves.
    if (!state.moved && Math.hypot(state.dx, state.dy) < (spec.threshold ?? 4)) return;
    if (!state.moved && cursor) setPageCursor(cursor);
    state.moved = true;
    spec.move?.(event, state);
  }
  function onUp(event: PointerEvent): void {
    if (event.pointerId !== pointerId || event.button !== 0) return;
    follow(event);
    end();
    spec.up?.(event, state);
  }
  function onKey(event: KeyboardEvent): void {
    // Modifiers pass, so they can still change what a drag does; other keys are swallowed until it
    // ends.
    if (MODIFIERS.has(event.key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.key === 'Escape') {
      brushOn()?.stop();
      cancel('esc');
    } else if ((event.ctrlKey || event.metaKey) && /^[zy]$/i.test(event.key)) cancel('undo');
  }

  const { signal } = listening;
  const early = { signal, capture: true };
  window.addEventListener('pointermove', onMove, early);
  window.addEventListener('pointerup', onUp, early);
  window.addEventListener('keydown', onKey, early);
  window.addEventListener('pointercancel', (event) => event.pointerId === pointerId && cancel('lost'), early);
  window.addEventListener('blur', () => cancel('blur'), { signal });
  document.addEventListener('visibilitychange', () => document.hidden && cancel('blur'), { signal });
  window.addEventListener(
    'mousedown',
    (event) => {
      if (event.button === 0) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      cancel('button');
      suppress(event.button);
    },
    early,
  );
  if (capture) {
    capture.addEventListener(
      'lostpointercapture',
      (event) => {
        // If the element was removed from the page, the window's listeners carry the drag on.
        if (!capture.isConnected) return;
        // A button that is up in a focused window means a missed release; otherwise the capture
        // was taken away.
        const released = !((event as PointerEvent).buttons & 1) && document.hasFocus();
        cancel(released ? 'lost-release' : 'lost');
      },
      { signal },
    );
    try {
      capture.setPointerCapture(pointerId);
    } catch {
      // The window's own listeners follow the pointer as well, as long as it stays inside.
    }
  }
  cancelRunning = cancel;
  return state;
}

/** Swallows what a button still reports after it has cancelled a drag, its context menu included. */
function suppress(button: number): void {
  const last = button === 2 ? 'contextmenu' : 'auxclick';
  const seen = new Set<string>();
  const listening = new AbortController();
  // Ends the swallowing even if some of the expected events don't come.
  const timer = setTimeout(() => listening.abort(), SUPPRESS_MS);
  for (const name of ['mousedown', 'mouseup', 'auxclick', 'contextmenu'] as const) {
    window.addEventListener(
      name,
      (event) => {
        if (event.button !== button) return;
        event.preventDefault();
        event.stopImmediatePropagation();
        seen.add(name);
        // The release and the closing event may come in either order, so both must have been seen.
        if (!seen.has('mouseup') || !seen.has(last)) return;
        clearTimeout(timer);
        listening.abort();
      },
      { capture: true, signal: listening.signal },
    );
  }
}
