/*
 * Takes the selection to the trash: cuts it down to its topmost entries, asks once, then removes
 * them one after another inside `run`. Base and entries are fixed before the question, so a change
 * of either while it is open doesn't alter what is removed. The ids that each call reports gather
 * in one set, which spares later calls and tells `metas` what to forget.
 */
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import { pruneNestedSelection } from '../tree/selection.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { Metas } from './stores/metas.ts';
import type { Selection } from './stores/selection.ts';
import type { TreeView } from './stores/tree-view.ts';

interface Context {
  state: Pick<WindowState, 'kbId' | 'kbMeta'>;
  api: Pick<KnowledgeApi, 'inv'>;
  os: Pick<Os, 'confirm' | 'notify'>;
  tr: Tr;
  run: Running['run'];
  tree: Pick<TreeView, 'index'>;
  selection: Selection;
  metas: Pick<Metas, 'forget'>;
  titleOf(id: string): string | undefined;
  /** Closes the tabs of what is gone, too. */
  refreshAll(): Promise<unknown>;
}

/** Moves the selected documents to the trash, with all that lies below them. */
export function createDeleting(context: Context) {
  const { state, api, os, tr, run, tree, selection, metas, titleOf, refreshAll } = context;
  return async function deleteSelection(): Promise<void> {
    const { value: kb } = state.kbId;
    // A key such as `entry:a1` gives the id `a1`.
    const ids = selection.selKeys.value.map((key) => ({ id: key.slice('entry:'.length) }));
    const items = pruneNestedSelection(ids, tree.index.value);
    const [first] = items;
    if (!first || state.kbMeta.value?.visibility === 'readonly') return;
    const question =
      items.length > 1
        ? tr('confirmDeleteMany', { n: items.length })
        : tr('confirmDelete', { title: titleOf(first.id) || tr('untitledDoc') });
    if (!(await os.confirm(question))) return;
    await run(async () => {
      const gone = new Set<string>();
      // If the second of three calls throws, the first entry is gone already, so the views are
      // still brought up to date. The error then passes on to `run`, and the notice below is
      // skipped.
      try {
        for (const { id } of items) {
          // It lay below another of them, in a part of the tree that isn't loaded.
          if (gone.has(id)) continue;
          const { removed } = await api.inv({ action: 'remove', target: 'entry', kb, id });
          // A reply without a list counts as the removal of this one entry.
          for (const one of removed ?? [id]) gone.add(one);
        }
      } finally {
        metas.forget(gone);
        selection.clearSel();
        await refreshAll();
      }
      os.notify(items.length > 1 ? tr('deletedMany', { n: items.length }) : tr('deleted'), '', { type: 'info' });
    });
  };
}
