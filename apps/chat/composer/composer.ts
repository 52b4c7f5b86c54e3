/*
 * Builds the parts of the composer over one shared `fields` object and returns them together. The
 * order follows what each part takes: drops and folder mounts need the attachments, and sending
 * needs the quote texts that the picks hold. Once all are built, the composer gets its first
 * content.
 */
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Session } from '../window/session.ts';
import { createAttachments } from './attachments.ts';
import { createDirMount } from './dir-mount.ts';
import { createDrafts } from './drafts.ts';
import { createDrops } from './drops.ts';
import { createComposerFields } from './fields.ts';
import { createPicks } from './picks.ts';
import { prefillComposer } from './prefill.ts';
import { createSending, type SendingParts } from './sending.ts';
import { createStoredDraft } from './stored-draft.ts';

export type Composer = ReturnType<typeof createComposer>;

/** The lower part of the window: everything between the first key press and the message on the wire. */
export function createComposer(shell: Shell, session: Session, parts: SendingParts) {
  const { state } = session;
  const fields = createComposerFields(shell);
  const attachments = createAttachments(shell, session, fields);
  const picks = createPicks(shell, state, fields);
  const drops = createDrops(shell, state, fields, attachments);
  const dirMount = createDirMount(shell, session, attachments, parts.scrolling);
  const sending = createSending(shell, session, fields, picks.quoteText, parts);
  // True only for a blank, writable window with no conversation and no message waiting to go.
  const isNew = () =>
    state.blank && !state.readonly && !session.hasConversation.value && sending.line.waiting.value.length === 0;
  const stored = createStoredDraft(shell, state, fields, isNew);
  const drafts = createDrafts(fields, stored);

  prefillComposer(shell, fields, attachments, stored.readChatDraft());
  // Comes after the prefill, which may replace the list of picks and would drop the quote.
  picks.takePendingQuote();

  return { fields, attachments, picks, drops, dirMount, sending, drafts };
}
