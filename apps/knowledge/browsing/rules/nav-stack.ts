import { shallowRef } from 'vue';
import type { DocumentPage, View } from '../../window/views.ts';

/** Where the user was. */
export interface NavSnapshot {
  view: View;
  /** The folder; empty for the root. */
  parent?: string;
  /** The open document, if any. */
  selId?: string;
  tab?: DocumentPage;
}

export const navSnapKey = ({ view, parent = '', selId = '', tab }: NavSnapshot): string =>
  [view, parent, selId, tab || 'content'].join('|');

export type NavStack = ReturnType<typeof createNavStack>;

/** The way back and forward. */
export function createNavStack() {
  const stack = shallowRef<{ snapshots: NavSnapshot[]; at: number }>({ snapshots: [], at: -1 });

  function step(by: 1 | -1): NavSnapshot | null {
    const { snapshots, at } = stack.value;
    const next = snapshots[at + by];
    if (next) stack.value = { snapshots, at: at + by };
    return next ?? null;
  }

  return {
    reset(): void {
      stack.value = { snapshots: [], at: -1 };
    },
    /** True when the stack has changed. What lay ahead is gone then. */
    push(snapshot: NavSnapshot): boolean {
      const { snapshots, at } = stack.value;
      const current = snapshots[at];
      if (current && navSnapKey(current) === navSnapKey(snapshot)) return false;
      stack.value = { snapshots: [...snapshots.slice(0, at + 1), snapshot], at: at + 1 };
      return true;
    },
    /** Notes a place that came up by itself. That is no step, but a way back when the user had come from there. */
    fallBack(snapshot: NavSnapshot): void {
      const { snapshots, at } = stack.value;
      const before = snapshots[at - 1];
      if (before && navSnapKey(before) === navSnapKey(snapshot)) stack.value = { snapshots, at: at - 1 };
    },
    /** Leaves out the documents and folders that are gone. */
    forget(gone: ReadonlySet<string>): void {
      const { snapshots, at } = stack.value;
      const isNews = (snapshot: NavSnapshot, before?: NavSnapshot) =>
        !gone.has(snapshot.selId || snapshot.parent || '') && !(before && navSnapKey(before) === navSnapKey(snapshot));
      const left: NavSnapshot[] = [];
      let current = -1;
      for (const [index, snapshot] of snapshots.entries()) {
        if (isNews(snapshot, left.at(-1))) left.push(snapshot);
        if (index === at) current = left.length - 1;
      }
      stack.value = { snapshots: left, at: current };
    },
    canBack: () => stack.value.at > 0,
    canForward: () => stack.value.at < stack.value.snapshots.length - 1,
    back: () => step(-1),
    forward: () => step(1),
  };
}
