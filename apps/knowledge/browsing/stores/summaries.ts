import { shallowRef } from 'vue';
import { asText } from '../../../../src/common/json.ts';
import type { ListedKb } from '../../../../src/common/knowledge/base.ts';
import type { AppStorage } from '../../../../web/services/storage.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { SharedKey } from '../../data/storage-keys.ts';
import type { WindowState } from '../../window/state.ts';

const LAST_KB: SharedKey = 'lastKb';

export type Summaries = ReturnType<typeof createSummaries>;

interface Context {
  state: Pick<WindowState, 'kbs' | 'kbId' | 'kbMeta'>;
  api: Pick<KnowledgeApi, 'listKbs' | 'kbBrief'>;
  storage: AppStorage;
}

/** What is known of each knowledge base, and which of them was open last. */
export function createSummaries({ state: { kbs, kbId, kbMeta }, api, storage }: Context) {
  let lastKb = '';
  /** The base that was last found to be gone. */
  const dropped = shallowRef('');

  function remember(kb: string): void {
    lastKb = kb;
    // Only where the next window starts depends on it.
    storage.set(LAST_KB, kb).catch(() => {});
  }

  function take(summary: ListedKb): void {
    const isKnown = kbs.value.some(({ id }) => id === summary.id);
    kbs.value = isKnown ? kbs.value.map((kb) => (kb.id === summary.id ? summary : kb)) : [...kbs.value, summary];
    if (summary.id === kbId.value) kbMeta.value = summary;
  }

  function drop(id: string): void {
    kbs.value = kbs.value.filter((kb) => kb.id !== id);
    if (lastKb === id) remember('');
    dropped.value = id;
  }

  /** Reads what is known of one base, which may be new, or gone. */
  async function refreshKb(kb: string): Promise<void> {
    const summary = await api.kbBrief(kb);
    if (summary) take(summary);
    else drop(kb);
  }

  return {
    take,
    drop,
    dropped,
    refreshKb,

    async refreshKbs(): Promise<void> {
      kbs.value = await api.listKbs();
      kbMeta.value = kbs.value.find(({ id }) => id === kbId.value) ?? null;
    },

    refreshCurrentKb: async (): Promise<void> => (kbId.value ? refreshKb(kbId.value) : undefined),

    /** The window has gone over to this base. */
    enter(kb: string): void {
      kbMeta.value = kbs.value.find(({ id }) => id === kb) ?? null;
      remember(kb);
    },

    /** The base to start with: the last one, or the user's default. */
    async startBase(): Promise<string> {
      lastKb = asText(await storage.get(LAST_KB, '').catch(() => ''));
      const last = kbs.value.find(({ id }) => id === lastKb);
      return (last ?? kbs.value.find(({ isDefault }) => isDefault) ?? kbs.value[0])?.id ?? '';
    },
  };
}
