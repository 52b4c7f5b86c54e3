import { computed, type ComputedRef, shallowRef } from 'vue';
import { selectRange } from '../../tree/selection.ts';
import type { WindowState } from '../../window/state.ts';

export type Selection = ReturnType<typeof createSelection>;

interface Context {
  state: Pick<WindowState, 'selKeys'>;
  /** The keys of the documents whose rows are on show. */
  shown: ComputedRef<ReadonlySet<string>>;
}

/** The selected documents. The tree and the list share them. */
export function createSelection({ state: { selKeys }, shown }: Context) {
  /** Where a range begins. */
  const anchor = shallowRef('');
  const keys = computed(() => new Set(selKeys.value));

  function setSel(next: readonly string[], from?: string): void {
    selKeys.value = [...next];
    if (from !== undefined) anchor.value = from;
  }

  function extendTo(key: string, visible: readonly string[]): void {
    anchor.value ||= key;
    setSel(selectRange(visible, anchor.value, key));
  }

  /** What was folded away or filtered out since it was selected isn't meant any more. */
  const withoutHidden = (at: string) => selKeys.value.filter((key) => key === at || shown.value.has(key));

  /** A selected row takes the others along; any other is taken alone. */
  function ensureRowSelected(key: string): void {
    if (key && !keys.value.has(key)) setSel([key], key);
    else setSel(withoutHidden(key));
  }

  return {
    selKeys,
    selectedIds: computed(() => selKeys.value.map((key) => key.slice('entry:'.length))),
    selN: computed(() => selKeys.value.length),
    isSel: (key: string) => keys.value.has(key),
    setSel,
    extendTo,
    clearSel: () => setSel([], ''),

    ensureRowSelected,

    /** The same for the row that the keyboard is on, which a click may have taken out of the selection. */
    ensureFocusSelected(key: string): void {
      if (key === anchor.value) setSel(withoutHidden(key));
      else ensureRowSelected(key);
    },

    /** Answers whether the click also opens the row. */
    click(
      event: Pick<MouseEvent, 'shiftKey' | 'metaKey' | 'ctrlKey'>,
      key: string,
      visible: readonly string[],
    ): boolean {
      if (!key) {
        setSel([], '');
        return true;
      }
      if (event.shiftKey) {
        extendTo(key, visible);
        return false;
      }
      if (event.metaKey || event.ctrlKey) {
        const others = withoutHidden(key).filter((other) => other !== key);
        setSel(keys.value.has(key) ? others : [...others, key], key);
        return false;
      }
      setSel([key], key);
      return true;
    },
  };
}
