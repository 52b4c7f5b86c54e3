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
  let snapshots: NavSnapshot[] = [];
  let at = -1;

  function step(by: 1 | -1): NavSnapshot | null {
    const next = snapshots[at + by];
    if (next) at += by;
    return next ?? null;
  }

  return {
    reset(): void {
      snapshots = [];
      at = -1;
    },
    /** True when the stack has changed. What lay ahead is gone then. */
    push(snapshot: NavSnapshot): boolean {
      const current = snapshots[at];
      if (current && navSnapKey(current) === navSnapKey(snapshot)) return false;
      snapshots = [...snapshots.slice(0, at + 1), snapshot];
      at = snapshots.length - 1;
      return true;
    },
    canBack: () => at > 0,
    canForward: () => at < snapshots.length - 1,
    back: () => step(-1),
    forward: () => step(1),
  };
}
