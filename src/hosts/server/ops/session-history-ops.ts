/*
 * Three ops that summarise, fork or rewind a conversation, each guarding the slot in its own way.
 * Compacting occupies it, branching needs it idle, and editing holds it while a running turn is
 * interrupted. History errors from the store reach the client as translated refusals. A successful
 * edit ends by running the new question as a turn, still inside the hold.
 */
import { branchSessionFrom } from '../../../agent/sessions/branch.ts';
import { SessionHistoryError } from '../../../agent/sessions/edit.ts';
import type { Session } from '../../../agent/sessions/session.ts';
import { asText, asTrimmed } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { MessageKey } from '../../../platform/foundation/i18n/i18n.ts';
import type { Connection } from '../bus/bus.ts';
import { type OpHandlers, type OpRequest, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import { interruptSlot, isOccupied, rejectPendingWakes, type SessionSlot, turnEnded } from '../sessions/slot.ts';
import type { Turns } from '../turns/turns.ts';

/** How long an edit waits for the turn that it has interrupted. */
const EDIT_WAIT_MS = 60_000;

/**
 * Typed over every error code, so a code added to the store does not compile here until it has a
 * message.
 */
const STORE_REFUSALS: Record<SessionHistoryError['code'], MessageKey> = {
  edit_message_missing: 'web.editMessageMissing',
  edit_content_empty: 'web.editContentEmpty',
  edit_has_attach: 'web.editHasAttach',
  edit_stale: 'web.editStale',
  branch_message_missing: 'web.branchMessageMissing',
};

/** Whether the client is about to edit something other than the user's last question. */
function isStale(session: Session, messageId: string): boolean {
  // Without an id from the client, the edit is stale when the newest user message has a
  // `meta.source`. With no user message at all it passes here and goes on to `replaceLastUser`.
  if (!messageId) return Boolean(session.messages.findLast(({ role }) => role === 'user')?.meta?.source);
  const question = session.lastUserMessage();
  return question !== null && question.id !== messageId;
}

/** Reshaping a conversation: compacting it, branching from it, and asking its last question anew. */
export function sessionHistoryOps(
  { paths, bus, settings, logger }: Core,
  { slots, views, listing }: Sessions,
  turns: Turns,
): OpHandlers {
  const { t } = settings;

  // Returns the error instead of throwing it, so callers write `throw translated(error)`. Errors
  // of other kinds pass through unchanged.
  const translated = (error: unknown) =>
    error instanceof SessionHistoryError ? new Refusal(t(STORE_REFUSALS[error.code])) : error;

  async function compact(conn: Connection, msg: OpRequest<'session_compact'>): Promise<void> {
    const slot = slots.get(msg.sid);
    if (!slot) throw new Refusal(t('web.sessionNotFound'));
    // Tested before `occupy`, so that a second compaction is refused at once.
    if (isOccupied(slot)) throw new Refusal(t('web.sessionBusy'));

    // A turn that began now would have its messages replaced by the summary of those before it.
    await slots.occupy(slot, async (signal) => {
      const result = await slot.harness.compactNow(signal);
      // A failure counts as stopped only if the signal was aborted too; other failures keep their
      // own error text.
      const stopped = result.status === 'failed' && signal.aborted;
      const outcome = stopped ? { ...result, error: t('web.compactStopped') } : result;
      const compacted = views.compactedEvent(slot);
      // Only the asker learns the outcome. If it also watches the slot, it gets a second event
      // from the broadcast.
      bus.reply(conn, msg, { ...compacted, outcome });
      bus.broadcastSlot(slot, compacted);
    });
  }

  function branch(conn: Connection, msg: OpRequest<'session_branch'>): void {
    const source = slots.requireIdle(msg.sid);
    const title = t('session.branchTitle', { title: views.displayTitle(source) });
    try {
      const sid = branchSessionFrom(paths, logger, source.harness.session, asText(msg.messageId), {
        channel: 'web',
        title,
      });
      const slot = slots.openSlot(sid);
      slots.watch(slot, conn);
      bus.reply(conn, msg, { e: 'session', ...views.sessionSnapshot(slot) });
      listing.scheduleSessionsBroadcast();
    } catch (error) {
      throw translated(error);
    }
  }

  /** The skill that was chosen for the question still leads what the model reads. */
  function editedPrompt(session: Session, content: string, given: unknown): string | undefined {
    if (typeof given !== 'string') return undefined;
    const name = session.lastUserMessage()?.meta?.agentSkill;
    if (!name) return given.trim();
    const note = t('prompt.agentSkillNote', { name });
    const base = given.trim() || content;
    // For the skill "charts", content "Plot" and an empty prompt, the result is the note, a blank
    // line and "Plot". A prompt that already begins with the note is kept, so the note is not
    // doubled.
    return base.startsWith(note) ? base : `${note}\n\n${base}`;
  }

  async function clearTheWay(slot: SessionSlot): Promise<void> {
    // Waiting chats and wakes are refused before the interrupt, so that none of them takes the
    // slot when the turn ends.
    slots.rejectPendingChats(slot);
    rejectPendingWakes(slot, t('web.sessionBusy'));
    if (!slot.busy) return;
    interruptSlot(slot);
    await turnEnded(slot, EDIT_WAIT_MS);
    // The wait may have ended because the time ran out, or the slot may have been closed
    // meanwhile, so both are tested again.
    if (!slots.isOpen(slot)) throw new Refusal(t('web.sessionNotOpen'));
    if (slot.busy) throw new Refusal(t('web.sessionBusy'));
  }

  async function edit(conn: Connection, msg: OpRequest<'session_edit'>): Promise<void> {
    const slot = slots.require(msg.sid);
    const { session } = slot.harness;
    const content = asTrimmed(msg.content);
    const expectId = asText(msg.messageId);
    if (!content) throw new Refusal(t('web.editContentEmpty'));
    if (slot.held) throw new Refusal(t('web.sessionBusy'));
    // Comes before `clearTheWay`, so a stale edit leaves the running turn alone.
    if (isStale(session, expectId)) throw new Refusal(t('web.editStale'));

    async function replaceAndAsk(): Promise<void> {
      await clearTheWay(slot);
      // The expected id goes along because the last question may have changed during the wait.
      await session.replaceLastUser(content, { expectId, prompt: editedPrompt(session, content, msg.prompt) });

      bus.reply(conn, msg, { e: 'session_rewound', ...views.sessionSnapshot(slot) });
      // The editor already has the fuller snapshot as its reply, so it is left out here.
      const others = { sid: slot.sid, clients: [...slot.clients].filter((watcher) => watcher !== conn) };
      bus.broadcastSlot(others, { e: 'session_rewound', ...views.sessionHistory(slot) });
      bus.broadcastAll(listing.sessionsEvent());
      // The question is already in the session, so the turn reuses it and does not add it twice.
      await turns.handleChat(conn, { sid: slot.sid, content }, { reuseLastUser: true });
    }

    try {
      await slots.hold(slot, replaceAndAsk);
    } catch (error) {
      throw translated(error);
    }
  }

  return { [WS_OPS.sessionCompact]: compact, [WS_OPS.sessionBranch]: branch, [WS_OPS.sessionEdit]: edit };
}
