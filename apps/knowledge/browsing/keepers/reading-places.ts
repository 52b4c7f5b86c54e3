import type { ShallowRef } from 'vue';
import { docScrollTarget } from '../../documents/scroll-target.ts';
import type { Tabs } from '../stores/tabs.ts';

/** How long a text that is still growing is brought back to where the reader was. */
const FOLLOW_MS = 2500;
/** Somebody else has moved the text. */
const MOVED_PX = 2;
const TAKEN_OVER_BY = ['wheel', 'touchstart', 'pointerdown', 'keydown'] as const;

export type ReadingPlaces = ReturnType<typeof createReadingPlaces>;

interface Context {
  tabs: Pick<Tabs, 'active' | 'patch'>;
  appEl: Readonly<ShallowRef<HTMLElement | null>>;
}

/** Brings the reader back to where they were in each tab. */
export function createReadingPlaces({ tabs, appEl }: Context) {
  let stop = () => {};

  /** A text may grow for a while, and be replaced by another element meanwhile. */
  function follow(top: number): void {
    stop();
    const ending = new AbortController();
    stop = () => ending.abort();
    const until = performance.now() + FOLLOW_MS;
    let target: Element | null = null;
    let written = 0;

    function step(): void {
      if (ending.signal.aborted || performance.now() > until) return stop();
      const found = docScrollTarget(appEl.value);
      if (found !== target) {
        target = found;
        written = found?.scrollTop ?? 0;
        for (const type of TAKEN_OVER_BY) {
          found?.addEventListener(type, stop, { once: true, passive: true, signal: ending.signal });
        }
      } else if (target && Math.abs(target.scrollTop - written) > MOVED_PX) {
        return stop();
      }
      if (target) {
        target.scrollTop = top;
        written = target.scrollTop;
        if (Math.abs(written - top) < 1) return stop();
      }
      requestAnimationFrame(step);
    }
    requestAnimationFrame(step);
  }

  return {
    /** To be called before something else is shown. */
    note(): void {
      stop();
      const { value: tab } = tabs.active;
      if (!tab?.id) return;
      const scrollTop = Math.round(docScrollTarget(appEl.value)?.scrollTop ?? 0);
      tabs.patch((other) => other === tab && scrollTop !== tab.scrollTop && { scrollTop });
    },

    restore(): void {
      const { value: tab } = tabs.active;
      if (tab?.id && appEl.value) follow(tab.scrollTop);
    },
    dispose: () => stop(),
  };
}
