import type { EntryMeta } from '../../../src/common/knowledge/entry.ts';
import type { TextDraft } from './draft-record.ts';

type DraftTitle = Pick<TextDraft, 'title' | 'baseTitle' | 'sentTitle' | 'titleUpdatedAt'>;

/** Milliseconds, or the text of a date. */
function timeOf(value: unknown): number {
  const time = typeof value === 'string' ? Date.parse(value) : Number(value);
  return Number.isFinite(time) ? time : 0;
}

/**
 * Whether a draft's title is newer than its entry's. Only a change of the title counts: the entry's `updatedAt` moves
 * on with every field.
 */
export function draftTitleWins(
  { title, baseTitle, sentTitle, titleUpdatedAt }: DraftTitle,
  entry: Pick<EntryMeta, 'title' | 'updatedAt'>,
): boolean {
  if (!title || title === entry.title) return false;
  // The user typed on while a save was under way, which did arrive.
  if (sentTitle !== undefined && entry.title === sentTitle) return true;
  const changedAt = timeOf(titleUpdatedAt);
  if (changedAt <= 0) return false;
  // Older drafts don't say what title they began with.
  if (baseTitle === undefined) return changedAt > timeOf(entry.updatedAt);
  return title !== baseTitle && entry.title === baseTitle;
}
