import { userContentEditBlocked } from '../../common/message/editable.ts';
import { nowIso } from '../../common/time.ts';
import { isQuestion, type SessionEntry, trimmedContent } from './entries.ts';

const MESSAGES = {
  edit_content_empty: 'edit content empty',
  edit_message_missing: 'edit message not found',
  edit_stale: 'edit stale',
  edit_has_attach: 'edit has attach',
  branch_message_missing: 'branch message not found',
};

/** A refused edit or branch; hosts translate its `code`. */
export class SessionHistoryError extends Error {
  readonly code: keyof typeof MESSAGES;

  constructor(code: keyof typeof MESSAGES, subject?: string) {
    super(subject === undefined ? MESSAGES[code] : `${MESSAGES[code]}: ${subject}`);
    this.code = code;
  }
}

export interface EditOptions {
  /** The id that the caller believes the last question has. */
  expectId?: string;
  /** New text for the model; when absent, the stored one stays. */
  prompt?: string;
}

/** The entries with the last question replaced and, of what followed it, only the meta entries kept. */
export function withLastQuestionEdited(
  entries: readonly SessionEntry[],
  content: string,
  { expectId, prompt }: EditOptions,
): { entries: SessionEntry[]; userId: string } {
  const cut = entries.findLastIndex((entry) => entry.type === 'message' && isQuestion(entry.message));
  const question = entries[cut];
  if (question?.type !== 'message') throw new SessionHistoryError('edit_message_missing');
  const { message } = question;
  if (expectId && expectId !== message.id) throw new SessionHistoryError('edit_stale');
  if (userContentEditBlocked(trimmedContent(message))) throw new SessionHistoryError('edit_has_attach');

  const ts = nowIso();
  const meta = { ...message.meta, timestamp: ts };
  delete meta.interrupted;
  if (prompt !== undefined) {
    meta.prompt = prompt.trim();
    if (!meta.prompt || meta.prompt === content) delete meta.prompt;
  }
  return {
    entries: [
      ...entries.slice(0, cut),
      { ...question, ts, message: { ...message, content, meta } },
      ...entries.slice(cut + 1).filter((entry) => entry.type === 'meta'),
    ],
    userId: message.id,
  };
}
