import type { PageBus, PageEvents } from '../contract.ts';

type Listener = (...args: unknown[]) => void;

/** Events of the open document, for the app itself and for the page that embeds it. */
export function createBus(): PageBus {
  const lists = new Map<keyof PageEvents, Listener[]>();

  function off(name: keyof PageEvents, fn: unknown): void {
    const list = lists.get(name) ?? [];
    const at = list.findIndex((listener) => listener === fn);
    if (at >= 0) lists.set(name, list.toSpliced(at, 1));
  }

  return {
    on: (name, fn) => {
      lists.set(name, [...(lists.get(name) ?? []), fn as Listener]);
      return () => off(name, fn);
    },
    off,
    emit: (name, ...args) => {
      for (const fn of lists.get(name) ?? []) {
        try {
          fn(...args);
        } catch (error) {
          // One listener's fault is not to keep the news from the others.
          console.error(error);
        }
      }
    },
  };
}

export const bus = createBus();
