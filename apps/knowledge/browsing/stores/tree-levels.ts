import { computed, shallowRef } from 'vue';
import type { TreeNode, TreeRoot } from '../../../../src/common/knowledge/records.ts';
import { asTexts } from '../../../../src/common/json.ts';
import type { AppStorage } from '../../../../web/services/storage.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { storeKey } from '../../data/storage-keys.ts';
import { TREE_PAGE } from '../../tree/flatten-tree.ts';
import { indexTree } from '../../tree/loaded-tree.ts';
import type { WindowState } from '../../window/state.ts';

/** How many further pages of a level are read to find an entry in it. */
const EXPAND_PAGES = 10;
type Level = Pick<TreeRoot, 'children' | 'childCount'>;

interface Context {
  state: Pick<WindowState, 'kbId'>;
  api: Pick<KnowledgeApi, 'inv'>;
  storage: AppStorage;
}

/**
 * The tree of the current base, as far as it is unfolded. A base may hold many thousands of entries, so it is read
 * level by level, and each level in pages.
 */
export function createTreeLevels({ state: { kbId }, api, storage }: Context) {
  /** By the id of the entry above; null until the first has come. */
  const levels = shallowRef<ReadonlyMap<string, Level> | null>(null);
  const expanded = shallowRef<ReadonlySet<string>>(new Set());
  /** How many rows each level shows. */
  const limits = shallowRef<ReadonlyMap<string, number>>(new Map());
  const paging = new Set<string>();
  let latest = 0;

  const tree = computed((): TreeRoot | null => {
    const loaded = levels.value;
    const top = loaded?.get('');
    if (!loaded || !top) return null;
    const childrenOf = (level: Level | undefined, above: readonly string[]): TreeNode[] =>
      (level?.children ?? []).map((node) => {
        // A damaged base may hold a circle.
        const below = above.includes(node.id) ? undefined : loaded.get(node.id);
        if (!below) return node;
        const { childCount } = below;
        return { ...node, childCount, children: childrenOf(below, [...above, node.id]) } as TreeNode;
      });
    return { id: '', title: '', parentId: '', path: '', childCount: top.childCount, children: childrenOf(top, []) };
  });
  const index = computed(() => indexTree(tree.value));

  async function fetchLevel(kb: string, parent: string, offset: number, limit: number): Promise<Level> {
    const call = { action: 'list', target: 'entry', kb, depth: 1, offset, limit, ...(parent && { parent }) } as const;
    const { tree: level } = await api.inv(call);
    return { children: level?.children ?? [], childCount: level?.childCount ?? 0 };
  }

  function setLevel(parent: string, level: Level): void {
    levels.value = new Map(levels.value).set(parent, level);
  }

  /** Reads again what is unfolded, as many rows of each level as were loaded, and shows it all at once. */
  async function refresh(): Promise<void> {
    const kb = kbId.value;
    const current = ++latest;
    if (!kb) {
      levels.value = null;
      return;
    }
    const next = new Map<string, Level>();
    async function fill(parent: string): Promise<void> {
      const known = levels.value?.get(parent)?.children.length ?? 0;
      const level = await fetchLevel(kb, parent, 0, Math.max(TREE_PAGE, known));
      next.set(parent, level);
      const isOpen = ({ id, childCount }: TreeNode) => childCount > 0 && expanded.value.has(id) && !next.has(id);
      await Promise.all(level.children.filter(isOpen).map(({ id }) => fill(id)));
    }
    await fill('');
    if (kb !== kbId.value || current !== latest) return;
    // What was unfolded meanwhile. A level that isn't there any more was not.
    const hasLevel = (id: string) =>
      [...next.values()].some(({ children }) => children.some((node) => node.id === id && node.childCount > 0));
    for (const [parent, level] of levels.value ?? []) {
      if (!next.has(parent) && expanded.value.has(parent) && hasLevel(parent)) next.set(parent, level);
    }
    levels.value = next;
  }

  async function loadChildren(id: string): Promise<void> {
    const kb = kbId.value;
    if (!index.value.get(id)?.childCount || levels.value?.has(id)) return;
    const level = await fetchLevel(kb, id, 0, TREE_PAGE);
    if (kb === kbId.value) setLevel(id, level);
  }

  async function loadMoreChildren(id: string): Promise<void> {
    const kb = kbId.value;
    const known = levels.value?.get(id);
    if (!known || paging.has(id) || known.childCount <= known.children.length) return;
    paging.add(id);
    try {
      const page = await fetchLevel(kb, id, known.children.length, TREE_PAGE);
      // Another page, or a refresh, may have come first.
      if (kb !== kbId.value || levels.value?.get(id) !== known) return;
      const loaded = new Set(known.children.map((node) => node.id));
      const children = [...known.children, ...page.children.filter((node) => !loaded.has(node.id))];
      setLevel(id, { children, childCount: page.children.length > 0 ? page.childCount : known.children.length });
    } finally {
      paging.delete(id);
    }
  }

  /** Shows further rows of a level, which are read first when they have not been yet. */
  async function showMore(id: string): Promise<void> {
    const shown = limits.value.get(id) ?? TREE_PAGE;
    if (paging.has(id)) return;
    if ((levels.value?.get(id)?.children.length ?? 0) <= shown) await loadMoreChildren(id);
    if ((levels.value?.get(id)?.children.length ?? 0) > shown) {
      limits.value = new Map(limits.value).set(id, shown + TREE_PAGE);
    }
  }

  function setExpanded(keys: Iterable<string>): void {
    expanded.value = new Set(keys);
    // Only how the tree looks next time depends on it.
    storage.set(storeKey(kbId.value, 'treeOpen'), [...expanded.value]).catch(() => {});
  }

  return {
    tree,
    index,
    expanded,
    limits,
    refresh,
    loadChildren,
    loadMoreChildren,
    setExpanded,

    showMore,

    readOpen: async (kb: string) => asTexts(await storage.get(storeKey(kb, 'treeOpen'), []).catch(() => [])),

    enter(open: readonly string[]): void {
      latest++;
      levels.value = null;
      expanded.value = new Set(open.filter(Boolean));
      limits.value = new Map();
    },

    /** Shows what lies below an entry, now and when the tree is read again. */
    unfold(id: string): void {
      if (!expanded.value.has(id)) setExpanded([...expanded.value, id]);
    },

    /** Unfolds all that lies above an entry, and as much of its level as it takes to show it. */
    async expandTo(id: string): Promise<void> {
      const kb = kbId.value;
      const { tree: chain } = await api.inv({ action: 'list', target: 'entry', kb, ids: [id], fields: ['id'] });
      const above: string[] = [];
      let node = chain?.children[0];
      while (node && node.id !== id) {
        above.push(node.id);
        node = node.children[0];
      }
      if (!node || kb !== kbId.value) return;
      for (const parent of above) {
        await loadChildren(parent);
        if (kb !== kbId.value) return;
      }
      if (above.some((parent) => !expanded.value.has(parent))) setExpanded([...expanded.value, ...above]);
      const parent = above.at(-1) ?? '';
      const isShown = () => {
        const shown = levels.value?.get(parent)?.children.slice(0, limits.value.get(parent) ?? TREE_PAGE);
        return shown?.some((child) => child.id === id);
      };
      for (let pages = 0; pages < EXPAND_PAGES && kb === kbId.value && !isShown(); pages++) await showMore(parent);
    },

    /** Shows a change of an entry before the tree is read again. False when it isn't loaded. */
    patch(id: string, change: { title?: string; path?: string }): boolean {
      for (const [parent, level] of levels.value ?? []) {
        if (!level.children.some((node) => node.id === id)) continue;
        const children = level.children.map((node) => (node.id === id ? { ...node, ...change } : node));
        setLevel(parent, { ...level, children });
        return true;
      }
      return false;
    },
  };
}
