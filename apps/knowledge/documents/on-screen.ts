import { computed, reactive, type ShallowRef, shallowRef, watch } from 'vue';
import type { Entry } from '../../../src/common/knowledge/entry.ts';
import type { OpenDocuments } from './open-documents.ts';
import { type DocumentForm, type OpenedDocument, typedOf } from './opened-document.ts';

interface Cells {
  kbId: Readonly<ShallowRef<string>>;
  sel: ShallowRef<Entry | null>;
}

export type OnScreen = ReturnType<typeof followScreen>;

/**
 * The document whose entry is in `sel`, and its form, body and state as cells. Only for what the user sees and does in
 * this moment: code that waits takes `document` before.
 */
export function followScreen({ kbId, sel }: Cells, documents: Pick<OpenDocuments, 'of'>) {
  const document = shallowRef<OpenedDocument | null>(null);
  const follow = { immediate: true, flush: 'sync' } as const;
  watch(sel, (entry) => (document.value = entry && documents.of(kbId.value, entry)), follow);
  watch(
    () => document.value?.entry,
    (entry) => {
      if (entry) sel.value = entry;
    },
    follow,
  );

  const nothing = typedOf({});
  function field<Name extends keyof DocumentForm>(name: Name) {
    return computed<DocumentForm[Name]>({
      get: () => document.value?.form[name] ?? nothing[name],
      set(value) {
        if (document.value) document.value.form[name] = value;
      },
    });
  }

  return {
    document,
    form: reactive({
      title: field('title'),
      tags: field('tags'),
      summary: field('summary'),
      official: field('official'),
    }),
    draftBody: computed<string>({
      get: () => document.value?.body ?? '',
      set(body) {
        if (document.value) document.value.body = body;
      },
    }),
    dirty: computed(() => document.value?.dirty ?? false),
  };
}
