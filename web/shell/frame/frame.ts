import { inject, type InjectionKey, type Ref } from 'vue';
import type { WindowRecord } from '../../core/records/window.ts';

type ElementRef = Readonly<Ref<HTMLElement | null>>;

/** What the parts of a window's frame know of the whole. */
export interface Frame {
  win: WindowRecord;
  windowEl: ElementRef;
  /** The host of the app's shadow root. */
  body: ElementRef;
  /** The body is in full screen. */
  bodyFs: Readonly<Ref<boolean>>;
  toggleWinBodyFullscreen(): Promise<void>;
}

export const FRAME: InjectionKey<Frame> = Symbol('window frame');

export function useFrame(): Frame {
  const frame = inject(FRAME);
  if (!frame) throw new Error('A part of the window frame was used outside a window');
  return frame;
}

/** The element that an event happened on, or one around it, that matches `selector`. */
export function closestTo(event: Event, selector: string): Element | null {
  return event.target instanceof Element ? event.target.closest(selector) : null;
}

/** The title search's trigger and popover, which the rest of the frame leaves alone. */
export const SEARCH_PARTS = '.t-search, .t-search-pop';
