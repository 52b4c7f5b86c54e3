import { nextTick, type ShallowRef, shallowRef } from 'vue';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import { applyNameReplace, treeRenameKeyAction } from '../tree/rename.ts';
import type { Running } from '../window/running.ts';
import type { TreeView } from './stores/tree-view.ts';

export type TreeRename = ReturnType<typeof createTreeRename>;

interface Named {
  id: string;
  title: string;
}

interface Context {
  os: Pick<Os, 'prompt'>;
  tr: Tr;
  run: Running['run'];
  tree: Pick<TreeView, 'flatTree' | 'treeMode'>;
  treeEl: Readonly<ShallowRef<HTMLElement | null>>;
  isReadonly(): boolean;
  /** Brings the entry's row into sight, with the keyboard on it. */
  reveal(id: string): Promise<unknown>;
  /** Stores the new title. */
  rename(id: string, title: string): Promise<unknown>;
  /** Puts the keyboard into the open note; false when none can be written in. */
  write(): boolean;
}

/** Gives documents new names: in the tree where one stands there, and otherwise in a question. */
export function createTreeRename({ os, tr, run, tree, treeEl, isReadonly, reveal, rename, write }: Context) {
  const renamingId = shallowRef('');
  const renameDraft = shallowRef('');
  let before = '';
  let composedAt = 0;
  /** The document has just been made, and is to be written next. */
  let isNew = false;

  function commit(): void {
    const [id, title] = [renamingId.value, renameDraft.value.trim()];
    renamingId.value = '';
    if (id && title && title !== before) void run(() => rename(id, title));
  }

  const hasRow = (id: string) =>
    treeEl.value?.checkVisibility() === true &&
    tree.treeMode.value === 'doc' &&
    tree.flatTree.value.some(({ key }) => key === `e:${id}`);

  function editInPlace({ id, title }: Named): void {
    before = title;
    renameDraft.value = title;
    renamingId.value = id;
    void nextTick(() => {
      const field = treeEl.value?.querySelector<HTMLInputElement>('.trow-rename');
      field?.focus();
      field?.select();
    });
  }

  async function ask({ id, title }: Named): Promise<void> {
    const typed = (await os.prompt(tr('entryTitle'), title))?.trim();
    if (typed && typed !== title) await run(() => rename(id, typed));
  }

  async function start(entry: Named): Promise<void> {
    if (isReadonly() || !entry.id) return;
    if (!hasRow(entry.id)) return ask(entry);
    await reveal(entry.id);
    isNew = false;
    editInPlace(entry);
  }

  return {
    renamingId,
    renameDraft,
    commit,
    start,

    /** Names what has just been made. False without a row in sight: it keeps the name that it has. */
    name(entry: Named): boolean {
      if (!hasRow(entry.id)) return false;
      isNew = true;
      editInPlace(entry);
      return true;
    },

    /** Replaces a text in the titles of several documents. */
    async renameMany(entries: readonly Named[]): Promise<void> {
      const [only, ...others] = entries;
      if (!only || isReadonly()) return;
      if (others.length === 0) return start(only);
      const fields = [{ message: tr('renameFind') }, { message: tr('renameReplace') }];
      const typed = await os.prompt('', '', tr('renameManyTitle', { n: entries.length }), fields);
      const [find = '', replacement = ''] = typed ?? [];
      if (!find) return;
      await run(async () => {
        for (const { id, title } of entries) {
          const next = applyNameReplace(title, find, replacement).trim();
          if (next && next !== title) await rename(id, next);
        }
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
      if (!isNew || !write()) treeEl.value?.focus({ preventScroll: true });
    },
  };
}
