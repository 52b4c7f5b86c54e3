import { computed, type InjectionKey, shallowRef, watch } from 'vue';
import type { AppStorage } from '../../../web/services/storage.ts';
import type { SharedKey } from '../data/storage-keys.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { OpenDocuments } from '../documents/open-documents.ts';
import type { Show } from '../documents/show.ts';
import type { Passage } from '../window/browse-port.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { refreshDocument } from '../documents/saving.ts';
import { type BaseTree, createBaseTree } from './base-tree.ts';

export type BrowseApi = ReturnType<typeof createBrowseApi>;
export const BROWSE: InjectionKey<BrowseApi> = Symbol('browse controller');

const LAST_KB: SharedKey = 'lastKb';
/** A burst of changes makes one refresh. */
const REFRESH_AFTER_MS = 400;

interface Context {
  state: Pick<WindowState, 'kbs' | 'kbId' | 'sel' | 'tree'>;
  api: KnowledgeApi;
  storage: AppStorage;
  documents: OpenDocuments;
  show: Show;
  run: Running['run'];
}

/** Finding one's way: the bases, the tree of the current one, and opening its documents. */
export function createBrowseApi({ state, api, storage, documents, show, run }: Context) {
  const { kbs, kbId, sel } = state;
  const baseTree = shallowRef<BaseTree | null>(null);
  let lastKb = '';
  watch(
    () => baseTree.value?.root.value,
    (root) => (state.tree.value = root ?? null),
  );

  async function enterBase(kb: string): Promise<void> {
    if (baseTree.value?.kb === kb) return;
    const tree = createBaseTree(kb, api);
    baseTree.value = tree;
    // Only where the next window starts depends on it.
    storage.set(LAST_KB, kb).catch(() => {});
    await tree.refresh();
  }

  /** Only what is on screen stays open. Unsaved work comes back from its draft. */
  function closeOthers(): void {
    for (const document of documents.all()) {
      if (document.entry !== sel.value) void documents.close(document);
    }
  }

  async function jumpTo(kb: string, id: string, _passage?: Passage | null): Promise<boolean> {
    const shown = await run(() =>
      show(async ({ load }) => {
        const open = await load(documents.load(kb, id, 'view'));
        return open && { document: open() };
      }),
    );
    if (!shown) return false;
    closeOthers();
    await run(() => enterBase(kb));
    return true;
  }

  async function selectKb(kb: string): Promise<void> {
    const shown = await run(() => show(async () => ({ kb })));
    if (!shown) return;
    closeOthers();
    await run(() => enterBase(kb));
  }

  const refreshTimer = createTimer(REFRESH_AFTER_MS);
  async function refreshAll(): Promise<void> {
    const reads = documents.all().map((document) => refreshDocument(document, api));
    // An entry that is gone keeps its document, and a lost connection is told by the shell.
    await Promise.allSettled([baseTree.value?.refresh(), ...reads]);
  }

  return {
    kbs,
    baseTree,
    /** Somebody, perhaps this window, has changed a base. */
    applyKnowledgeChange: () => refreshTimer.restart(() => void refreshAll()),
    openId: computed(() => sel.value?.id),
    kb: computed(() => kbs.value.find(({ id }) => id === kbId.value)),

    async refreshKbs(): Promise<void> {
      kbs.value = await api.listKbs();
      lastKb = String(await storage.get(LAST_KB, '').catch(() => ''));
    },

    /** The base to start with: the last one, or the user's default. */
    startBase(): string {
      const last = kbs.value.find(({ id }) => id === lastKb);
      return (last ?? kbs.value.find(({ isDefault }) => isDefault) ?? kbs.value[0])?.id ?? '';
    },

    selectKb,
    jumpTo,
    openEntry: (id: string, passage?: Passage | null) => jumpTo(kbId.value, id, passage),
    refreshTree: async () => baseTree.value?.refresh(),
    findMeta: (id: string) => baseTree.value?.find(id),
    patchTreeEntry: (id: string, change: { title?: string; path?: string }) =>
      baseTree.value?.patch(id, change) ?? false,
    unfold: (tree: BaseTree, id: string) => run(() => tree.toggle(id)),
  };
}
