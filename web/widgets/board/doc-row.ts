/**
 * The row of a document tree under a window point, looked for through every shadow tree on the way. The trees
 * inside a board's own file zones don't count.
 */
export function docRowAtPoint(doc: Partial<DocumentOrShadowRoot>, x: number, y: number): Element | null {
  // A set also visits what is added while it is walked, and each root only once.
  const roots = new Set([doc]);
  for (const root of roots) {
    for (const element of root.elementsFromPoint?.(x, y) ?? []) {
      if (element.shadowRoot) roots.add(element.shadowRoot);
      const row = element.closest('[data-doc-id]');
      if (row && !row.closest('.board')) return row;
    }
  }
  return null;
}
