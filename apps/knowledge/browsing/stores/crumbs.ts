import { computed, shallowRef, watch } from 'vue';
import type { EntryRef, TreeNode } from '../../../../src/common/knowledge/records.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { treeAncestors } from '../../tree/loaded-tree.ts';
import type { WindowState } from '../../window/state.ts';
import type { TreeView } from './tree-view.ts';

interface Context {
  state: Pick<WindowState, 'kbId' | 'sel' | 'parentId'>;
  api: Pick<KnowledgeApi, 'inv'>;
  tree: Pick<TreeView, 'index'>;
}

/** What lies above the open document, from the top down, or the way to the folder on show, itself included. */
export function createCrumbs({ state: { kbId, sel, parentId }, api, tree: { index } }: Context) {
  const read = shallowRef<{ id: string; chain: EntryRef[] }>({ id: '', chain: [] });
  const target = computed(() => sel.value?.id ?? parentId.value);
  const isAtTop = computed(() => (sel.value ? sel.value.parentId === '' : parentId.value === ''));

  watch([target, kbId, () => sel.value?.parentId], async ([id, kb]) => {
    // The tree knows the way to all that is unfolded.
    if (!id || isAtTop.value || index.value.has(id)) return;
    const call = { action: 'list', target: 'entry', kb, ids: [id], embedded: true, fields: ['id', 'title'] } as const;
    // Without an answer the path begins at the document.
    const { tree } = await api.inv(call).catch(() => ({ tree: undefined }));
    const chain: EntryRef[] = [];
    let node: TreeNode | undefined = tree?.children[0];
    while (node) {
      chain.push({ id: node.id, title: node.title });
      node = node.id === id ? undefined : node.children[0];
    }
    if (kb === kbId.value) read.value = { id, chain };
  });

  return computed((): EntryRef[] => {
    const { value: id } = target;
    if (!id || isAtTop.value) return [];
    const node = index.value.get(id);
    const way = node
      ? [...treeAncestors(index.value, id), { id, title: node.title }]
      : read.value.id === id
        ? read.value.chain
        : [];
    return sel.value ? way.slice(0, -1) : way;
  });
}
