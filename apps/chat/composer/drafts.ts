import type { ChatWindowState } from '../window/session.ts';
import type { ComposerFields } from './fields.ts';
import { type ComposedMessage, textMessage } from './message.ts';
import type { Sending } from './sending.ts';
import type { StoredDraft } from './stored-draft.ts';

type Draft = { message: ComposedMessage; hint: string } & ReturnType<Sending['saveQueue']>;

/** Remembers the whole composer and the queue of each session that the window has shown, for as long as it is open. */
export function createDrafts(state: ChatWindowState, fields: ComposerFields, sending: Sending, stored: StoredDraft) {
  const drafts = new Map<string, Draft>();

  function saveDraft(): void {
    const draft = { message: fields.snapshotComposer(), hint: fields.content.composeHint, ...sending.saveQueue() };
    if (state.sid && (fields.hasContent.value || draft.sendQueue.length > 0)) drafts.set(state.sid, draft);
    else drafts.delete(state.sid);
  }

  function restoreDraft(): void {
    const draft = drafts.get(state.sid);
    fields.applyComposer(draft?.message ?? textMessage(stored.readChatDraft()), draft?.hint);
    if (draft) sending.restoreQueue(draft);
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
