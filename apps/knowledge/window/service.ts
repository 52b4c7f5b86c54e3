import { inject, type InjectionKey } from 'vue';

/**
 * A controller of the window that the calling component draws. The controller's file exports the key, and
 * `knowledge-window.ts` provides it.
 */
export function useService<Service>(key: InjectionKey<Service>): Service {
  const service = inject(key);
  if (!service) throw new Error(`The window has no ${String(key)}`);
  return service;
}
