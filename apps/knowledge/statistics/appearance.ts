import { onScopeDispose, shallowRef } from 'vue';
import type { Os } from '../../../web/shell/api/app-api.ts';

/**
 * What reads colours from the page has to read them again after a change of theme or accent. A computed value that calls
 * the answer is computed anew then.
 */
export function useAppearance(os: Pick<Os, 'bus'>): () => number {
  const changes = shallowRef(0);
  onScopeDispose(os.bus.on('appearance:changed', () => (changes.value += 1)));
  return () => changes.value;
}
