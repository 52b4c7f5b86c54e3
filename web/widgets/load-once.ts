/** Shares one load among all callers, and forgets a failed one so that the next call tries again. */
export function loadOnce<T>(cache: Map<string, Promise<T>>, name: string, load: () => Promise<T>): Promise<T> {
  let loading = cache.get(name);
  if (!loading) {
    loading = load();
    cache.set(name, loading);
    loading.catch(() => cache.delete(name));
  }
  return loading;
}
