import { type Ref, shallowRef, watch } from 'vue';
import { createTimer } from '../../../web/widgets/lifetime.ts';

const SETTLE_MS = 400;

/**
 * The number of jobs as it is shown. Opening a document lets its base look at a folder, which is over before anybody
 * could read a number, so the first one waits for a moment.
 */
export function useQueueCount(jobs: () => number): Readonly<Ref<number>> {
  const shown = shallowRef(0);
  const timer = createTimer(SETTLE_MS);
  watch(
    jobs,
    (count) => {
      timer.cancel();
      if (count === 0 || shown.value > 0) shown.value = count;
      else timer.start(() => (shown.value = jobs()));
    },
    { immediate: true },
  );
  return shown;
}
