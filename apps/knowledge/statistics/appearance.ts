import { onScopeDispose, type Ref, shallowRef } from 'vue';
import type { Os } from '../../../web/shell/api/app-api.ts';

/** Counts the changes of theme and accent. What reads colours from the page has to read them again after each. */
export function useAppearance(os: Pick<Os, 'bus'>): Readonly<Ref<number>> {
  const changes = shallowRef(0);
  onScopeDispose(os.bus.on('appearance:changed', () => (changes.value += 1)));
  return changes;
}
