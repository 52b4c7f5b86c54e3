import { nextTick, type ShallowRef } from 'vue';
import type { Entry } from '../../../src/common/knowledge/entry.ts';
import { DEFAULT_VIEW, type DocumentPage, type View } from '../window/views.ts';
import type { OpenedDocument } from './opened-document.ts';

interface Place {
  view?: View;
  folder?: string;
  /** Changes what belongs to the screen in the same moment, such as the active tab. It must not wait or fail. */
  enter?(): void;
}

/** What the main area is to show: a page of a document, or a view of a base. */
export type Screen =
  | (Place & { document: OpenedDocument; page?: DocumentPage })
  | (Place & { document?: undefined; kb: string });

export interface ScreenCells {
  kbId: ShallowRef<string>;
  view: ShallowRef<View>;
  parentId: ShallowRef<string>;
  sel: ShallowRef<Entry | null>;
  tab: ShallowRef<DocumentPage>;
}

export interface Preparation {
  /** Waits for a read, but no longer than until the user goes somewhere else, which ends the preparation. */
  load<Value>(reading: Promise<Value>): Promise<Value>;
}

/** Does all that must come first (loads, asks, saves) and says what to show; null leaves the screen as it is. */
export type Prepare = (preparation: Preparation) => Promise<Screen | null>;

export type Show = (prepare: Prepare) => Promise<boolean>;

const OVERTAKEN = new Error('The user has gone somewhere else');

/**
 * The one way to change which document is on screen. The screen changes last, when nothing can refuse any more, and
 * all at once. Calls run one after another. Of those that wait only the latest runs, so the latest click wins.
 * It answers whether its screen was shown; by then the editor has reported what was typed in the document it left.
 * A preparation must not wait for another call.
 */
export function createShow(cells: ScreenCells): Show {
  let overtake = () => {};
  let last: Promise<unknown> = Promise.resolve();

  function put(screen: Screen): void {
    const { document, view = DEFAULT_VIEW, folder = document?.entry.parentId ?? '' } = screen;
    // The entry comes after its base, for whoever looks at the moment when the entry changes.
    cells.kbId.value = document ? document.kb : screen.kb;
    cells.sel.value = document?.entry ?? null;
    cells.parentId.value = folder;
    cells.tab.value = document ? (screen.page ?? 'content') : 'content';
    cells.view.value = view;
    screen.enter?.();
  }

  return async function show(prepare) {
    overtake();
    const { promise: overtaken, reject } = Promise.withResolvers<never>();
    let isLatest = true;
    overtake = () => {
      isLatest = false;
      reject(OVERTAKEN);
    };
    // It may come when nobody waits for it.
    overtaken.catch(() => {});
    const load: Preparation['load'] = (reading) => Promise.race([overtaken, reading]);

    async function run(): Promise<boolean> {
      if (!isLatest) return false;
      const screen = await prepare({ load });
      if (!screen || !isLatest) return false;
      put(screen);
      await nextTick();
      return true;
    }

    const done = last.then(run).catch((error: unknown) => {
      if (error === OVERTAKEN) return false;
      throw error;
    });
    last = done.catch(() => {});
    return done;
  };
}
