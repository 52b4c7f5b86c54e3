import { clamp } from '../../../src/common/clamp.ts';

/** The row that a key press leads to. */
export function treeStepKey(rows: readonly { key: string }[], key: string, step: number | 'home' | 'end'): string {
  const last = rows.length - 1;
  const from = Math.max(
    0,
    rows.findIndex((row) => row.key === key),
  );
  const at = typeof step === 'number' ? clamp(from + step, 0, last) : step === 'home' ? 0 : last;
  return rows[at]?.key ?? key;
}

/** The keys of the tree belong to a field while it has the focus. */
export function isTypingKeyTarget(element: EventTarget | null): boolean {
  if (!(element instanceof HTMLElement)) return false;
  return ['INPUT', 'TEXTAREA'].includes(element.tagName.toUpperCase()) || element.isContentEditable;
}
