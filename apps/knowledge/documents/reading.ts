import { computed, type ShallowRef, shallowRef, watch } from 'vue';
import type { ListedKb } from '../../../src/common/knowledge/base.ts';
import {
  entryPreviewStyle,
  normalizePreviewStyle,
  OFFICIAL_KEYS,
  type PreviewStyle,
  resolveOfficial,
} from '../../../src/common/knowledge/official-doc.ts';
import { isOcrEligibleBody } from '../../../src/common/knowledge/queued-text.ts';
import type { OutlineItem } from '../../../web/office/markdown/editor/contract.ts';
import { previewTooLarge } from '../../../web/widgets/preview/preview-kinds.ts';
import { canEditEntry, canEditEntryProps, hasIndexText, isNativeNote } from '../entries/kinds.ts';
import { hasIndexableFile, hasPdf, originalFile, type ShownFile } from './files.ts';
import type { OpenedDocument } from './opened-document.ts';

declare module './opened-document.ts' {
  interface OpenedDocument {
    /** What the reader has chosen to see: a file, or the text. Without a choice it is the entry's own form. */
    chosen?: ShownFile | 'text' | null;
    /** The words of its Office file to which it was opened. */
    sought?: string;
  }
}

interface Context {
  document: Readonly<ShallowRef<OpenedDocument | null>>;
  kbs: Readonly<ShallowRef<readonly ListedKb[]>>;
}

/** What is shown of the open document, and what may be done with it. */
export function createReading({ document, kbs }: Context) {
  const entry = computed(() => document.value?.entry ?? null);
  const base = computed(() => kbs.value.find(({ id }) => id === document.value?.kb));
  const readonly = computed(() => base.value?.visibility === 'readonly');
  const style = computed<PreviewStyle>(
    () => entryPreviewStyle(entry.value?.previewStyle) || normalizePreviewStyle(base.value?.previewStyle),
  );

  /** In bytes, when the note is too large to be opened. */
  const blockedSize = computed(() => {
    const body = entry.value?.body ?? '';
    if (!isNativeNote(entry.value) || previewTooLarge('md', body.length * 3) === '') return 0;
    const { size } = new Blob([body]);
    return previewTooLarge('md', size) ? size : 0;
  });

  /** The file on show, instead of the text. */
  const file = computed((): ShownFile | null => {
    if (!document.value || document.value.chosen === 'text') return null;
    return document.value.chosen ?? originalFile(document.value.entry, document.value.kb);
  });
  const hasText = computed(() => isNativeNote(entry.value) || hasIndexText(entry.value));

  const outline = shallowRef<readonly OutlineHeading[]>([]);
  watch([() => document.value?.key, () => file.value?.path], () => (outline.value = []), { flush: 'sync' });

  return {
    readonly,
    style,
    blockedSize,
    file,
    hasText,
    outline,
    /** The text is shown, and the user may change it. */
    canEdit: computed(() => !!entry.value && canEditEntry(entry.value, readonly.value) && blockedSize.value === 0),
    canEditProps: computed(() => canEditEntryProps(entry.value, readonly.value)),
    /** With the base's issuing authority where the document names none. */
    official: computed(() => resolveOfficial(document.value?.form.official, base.value?.officialIssuer)),
    officialFilled: computed(() => OFFICIAL_KEYS.filter((key) => document.value?.form.official[key].trim()).length),
    /** A search can't find what is in the entry's files. */
    isUnindexed: computed(() => !!entry.value && !hasIndexText(entry.value) && hasIndexableFile(entry.value)),
    canRecognize: computed(() => !!entry.value && isOcrEligibleBody(entry.value.body) && hasPdf(entry.value)),

    show(chosen: ShownFile | 'text' | null): void {
      const { value: shown } = document;
      if (!shown) return;
      // The entry's own file needs no choice, which would not follow when it is renamed.
      const isOwn = chosen !== 'text' && !chosen?.search && chosen?.path === originalFile(shown.entry, shown.kb)?.path;
      shown.chosen = isOwn ? null : chosen;
    },
  };
}

/** A heading of the text, or of the file on show. */
export type OutlineHeading = OutlineItem | FileHeading;

export interface FileHeading {
  id: string;
  level: number;
  text: string;
  /** In view now. */
  active?: boolean;
}
