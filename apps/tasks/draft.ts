import { computed, reactive, type Ref, shallowRef, type TemplateRef, watch } from 'vue';

/** What a form edits. Nothing of it reaches the server before it is saved. */
export function useDraft<Draft extends object>() {
  const draft = shallowRef<Draft | null>(null);
  const saving = shallowRef(false);
  const textMissed = shallowRef(0);
  let untouched = '';

  return {
    draft,
    saving,
    /** Counts how often a save has lacked the text that the form is about. */
    textMissed,
    /** Something was typed that closing would lose. */
    dirty: computed(() => draft.value !== null && JSON.stringify(draft.value) !== untouched),

    open(fields: Draft): void {
      untouched = JSON.stringify(fields);
      draft.value = reactive(fields) as Draft;
    },

    cancelEdit(): void {
      if (!saving.value) draft.value = null;
    },

    /** The form closes when `store` has succeeded, and otherwise keeps its input. */
    async save(store: (draft: Draft) => Promise<unknown>): Promise<void> {
      const current = draft.value;
      if (!current || saving.value) return;
      saving.value = true;
      try {
        await store(current);
        draft.value = null;
      } finally {
        saving.value = false;
      }
    },
  };
}

/** Takes the user to the text that a save has lacked. */
export function focusWhenMissed(textMissed: Ref<number>, field: TemplateRef<HTMLTextAreaElement>): void {
  watch(textMissed, () => {
    field.value?.scrollIntoView({ block: 'center' });
    field.value?.focus();
  });
}
