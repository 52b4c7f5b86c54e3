import { watch } from 'vue';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { createQueue } from '../data/queue.ts';
import type { OpenedDocument } from '../documents/opened-document.ts';
import { hasOwnBody, isBoard } from '../entries/kinds.ts';
import type { TextDraft } from './draft-record.ts';
import type { DraftStore } from './draft-store.ts';

const AFTER_LAST_KEY_MS = 1000;

export type DraftKeeper = ReturnType<typeof keepDraft>;

interface Context {
  drafts: DraftStore;
  /** A draft can't be stored. */
  onFailure(error: unknown): void;
}

/** Keeps a document's unsaved work in the storage, and removes it from there once it is saved. Ends with its scope. */
export function keepDraft(document: OpenedDocument, { drafts, onFailure }: Context) {
  const enqueue = createQueue();
  const timer = createTimer(AFTER_LAST_KEY_MS);

  async function write(options?: { keepalive?: boolean }): Promise<void> {
    const { kb, entry, draft } = document;
    if (document.dirty && hasOwnBody(entry)) {
      document.draft = await drafts.write(kb, draftOf(document), draft, options);
    } else if (draft && !document.dirty) {
      await drafts.remove(kb, draft, options);
      document.draft = null;
    }
  }

  /** With `keepalive` it doesn't wait for earlier writes, as the page may not live so long. */
  async function store(options?: { keepalive?: boolean }): Promise<void> {
    timer.cancel();
    document.reportTyping?.();
    await (options?.keepalive ? write(options) : enqueue(write));
  }

  /** What is typed after the first draft is small enough to be sent while the page goes away. */
  const firstTimer = createTimer(AFTER_LAST_KEY_MS);

  // What cannot be stored now is tried again at the next key.
  const storeQuietly = () => void store().catch(onFailure);
  watch(
    () => [document.body, ...Object.values(document.form), ...Object.values(document.form.official)],
    () => timer.restart(storeQuietly),
  );
  watch(
    () => document.dirty,
    (dirty) => (dirty ? firstTimer.start(storeQuietly) : storeQuietly()),
  );
  if (document.draft && !document.dirty) storeQuietly();
  return { store };
}

function draftOf({ id, baseHash, entry, isNew, sentTitle, typed }: OpenedDocument): TextDraft {
  const now = Date.now();
  const text = typed();
  return {
    ...text,
    id,
    ...(isBoard(entry) ? { type: 'canvas', parent: entry.parentId } : { type: 'note' }),
    state: isNew ? 'new' : 'edit',
    baseHash,
    baseTitle: entry.title,
    ...(sentTitle !== null && { sentTitle }),
    titleUpdatedAt: text.title === entry.title ? null : now,
    updatedAt: now,
  };
}
