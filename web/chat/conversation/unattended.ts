import { watch } from 'vue';
import { bus } from '../../core/bus.ts';
import { request, wsSend } from '../../core/socket/client.ts';
import { leaveSession } from '../../core/socket/follow-session.ts';
import { store } from '../../core/store.ts';
import { hasChatWindow } from '../../core/windows/lookup.ts';
import { chatDraftId, draftedSessions, newChatDraftId, readComposerDraft, writeComposerDraft } from '../drafts.ts';
import { chatFrame, createSendLine, joinedFrom } from './outbox.ts';
import { createOutboxStore } from './outbox-store.ts';

/** As many as the server lists in one answer. */
const DRAFTS_CHECKED = 100;

const readDraft = (id: string) => readComposerDraft(localStorage, id);
const writeDraft = (id: string, text: string) => writeComposerDraft(localStorage, id, text);

/** Looks after what was typed in chats that no window shows: messages go when their turn has come. */
export function tendUnsent(): void {
  const outboxes = createOutboxStore(localStorage);
  const advancing = new Set<string>();

  /** Joins the session for a moment, which sends the next message if nothing speaks against it. */
  async function advance(sid: string): Promise<void> {
    if (hasChatWindow(sid) || advancing.has(sid) || outboxes.read(sid).messages.length === 0) return;
    advancing.add(sid);
    try {
      const snapshot = await request('session_open', { sid });
      if (hasChatWindow(sid)) return;
      const line = createSendLine(outboxes, (to, message) => wsSend(chatFrame(to, message)));
      line.point(sid);
      line.joined(snapshot.sid, joinedFrom(snapshot));
      leaveSession(snapshot.sid);
    } catch {
      // The session is held elsewhere, or the connection is gone: the next one tries again.
    } finally {
      advancing.delete(sid);
    }
  }

  function forget(sid: string): void {
    outboxes.clear(sid);
    writeDraft(chatDraftId(sid), '');
  }

  /** The draft of a session that is in no list could not be found again, so it becomes that of a new chat. */
  async function rescueDrafts(): Promise<void> {
    const ids = draftedSessions(localStorage).slice(0, DRAFTS_CHECKED);
    if (ids.length === 0) return;
    const { items } = await request('session_query', { ids, limit: ids.length });
    const listed = new Set(items.map(({ id }) => id));
    for (const sid of ids.filter((id) => !listed.has(id) && !hasChatWindow(id))) {
      writeDraft(newChatDraftId(store.windows, readDraft, 'begin'), readDraft(chatDraftId(sid)));
      writeDraft(chatDraftId(sid), '');
    }
  }

  function advanceAll(): void {
    for (const sid of outboxes.sids()) void advance(sid);
  }

  // A window may have left its chat before it could send what waits there.
  watch(() => store.windows.map(({ options }) => options.sid).join(), advanceAll);
  bus.on('ev:session_state', ({ sid, busy }) => {
    if (!busy) void advance(sid);
  });
  bus.on('ev:session_deleted', ({ sid }) => forget(sid));
  bus.on('ws:open', () => {
    advanceAll();
    // The next connection tries again.
    rescueDrafts().catch(() => {});
  });
}
