import { onScopeDispose, shallowRef } from 'vue';
import {
  applyAsrFinal,
  applyAsrSnapshot,
  asrStamp,
  type AsrSegment,
  emptyAsr,
  setAsrLive,
  type TranscriptLine,
  transcriptLines,
  transcriptMarkdown,
  transcriptPlain,
} from '../../../../src/common/board/transcript.ts';
import { errorMessage, hasErrorCode } from '../../../../src/common/errors.ts';
import { asNumber, asTrimmed } from '../../../../src/common/json.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { Tr } from '../../texts/dictionary.ts';
import type { Models } from '../models/models.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { CardNote } from '../session/card-records.ts';
import { speakerNames } from './speakers.ts';

/** A short span shows its text soon. */
const ASR_SPAN = 120;
const MAX_SPANS = 400;
const EXCERPT_MAX = 800;
const SUMMARY_MAX = 4000;

export type Transcripts = ReturnType<typeof createTranscripts>;

/** A card whose recording is being written down, and how far. The total is 0 until it is known. */
export interface Writing {
  card: string;
  at: number;
  total: number;
  /** There is something to read. */
  hasLines: boolean;
}

interface Span {
  text?: string;
  segments?: AsrSegment[];
  start?: number;
  total?: number;
  next?: unknown;
  done?: boolean;
}

interface Context {
  os: Pick<Os, 'voice' | 'invoke'>;
  tr: Tr;
  api: Pick<KnowledgeApi, 'inv'>;
  models: Pick<Models, 'recognition' | 'ask'>;
}

