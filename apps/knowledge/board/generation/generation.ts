// Cards that make their own content: a text, a picture, a film, a song, speech, or whatever an agent brings. The card
// holds what the user asked for and the result; what it is at meanwhile is a run, which outlasts the board's tab.

import { type InjectionKey, shallowRef } from 'vue';
import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { genUploadFits } from '../../../../src/common/board/editing/input-rules.ts';
import { nodeById } from '../../../../src/common/board/model/canvas.ts';
import { GEN_TEXT_MAX, normalizeGen } from '../../../../src/common/board/model/generation.ts';
import { hasErrorCode } from '../../../../src/common/errors.ts';
import { WS_DISCONNECTED } from '../../../../src/common/protocol/request.ts';
import type { CanvasNode, GenMode, GenSpec } from '../../../../src/common/board/model/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { createCardTexts } from '../models/card-texts.ts';
import { createWebPages } from '../models/web-pages.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { Boards } from '../session/boards.ts';
import { type CardPlace, cardKey } from '../session/card-place.ts';
import { createAskChats } from './ask-chats.ts';
import { followJobs, type Job } from './jobs.ts';
import { createOrders } from './orders.ts';
import { createOutputs, hasOutput, type Output } from './outputs.ts';
import { createMaker } from './requests.ts';
import { createRuns, type Run, type RunControl } from './runs.ts';
import { sizeForMode, sizeForPicture } from './sizes.ts';
import { until } from './until.ts';

export type Generation = ReturnType<typeof createGeneration>;
export const GENERATION: InjectionKey<Generation> = Symbol('generating cards');

interface Context {
  os: Os;
  tr: Tr;
  boards: Boards;
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
}

const placeOf = ({ document }: BoardSession, card: string): CardPlace => ({
  kb: document.kb,
  board: document.id,
  card,
});
const hostOf = ({ kb, board }: CardPlace) => ({ kb, id: board });
const cardOf = (board: BoardSession, id: string) => nodeById(board.doc.value, id);

function withGen(card: CanvasNode, change: Partial<GenSpec>, file = card.file): CanvasNode {
  const gen = card.gen && normalizeGen({ ...card.gen, ...change }, file);
  return gen ? { ...card, gen } : card;
}

/** Whatever the card was waiting for, this is it. */
function withOutput(card: CanvasNode, { file, entry, root, picture = null }: Output, text: string): CanvasNode {
  const shown = withGen(card, { root, text: text.slice(0, GEN_TEXT_MAX), job: undefined }, file);
  return { ...shown, ...sizeForPicture(card, picture), file, entry };
}

