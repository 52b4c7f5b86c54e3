import { computed, shallowRef } from 'vue';
import type { AppStorage } from '../../../../web/services/storage.ts';
import { createQueue } from '../../data/queue.ts';
import { storeKey } from '../../data/storage-keys.ts';
import type { DocumentTab } from '../../documents/document-tab.ts';
import { tabPayload } from '../rules/tabs.ts';

export type Tabs = ReturnType<typeof createTabs>;

interface Context {
  storage: AppStorage;
  /** Only one window keeps its tabs for the next start. */
  isStored(): boolean;
}

/** The tabs of the base on show. Their records are replaced, never changed. */
export function createTabs({ storage, isStored }: Context) {
  const openTabs = shallowRef<readonly DocumentTab[]>([]);
  const activeTabKey = shallowRef('');
  const write = createQueue();
  /** What was stored last, so that moving about costs no requests. */
  let stored = '';
  /** The base whose tabs these are, once they are all back. Until then its list is left alone. */
  let base = '';

  function persist(): void {
    if (!base || !isStored()) return;
    const [key, payload] = [storeKey(base, 'openTabs'), tabPayload(openTabs.value, activeTabKey.value, base)];
    const text = `${key}${JSON.stringify(payload)}`;
    if (text === stored) return;
    stored = text;
    // Only what the next start shows depends on it.
    write(async () => storage.set(key, payload)).catch(() => (stored = ''));
  }

  function put(tabs: readonly DocumentTab[], active = activeTabKey.value): void {
    openTabs.value = tabs;
    activeTabKey.value = tabs.some(({ key }) => key === active) ? active : '';
    persist();
  }

  const at = (key: string) => openTabs.value.find((tab) => tab.key === key);

  return {
    openTabs,
    activeTabKey,
    active: computed(() => at(activeTabKey.value)),
    at,
    put,
    persist,

    /** Goes over to another base. `restored` is false when its tabs could not be read, and must not be replaced. */
    enter(kb: string, tabs: readonly DocumentTab[], active: string, restored = true): void {
      persist();
      base = restored ? kb : '';
      put(tabs, active);
    },

    of: (kb: string, id: string) => openTabs.value.find((tab) => tab.id === id && tab.kbId === kb),

    patch(change: (tab: DocumentTab) => Partial<DocumentTab> | null | undefined | false): void {
      let isChanged = false;
      const tabs = openTabs.value.map((tab) => {
        const fields = change(tab);
        if (!fields) return tab;
        isChanged = true;
        return { ...tab, ...fields };
      });
      if (isChanged) put(tabs);
    },

    remove(keys: ReadonlySet<string>): void {
      if (openTabs.value.some(({ key }) => keys.has(key))) put(openTabs.value.filter(({ key }) => !keys.has(key)));
    },
  };
}
