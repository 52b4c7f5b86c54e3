import { computed, shallowRef, watch } from 'vue';
import type { TreeRoot } from '../../../../src/common/knowledge/records.ts';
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
  /** In the tree of tags. */
  byTag: ReadonlyMap<string, TagDocuments> | null;
  total: number;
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

  async function find(kb: string, query: string): Promise<TreeHits> {
    if (isByTag()) {
      const { items, total } = await api.listEntryPage(kb, { query, embedded: false, offset: 0, limit: TAG_DOC_PAGE });
      const byTag = [...entriesByTag(items)].map(([tag, rows]) => [tag, { items: rows, more: false }] as const);
      return { ids: new Set(items.map(({ id }) => id)), tree: null, byTag: new Map(byTag), total };
    }
    const found = await api.listEntries(kb, { query, embedded: false, limit: MAX_HITS });
    const ids = [...new Set(found.map(({ id }) => id))];
    const { tree } = ids.length > 0 ? await api.inv({ action: 'list', target: 'entry', kb, ids }) : { tree: undefined };
    return { ids: new Set(ids), tree: tree ?? null, byTag: null, total: ids.length };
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
    /** The tree has changed, or is shown in another way. */
    refreshHits: () => filtering.value && schedule(),

    toggleFilter(on = !treeFilterOn.value): void {
      treeFilterOn.value = on;
      if (!on) treeQ.value = '';
    },
  };
}
