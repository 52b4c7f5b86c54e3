import { computed, shallowReactive } from 'vue';
import type { TreeNode, TreeRoot } from '../../../src/common/knowledge/records.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';

export type BaseTree = ReturnType<typeof createBaseTree>;

export interface NodeRow {
  node: TreeNode;
  depth: number;
  open: boolean;
}

/** The documents of one base, as far as they have been unfolded. */
export function createBaseTree(kb: string, api: Pick<KnowledgeApi, 'inv'>) {
  /** The loaded levels, by the id of the document they lie below. */
  const levels = shallowReactive(new Map<string, TreeRoot>());
  const unfolded = shallowReactive(new Set<string>());

  async function load(parent: string): Promise<void> {
    const { tree } = await api.inv({ action: 'list', target: 'entry', kb, parent, depth: 1 });
    if (tree) levels.set(parent, tree);
  }

  function rowsBelow(parent: string, depth: number): NodeRow[] {
    return (levels.get(parent)?.children ?? []).flatMap((node) => {
      const open = unfolded.has(node.id);
      return [{ node, depth, open }, ...(open ? rowsBelow(node.id, depth + 1) : [])];
    });
  }

  return {
    kb,
    root: computed(() => levels.get('') ?? null),
    rows: computed(() => rowsBelow('', 0)),

    async refresh(): Promise<void> {
      await Promise.all(['', ...unfolded].map(load));
    },

    find: (id: string) => [...levels.values()].flatMap(({ children }) => children).find((node) => node.id === id),

    /** Shows a change of an entry before the tree is read again. False when it isn't loaded. */
    patch(id: string, change: { title?: string; path?: string }): boolean {
      for (const [parent, level] of levels) {
        if (!level.children.some((node) => node.id === id)) continue;
        const children = level.children.map((node) => (node.id === id ? { ...node, ...change } : node));
        levels.set(parent, { ...level, children });
        return true;
      }
      return false;
    },

    async toggle(id: string): Promise<void> {
      if (unfolded.delete(id)) return;
      await load(id);
      unfolded.add(id);
    },
  };
}
