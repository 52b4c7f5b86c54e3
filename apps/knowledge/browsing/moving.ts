import { computed, shallowReactive, shallowRef } from 'vue';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { DropZone } from '../tree/drag-payloads.ts';
import { canDropSelection, isNoopInternalDrop } from '../tree/dropping.ts';
import { pickableDocs } from '../tree/loaded-tree.ts';
import { pruneNestedSelection } from '../tree/selection.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { TreeView } from './stores/tree-view.ts';

interface Movable {
  id: string;
  /** For what the tree has not loaded. */
  title?: string;
}

/** The sheet in which the user chooses where documents go. */
interface MoveSheet {
  items: readonly Movable[];
  /** The document that is to lie above them; empty for the top. */
  target: string;
  onMoved?: (() => unknown) | undefined;
}

interface Context {
  state: Pick<WindowState, 'kbId' | 'kbMeta' | 'list'>;
  api: Pick<KnowledgeApi, 'inv'>;
  run: Running['run'];
  tree: TreeView;
  /** Documents that have moved are read again, too. */
  refreshAll(): Promise<unknown>;
}

/** Moves documents below others, and puts them into order. */
export function createMoving({ state, api, run, tree, refreshAll }: Context) {
  const picker = shallowRef<MoveSheet | null>(null);
  const unfolded = shallowReactive(new Set<string>());

  const isReadonly = () => state.kbMeta.value?.visibility === 'readonly';
  /** A folder can be listed while the tree has not loaded what lies in it. */
  const parentOf = (id: string) =>
    (tree.index.value.get(id) ?? state.list.value.find((entry) => entry.id === id))?.parentId ?? '';

  /** Moves them one by one, so that they keep their order. The tree shows where they are. */
  async function move(items: readonly Movable[], parent: string, zone: DropZone, target: string): Promise<void> {
    const { value: kb } = state.kbId;
    await run(async () => {
      try {
        let last = target;
        for (const { id } of items) {
          const place = zone === 'before' ? { before: target } : zone === 'after' ? { after: last } : {};
          await api.inv({ action: 'move', target: 'entry', kb, id, parent, ...place });
          last = id;
        }
        if (parent && zone === 'into' && kb === state.kbId.value) tree.unfold(parent);
      } finally {
        await refreshAll();
      }
    });
  }

  /** What the entries would lie in after a drop. */
  const dropParentOf = (target: string, zone: DropZone) => (zone === 'into' ? target : parentOf(target));

  /** None of them may go into itself, or all stay where they are. */
  const canDrop = (items: readonly Movable[], target: string, zone: DropZone) =>
    !isReadonly() && canDropSelection(items, dropParentOf(target, zone), tree.index.value);

  return {
    picker,
    canDrop,

    /** Drops entries into another, or beside it. An empty target is the top. */
    async drop(dragged: readonly Movable[], target: string, wanted: DropZone): Promise<void> {
      const zone = target ? wanted : 'into';
      const items = pruneNestedSelection(dragged, tree.index.value).filter(
        ({ id }) => zone === 'into' || id !== target,
      );
      if (items.length === 0 || isNoopInternalDrop(dragged, { id: target }) || !canDrop(items, target, zone)) return;
      await move(items, dropParentOf(target, zone), zone, target);
    },

    pickMove(items: readonly Movable[], onMoved?: () => unknown): void {
      const moved = pruneNestedSelection(items, tree.index.value);
      const [first] = moved;
      if (!first || isReadonly()) return;
      unfolded.clear();
      picker.value = { items: moved, target: parentOf(first.id), onMoved };
    },

    closePicker: () => void (picker.value = null),

    /** Where the chosen entries can go. */
    pickDocs: computed(() => pickableDocs(tree.tree.value, unfolded)),
    canMoveTo: (id: string) => canDropSelection(picker.value?.items ?? [], id, tree.index.value),

    async togglePickDoc(id: string): Promise<void> {
      if (unfolded.delete(id)) return;
      await run(() => tree.loadChildren(id));
      unfolded.add(id);
    },

    setTarget(target: string): void {
      if (picker.value) picker.value = { ...picker.value, target };
    },

    async confirmMove(): Promise<void> {
      const { items = [], target = '', onMoved } = picker.value ?? {};
      picker.value = null;
      if (!canDropSelection(items, target, tree.index.value)) return;
      await move(items, target, 'into', target);
      await onMoved?.();
    },
  };
}
