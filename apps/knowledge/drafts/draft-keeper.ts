import { watch } from 'vue';
import type { AppStorage } from '../../../web/services/storage.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { createQueue } from '../data/queue.ts';
import type { OpenedDocument } from '../documents/opened-document.ts';
import type { NoteDraft } from './draft-record.ts';
import { removeDraft, writeDraft } from './draft-store.ts';

const AFTER_LAST_KEY_MS = 1000;

export type DraftKeeper = ReturnType<typeof keepDraft>;

/** Keeps a document's unsaved work in the storage, and removes it from there once it is saved. Ends with its scope. */
export function keepDraft(document: OpenedDocument, storage: AppStorage) {
  const enqueue = createQueue();
  const timer = createTimer(AFTER_LAST_KEY_MS);

  async function write(options?: { keepalive?: boolean }): Promise<void> {
    const { kb, id } = document;
    if (document.dirty) {
      const draft = draftOf(document);
      await writeDraft(storage, kb, draft, options);
      document.draft = draft;
    } else if (document.draft) {
      await removeDraft(storage, kb, id, options);
      document.draft = null;
    }
  }

  /** With `keepalive` it doesn't wait for earlier writes, as the page may not live so long. */
  async function store(options?: { keepalive?: boolean }): Promise<void> {
    timer.cancel();
    document.reportTyping?.();
    await (options?.keepalive ? write(options) : enqueue(write));
  }

  // What cannot be stored now is tried again at the next key.
  const storeQuietly = () => void store().catch(() => {});
  watch(
    () => [document.body, ...Object.values(document.form), ...Object.values(document.form.official)],
    () => timer.restart(storeQuietly),
  );
  watch(
    () => document.dirty,
    (dirty) => {
      if (!dirty) storeQuietly();
    },
  );
  return { store };
}

function draftOf({ id, baseHash, entry, saving, typed }: OpenedDocument): NoteDraft {
  const now = Date.now();
  const text = typed();
  return {
    ...text,
    id,
    type: 'note',
    state: 'edit',
    baseHash,
    baseTitle: entry.title,
    ...(saving && { sentTitle: saving.title }),
    titleUpdatedAt: text.title === entry.title ? null : now,
    updatedAt: now,
  };
}
