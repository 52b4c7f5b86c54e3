import { type Ref, shallowRef } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import { keepPreference, readPreference } from '../data/preferences.ts';

/** The columns that stand at the right of a document, under the key of their stored width. */
const COLUMNS = {
  docSideWidth: { least: 220, usual: 280 },
  relatedDockWidth: { least: 240, usual: 300 },
} as const;
/** What a drag leaves to the rest of the row. */
const STAGE_LEAST = 220;
/** The window that a stored width comes from may have been larger. */
const STORED_MOST = 720;

export interface ColumnWidth {
  width: Readonly<Ref<number>>;
  restore(): Promise<void>;
  /** Follows the pointer from a press on the column's splitter. */
  startResize(press: PointerEvent): void;
  reset(): void;
}

/** The width of a column, which the user drags by the splitter at its left. */
export function createColumnWidth(key: keyof typeof COLUMNS, storage: AppStorage): ColumnWidth {
  const { least, usual } = COLUMNS[key];
  const width = shallowRef<number>(usual);
  const keep = () => keepPreference(storage, key, width.value);

  return {
    width,

    async restore(): Promise<void> {
      const stored = Number(await readPreference(storage, key, usual));
      width.value = Number.isFinite(stored) ? clamp(stored, least, STORED_MOST) : usual;
    },

    startResize(press): void {
      press.preventDefault();
      const splitter = press.currentTarget as HTMLElement;
      const row = splitter.parentElement?.getBoundingClientRect();
      if (!row) return;
      const most = Math.max(least, row.width - STAGE_LEAST);
      const drag = new AbortController();
      const { signal } = drag;

      function end(): void {
        drag.abort();
        splitter.classList.remove('active');
        keep();
      }
      // Captured, since the pointer may cross a document that has a frame of its own.
      splitter.setPointerCapture(press.pointerId);
      splitter.classList.add('active');
      splitter.addEventListener(
        'pointermove',
        ({ clientX }) => (width.value = Math.round(clamp(row.right - clientX, least, most))),
        { signal },
      );
      splitter.addEventListener('pointerup', end, { signal });
      splitter.addEventListener('lostpointercapture', end, { signal });
    },

    reset(): void {
      width.value = usual;
      keep();
    },
  };
}
