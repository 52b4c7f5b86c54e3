/*
 * Turns clicks and keys into a focused row, a selection and something opened. The focus is a row
 * key such as 'e:42', kept in one ref for the tree and another for the list, while the selection
 * takes the keys that selKey gives. A click on an entry goes to selection.click first, and opens
 * it only if that returns something truthy. Keys pass through treeKey or browseKey, which move,
 * open or fold themselves and leave selecting all and deleting to commonKey.
 */
import { nextTick, type ShallowRef, shallowRef } from 'vue';
import { isComposing } from '../../../web/widgets/composing.ts';
import { isFolder } from '../entries/kinds.ts';
import { isTypingKeyTarget, treeStepKey } from '../tree/keys.ts';
import { selKey } from '../tree/selection.ts';
import type { EntryRow, TagRow, TreeRow } from '../tree/tree-row.ts';
import type { WindowState } from '../window/state.ts';
import type { Opening } from './opening.ts';
import { parentClickAction } from './rules/tree-click.ts';
import type { Selection } from './stores/selection.ts';
import type { TreeView } from './stores/tree-view.ts';

export interface RootRow {
  kind: 'root';
  key: 'root';
  id: '';
}
export const ROOT_ROW: RootRow = { kind: 'root', key: 'root', id: '' };
export type TreePlace = RootRow | TreeRow;

const FOCUS_STEPS: Readonly<Record<string, number | 'home' | 'end'>> = {
  ArrowDown: 1,
  ArrowUp: -1,
  Home: 'home',
  End: 'end',
};

interface Context {
  state: Pick<WindowState, 'sel' | 'parentId' | 'list'>;
  tree: TreeView;
  selection: Selection;
  opening: Pick<Opening, 'openEntry' | 'openFolderTab' | 'showList'>;
  treeEl: Readonly<ShallowRef<HTMLElement | null>>;
  deleteSelection(): unknown;
}

