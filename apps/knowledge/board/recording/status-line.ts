/*
 * Picks the one message a sound card shows, and its tone, from the card's state. The first match
 * wins: a recording task, then a transcript being written, a summary being made, a hint left
 * behind, and last a word that a summary exists.
 */
import type { Tr } from '../../texts/dictionary.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { Transcripts } from './transcripts.ts';

export interface StatusLine {
  text: string;
  tone: 'busy' | 'warn' | 'error' | 'plain';
}

const plain = (text: string): StatusLine => ({ text, tone: 'plain' });
const busy = (text: string): StatusLine => ({ text, tone: 'busy' });

interface Context {
  tr: Tr;
  transcripts: Transcripts;
  /** Speech can be turned into text while it is spoken. */
  canCaption: boolean;
}

/** The one line in which a recording, or a sound, says what is going on. It may be empty. */
export function statusLine(
  { cards }: Pick<BoardSession, 'cards'>,
  card: string,
  { tr, transcripts, canCaption }: Context,
): StatusLine {
  const task = cards.tasks.get(card);
  if (task?.kind === 'record') {
    if (task.status === 'saving') return busy(tr('canvasSaving'));
    if (task.status === 'error') return { text: task.error ?? '', tone: 'error' };
    if (task.status === 'ready') return plain(canCaption ? '' : tr('canvasRecOnly'));
    // Tested before the pause, so a recording without its wanted captions keeps the warning while
    // paused.
    if (task.isDeaf) return { text: tr('canvasRecordAsrDrop'), tone: 'warn' };
    if (task.status === 'paused') return plain(tr('canvasPaused'));
    return busy(tr(task.hasCaptions ? 'canvasRecHearing' : 'canvasRecording'));
  }
  const writing = transcripts.writing.value;
  // One transcript is written at a time per board, so the card must match or others would show its
  // progress.
  if (writing?.card === card) return busy(transcripts.progressText(writing));
  if (transcripts.summing.value === card) return busy(tr('canvasSummarizing'));
  const hint = cards.hints.get(card);
  if (hint) return { text: hint, tone: 'error' };
  return plain(cards.notes.get(card)?.summary ? tr('canvasRecHasSum') : '');
}
