/*
 * Joins the loaded levels, the documents of tags and the name filter into one flat list of rows
 * for the current mode. Both trees share one set of unfolded keys and one map of row limits, which
 * belong to the levels. The actions on rows change that shared state or load what is absent, and
 * `flatTree` is then computed anew. After `enterBase` the tree is unread until `refreshRows` or
 * `refresh` brings it.
 */
import { computed, shallowRef } from 'vue';
import type { TreeNode } from '../../../../src/common/knowledge/records.ts';
import type { AppStorage } from '../../../../web/services/storage.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { flattenTree, TREE_PAGE } from '../../tree/flatten-tree.ts';
import { countEntries, indexTree, type TreeIndex } from '../../tree/loaded-tree.ts';
import { tagTreeOf } from '../../tree/tag-tree.ts';
import type { EntryRow, TagGroup, TagRow, TreeRow } from '../../tree/tree-row.ts';
import type { WindowState } from '../../window/state.ts';
import { createTagDocuments } from './tag-documents.ts';
import { createTreeFilter } from './tree-filter.ts';
import { createTreeLevels } from './tree-levels.ts';

export type TreeView = ReturnType<typeof createTreeView>;

interface Context {
  state: Pick<WindowState, 'kbId' | 'tagList'>;
  api: KnowledgeApi;
  storage: AppStorage;
}

/** Stands for the level of the filter's hits. No entry has such an id. */
const HITS = 'hits';

type Node = TreeNode | TagGroup | TagGroup['children'][number];
/**
 * The tag x gives "g:x" and an entry its bare id, which keeps the two trees apart in the shared
 * set. `showMoreRows` cuts the two characters off again.
 */
const foldKey = (node: Node) => ('tag' in node ? `g:${node.tag}` : node.id);

