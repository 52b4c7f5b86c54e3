import { computed, shallowRef, watch } from 'vue';
import type { ListedEntry, TreeRoot } from '../../../../src/common/knowledge/records.ts';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { TagDocuments } from '../../tree/tag-tree.ts';
import { entriesByTag } from '../../tree/tag-tree.ts';
import type { WindowState } from '../../window/state.ts';
import { TAG_DOC_PAGE } from './tag-documents.ts';

const AFTER_LAST_KEY_MS = 180;
const MAX_HITS = 500;

export interface TreeHits {
  ids: ReadonlySet<string>;
  /** The hits with all that lies above them. */
  tree: TreeRoot | null;
  /** In the tree of tags, for which they are read in pages. */
  byTag: ReadonlyMap<string, TagDocuments> | null;
  listed: readonly ListedEntry[];
  total: number;
}

function taggedHits(listed: readonly ListedEntry[], total: number): TreeHits {
  const byTag = [...entriesByTag(listed)].map(([tag, items]) => [tag, { items, more: false }] as const);
  return { ids: new Set(listed.map(({ id }) => id)), tree: null, byTag: new Map(byTag), listed, total };
}

interface Context {
  state: Pick<WindowState, 'kbId'>;
  api: Pick<KnowledgeApi, 'inv' | 'listEntries' | 'listEntryPage'>;
  isByTag(): boolean;
}

/** Finds entries by their names, wherever they lie. The server looks, as only a part of the tree is here. */
export function createTreeFilter({ state: { kbId }, api, isByTag }: Context) {
  const treeFilterOn = shallowRef(false);
  const treeQ = shallowRef('');
  const pending = shallowRef(false);
  const hits = shallowRef<TreeHits | null>(null);
  const filtering = computed(() => treeFilterOn.value && treeQ.value.trim() !== '');
  const timer = createTimer(AFTER_LAST_KEY_MS);
  let latest = 0;
  let isPaging = false;

  const readPage = (kb: string, query: string, offset: number) =>
    api.listEntryPage(kb, { query, embedded: false, offset, limit: TAG_DOC_PAGE });

  async function find(kb: string, query: string): Promise<TreeHits> {
    if (isByTag()) {
      const { items, total } = await readPage(kb, query, 0);
      return taggedHits(items, total);
    }
    const found = await api.listEntries(kb, { query, embedded: false, limit: MAX_HITS });
    const ids = [...new Set(found.map(({ id }) => id))];
    const { tree } = ids.length > 0 ? await api.inv({ action: 'list', target: 'entry', kb, ids }) : { tree: undefined };
    return { ids: new Set(ids), tree: tree ?? null, byTag: null, listed: [], total: ids.length };
  }

  async function search(): Promise<void> {
    const current = ++latest;
    const [kb, query] = [kbId.value, treeQ.value.trim()];
    if (!kb || !filtering.value) {
      hits.value = null;
      pending.value = false;
      return;
    }
    pending.value = true;
    // Without an answer there are no hits to show.
    const found = await find(kb, query).catch(() => null);
    if (current !== latest) return;
    hits.value = found;
    pending.value = false;
  }

  const schedule = () => timer.restart(() => void search());
  watch([treeQ, kbId, treeFilterOn], () => {
    pending.value = filtering.value;
    schedule();
  });

  return {
    treeFilterOn,
    treeQ,
    treeFiltering: filtering,
    treeFilterPending: pending,
    hits,
    /** Reads the next page of hits for the tree of tags. */
    async loadMoreHits(): Promise<void> {
      const { value: known } = hits;
      if (!known?.byTag || isPaging || pending.value || known.listed.length >= known.total) return;
      isPaging = true;
      try {
        const { items, total } = await readPage(kbId.value, treeQ.value.trim(), known.listed.length);
        const end = items.length > 0 ? total : known.listed.length;
        // Another search may have come first.
        if (hits.value === known) hits.value = taggedHits([...known.listed, ...items], end);
      } finally {
        isPaging = false;
      }
    },

    /** The tree has changed, or is shown in another way. */
    refreshHits: () => filtering.value && schedule(),

    toggleFilter(on = !treeFilterOn.value): void {
      treeFilterOn.value = on;
      if (!on) treeQ.value = '';
    },
  };
}
