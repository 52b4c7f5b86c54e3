/*
 * Holds the state of a find and replace bar and drives the Markdown editor from it. Matches are
 * computed from the document's body while the bar is open, and `at` is a place in that list.
 * Stepping and replacing both work on that list's text, so the body has to be up to date first.
 */
import { computed, type Ref, ref, type ShallowRef, watch } from 'vue';
import type { MarkdownEditorHandle } from '../../../web/office/markdown/editor/contract.ts';
import { findTextHits, replaceTextAll } from './find-text.ts';
import type { OpenedDocument } from './opened-document.ts';

interface Context {
  document: Readonly<ShallowRef<OpenedDocument | null>>;
  editor: Readonly<ShallowRef<MarkdownEditorHandle | null>>;
  canEdit: Readonly<Ref<boolean>>;
}

/** Finding and replacing in the open document. */
export function createFind({ document, editor, canEdit }: Context) {
  const open = ref(false);
  const replacing = ref(false);
  const query = ref('');
  const replacement = ref('');
  /** The match that is shown, from 0. */
  const at = ref(0);
  const hits = computed(() => (open.value ? findTextHits(document.value?.body ?? '', query.value) : []));

  // What another document holds is counted anew, and so is what is left of a text that is being changed.
  watch([document, () => hits.value.length], ([shown, count], [before]) => {
    // In the same document the place is only clamped: 4 becomes 2 when 3 matches are left, and 0
    // when none are.
    at.value = shown === before ? Math.max(0, Math.min(at.value, count - 1)) : 0;
  });

  function reveal(step = 0): void {
    const { length } = hits.value;
    // Adding the length keeps a step back from going negative: from 0 of 5 matches, (0 - 1 + 5) %
    // 5 gives 4.
    at.value = step === 0 || length === 0 ? 0 : (at.value + step + length) % length;
    if (length === 0) editor.value?.clearFindHighlight();
    else editor.value?.scrollToMatch(query.value, at.value);
  }

  function close(): void {
    open.value = false;
    editor.value?.clearFindHighlight();
    editor.value?.focus();
  }

  return {
    open,
    replacing,
    query,
    replacement,
    at,
    hits,
    reveal,
    close,

    start(replace = false): void {
      open.value = true;
      replacing.value = replace && canEdit.value;
    },

    replaceAll(): void {
      const changed = document.value;
      if (!changed || !canEdit.value) return;
      // Text the editor still holds must reach `body` first, or the replaced text would overwrite
      // it.
      changed.reportTyping?.();
      const { text, count } = replaceTextAll(changed.body, query.value, replacement.value);
      if (count === 0) return;
      // Through the editor, so that it can be undone.
      editor.value?.setValue(text);
      changed.body = text;
      at.value = 0;
    },

    onKey(event: KeyboardEvent): void {
      // Enter and Escape belong to the input method while it composes.
      if (event.isComposing) return;
      if (event.key === 'Escape') close();
      else if (event.key === 'Enter' && !event.altKey) reveal(event.shiftKey ? -1 : 1);
      else return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}
