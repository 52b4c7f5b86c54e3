// A board's session is all that an opened board is, on screen or not. It hangs on the board's document, which stores it
// as it stores a note: what is changed goes into the document's body, and from there into the draft or the entry.

import { computed, type ComputedRef, onScopeDispose, shallowRef, type ShallowRef, watch } from 'vue';
import { suggestCanvasTitle } from '../../../../src/common/board/body/text.ts';
import { panBy, emptyCamera, normalizeCamera } from '../../../../src/common/board/geometry/camera.ts';
import type { Camera, Canvas, Drawing } from '../../../../src/common/board/model/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import { createTimer } from '../../../../web/widgets/lifetime.ts';
import { storeKey } from '../../data/storage-keys.ts';
import type { OpenedDocument } from '../../documents/opened-document.ts';
import { type BoardState, emptyState, readBoard, sameState, writeBoard } from './board-state.ts';
import { type CardMaps, createCardMaps } from './card-records.ts';
import { createEdits, type Edits, type Step } from './edits.ts';
import { createPictures, type Pictures } from './pictures.ts';

/** With the document's own second until it stores a draft, a change is stored five seconds after the last one. */
const REPORT_AFTER_MS = 4000;
const CAMERA_AFTER_MS = 400;

/** The text that is being edited. */
export interface TextEdit {
  /** Of a card, connector or drawing element. */
  id: string;
  field: 'text' | 'label';
  /** The step that placed the item, which goes on while its text is written. */
  step?: Step;
  /** What is in it from the start, other than the item's own text, and where the caret stands. */
  text?: string;
  caret?: number;
}

/** Everything is read at any time; `change` and `begin` are how a board is edited. */
export interface BoardSession extends Pick<Edits, 'change' | 'begin' | 'arrive' | 'undo' | 'redo'> {
  readonly document: OpenedDocument;
  readonly doc: ComputedRef<Canvas>;
  /** The same between changes: a drag, or a text that is being typed, shows here when it is over. */
  readonly settled: Readonly<ShallowRef<Canvas>>;
  readonly drawing: ComputedRef<Drawing>;
  readonly state: Readonly<ShallowRef<BoardState>>;
  readonly canUndo: ComputedRef<boolean>;
  readonly canRedo: ComputedRef<boolean>;
  /** Nothing may be changed: in a base that can only be read, and when the stored text is no board. */
  readonly readonly: ComputedRef<boolean>;
  /** The stored text can't be read as a board. */
  readonly isBroken: Readonly<ShallowRef<boolean>>;
  /** The board as it was last replaced by what is stored, because others had changed it or the user gave up the edits. */
  readonly takenIn: Readonly<ShallowRef<BoardState | null>>;

  readonly camera: Readonly<ShallowRef<Camera>>;
  /** The camera is kept on this machine, and is no change of the board. */
  moveCamera(camera: Camera): void;
  panBy(dx: number, dy: number): void;
  /** False until the board was framed or its last camera is back. */
  readonly isPlaced: Readonly<ShallowRef<boolean>>;

  /** Ids of the selected cards, connectors and drawing elements, in the order in which they were selected. */
  readonly selection: ShallowRef<readonly string[]>;
  /** Id of the item that is to be brought into view, or empty. */
  readonly sought: ShallowRef<string>;
  /** Setting it opens the text editor, and null ends it. What is typed goes into the board at once. */
  readonly editing: ShallowRef<TextEdit | null>;
  readonly cards: CardMaps;
  readonly pictures: Pictures;
  /** Files and documents can only belong to an entry, and so a new board is saved first. False when it can't be. */
  makeEntry(): Promise<boolean>;
}

interface Context {
  os: Pick<Os, 'storage' | 'fileUrl' | 'uploadPart'>;
  /** Saves a document, and tells of a failure. */
  save(document: OpenedDocument): Promise<boolean>;
  isReadonly(kb: string): boolean;
  /** What a new board is called until it has a name. */
  untitled: string;
}

