import { ref, shallowRef } from 'vue';
import { errorMessage } from '../../src/common/errors.ts';

export type Loaded<Value> = ReturnType<typeof useLoaded<Value>>;

/**
 * Loads something that a view shows, at once and whenever `reload` is called. What has come stays until the next has:
 * only the latest load counts, and one that fails changes nothing but `failure`.
 */
export function useLoaded<Value>(load: () => Promise<Value>) {
  const value = shallowRef<Value>();
  const loading = ref(false);
  /** Why the latest load failed; empty when it did not. */
  const failure = ref('');
  let latest = 0;

  async function reload(): Promise<void> {
    const current = ++latest;
    const settle = (outcome: () => void) => {
      if (current !== latest) return;
      loading.value = false;
      outcome();
    };
    loading.value = true;
    await load().then(
      (loaded) =>
        settle(() => {
          value.value = loaded;
          failure.value = '';
        }),
      (error: unknown) => settle(() => (failure.value = errorMessage(error))),
    );
  }

  void reload();
  return { value, loading, failure, reload };
}
