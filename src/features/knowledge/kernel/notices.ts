import type { KnowledgeChange } from '../../../common/knowledge/base.ts';
import { bestEffort } from './best-effort.ts';

type Listener = (change: KnowledgeChange) => unknown;

export type Notices = ReturnType<typeof createNotices>;

/** Tells the listeners of changes, in the order in which they subscribed. */
export function createNotices() {
  const listeners = new Set<Listener>();
  /** The bases whose notices are held back, and whether one has arrived since. */
  const held = new Map<string, boolean>();

  function emitChanged(change: KnowledgeChange): void {
    if (change.kb && held.has(change.kb)) return void held.set(change.kb, true);
    // One listener's failure is no business of the others, or of whoever made the change.
    for (const listener of listeners) void bestEffort(() => listener(change));
  }

  return {
    emitChanged,

    onChanged(this: void, listener: Listener): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },

    suppressChanged(this: void, kb: string, on: boolean): void {
      if (on) return void held.set(kb, false);
      const changed = held.get(kb);
      held.delete(kb);
      if (changed) emitChanged({ kb });
    },
  };
}
