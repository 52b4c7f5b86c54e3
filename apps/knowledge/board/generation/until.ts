import { watch } from 'vue';

/** Waits until something reactive is so. */
export function until(isSo: () => boolean): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  const stop = watch(isSo, (now) => now && resolve(), { immediate: true });
  return promise.finally(stop);
}
