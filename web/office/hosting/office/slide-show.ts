import type { DovrinPage } from '../../suite/contract/dovrin.ts';
import { type FrameWindow, slidePage } from './pages.ts';

/** A click that ends a show may come through to what lies under the screen. */
const SHOW_EXIT_MS = 600;
const CLICKABLE = '.vdtb, .vsb, .titlebar, .dock, .menubar, button, a, input';

const guarded = new WeakSet<FrameWindow>();

/** The editor's view to go back to after a show. After a rehearsal, the app shows the times that were taken. */
function showExitRestore(before: string, after: string, rehearsed: boolean): string | null {
  return rehearsed || before === after ? null : before;
}

/** Brings the editor back as it was before a slide show, and keeps the last click from doing anything else. */
export function installShowGuard(win: FrameWindow, onRestore: () => void): () => void {
  const page = slidePage(win);
  const show: DovrinPage['show'] | undefined = page?.show;
  if (!page || !show || guarded.has(win)) return () => {};
  guarded.add(win);
  const { start, end } = show;
  let before = 'normal';
  let rehearsed = false;
  let shieldedUntil = 0;

  const shield = () => (shieldedUntil = Date.now() + SHOW_EXIT_MS);
  const block = (event: Event) => {
    if (Date.now() > shieldedUntil) return;
    if (!event.composedPath().some((node) => node instanceof Element && node.matches(CLICKABLE))) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const leftFullscreen = () => {
    if (!win.document.fullscreenElement) shield();
  };

  show.start = (options) => {
    before = page.app.view || 'normal';
    rehearsed = !!options?.rehearse;
    start.call(show, options);
  };
  show.end = () => {
    shield();
    const ended = end.call(show);
    const restore = () => {
      const view = showExitRestore(before, page.app.view, rehearsed);
      if (!view) return;
      page.app.setView(view);
      onRestore();
    };
    // A show that doesn't end well has told so itself.
    Promise.resolve(ended).then(restore, () => {});
    return ended;
  };
  document.addEventListener('click', block, true);
  win.document.addEventListener('fullscreenchange', leftFullscreen);

  return () => {
    guarded.delete(win);
    Object.assign(show, { start, end });
    document.removeEventListener('click', block, true);
    win.document.removeEventListener('fullscreenchange', leftFullscreen);
  };
}
