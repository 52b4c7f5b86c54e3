import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { nodeById } from '../../../../src/common/board/model/canvas.ts';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { OpenDocuments } from '../../documents/open-documents.ts';
import { documentKey, type OpenedDocument } from '../../documents/opened-document.ts';
import type { DraftStore } from '../../drafts/draft-store.ts';
import type { BoardSession } from './board-session.ts';
import { readBoard, writeBoard } from './board-state.ts';

/** A card by its board, which may have been closed since. */
export interface CardPlace {
  kb: string;
  /** The id of the board's entry. */
  board: string;
  card: string;
}

export const cardKey = ({ kb, board, card }: CardPlace) => `${documentKey(kb, board)}/${card}`;

type Change = (card: CanvasNode) => CanvasNode;

interface Context {
  documents: Pick<OpenDocuments, 'all' | 'whileClosed'>;
  boardOf(document: OpenedDocument): BoardSession;
  drafts: Pick<DraftStore, 'read' | 'write'>;
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
}

export type CardPlaces = ReturnType<typeof createCardPlaces>;

/** What ends late reaches its card here, whether the card's board is on screen, in another tab or closed. */
export function createCardPlaces({ documents, boardOf, drafts, api }: Context) {
  function sessionOf({ kb, board }: CardPlace) {
    const document = documents.all().find(({ key }) => key === documentKey(kb, board));
    return document && boardOf(document);
  }

  function opened(place: CardPlace): CanvasNode | undefined {
    const session = sessionOf(place);
    return session && nodeById(session.doc.value, place.card);
  }

  /** The board is stored twice when it has unsaved edits, and either may be the only one that has the card. */
  async function changeStored({ kb, board, card }: CardPlace, change: Change): Promise<boolean> {
    const [entry, draft] = await Promise.all([api.getEntry(kb, board).catch(() => undefined), drafts.read(kb, board)]);
    const body = entry && bodyWith(entry.body, entry.title, card, change);
    let hash = entry?.contentHash;
    if (body) {
      const call = { action: 'update', target: 'entry', kb, id: board, content: body } as const;
      hash = (await api.inv(call, { reportError: false })).entry.contentHash;
    }
    if (draft?.type !== 'canvas') return Boolean(body);
    const drafted = bodyWith(draft.body, draft.title, card, change);
    // The edits were made to the board as it was a moment ago, so there is nothing to ask the user about.
    const baseHash = hash && draft.baseHash === entry?.contentHash ? hash : draft.baseHash;
    if (drafted || baseHash !== draft.baseHash) {
      await drafts.write(kb, { ...draft, body: drafted ?? draft.body, baseHash }, draft);
    }
    return Boolean(body ?? drafted);
  }

  return {
    sessionOf,

    /** The card as it is now. Undefined when it was deleted. */
    async find(place: CardPlace): Promise<CanvasNode | undefined> {
      if (sessionOf(place)) return opened(place);
      let found: CanvasNode | undefined;
      await documents.whileClosed(documentKey(place.kb, place.board), () =>
        changeStored(place, (card) => {
          found = card;
          return card;
        }),
      );
      return found ?? opened(place);
    },

    /** No undo takes the change back. False when the card was deleted. */
    async change(place: CardPlace, change: Change): Promise<boolean> {
      const { kb, board, card } = place;
      const stored = sessionOf(place)
        ? undefined
        : await documents.whileClosed(documentKey(kb, board), () => changeStored(place, change));
      if (stored !== undefined) return stored;
      if (!opened(place)) return false;
      sessionOf(place)?.arrive(({ doc }) => ({ doc: changeNodes(doc, [card], change) }));
      return true;
    },
  };
}

/** The text of a board with one of its cards changed. Undefined when nothing is. */
function bodyWith(body: string, title: string, id: string, change: Change): string | undefined {
  const board = readBoard(body);
  const card = board && nodeById(board.state.doc, id);
  if (!board || !card) return undefined;
  const changed = change(card);
  if (changed === card) return undefined;
  const doc = changeNodes(board.state.doc, [id], () => changed);
  return writeBoard({ ...board.state, doc }, title, board.camera);
}
