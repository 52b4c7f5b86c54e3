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
  least: number;
  /** In a row of this width. */
  mostIn(row: number): number;
  restore(): Promise<void>;
  resize(width: number): void;
  /** Stores the width for the next window. */
  keep(): void;
  reset(): void;
}

/** The width of a column, which the user drags by its left edge (`ColumnEdge.vue`). */
export function createColumnWidth(key: keyof typeof COLUMNS, storage: AppStorage): ColumnWidth {
  const { least, usual } = COLUMNS[key];
  const width = shallowRef<number>(usual);
  const keep = () => keepPreference(storage, key, width.value);

  return {
    width,
    least,
    mostIn: (row) => Math.max(least, row - STAGE_LEAST),
    keep,

    async restore(): Promise<void> {
      const stored = Number(await readPreference(storage, key, usual));
      width.value = Number.isFinite(stored) ? clamp(stored, least, STORED_MOST) : usual;
    },

    resize(wanted): void {
      width.value = Math.max(least, Math.round(wanted));
    },

    reset(): void {
      width.value = usual;
      keep();
    },
  };
}
