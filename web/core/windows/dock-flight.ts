// Windows fly into their dock icon and out of it. This only draws: the window's state has changed already.

import { nextTick } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';
import { prefersReducedMotion } from '../platform.ts';
import type { WindowRecord } from '../records/window.ts';
import { dockIconElFor, windowEl } from './elements.ts';
import { type FlightAnchor, minimizeFrames } from './flight-path.ts';

const MINIMIZE_MS = 440;
const RESTORE_MS = 400;
const REVERSE_RATE = -1.15;
const ANCHOR_MARGIN = 18;

/**
 * Frosted glass would be sampled anew for every frame, and flicker. These are set inline, where the frame's own
 * class bindings, which change as the focus moves on, leave them alone.
 */
const FLIGHT_STYLES = {
  'pointer-events': 'none',
  'will-change': 'transform, opacity',
  'backdrop-filter': 'none',
  '-webkit-backdrop-filter': 'none',
  background: 'var(--bg-glass-drop)',
};

interface Flight {
  cancel(): void;
  /** Turns the flight around. False when it is over or on its way back already. */
  reverse(): boolean;
}

/** The flights into the dock that are under way, by window id. */
const minimizeAnims = new Map<string, Flight>();

/** To be called before the window is marked minimised, while it can still be measured. */
export function animateWindowToDock(win: WindowRecord): void {
  const element = windowEl(win);
  const anchor = dockIconAnchor(win);
  if (prefersReducedMotion() || !element?.animate || !anchor) return;

  minimizeAnims.get(win.id)?.cancel();
  const frames = framesFor(element, anchor);
  if (!frames) return;

  // Outranks the class that hides a minimised window.
  element.style.display = 'flex';
  flightStyleOn(element);
  const animation = element.animate(frames, { duration: MINIMIZE_MS, easing: 'linear', fill: 'forwards' });
  const inbound = () => animation.playbackRate > 0;

  const flight: Flight = {
    cancel() {
      animation.onfinish = animation.oncancel = null;
      animation.cancel();
      minimizeAnims.delete(win.id);
      element.style.display = '';
      flightStyleOff(element);
    },
    reverse() {
      if (!inbound()) return false;
      animation.playbackRate = REVERSE_RATE;
      return true;
    },
  };
  animation.oncancel = flight.cancel;
  animation.onfinish = () => {
    flight.cancel();
    if (inbound()) dockIconPop(win);
  };
  minimizeAnims.set(win.id, flight);
}

/** To be called once the window has been restored. One that is still flying into the dock turns around. */
export function animateWindowFromDock(win: WindowRecord, wasMinimized: boolean): void {
  if (minimizeAnims.get(win.id)?.reverse() || !wasMinimized || prefersReducedMotion()) return;
  const anchor = dockIconAnchor(win);
  if (!anchor) return;
  // Apps lay themselves out as soon as they show again, and get a frame for it.
  void nextTick(() => requestAnimationFrame(() => flyOut(win, anchor)));
}

function flyOut(win: WindowRecord, anchor: FlightAnchor): void {
  const element = windowEl(win);
  const frames = element?.animate && framesFor(element, anchor);
  if (!element || !frames) return;
  flightStyleOn(element);
  const animation = element.animate(frames.reverse(), { duration: RESTORE_MS, easing: 'linear' });
  animation.onfinish = animation.oncancel = () => {
    if (!minimizeAnims.has(win.id)) flightStyleOff(element);
  };
}

function framesFor(element: Element, anchor: FlightAnchor): Keyframe[] | null {
  const rect = element.getBoundingClientRect();
  return rect.width && rect.height ? minimizeFrames(rect, anchor) : null;
}

/** Kept on screen, so that a flight to a hidden dock still shows where the window went. */
export function dockIconAnchor(win: WindowRecord): FlightAnchor | null {
  const box = dockIconElFor(win)?.getBoundingClientRect();
  if (!box) return null;
  return {
    x: clamp(box.left + box.width / 2, ANCHOR_MARGIN, innerWidth - ANCHOR_MARGIN),
    y: clamp(box.top + box.height / 2, ANCHOR_MARGIN, innerHeight - ANCHOR_MARGIN),
    w: box.width,
    h: box.height,
  };
}

function dockIconPop(win: WindowRecord): void {
  dockIconElFor(win)?.animate(
    [{ transform: 'scale(1)' }, { transform: 'scale(1.16)', offset: 0.35 }, { transform: 'scale(1)' }],
    { duration: 320, easing: 'cubic-bezier(0.34, 1.4, 0.5, 1)' },
  );
}

function flightStyleOn({ style }: HTMLElement): void {
  for (const [property, value] of Object.entries(FLIGHT_STYLES)) style.setProperty(property, value);
}

function flightStyleOff({ style }: HTMLElement): void {
  for (const property of Object.keys(FLIGHT_STYLES)) style.removeProperty(property);
}
