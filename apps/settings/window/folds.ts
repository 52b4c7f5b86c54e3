import { inject, type InjectionKey, reactive } from 'vue';

/** The folded groups of settings that the user has opened. */
export function createFolds() {
  const opened = reactive(new Set<string>());
  return {
    isOpen: (id: string) => opened.has(id),
    open: (id: string) => opened.add(id),
    toggle: (id: string) => (opened.delete(id) ? undefined : opened.add(id)),
  };
}

export const FOLDS: InjectionKey<ReturnType<typeof createFolds>> = Symbol('folds');
export const useFolds = () => inject(FOLDS, createFolds, true);