export function createGeneration({ os, tr, api, boards }: Context) {
  const { models, attachments, kit, places } = boards;
  const runs = createRuns();
  const outputs = createOutputs({ os, tr, attachments });
  const orders = createOrders(os);
  const make = createMaker({ os, tr, models, orders });
  const chats = createAskChats({ os, places });

  const dropJob = (place: CardPlace, { id }: Job) =>
    places.change(place, (card) => (card.gen?.job?.id === id ? withGen(card, { job: undefined }) : card));

  /** What was paid for isn't lost to a broken connection: it is stored once there is one again. */
  async function store(output: () => Promise<Output>): Promise<Output> {
    try {
      return await output();
    } catch (error) {
      if (!hasErrorCode(error, WS_DISCONNECTED)) throw error;
      await until(() => os.state.connected);
      return store(output);
    }
  }

  /** Nothing is made of the answer to a card that was deleted. */
  async function show(place: CardPlace, output: () => Promise<Output>, text = ''): Promise<void> {
    if (!(await places.find(place))) return;
    const shown = await store(output);
    await places.change(place, (card) => withOutput(card, shown, text));
  }

  async function answer(place: CardPlace, prompt: string, control: RunControl): Promise<void> {
    control.tell({ phase: 'run' });
    const reply = await chats.ask(place, prompt);
    if (!reply) return;
    const { text, paths } = reply;
    control.tell({ phase: 'save' });
    if (paths.length > 0) await show(place, () => outputs.ofFiles(hostOf(place), paths, prompt, control), text);
    else if (text) await show(place, () => outputs.ofText(hostOf(place), text, prompt), text);
    else throw new Error(tr('canvasGenFail'));
  }

  async function generate(board: BoardSession, id: string): Promise<void> {
    const place = placeOf(board, id);
    const gen = idleGen(board, id);
    const prompt = gen?.prompt?.trim();
    if (!gen || !prompt) return;
    const model = models.modelFor(gen);
    if (gen.mode !== 'ask' && !model) return;
    kit.genMode.value = gen.mode;
    edit(board, id, { model });

    await runs.start(cardKey(place), async (control) => {
      // The result has to belong to something, wherever the user is by then.
      if (!(await board.makeEntry())) throw new Error(tr('canvasGenFail'));
      if (gen.mode === 'ask') return answer(place, prompt, control);
      const made = await make({ place, mode: gen.mode, model, prompt }, control);
      control.tell({ phase: 'save' });
      if ('job' in made) return places.change(place, (card) => withGen(card, { job: made.job }));
      if ('path' in made) {
        return show(place, () => outputs.ofFiles(hostOf(place), [made.path], prompt, control));
      }
      return show(place, () => outputs.ofText(hostOf(place), made.text, prompt), made.text);
    });
  }

  /** Changes what the card is asked for. It is no step to undo, as typing in any other field. */
  function edit(board: BoardSession, id: string, change: Partial<GenSpec>): void {
    if (board.readonly.value) return;
    board.arrive(({ doc }) => ({ doc: changeNodes(doc, [id], (card) => withGen(card, change)) }));
  }

  const isWorking = (board: BoardSession, { id, gen }: Pick<CanvasNode, 'id' | 'gen'>) =>
    gen?.job !== undefined || runs.isWorking(cardKey(placeOf(board, id)));

  /** What a card is asked for, when it can be changed now. */
  function idleGen(board: BoardSession, id: string): GenSpec | undefined {
    const card = cardOf(board, id);
    return !card || board.readonly.value || isWorking(board, card) ? undefined : card.gen;
  }

  boards.onOpen((board) => {
    void models.load();
    chats.accompany(board, (card) => placeOf(board, card));
    followJobs(board, {
      os,
      async onDone(card, job, path) {
        const place = placeOf(board, card);
        const { gen } = cardOf(board, card) ?? {};
        // The user has stopped it while the answer was on its way.
        if (gen?.job?.id !== job.id) return;
        await runs.start(cardKey(place), async (control) => {
          try {
            await show(place, () => outputs.ofFiles(hostOf(place), [path], gen.prompt ?? '', control));
          } finally {
            await dropJob(place, job);
          }
        });
      },
      async onFailed(card, job, message) {
        const place = placeOf(board, card);
        await dropJob(place, job);
        await runs.start(cardKey(place), () => Promise.reject(new Error(message || tr('canvasGenFail'))));
      },
    });
    void resumeChats(board);
    const { kb, id } = board.document;
    void orders.resume(kb, id, ({ card, path }) => awaitFile(board, card, path));
  });

  /** The page that had called for the file is gone. */
  async function awaitFile(board: BoardSession, id: string, path: string): Promise<void> {
    const place = placeOf(board, id);
    const gen = idleGen(board, id);
    if (!gen) return;
    await runs.start(cardKey(place), async (control) => {
      control.tell({ phase: 'run' });
      const made = await orders.arrival(path, () => runs.isWorking(cardKey(place)));
      control.tell({ phase: 'save' });
      if (!made) throw new Error(tr('canvasGenFail'));
      await show(place, () => outputs.ofFiles(hostOf(place), [made], gen.prompt ?? '', control));
    });
  }

  async function resumeChats(board: BoardSession): Promise<void> {
    for (const { id, gen } of board.doc.value.nodes) {
      const place = placeOf(board, id);
      if (gen?.sid && !chats.of(place)) await resumeChat(place, gen);
    }
  }

  /** What a turn has brought while the board was closed goes onto its card, unless that shows something by now. */
  async function resumeChat(place: CardPlace, { sid = '', prompt = '' }: GenSpec): Promise<void> {
    const resumed = await chats.resume(place, sid);
    if (!resumed || places.sessionOf(place)?.readonly.value || runs.isWorking(cardKey(place))) return;
    void runs.start(cardKey(place), async (control) => {
      control.tell({ phase: 'run' });
      const paths = await resumed.paths();
      control.tell({ phase: 'save' });
      const card = paths.length > 0 && (await places.find(place));
      if (card && !hasOutput(card)) await show(place, () => outputs.ofFiles(hostOf(place), paths, prompt, control));
    });
  }

  return {
    generate,
    edit,
    isWorking,
    /** Id of the card that lists its results, or empty. */
    listing: shallowRef(''),
    cardTexts: createCardTexts({ api, tr, models }),
    webPages: createWebPages({ attachments, tr }),
    /** The card whose model is being chosen, and the button that was pressed for it. */
    choosing: shallowRef<{ board: BoardSession; card: string; anchor: DOMRect } | null>(null),
    /** What the card is at, or why it has failed. */
    runOf: (board: BoardSession, id: string): Run | undefined => runs.of(cardKey(placeOf(board, id))),
    chatOf: (board: BoardSession, id: string) => chats.of(placeOf(board, id)),

    /** The card keeps what it showed before. */
    stop(board: BoardSession, id: string): void {
      const place = placeOf(board, id);
      runs.stop(cardKey(place));
      chats.stop(place);
      void orders.cancel(place);
      if (cardOf(board, id)?.gen?.job) edit(board, id, { job: undefined });
    },

    setMode(board: BoardSession, id: string, mode: GenMode): void {
      if (!idleGen(board, id)) return;
      runs.stop(cardKey(placeOf(board, id)));
      board.arrive(({ doc }) => ({
        doc: changeNodes(doc, [id], (card) => ({
          ...withGen(card, { mode, model: undefined }),
          ...sizeForMode(card, mode),
        })),
      }));
    },

    /** Shows a file of the user's machine on a card, in place of something made. False for one that doesn't fit it. */
    takeFile(board: BoardSession, id: string, file: File): boolean {
      const gen = idleGen(board, id);
      if (!gen || !genUploadFits(gen.mode, file.name)) return false;
      const place = placeOf(board, id);
      void runs.start(cardKey(place), async (control) => {
        control.tell({ phase: 'ingest' });
        if (!(await board.makeEntry())) throw new Error(tr('canvasGenFail'));
        const { path } = await os.upload(file);
        await show(place, () => outputs.ofFiles(hostOf(place), [path], file.name, control));
      });
      return true;
    },

    /** The same for a document of the base. */
    async takeEntry(board: BoardSession, id: string, entryId: string): Promise<void> {
      const entry = await api.getEntry(board.document.kb, entryId).catch(() => undefined);
      const gen = idleGen(board, id);
      // The path of a document is made of titles, and only its file's name tells what it is.
      const name = entry?.assets[0]?.name ?? 'note.md';
      if (!entry || !gen || !genUploadFits(gen.mode, name)) return;
      board.change(({ doc }) => ({
        doc: changeNodes(doc, [id], (card) => withOutput(card, { file: entry.path, entry: entry.id }, '')),
      }));
    },

    /** Shows another of the results. */
    async focus(board: BoardSession, id: string, entryId: string): Promise<void> {
      const entry = await api.getEntry(board.document.kb, entryId).catch(() => undefined);
      if (!entry || board.readonly.value) return;
      board.arrive(({ doc }) => ({
        doc: changeNodes(doc, [id], (card) => ({
          ...withGen(card, {}, entry.path),
          file: entry.path,
          entry: entry.id,
        })),
      }));
    },

    /** Empties a card. Its conversation goes with the result, or the next opening would bring that back. */
    clear(board: BoardSession, id: string): void {
      if (!idleGen(board, id)) return;
      const place = placeOf(board, id);
      runs.stop(cardKey(place));
      chats.release(place);
      const nothing = { text: undefined, root: undefined, job: undefined, sid: undefined, focus: undefined };
      board.change(({ doc }) => ({
        doc: changeNodes(doc, [id], (card) => ({ ...withGen(card, nothing, ''), file: undefined, entry: undefined })),
      }));
    },
  };
}
