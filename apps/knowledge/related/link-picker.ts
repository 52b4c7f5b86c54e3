import { computed, type Ref, shallowRef } from 'vue';
import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { SearchHit } from '../../../src/common/knowledge/search.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';

const SEARCH_AFTER_MS = 200;
const SEARCHED = 16;
const QUICK_PICKS = 8;

export interface LinkPick {
  key: string;
  title: string;
  path: string;
  modality: string;
}

interface Context {
  api: Pick<KnowledgeApi, 'lookUp'>;
  kb: Readonly<Ref<string>>;
  /** What is offered before anything is typed. */
  usual: Readonly<Ref<readonly EntryMeta[]>>;
  /** Keys of what is linked already, and of the document itself. */
  linked: Readonly<Ref<ReadonlySet<string>>>;
}

/** Finds the document that a link is to lead to. */
export function createLinkPicker({ api, kb, usual, linked }: Context) {
  const linkQuery = shallowRef('');
  const linkHits = shallowRef<readonly SearchHit[]>([]);
  const linkFocus = shallowRef(-1);
  const pause = createTimer(SEARCH_AFTER_MS);
  /** The latest search, for the text as it is now. */
  let search = Promise.resolve();
  let latest = 0;

  const linkPickItems = computed<LinkPick[]>(() => {
    const found = linkQuery.value.trim()
      ? linkHits.value.map((hit) => ({ ...hit, key: `${hit.kb || kb.value}/${hit.id}` }))
      : usual.value.map((entry) => ({ ...entry, key: `${kb.value}/${entry.id}` }));
    const items = new Map<string, LinkPick>();
    for (const { key, id, title, path, modality } of found) {
      if (!linked.value.has(key)) items.set(key, { key, title: title || id, path, modality });
    }
    return [...items.values()].slice(0, linkQuery.value.trim() ? SEARCHED : QUICK_PICKS);
  });

  function searchLinkTargets(): Promise<void> {
    const current = ++latest;
    const query = linkQuery.value.trim();
    pause.cancel();
    search = (async () => {
      const hits = query ? await api.lookUp(kb.value, query, { mode: 'hybrid', topN: SEARCHED }).catch(() => []) : [];
      if (current === latest) linkHits.value = hits;
    })();
    return search;
  }

  return {
    linkQuery,
    linkFocus,
    linkPickItems,

    onLinkQueryInput(): void {
      linkFocus.value = -1;
      latest++;
      pause.restart(() => void searchLinkTargets());
    },

    move(by: 1 | -1): void {
      linkFocus.value = Math.min(Math.max(0, linkFocus.value + by), linkPickItems.value.length - 1);
    },

    /** The item that is highlighted, or else the first, once the hits are those of the text on show. */
    async chosen(): Promise<LinkPick | undefined> {
      const asked = linkQuery.value;
      await (pause.pending() ? searchLinkTargets() : search);
      return asked === linkQuery.value ? linkPickItems.value[Math.max(0, linkFocus.value)] : undefined;
    },

    clear(): void {
      latest++;
      pause.cancel();
      linkQuery.value = '';
      linkHits.value = [];
      linkFocus.value = -1;
    },
  };
}
