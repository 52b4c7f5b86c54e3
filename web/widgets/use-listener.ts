import { onScopeDispose } from 'vue';

type EventMaps = WindowEventMap & DocumentEventMap;

/** Listens for as long as the calling component, or the current effect scope, lives. */
export function useListener<Name extends keyof EventMaps>(
  target: EventTarget,
  name: Name,
  listener: (event: EventMaps[Name]) => void,
  options: AddEventListenerOptions = {},
): void {
  target.addEventListener(name, listener as EventListener, options);
  onScopeDispose(() => target.removeEventListener(name, listener as EventListener, options));
}
