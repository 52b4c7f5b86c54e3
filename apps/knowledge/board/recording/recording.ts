import { type ShallowRef, shallowRef, watch } from 'vue';
import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { nodeById } from '../../../../src/common/board/model/canvas.ts';
import {
  applyAsrFinal,
  applyAsrSnapshot,
  archiveAsrSession,
  type AsrTranscript,
  emptyAsr,
  parseTranscript,
  setAsrLive,
  transcriptLines,
  transcriptMarkdown,
  transcriptPlain,
} from '../../../../src/common/board/transcript.ts';
import { genId } from '../../../../src/common/ids.ts';
import { sleep } from '../../../../src/common/time.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { Tr } from '../../texts/dictionary.ts';
import type { BoardSession } from '../session/board-session.ts';
import { createClock } from './clock.ts';
import { fileRecording, type FilingContext } from './file-recording.ts';
import { extensionFor } from './settings.ts';
import { createSoundFile } from './sound-file.ts';
import { speakerNames } from './speakers.ts';
import type { UnfiledList } from './unfiled.ts';

declare module '../session/card-records.ts' {
  interface CardTask {
    /** Of a recording: what was understood so far. */
    asr?: AsrTranscript;
    hasCaptions?: boolean;
    /** Captions are wanted, but there is nobody to make them. */
    isDeaf?: boolean;
    /** The recording is there, and could not be made a document. */
    saveAgain?(): unknown;
  }
}

const REC_BARS = 32;
const KEEP_MS = 10_000;
/** The last slice comes a moment after the end of a session that was cancelled. */
const LAST_SLICE_MS = 1000;

/** A recording that is being made. */
export interface Recording {
  readonly board: BoardSession;
  readonly card: string;
  /** Without pauses. */
  readonly seconds: Readonly<ShallowRef<number>>;
  /** The latest levels of the microphone, from 0 to 1. */
  readonly levels: Readonly<ShallowRef<readonly number[]>>;
  togglePause(): void;
  stop(): void;
}

export interface RecordingContext extends FilingContext {
  os: Pick<Os, 'voice' | 'uploadPart' | 'fileUrl' | 'bus'>;
  tr: Tr;
  unfiled: UnfiledList;
  /** The microphone is free again. */
  onEnd(recording: Recording): void;
}

interface Options {
  microphone: string;
  mime: string;
  hasCaptions: boolean;
  isDeaf: boolean;
}

function nameFor(tr: Tr, mime: string): string {
  const now = new Date();
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString();
  return `${tr('canvasRecordName')} ${local.slice(0, 10)} ${local.slice(11, 19).replaceAll(':', '.')}.${extensionFor(mime)}`;
}

