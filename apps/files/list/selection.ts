/*
 * Holds which rows are chosen, as a map from path to row, beside an anchor and a focus that are
 * paths too. Clicks and arrow keys read the sorted list to find neighbours and ranges, then
 * replace the map as a whole. The anchor is where a range starts and the focus is the end that
 * moves. Watchers on the folder and the search renew or clear the choice, so it follows what is on
 * show.
 */
import { computed, ref, shallowRef, watch } from 'vue';
import { withinAny } from '../../../src/common/browser-path.ts';
import type { Browser } from '../browse/browser.ts';
import type { Row } from './kinds.ts';
import type { RowList } from './row-list.ts';

export type Selection = ReturnType<typeof createSelection>;

/** The chosen rows. They are known by their paths, so that a namesake in another folder is never meant. */
export function createSelection({ folder, search }: Browser, { sortedEntries }: RowList) {
  // Shallow, so only a new map is noticed: replace it, never change it in place.
  const chosen = shallowRef<ReadonlyMap<string, Row>>(new Map());
  const selAnchor = ref('');
  const selFocus = ref('');

  const mapOf = (rows: readonly Row[]) => new Map(rows.map((row) => [row.path, row]));
  const indexOf = (path: string) => (path ? sortedEntries.value.findIndex((row) => row.path === path) : -1);
  const isSel = (path: string) => chosen.value.has(path);

  function setSel(rows: readonly Row[], anchor = rows[0], focus = rows.at(-1)): void {
    chosen.value = mapOf(rows);
    selAnchor.value = anchor?.path ?? '';
    selFocus.value = focus?.path ?? '';
  }

  const only = (row: Row) => setSel([row]);
  const clearSel = () => setSel([]);

  /** Goes on with the rows that are left, as they are now. */
  function keep(renew: (row: Row) => Row | undefined): void {
    // `flatMap` drops the empty array that stands in for a row without a successor.
    const rows = [...chosen.value.values()].flatMap((row) => renew(row) ?? []);
    const left = mapOf(rows);
    chosen.value = left;
    if (!left.has(selFocus.value)) selFocus.value = rows.at(-1)?.path ?? '';
    if (!left.has(selAnchor.value)) selAnchor.value = rows[0]?.path ?? '';
  }

  function selectRange(fromPath: string, to: Row): void {
    const [from, end] = [indexOf(fromPath), indexOf(to.path)];
    // Either end may come first: from index 4 to index 1 the slice is 1 to 5, which takes in rows
    // 1, 2, 3 and 4. If an end is no longer listed, only the clicked row is left.
    const range = from < 0 || end < 0 ? [to] : sortedEntries.value.slice(Math.min(from, end), Math.max(from, end) + 1);
    chosen.value = mapOf(range);
    // The anchor stays, so the next range turns about the same row.
    selFocus.value = to.path;
  }

  watch(
    folder,
    ({ path, rows }, before) => {
      if (path !== before.path) return clearSel();
      // Matches of a search needn't be among the folder's own rows, so a reload must not drop
      // them.
      if (search.isOn() || chosen.value.size === 0) return;
      const now = mapOf(rows);
      keep((row) => now.get(row.path));
    },
    { flush: 'sync' },
  );
  // The trimmed query is compared, so a space typed at its end clears nothing.
  watch(() => search.isOn() && search.filterQuery.value.trim(), clearSel, { flush: 'sync' });

  const selectedEntries = computed(() => [...chosen.value.values()]);

  return {
    selAnchor,
    selFocus,
    selectedEntries,
    /** The one that commands for a single entry are about. */
    primarySelected: computed(() => chosen.value.get(selFocus.value) ?? selectedEntries.value[0]),
    isSel,
    only,
    clearSel,
    selectAll: () => setSel(sortedEntries.value),
    invertSel: () => setSel(sortedEntries.value.filter((row) => !isSel(row.path))),
    /** Selects those of the entries that the folder on show holds, if there are any. */
    choose(paths: readonly string[]): void {
      if (paths.length === 0 || search.isOn()) return;
      const wanted = new Set(paths);
      const rows = sortedEntries.value.filter((row) => wanted.has(row.path));
      if (rows.length > 0) setSel(rows, rows[0], rows[0]);
    },
    forget(paths: readonly string[]): void {
      const isGone = withinAny(paths);
      keep((row) => (isGone(row.path) ? undefined : row));
    },

    rowClick({ shiftKey, metaKey, ctrlKey }: MouseEvent, row: Row): void {
      if (shiftKey) {
        selAnchor.value ||= selFocus.value || selectedEntries.value[0]?.path || row.path;
        selectRange(selAnchor.value, row);
      } else if (metaKey || ctrlKey) {
        const others = selectedEntries.value.filter(({ path }) => path !== row.path);
        // A row that was just taken out still becomes anchor and focus; `primarySelected` then
        // falls back to the first row left.
        setSel(isSel(row.path) ? others : [...others, row], row, row);
      } else {
        only(row);
      }
    },

    moveSel(delta: 1 | -1, extend: boolean): void {
      const rows = sortedEntries.value;
      const current = indexOf(selFocus.value || selAnchor.value || (selectedEntries.value[0]?.path ?? ''));
      // Without a known place it begins at the first row, and at the ends it stays: of 3 rows,
      // index 2 plus 1 is held at 2. An empty list gives `undefined`.
      const next = rows[current < 0 ? 0 : Math.min(Math.max(current + delta, 0), rows.length - 1)];
      if (!next) return;
      if (!extend) return only(next);
      selAnchor.value ||= selFocus.value || (rows[0]?.path ?? '');
      selectRange(selAnchor.value, next);
    },
  };
}
