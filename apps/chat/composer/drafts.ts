import type { ComposedMessage } from '../../../web/chat/conversation/message.ts';
import { textMessage } from '../../../web/chat/conversation/message.ts';
import type { ComposerFields } from './fields.ts';
import type { StoredDraft } from './stored-draft.ts';

/** Remembers the whole composer of each chat that the window has shown, for as long as it is open. */
export function createDrafts(fields: ComposerFields, stored: StoredDraft) {
  const drafts = new Map<string, { message: ComposedMessage; hint: string }>();

  function saveDraft(): void {
    const draft = { message: fields.snapshotComposer(), hint: fields.content.composeHint };
    if (fields.hasContent.value) drafts.set(stored.draftId(), draft);
    else drafts.delete(stored.draftId());
  }

  function restoreDraft(): void {
    const draft = drafts.get(stored.draftId());
    fields.applyComposer(draft?.message ?? textMessage(stored.readChatDraft()), draft?.hint);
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
