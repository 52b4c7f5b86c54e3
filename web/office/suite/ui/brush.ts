import { refresh } from './commands.ts';
import { dialogOpen } from './dialog.ts';
import { menuOpen } from './menus.ts';

export interface BrushSpec<Format, Args extends unknown[]> {
  /** The format under the selection, if it has one. */
  pick: () => Format | null | undefined;
  /** Shows the painting cursor. */
  el: () => HTMLElement | null | undefined;
  status?: (text: string) => void;
  hint?: string;
  /** Whether there was anything to format. */
  apply: (format: Format, ...args: Args) => unknown;
}

export interface Brush<Format, Args extends unknown[]> {
  readonly value: Format | null;
  /** Goes on after painting. */
  readonly sticky: boolean;
  on: () => boolean;
  start: (sticky?: boolean, value?: Format) => boolean;
  stop: () => void;
  click: (event: MouseEvent) => void;
  release: (...args: Args) => boolean;
}

/** At most one brush paints in a page. */
let active: { stop: () => void } | null = null;

export function brushOn(): { stop: () => void } | null {
  return active;
}

/** Picks up a format and paints it elsewhere: once, or after a double click until it is stopped. */
export function brush<Format, Args extends unknown[] = []>(spec: BrushSpec<Format, Args>): Brush<Format, Args> {
  let value: Format | null = null;
  let sticky = false;

  function start(again = false, given?: Format): boolean {
    const format = given ?? spec.pick() ?? null;
    if (format === null) return false;
    if (active !== painter) active?.stop();
    active = painter;
    value = format;
    sticky = again;
    spec.el()?.classList.add('painting');
    spec.status?.(spec.hint ?? '');
    refresh();
    return true;
  }

  function stop(): void {
    if (active !== painter) return;
    active = null;
    value = null;
    sticky = false;
    spec.el()?.classList.remove('painting');
    spec.status?.('');
    refresh();
  }

  const painter: Brush<Format, Args> = {
    get value() {
      return value;
    },
    get sticky() {
      return sticky;
    },
    on: () => active === painter,
    start,
    stop,
    click: (event) => {
      if (event.detail === 2) start(true, value ?? undefined);
      else if (active === painter) stop();
      else start();
    },
    release: (...args) => {
      if (value === null || !spec.apply(value, ...args)) return false;
      if (!sticky) stop();
      return true;
    },
  };
  return painter;
}

/** Escape lays the brush down, unless it has something nearer to close. */
export function startBrushKeys(): void {
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !active || dialogOpen() || menuOpen()) return;
      active.stop();
      event.stopPropagation();
    },
    true,
  );
}