/** What clicks and keys do in the tree and in the list. */
export function createTreeActions({ state, tree, selection, opening, treeEl, deleteSelection }: Context) {
  const treeFocusKey = shallowRef('');
  const browseFocusKey = shallowRef('');

  // The root row leads only in doc mode. Rows of kind 'more' are left out by rows(), so the arrow
  // keys pass over them.
  const visibleRows = (): TreePlace[] => (tree.treeMode.value === 'doc' ? [ROOT_ROW, ...rows()] : rows());
  const rows = () => tree.flatTree.value.filter(({ kind }) => kind !== 'more');
  const selectable = (places: readonly { kind?: string; id?: string }[]) => places.map(selKey).filter(Boolean);

  function focusRow(key: string): void {
    treeFocusKey.value = key;
    // The tree's element takes the keyboard, not the row itself; preventScroll keeps the browser
    // from moving the view when it does.
    treeEl.value?.focus({ preventScroll: true });
  }

  /** Brings a document's row into sight, whatever the tree shows. */
  async function revealEntry(id: string): Promise<void> {
    tree.toggleFilter(false);
    tree.treeMode.value = 'doc';
    await tree.expandTo(id);
    treeFocusKey.value = `e:${id}`;
    // Vue draws the newly expanded rows in its next flush; without this wait the query could miss
    // the row, and nothing would scroll.
    await nextTick();
    treeEl.value?.querySelector(`[data-doc-id="${id}"]`)?.scrollIntoView({ block: 'center' });
  }

  // Waits a tick because the 'focused' class is drawn only after treeFocusKey has changed. With
  // 'nearest', a row already in view stays where it is.
  function revealFocus(): void {
    void nextTick(() => treeEl.value?.querySelector('.trow.focused')?.scrollIntoView({ block: 'nearest' }));
  }

  const openEntryOrFolder = (entry: { id: string; title?: string; modality?: string }) =>
    isFolder(entry)
      ? opening.openFolderTab(entry.id, entry.title === undefined ? {} : { title: entry.title })
      : opening.openEntry(entry.id);

  async function openParent(row: EntryRow): Promise<void> {
    const { value: sel } = state.sel;
    // At most one of the two ids is filled: with entry 'a' selected in folder 'f' the rule gets
    // 'a' and '', with no entry it gets '' and 'f'.
    const action = parentClickAction(row, { entryId: sel?.id ?? '', folderId: sel ? '' : state.parentId.value });
    // Both at once, as the document may take longer than the level.
    const toggled = action === 'open' ? undefined : tree.toggleNode(row);
    if (action === 'open' || action === 'expand-open') await openEntryOrFolder(row);
    await toggled;
  }

  async function onTreeOpen(row: TreePlace): Promise<void> {
    focusRow(row.key);
    if (row.kind === 'more') return;
    if (row.kind === 'root') await opening.showList('', { keepSel: true });
    else if (row.kind === 'group') await (row.hasKids ? tree.toggleNode(row) : undefined);
    else if (row.hasKids && !tree.treeFiltering.value) await openParent(row);
    else await openEntryOrFolder(row);
  }

  // Moves the focus and, if asked to extend, stretches the selection to the new row. Otherwise the
  // selection stays as it was, so focus and selection can be on different rows.
  function moveFocus(step: number | 'home' | 'end', extend: boolean): void {
    const places = visibleRows();
    const key = treeStepKey(places, treeFocusKey.value, step);
    treeFocusKey.value = key;
    const target = selKey(places.find((row) => row.key === key) as { kind?: string; id?: string } | undefined);
    if (extend && target) selection.extendTo(target, selectable(places));
    revealFocus();
  }

  // Folds an open row first; a closed entry passes the focus to its parent, 'e:p' for parentId 'p'
  // or 'root' without one. While filtering nothing is folded, so an entry goes to its parent at
  // once.
  function stepOut(row: TagRow | EntryRow): void {
    if (row.open && !tree.treeFiltering.value) void tree.toggleNode(row);
    else if (row.kind === 'entry') {
      const parent = row.parentId ? `e:${row.parentId}` : 'root';
      // The parent may not be among the rows, as 'root' isn't outside doc mode. The focus then
      // stays, rather than naming a row that isn't there.
      if (visibleRows().some(({ key }) => key === parent)) treeFocusKey.value = parent;
      revealFocus();
    }
  }

  /** Keys that mean the same in the tree and in the list, on whose row `at` they are pressed. True when it was one. */
  function commonKey(event: KeyboardEvent, at: string, selectAll: () => void): boolean {
    const { key, metaKey, ctrlKey } = event;
    const isCommand = metaKey || ctrlKey;
    // With Shift or Caps Lock the key arrives as 'A', hence the lower case.
    if (isCommand && key.toLowerCase() === 'a') selectAll();
    else if (!isCommand && (key === 'Delete' || key === 'Backspace')) {
      // deleteSelection isn't told which row has the keyboard, so that row has to be in the
      // selection before the call.
      selection.ensureFocusSelected(at);
      void deleteSelection();
    } else return false;
    return true;
  }

  const hitsOf = () => rows().filter((row) => row.kind === 'entry' && tree.hits.value?.ids.has(row.id));

  // Keys that belong to a composition or to a typing target are left alone; otherwise a Backspace
  // meant for text would delete documents.
  const isMeant = (event: KeyboardEvent) => !isComposing(event) && !isTypingKeyTarget(event.target);
  /** What stands above a document that was found by its name only says where that is. */
  const selectAllTree = () => selection.setSel(selectable(tree.treeFiltering.value ? hitsOf() : rows()));
  const selectAllBrowse = () => selection.setSel(selectable(state.list.value.map(({ id }) => ({ id }))));

  return {
    treeFocusKey,
    browseFocusKey,
    onTreeOpen,
    openEntryOrFolder,
    revealEntry,

    /** The same with the keyboard on the row. */
    async focusTreeEntry(id: string): Promise<void> {
      await revealEntry(id);
      treeEl.value?.focus({ preventScroll: true });
    },

    selectAllTree,
    selectAllBrowse,

    /** While the name filter is used: goes to another of its hits, and opens the one that is marked, or the first. */
    stepHit(step: 1 | -1): void {
      const hits = hitsOf();
      const isOnHit = hits.some(({ key }) => key === treeFocusKey.value);
      // From a hit it steps among the hits alone. From anywhere else both directions land on the
      // first hit, and without hits the focus is cleared.
      treeFocusKey.value = isOnHit ? treeStepKey(hits, treeFocusKey.value, step) : (hits[0]?.key ?? '');
      revealFocus();
    },
    async openHit(): Promise<void> {
      const hits = hitsOf();
      const hit = hits.find(({ key }) => key === treeFocusKey.value) ?? hits[0];
      if (hit?.kind === 'entry') await openEntryOrFolder(hit);
    },

    async onTreeClick(event: MouseEvent, row: TreePlace): Promise<void> {
      // These rows bypass the selection, and onTreeOpen sets the focus for them.
      if (row.kind === 'group' || row.kind === 'more') return onTreeOpen(row);
      focusRow(row.key);
      const key = row.kind === 'root' ? '' : selKey(row);
      if (selection.click(event, key, selectable(rows()))) await onTreeOpen(row);
    },

    treeKey(event: KeyboardEvent): void {
      const places = visibleRows();
      if (!isMeant(event) || places.length === 0) return;
      // The first row stands in when the focused key isn't listed, as at the start or after a
      // click on a 'more' row.
      const row = places.find(({ key }) => key === treeFocusKey.value) ?? places[0];
      const step = FOCUS_STEPS[event.key];
      const foldable = row && (row.kind === 'entry' || row.kind === 'group') ? row : null;
      if (step !== undefined) moveFocus(step, event.shiftKey);
      else if (event.key === 'ArrowRight') {
        // One press unfolds a closed row, the next moves on to the row below. Shift doesn't extend
        // the selection here.
        if (foldable?.hasKids && !foldable.open) void tree.toggleNode(foldable);
        else moveFocus(1, false);
      } else if (event.key === 'ArrowLeft') {
        if (foldable) stepOut(foldable);
      } else if (event.key === 'Enter') {
        if (row) void onTreeOpen(row);
      } else if (!commonKey(event, selKey(row), selectAllTree)) return;
      // Reached even when a handled key had nothing to do, such as ArrowLeft on the root; other
      // keys have returned and keep their default.
      event.preventDefault();
    },

    async onBrowseClick(event: MouseEvent, entry: { id: string; title: string; modality: string }): Promise<void> {
      browseFocusKey.value = `e:${entry.id}`;
      const keys = selectable(state.list.value.map(({ id }) => ({ id })));
      // The click in the tree that opened this folder has selected it, too. Who picks documents in it doesn't mean all.
      const folder = selKey({ id: state.parentId.value });
      if (selection.isSel(folder)) selection.setSel(selection.selKeys.value.filter((key) => key !== folder));
      if (selection.click(event, selKey({ id: entry.id }), keys)) await openEntryOrFolder(entry);
    },

    browseKey(event: KeyboardEvent): void {
      // Gives entries the 'e:' keys that browseFocusKey holds, so that treeStepKey can step
      // through them like tree rows.
      const entries = state.list.value.map((entry) => ({ ...entry, key: `e:${entry.id}` }));
      if (!isMeant(event) || entries.length === 0) return;
      const current = entries.find(({ key }) => key === browseFocusKey.value);
      if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
        const step = event.key === 'ArrowDown' ? 1 : -1;
        // Without a current entry, both arrows start at the first one.
        browseFocusKey.value = current ? treeStepKey(entries, browseFocusKey.value, step) : (entries[0]?.key ?? '');
        if (event.shiftKey) {
          // The focus key has to become an id again for selKey: slice(2) turns 'e:42' into '42'.
          selection.extendTo(
            selKey({ id: browseFocusKey.value.slice(2) }),
            selectable(entries.map(({ id }) => ({ id }))),
          );
        }
      } else if (event.key === 'Enter') {
        if (current) void openEntryOrFolder(current);
      } else if (!commonKey(event, selKey(current), selectAllBrowse)) return;
      event.preventDefault();
    },
  };
}