/** Records the microphone onto a card. Whatever ends it, what was recorded is filed, unless the card was deleted. */
export function startRecording(
  board: BoardSession,
  card: string,
  { microphone, mime, hasCaptions, isDeaf }: Options,
  context: RecordingContext,
): Recording {
  const { os, tr, unfiled } = context;
  const { kb, id: boardId } = board.document;
  const { patchTask, notes, hints, tasks } = board.cards;
  const patch = (change: Partial<Parameters<typeof patchTask>[1]>) => patchTask(card, { ...change, kind: 'record' });
  const path = `uploads/${genId('recording')}/${nameFor(tr, mime)}`;
  const file = createSoundFile(os, path);
  const release = unfiled.claim(path);
  const startedAt = Date.now();
  const clock = createClock();
  const levels = shallowRef<readonly number[]>(Array.from({ length: REC_BARS }, () => 0));

  let captions = emptyAsr();
  /** When the recogniser's present session began. */
  let heardFrom = 0;
  let isPaused = false;
  let isDiscarded = false;
  let isKept = false;
  const lastSlice = Promise.withResolvers<void>();

  function hear(next: AsrTranscript): void {
    captions = next;
    patch({ asr: captions });
  }

  function captionText(): string {
    const lines = transcriptLines(captions, { at: clock.passed() });
    return transcriptMarkdown(lines, speakerNames(lines, tr));
  }

  /** Stores what it takes to file the recording after the page went away. */
  async function keep(isWhole = false): Promise<void> {
    const { x = 0, y = 0 } = nodeById(board.doc.value, card) ?? {};
    const place = { kb, boardId, nodeId: card, x, y };
    const duration = Math.floor(clock.passed());
    const sound = { path, bytes: file.written(), mime, startedAt, duration, isWhole };
    await unfiled.keep({ ...place, ...sound, text: captionText() });
    isKept = true;
  }
  const keepQuietly = () => {
    // The next time comes soon.
    if (file.written() > 0 && !isDiscarded) keep().catch(() => {});
  };
  const keeper = setInterval(keepQuietly, KEEP_MS);

  async function discard(): Promise<void> {
    await file.complete().catch(() => {});
    await unfiled.remove(path).catch(() => {});
    // A file that stays behind harms nobody.
    if (!file.isEmpty()) await fetch(os.fileUrl(path), { method: 'DELETE' }).catch(() => null);
    // The deletion may be undone.
    patch({ status: 'ready', asr: undefined });
  }

  /** There is no sound, but what was understood is there. */
  function giveText(error: string): void {
    const text = transcriptPlain(parseTranscript(captionText()));
    if (text) board.arrive(({ doc }) => ({ doc: changeNodes(doc, [card], (node) => ({ ...node, text })) }));
    patch({ status: 'error', error: error || tr(text ? 'canvasRecordAudioNo' : 'canvasRecordNo') });
  }

  let stopWaiting = () => {};
  async function save(): Promise<void> {
    stopWaiting();
    patch({ status: 'saving', error: '', saveAgain: undefined });
    try {
      await file.complete();
      await keep(!hints.has(card));
      if (!(await board.makeEntry())) throw new Error(path);
      const { isPlaced } = await fileRecording({ kb, boardId, nodeId: card, path, text: captionText() }, context);
      // It is filed again, and placed, when a board without the card is opened.
      if (!isPlaced) return;
      await unfiled.remove(path);
      notes.set(card, { ...notes.get(card), duration: Math.floor(clock.passed()) });
      tasks.delete(card);
    } catch {
      patch({ status: 'error', error: tr('canvasRecUnsaved'), saveAgain: save });
      // The board may have been closed, and its card with it.
      stopWaiting = os.bus.on('ws:open', save);
    }
  }

  async function end(reason: string, error: string): Promise<void> {
    stopWatching();
    clearInterval(keeper);
    clock.stop();
    context.onEnd(recording);
    if (reason === 'cancelled') await Promise.race([lastSlice.promise, sleep(LAST_SLICE_MS)]);
    if (isDiscarded) await discard();
    else if (file.isEmpty()) giveText(error);
    else {
      if (reason !== 'done') hints.set(card, error || tr('canvasRecCut'));
      await save();
    }
    release();
  }

  let hasEnded = false;
  patch({ status: 'listening', error: '', asr: captions, hasCaptions, isDeaf, saveAgain: undefined });
  hints.delete(card);
  const session = os.voice.start({
    record: true,
    transcribe: hasCaptions,
    ...(microphone && { deviceId: microphone }),
    ...(mime && { mimeType: mime }),
    onChunk(slice) {
      file.add(slice);
      if (!isPaused) clock.run();
      if (!isKept) keepQuietly();
      if (hasEnded) lastSlice.resolve();
    },
    onLevel(level) {
      // The microphone may have had to be allowed first.
      if (!isPaused) clock.run();
      levels.value = [...levels.value.slice(1), level];
    },
    onPartial: (text, meta) =>
      hear(meta ? applyAsrSnapshot(captions, meta.segments, heardFrom) : setAsrLive(captions, text)),
    onFinal(text, meta) {
      hear(meta ? applyAsrSnapshot(captions, meta.segments, heardFrom) : applyAsrFinal(captions, text, clock.passed()));
      keepQuietly();
    },
    onNotice({ asr }) {
      if (asr === 'restart') {
        hear(archiveAsrSession(captions, heardFrom));
        heardFrom = clock.passed();
      }
      patch({ isDeaf: asr === 'down' });
    },
    onEnd({ reason, error }) {
      hasEnded = true;
      void end(reason, error);
    },
  });

  const stopWatching = watch(board.doc, ({ nodes }) => {
    if (isDiscarded || nodes.some(({ id }) => id === card)) return;
    // Whoever gives up their edits doesn't mean the recording. It is filed, and gets a card when the board is opened next.
    isDiscarded = board.takenIn.value !== board.state.value;
    if (isDiscarded) session.cancel();
    else session.stop();
  });

  const recording: Recording = {
    board,
    card,
    seconds: clock.seconds,
    levels,
    togglePause() {
      isPaused = !isPaused;
      if (isPaused) session.pause();
      else session.resume();
      if (isPaused) clock.stop();
      patch({ status: isPaused ? 'paused' : 'listening' });
    },
    stop: () => session.stop(),
  };
  return recording;
}
