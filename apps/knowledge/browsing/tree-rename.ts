import { nextTick, type ShallowRef, shallowRef } from 'vue';
import { treeRenameKeyAction } from '../tree/rename.ts';
import type { Running } from '../window/running.ts';

export type TreeRename = ReturnType<typeof createTreeRename>;

interface Context {
  run: Running['run'];
  treeEl: Readonly<ShallowRef<HTMLElement | null>>;
  /** Stores the new title. */
  rename(id: string, title: string): Promise<unknown>;
}

/** Edits a name where it stands in the tree. */
export function createTreeRename({ run, treeEl, rename }: Context) {
  const renamingId = shallowRef('');
  const renameDraft = shallowRef('');
  let before = '';
  let composedAt = 0;

  function commit(): void {
    const [id, title] = [renamingId.value, renameDraft.value.trim()];
    renamingId.value = '';
    if (id && title && title !== before) void run(() => rename(id, title));
  }

  return {
    renamingId,
    renameDraft,
    commit,

    start({ id, title }: { id: string; title: string }): void {
      before = title;
      renameDraft.value = title;
      renamingId.value = id;
      void nextTick(() => {
        const field = treeEl.value?.querySelector<HTMLInputElement>('.trow-rename');
        field?.focus();
        field?.select();
      });
    },

    onCompositionEnd: () => void (composedAt = performance.now()),

    onKey(event: KeyboardEvent): void {
      event.stopPropagation();
      // The Enter that ends a composition may come right after it.
      const action = treeRenameKeyAction(event, performance.now() - composedAt < 100);
      if (!action) return;
      event.preventDefault();
      if (action === 'cancel') renamingId.value = '';
      else commit();
      treeEl.value?.focus({ preventScroll: true });
    },
  };
}