/** Writes down what is said on a board's sound cards, and sums it up. To be called in a scope that ends with the board. */
export function createTranscripts(board: BoardSession, { os, tr, api, models }: Context) {
  const { media, notes, hints } = board.cards;
  const { kb } = board.document;
  const writing = shallowRef<Writing | null>(null);
  /** The card that is being summed up, or empty. */
  const summing = shallowRef('');
  /** The user has yet to say whether a text that is there may be replaced. */
  const replacing = shallowRef<{ card: string; what: 'text' | 'summary' } | null>(null);
  let cancel = () => {};
  let isOver = false;
  onScopeDispose(() => {
    isOver = true;
    cancel();
  });

  const patchNote = (card: string, note: CardNote) => notes.set(card, { ...notes.get(card), ...note });
  const linesOf = (card: string): readonly TranscriptLine[] => notes.get(card)?.lines ?? [];
  /** What a model reads, and what is copied. */
  const textOf = (card: string): string => {
    const lines = linesOf(card);
    const nameOf = speakerNames(lines, tr);
    const named = lines.map((line) => ({ ...line, speaker: nameOf(line.speaker) }));
    return transcriptPlain(named) || (notes.get(card)?.transcript ?? '');
  };

  const hasText = (card: string) => linesOf(card).length > 0 || Boolean(notes.get(card)?.transcript);

  function show(card: string, lines: readonly TranscriptLine[]): void {
    if (lines.length === 0) return;
    patchNote(card, { lines });
    if (writing.value && !writing.value.hasLines) writing.value = { ...writing.value, hasLines: true };
  }

  function reach(card: string, at: number, total: number): void {
    const known = total || (writing.value?.total ?? 0);
    if (total > 0) patchNote(card, { duration: total });
    if (writing.value) writing.value = { ...writing.value, at, total: known };
  }

  /**
   * One session hears the whole file, so that the speakers stay who they are. Gives the reason when there is nobody to
   * listen, and null when it was heard.
   */
  async function listen(card: string, path: string): Promise<string | null> {
    let heard = emptyAsr();
    const at = () => writing.value?.at ?? 0;
    const hear = (next: typeof heard) => {
      heard = next;
      show(card, transcriptLines(heard, { at: at() }));
    };
    const session = os.voice.transcribeFile(path, {
      onPartial: (text, meta) => hear(meta ? applyAsrSnapshot(heard, meta.segments, 0) : setAsrLive(heard, text)),
      onFinal: (text, meta) =>
        hear(meta ? applyAsrSnapshot(heard, meta.segments, 0) : applyAsrFinal(heard, text, at())),
      onProgress: (progress) => reach(card, progress.at, progress.total),
    });
    cancel = session.cancel;
    if (isOver) cancel();
    try {
      const { reason, error } = await session.done;
      if (reason === 'done') return null;
      throw new Error(error || tr('canvasRecCutOff'));
    } catch (error) {
      if (hasErrorCode(error, 'unavailable')) return errorMessage(error);
      throw error;
    } finally {
      cancel = () => {};
    }
  }

  /** By a model that hears a file piece by piece. */
  async function listenInSpans(card: string, path: string, model: string): Promise<void> {
    const lines: TranscriptLine[] = [];
    let start = 0;
    for (let span = 0; span < MAX_SPANS; span++) {
      const call = { action: 'transcribe', model, attachments: [path], start, span: ASR_SPAN };
      const { data } = await os.invoke<Span>('llm', call, { reportError: false });
      if (isOver) throw new Error(tr('canvasRecCutOff'));
      const { text, segments = [], total = 0, next, done } = data ?? {};
      const spoken = asTrimmed(text);
      if (segments.length > 0) lines.push(...transcriptLines(applyAsrSnapshot(emptyAsr(), segments, 0)));
      else if (spoken) lines.push({ t: asNumber(data?.start), speaker: '', text: spoken });
      show(card, [...lines]);
      const end = typeof next === 'number' ? next : total;
      reach(card, total > 0 ? Math.min(end, total) : end, total);
      if (done || typeof next !== 'number' || next <= start) return;
      start = next;
    }
  }

  async function write(card: string, path: string): Promise<void> {
    const obstacle = await listen(card, path);
    if (obstacle === null) return;
    const { preset } = models.recognition.value;
    if (!preset) throw new Error(obstacle || tr('canvasAsrNeed'));
    await listenInSpans(card, path, preset);
  }

  async function store(card: string, change: { content: string } | { summary: string }): Promise<void> {
    const id = notes.get(card)?.entryId;
    if (!id) return;
    const call = { action: 'update', target: 'entry', kb, id, ...change } as const;
    await api.inv(call, { reportError: false }).catch((error: unknown) => hints.set(card, errorMessage(error)));
  }

  /**
   * Writes down what is said. What was there before stays when it is not heard to the end, and comes back when nothing
   * could be stored.
   */
  async function transcribe(card: string): Promise<void> {
    const path = media.get(card)?.path;
    if (!path || writing.value) return;
    const before = notes.get(card) ?? {};
    writing.value = { card, at: 0, total: before.duration ?? 0, hasLines: false };
    hints.delete(card);
    patchNote(card, { lines: [], transcript: '' });
    let failure = '';
    try {
      await write(card, path);
      if (linesOf(card).length === 0) failure = tr('canvasAsrEmpty');
    } catch (error) {
      failure = errorMessage(error) || tr('canvasAsrNeed');
    }
    const lines = linesOf(card);
    writing.value = null;
    if (failure) hints.set(card, failure);
    if (lines.length === 0 || (failure && before.transcript)) {
      patchNote(card, { lines: before.lines, transcript: before.transcript });
      return;
    }
    const transcript = transcriptMarkdown(lines, speakerNames(lines, tr));
    const excerpt = textOf(card).slice(0, EXCERPT_MAX);
    patchNote(card, { transcript, excerpt });
    await store(card, { content: transcript });
  }

  async function summarize(card: string): Promise<void> {
    const text = textOf(card);
    if (!text || summing.value) return;
    summing.value = card;
    hints.delete(card);
    const summary = await models.ask(`${tr('canvasRecSummaryPrompt')}${text}`);
    summing.value = '';
    if (!summary) {
      hints.set(card, tr('canvasNeedChat'));
      return;
    }
    patchNote(card, { summary });
    await store(card, { summary: summary.slice(0, SUMMARY_MAX) });
  }

  /** Asks first when there is something to replace. */
  function request(card: string, what: 'text' | 'summary'): void {
    const isThere = what === 'text' ? hasText(card) : Boolean(notes.get(card)?.summary);
    const isAsked = replacing.value?.card === card && replacing.value.what === what;
    replacing.value = isThere && !isAsked ? { card, what } : null;
    if (!replacing.value) void (what === 'text' ? transcribe(card) : summarize(card));
  }

  return {
    writing,
    summing,
    replacing,
    linesOf,
    textOf,
    hasText,
    request,
    /** What was understood so far stays. */
    cancel: () => cancel(),

    progressText({ at, total }: Writing): string {
      const stamp = total > 0 ? ` ${asrStamp(at)} / ${asrStamp(total)}` : '';
      return `${tr('canvasRecognizing')}${stamp}`;
    },
  };
}
