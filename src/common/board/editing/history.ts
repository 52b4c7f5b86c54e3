/** Undo and redo by whole states. They are kept as they are: their records are replaced, never changed. */
export function createHistory<State>(limit = 80) {
  const past: State[] = [];
  const future: State[] = [];

  function step(from: State[], to: State[], current: State): State | null {
    if (from.length === 0) return null;
    to.push(current);
    return from.pop() ?? null;
  }

  return {
    get canUndo() {
      return past.length > 0;
    },
    get canRedo() {
      return future.length > 0;
    },
    /** Records the state from before a change. */
    push(snapshot: State): void {
      if (past.push(snapshot) > limit) past.shift();
      future.length = 0;
    },
    undo: (current: State) => step(past, future, current),
    redo: (current: State) => step(future, past, current),
    /** Forgets the newest record, for a change that did not happen after all. */
    drop(): void {
      past.pop();
    },
    clear(): void {
      past.length = future.length = 0;
    },
    /** Puts another state in the place of each, for what no undo may take back. */
    rewrite(change: (state: State) => State): void {
      for (const list of [past, future]) list.splice(0, list.length, ...list.map(change));
    },
  };
}
