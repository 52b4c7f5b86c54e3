import { computed, onScopeDispose, ref, shallowRef } from 'vue';
import { isRecord } from '../../src/common/json.ts';
import { useLoaded } from '../../web/app-kit/loaded.ts';
import type { Os } from '../../web/shell/api/app-api.ts';
import { useDraft } from './draft.ts';

interface Stored {
  id: string;
  enabled: boolean;
}

interface Listed<Entry> {
  items: Entry[];
  runningId: string | null;
}

/**
 * The tasks, or the hooks, that the server keeps: their list as it is told by `event`, the one whose details are open,
 * and the form that changes one. `members` is what their views share.
 */
export function useRecords<Entry extends Stored, Draft extends object>(
  { bus }: Pick<Os, 'bus'>,
  event: 'ev:tasks' | 'ev:hooks',
  load: () => Promise<Listed<Entry>>,
) {
  const list = useLoaded(load);
  const items = computed(() => list.value.value?.items ?? []);
  const detailId = ref('');
  const { open, save, ...form } = useDraft<Draft>();
  /** Asked to run, which the list tells only a moment later. */
  const starting = shallowRef<string | null>(null);

  const stops = [
    bus.on(event, (told) => {
      if (!isRecord(told)) return;
      const { items = [], runningId = null } = told as unknown as Partial<Listed<Entry>>;
      list.value.value = { items, runningId };
      list.failure.value = '';
    }),
    bus.on('ws:open', () => void list.reload()),
  ];
  onScopeDispose(() => {
    for (const stop of stops) stop();
  });

  return {
    save,
    starting,

    openForm(draft: Draft): void {
      detailId.value = '';
      open(draft);
    },

    members: {
      ...form,
      list,
      items,
      runningId: computed(() => list.value.value?.runningId ?? starting.value),
      enabledCount: computed(() => items.value.filter(({ enabled }) => enabled).length),
      /** Follows the list, and closes when the record is gone. */
      detail: computed(() => (form.draft.value ? undefined : items.value.find(({ id }) => id === detailId.value))),

      openDetail({ id }: Entry): void {
        if (!form.draft.value) detailId.value = id;
      },
      closeDetail(): void {
        detailId.value = '';
      },
    },
  };
}