/** The rows beside the documents: the base's documents, or its tags with theirs, or what the filter has found. */
export function createTreeView({ state, api, storage }: Context) {
  const treeMode = shallowRef<'doc' | 'tag'>('doc');
  const levels = createTreeLevels({ state, api, storage });
  const tagDocuments = createTagDocuments({ state, api });
  // The mode is passed as a function because each search asks for it anew.
  const filter = createTreeFilter({ state, api, isByTag: () => treeMode.value === 'tag' });
  const { expanded, limits, setExpanded } = levels;

  /** The loaded part of the tree, and while names are looked for, what stands above a hit. */
  const index = computed((): TreeIndex => {
    const found = filter.hits.value?.tree;
    // The later map wins: an entry that is both loaded and above a hit is taken from the loaded
    // levels.
    return found ? new Map([...indexTree(found), ...levels.index.value]) : levels.index.value;
  });
  const tagTree = computed(() => tagTreeOf(state.tagList.value, tagDocuments.documents.value));
  const flatTree = computed((): TreeRow[] => {
    const isByTag = treeMode.value === 'tag';
    if (filter.treeFiltering.value) {
      const { value: hits } = filter.hits;
      if (!hits || hits.ids.size === 0) return [];
      const { ids: entryIds, tree, byTag, listed, total } = hits;
      // Just after a switch of mode the hits still have the form of the other mode, until the new
      // search answers. Hence both checks.
      if (!isByTag || !byTag) return flattenTree(tree, { entryIds });
      const rows = flattenTree(tagTreeOf(state.tagList.value, byTag), { entryIds });
      const isMore = listed.length < total;
      // With 100 of 250 hits read, this row carries 100 and 250. Its parent key sends
      // `showMoreRows` to the filter's next page.
      return isMore
        ? [...rows, { kind: 'more', key: 'm:hits', parentId: HITS, depth: 0, loaded: listed.length, total }]
        : rows;
    }
    return flattenTree(isByTag ? tagTree.value : levels.tree.value, {
      expanded: expanded.value,
      limits: limits.value,
    });
  });

  /** What "expand all" unfolds: the first level. */
  const foldKeys = computed((): string[] => {
    if (treeMode.value === 'doc') {
      return (levels.tree.value?.children ?? []).filter(({ childCount }) => childCount > 0).map(({ id }) => id);
    }
    // Counts only tags with another tag below them; those with nothing but documents stay folded.
    return tagTree.value.children.filter(({ children }) => children.some((child) => 'tag' in child)).map(foldKey);
  });
  const treeAllCollapsed = computed(() => !foldKeys.value.some((key) => expanded.value.has(key)));

  /** The fold keys of a row and of all below it. */
  function keysFrom(key: string): Set<string> {
    const keys = new Set([key]);
    function collect(node: Node): void {
      keys.add(foldKey(node));
      node.children.forEach(collect);
    }
    function find(nodes: readonly Node[]): void {
      for (const node of nodes) {
        if (foldKey(node) === key) collect(node);
        else find(node.children);
      }
    }
    // Entries are looked up in the loaded levels, not in the index that also holds hits. An
    // unknown key yields a set of just itself.
    if (key.startsWith('g:')) find(tagTree.value.children);
    else levels.index.value.get(key)?.children.forEach(collect);
    return keys;
  }

  // With a, b and c unfolded and b below a, folding from a leaves c. Unfolding a then gives c and
  // a, so b stays shut.
  const foldedFrom = (key: string) => [...expanded.value].filter((other) => !keysFrom(key).has(other));

  return {
    ...filter,
    ...levels,
    index,
    tagDocuments,
    treeMode,
    flatTree,
    treeAllCollapsed,
    isEmpty: computed(() => levels.tree.value !== null && countEntries(levels.tree.value) === 0),

    /** A branch that is unfolded again shows its first level only. */
    async toggleNode(row: EntryRow | TagRow): Promise<void> {
      if (filter.treeFiltering.value) return;
      const key = row.kind === 'group' ? row.key : row.id;
      // A group can be marked open while its documents are unread, as when the keys come from
      // `enterBase`. Toggling it then loads them instead of folding it.
      const isUnread = row.kind === 'group' && row.count > 0 && !tagDocuments.has(row.tag);
      if (row.open && !isUnread) {
        setExpanded(foldedFrom(key));
        return;
      }
      // An entry's children are read before it unfolds, so a failed request leaves it shut. A
      // group unfolds first and fills afterwards.
      if (row.kind === 'entry') await levels.loadChildren(row.id);
      setExpanded([...foldedFrom(key), key]);
      if (isUnread) await tagDocuments.load(row.tag);
    },

    async toggleTreeFold(): Promise<void> {
      // With no keys to add, the shown tree is folded at every depth, not just at its first level.
      const keys = treeAllCollapsed.value ? foldKeys.value : [];
      const isTag = (key: string) => key.startsWith('g:');
      // What the other tree has unfolded stays so.
      const others = [...expanded.value].filter((key) => isTag(key) === (treeMode.value === 'doc'));
      if (treeMode.value === 'doc') await Promise.all(keys.map(levels.loadChildren));
      setExpanded([...others, ...keys]);
    },

    /** `key` is that of the level above the rows. */
    async showMoreRows(key: string): Promise<void> {
      if (key === HITS) return filter.loadMoreHits();
      if (!key.startsWith('g:')) return levels.showMore(key);
      const tag = key.slice(2);
      const shown = limits.value.get(key) ?? TREE_PAGE;
      // A function, because `load` replaces the map and the count is needed before and after it.
      const loaded = () => tagDocuments.documents.value.get(tag)?.items.length ?? 0;
      if (loaded() <= shown) await tagDocuments.load(tag);
      // The limit grows only when there are rows beyond it, so a request that brings none changes
      // nothing.
      if (loaded() > shown) limits.value = new Map(limits.value).set(key, shown + TREE_PAGE);
    },

    switchMode(): void {
      treeMode.value = treeMode.value === 'doc' ? 'tag' : 'doc';
      // Hits for tags come in pages and hits for entries as a tree, so the search has to run
      // again.
      filter.refreshHits();
    },

    async refreshRows(): Promise<void> {
      await Promise.all([levels.refresh(), tagDocuments.refresh()]);
      filter.refreshHits();
    },

    enterBase(open: readonly string[]): void {
      // The open keys must be in place before `refresh`, which reads only the levels they name
      // below the top.
      levels.enter(open);
      tagDocuments.clear();
    },
  };
}