/** To be called in a scope that ends with the document. */
export function createBoardSession(
  document: OpenedDocument,
  { os, save, isReadonly, untitled }: Context,
): BoardSession {
  const { kb, id } = document;
  const { storage } = os;
  const first = readBoard(document.body);
  const isBroken = shallowRef(first === null);
  const takenIn = shallowRef<BoardState | null>(null);
  const camera = shallowRef<Camera>(first?.camera ?? emptyCamera());
  const isPlaced = shallowRef(false);
  const readonly = computed(() => isBroken.value || isReadonly(kb));
  const selection = shallowRef<readonly string[]>([]);

  const cameraTimer = createTimer(CAMERA_AFTER_MS);
  function moveCamera(next: Camera): void {
    camera.value = normalizeCamera(next);
    isPlaced.value = true;
    // Where somebody looked last is worth no message.
    cameraTimer.restart(() => void storage.set(storeKey(kb, 'view', id), camera.value).catch(() => {}));
  }
  void storage
    .get(storeKey(kb, 'view', id))
    .catch(() => null)
    .then((last) => {
      if (last && typeof last === 'object' && !isPlaced.value) camera.value = normalizeCamera(last);
      isPlaced.value = true;
    });

  const edits = createEdits(first?.state ?? emptyState(), {
    camera: () => camera.value,
    moveCamera,
    canEdit: () => !readonly.value,
  });
  const { state } = edits;
  const cards = createCardMaps();
  keepBodyInStep(document, {
    state,
    edits,
    isBroken,
    takenIn,
    fileCamera: first?.camera ?? emptyCamera(),
    titles: cards.titles,
    untitled,
  });

  // What is gone can't stay selected.
  watch(state, ({ doc, drawing }, before) => {
    const sizeOf = (board: BoardState) =>
      board.doc.nodes.length + board.doc.edges.length + board.drawing.elements.length;
    // Most changes remove nothing, and cost nothing here.
    if (selection.value.length === 0 || sizeOf(state.value) === sizeOf(before)) return;
    const there = new Set([...doc.nodes, ...doc.edges, ...drawing.elements].map((item) => item.id));
    if (!selection.value.every((selected) => there.has(selected))) {
      selection.value = selection.value.filter((selected) => there.has(selected));
    }
  });

  async function makeEntry(): Promise<boolean> {
    if (document.isNew) await save(document);
    return !document.isNew;
  }
  const pictures = createPictures(document, { os, makeEntry });
  onScopeDispose(pictures.dispose);

  const { change, begin, arrive, undo, redo, canUndo, canRedo } = edits;
  return {
    document,
    doc: computed(() => state.value.doc),
    settled: edits.settled,
    drawing: computed(() => state.value.drawing),
    state,
    canUndo,
    canRedo,
    readonly,
    isBroken,
    takenIn,
    change,
    begin,
    arrive,
    undo,
    redo,
    camera,
    moveCamera,
    panBy: (dx, dy) => moveCamera(panBy(camera.value, dx, dy)),
    isPlaced,
    selection,
    sought: shallowRef(''),
    editing: shallowRef(null),
    cards,
    pictures,
    makeEntry,
  };
}

interface Kept {
  state: Readonly<ShallowRef<BoardState>>;
  edits: Pick<Edits, 'replace' | 'settled'>;
  isBroken: ShallowRef<boolean>;
  takenIn: ShallowRef<BoardState | null>;
  fileCamera: Camera;
  /** The titles of the cards' entries, by card. */
  titles: ReadonlyMap<string, string>;
  untitled: string;
}

/** Writes the board into the document's body when the user pauses, and takes in what others have written there. */
function keepBodyInStep(
  document: OpenedDocument,
  { state, edits, isBroken, takenIn, fileCamera, titles, untitled }: Kept,
): void {
  const timer = createTimer(REPORT_AFTER_MS);
  /** The board as it is stored, and as it was reported last, each with its text. */
  let stored = { state: state.value, body: document.body };
  let reported = stored;
  let isTakingIn = false;

  function report(): void {
    timer.cancel();
    if (!document.typing) return;
    nameNewBoard();
    reported = { state: state.value, body: writeBoard(state.value, document.form.title, fileCamera) };
    document.body = reported.body;
    document.typing = false;
  }
  document.reportTyping = report;

  /** A new board is called after what is on it, once, unless the user has named it or it is stored already. */
  const { title: firstTitle } = document.entry;
  let isNamed = !document.isNew || (document.draft !== null && firstTitle !== untitled);
  let given = firstTitle;
  function nameNewBoard(): void {
    isNamed ||= !document.isNew || document.form.title !== given;
    const title = isNamed ? '' : suggestCanvasTitle(state.value.doc, { titles: Object.fromEntries(titles) });
    if (!title) return;
    // The words of a card that is still being written may not be all.
    isNamed = edits.settled.value === state.value.doc;
    given = title;
    document.take({ ...document.entry, title });
  }

  function takeIn(body: string): void {
    const board = readBoard(body);
    isBroken.value = board === null;
    isTakingIn = true;
    if (board) edits.replace(board.state);
    takenIn.value = state.value;
    isTakingIn = false;
  }

  watch(
    state,
    (now) => {
      if (isTakingIn) return;
      const known = [reported, stored].find((each) => sameState(each.state, now));
      document.typing = !known;
      if (!known) return timer.restart(report);
      timer.cancel();
      reported = known;
      document.body = known.body;
    },
    { flush: 'sync' },
  );

  watch(
    () => document.entry.body,
    (body) => {
      if (body === reported.body) stored = reported;
    },
    { flush: 'sync' },
  );

  watch(
    () => document.body,
    (body) => {
      if (body === reported.body) return;
      // The server may store a text in its own way.
      if (document.saving?.body !== reported.body) takeIn(body);
      stored = reported = { state: state.value, body };
    },
    { flush: 'sync' },
  );
}
