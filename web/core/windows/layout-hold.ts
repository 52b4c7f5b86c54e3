import type { WindowRecord } from '../records/window.ts';

/** The longest that a new window stays hidden, in milliseconds, whatever holds it. */
export const LAYOUT_HOLD_MAX = 800;

/** Keeps a new window hidden until the returned function is called, so that nobody sees its layout settle. */
export function holdLayout(win: WindowRecord): () => void {
  let held = true;
  win.layoutHolds++;
  return () => {
    if (held) win.layoutHolds--;
    held = false;
  };
}
