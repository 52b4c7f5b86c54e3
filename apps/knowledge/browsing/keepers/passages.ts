import { shallowRef } from 'vue';
import type { OpenedDocument } from '../../documents/opened-document.ts';
import type { Passage } from '../../window/browse-port.ts';

export type Passages = ReturnType<typeof createPassages>;

/** The passages to which documents are opened. Whoever shows a document's text takes its passage once. */
export function createPassages() {
  const pending = new WeakMap<OpenedDocument, Passage>();
  const opened = shallowRef(0);
  return {
    /** Counts them, also when the document is on screen already. */
    opened,
    open(document: OpenedDocument, passage: Passage | null): void {
      opened.value++;
      if (passage) pending.set(document, passage);
      else pending.delete(document);
    },
    take(document: OpenedDocument): Passage | null {
      const passage = pending.get(document) ?? null;
      pending.delete(document);
      return passage;
    },
  };
}
