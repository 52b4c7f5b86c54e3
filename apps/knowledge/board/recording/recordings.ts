/*
 * Ties sound recording to the boards that are open. When a board opens it gets its players and
 * transcripts, and recordings still in the stored list for it are filed through `fileLeftovers`
 * and `fileLeftover`. A new recording takes the other path: `begin` ends the current one, passes
 * the settings and filing helpers to `startRecording`, and keeps the result in `live`. Both paths
 * share the `unfiled` list and the `filing` helpers.
 */
import { type InjectionKey, onScopeDispose, shallowRef, watch } from 'vue';
import { addFileNode } from '../../../../src/common/board/editing/cards.ts';
import { nodeById } from '../../../../src/common/board/model/canvas.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { Tr } from '../../texts/dictionary.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { Boards } from '../session/boards.ts';
import { fileRecording, REC_SIZE } from './file-recording.ts';
import { createPlayers, type Players } from './players.ts';
import { type Recording, startRecording } from './recording.ts';
import { createRecordingSettings } from './settings.ts';
import { createTranscripts, type Transcripts } from './transcripts.ts';
import { createUnfiledList, type Unfiled } from './unfiled.ts';

export type Recordings = ReturnType<typeof createRecordings>;
export const RECORDINGS: InjectionKey<Recordings> = Symbol('recordings on boards');

/** What belongs to the sound cards of one board. */
export interface BoardSounds {
  players: Players;
  transcripts: Transcripts;
}

interface Context {
  shell: Shell;
  tr: Tr;
  api: KnowledgeApi;
  boards: Boards;
}

export function createRecordings({ shell, tr, api, boards }: Context) {
  const { os } = shell;
  const { attachments, models, places } = boards;
  const settings = createRecordingSettings({ os, tr });
  const unfiled = createUnfiledList(os.storage);
  /** The page has one microphone. */
  const live = shallowRef<Recording | null>(null);
  // Held weakly, so an entry here doesn't by itself keep a board session in memory.
  const sounds = new WeakMap<BoardSession, BoardSounds>();
  const filing = { api, attachments, places };

  const cardOf = (board: BoardSession, id: string) => nodeById(board.doc.value, id);

  /** The page went away while this was recorded, or before it could be filed. */
  async function fileLeftover(board: BoardSession, record: Unfiled): Promise<void> {
    const { path, nodeId, x, y, duration, isWhole } = record;
    const card = cardOf(board, nodeId);
    // A card that is no longer a text card already has its file, so only the list entry is left to
    // remove. A card that is gone altogether doesn't count as filed.
    const isFiled = card !== undefined && card.type !== 'text';
    // HEAD asks whether the sound file exists without loading it. A 404 means there is nothing to
    // file, and the record is dropped.
    const response = isFiled ? null : await fetch(os.fileUrl(path), { method: 'HEAD' });
    if (isFiled || response?.status === 404) {
      await unfiled.remove(path);
      return;
    }
    // Any other failed answer, or a board that gets no entry, leaves the record in the list for a
    // later opening.
    if (!response?.ok || !(await board.makeEntry())) return;
    const { tasks, notes, hints, patchTask } = board.cards;
    if (card) patchTask(nodeId, { kind: 'record', status: 'saving' });
    try {
      const { entry, isPlaced } = await fileRecording(record, filing);
      // Changes when a new card is added below, so that the note and hint go to the card that
      // really holds the sound.
      let id = nodeId;
      if (!isPlaced) {
        board.arrive(({ doc }) => {
          // A stored 0 counts as no position: x 0 and y 200 put the card at 80, 200.
          const added = addFileNode(doc, { x: x || 80, y: y || 80, ...REC_SIZE, file: entry.path, entry: entry.id });
          id = added.id;
          return { doc: added.doc };
        });
      }
      // Comes after filing and placing, because an error in either must leave the record in the
      // list.
      await unfiled.remove(path);
      notes.set(id, { ...notes.get(id), duration });
      if (!isWhole) hints.set(id, tr('canvasRecCut'));
    } finally {
      // Runs after a failure too, or the card would go on showing that it is being saved.
      tasks.delete(nodeId);
    }
  }

  async function fileLeftovers(board: BoardSession): Promise<void> {
    const { kb, id } = board.document;
    if (board.readonly.value) return;
    for (const record of await unfiled.of(kb, id)) {
      // It stays in the list, and is filed the next time.
      await unfiled.whenAbandoned(record, () => fileLeftover(board, record)).catch(() => {});
    }
  }

  boards.onOpen((board) => {
    const players = createPlayers(board.cards.media);
    const transcripts = createTranscripts(board, { os, tr, api, models });
    sounds.set(board, { players, transcripts });
    // A card that is deleted falls silent.
    watch(board.settled, ({ nodes }) => {
      const isGone = (card = '') => card !== '' && !nodes.some(({ id }) => id === card);
      if (isGone(players.playing.value)) players.toggle(players.playing.value);
      if (isGone(transcripts.writing.value?.card)) transcripts.cancel();
    });
    // Without a connection there is nothing to file either.
    fileLeftovers(board).catch(() => {});
    // A recording on another board goes on when this one closes.
    onScopeDispose(() => live.value?.board === board && live.value.stop());
  });

  return {
    settings,
    live,

    soundsOf(board: BoardSession): BoardSounds {
      const found = sounds.get(board);
      if (!found) throw new Error('The board is not open');
      return found;
    },

    /** Begins, or begins again after a failure. What another card records ends, and is filed. */
    begin(board: BoardSession, card: string): void {
      const { kind, status } = board.cards.tasks.get(card) ?? {};
      // A card that is recording, paused or saving is left alone, so a second call can't start it
      // twice.
      const isReady = kind === 'record' && (status === 'ready' || status === 'error');
      if (!isReady || board.readonly.value || cardOf(board, card)?.type !== 'text') return;
      live.value?.stop();
      // The recording will have to belong to something.
      void board.makeEntry();
      const wanted = settings.wantsCaptions.value;
      // Captions that are wanted but can't be had give `hasCaptions` false and `isDeaf` true; when
      // they aren't wanted, both are false.
      const hasCaptions = wanted && settings.canCaption();
      live.value = startRecording(
        board,
        card,
        {
          microphone: settings.microphone.value,
          mime: settings.format.value,
          hasCaptions,
          isDeaf: wanted && !hasCaptions,
        },
        {
          ...filing,
          os,
          tr,
          unfiled,
          onEnd(ended) {
            // An earlier recording may end after its successor was put in `live`, and must not
            // clear that one.
            if (live.value === ended) live.value = null;
          },
        },
      );
    },

    /** The recording that goes on on a card. */
    of: (board: BoardSession, card: string): Recording | null =>
      live.value?.board === board && live.value.card === card ? live.value : null,
  };
}
