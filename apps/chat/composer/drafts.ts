import type { ComposedMessage } from '../../../web/chat/conversation/message.ts';
import { textMessage } from '../../../web/chat/conversation/message.ts';
import type { ComposerFields } from './fields.ts';
import type { StoredDraft } from './stored-draft.ts';

interface Draft {
  message: ComposedMessage;
  hint: string;
  /** What the storage held of it, as far as this window knew. */
  text: string;
}

/** Remembers the whole composer of each chat that the window has shown, for as long as it is open. */
export function createDrafts(fields: ComposerFields, stored: StoredDraft) {
  const drafts = new Map<string, Draft>();

  function saveDraft(): void {
    const id = stored.draftId();
    const draft = {
      message: fields.snapshotComposer(),
      hint: fields.content.composeHint,
      text: stored.knownDraft(),
    };
    if (fields.hasContent.value) drafts.set(id, draft);
    else drafts.delete(id);
  }

  function restoreDraft(): void {
    const [draft, text] = [drafts.get(stored.draftId()), stored.readChatDraft()];
    if (draft?.text === text) return fields.applyComposer(draft.message, draft.hint);
    // Another window may have shown the chat since, and have sent the text or gone on writing.
    const message = draft?.message ?? textMessage();
    fields.applyComposer({ ...message, text, mentions: [] }, draft?.hint);
  }

  return {
    /** Puts away what was typed for one session, runs `move`, and brings out what was typed for the next. */
    across(move: () => void): void {
      stored.mutedDuring(() => {
        saveDraft();
        fields.clearComposer();
        move();
        restoreDraft();
      });
    },
  };
}
