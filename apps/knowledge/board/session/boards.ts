import type { InjectionKey } from 'vue';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { OpenDocuments } from '../../documents/open-documents.ts';
import type { OpenedDocument } from '../../documents/opened-document.ts';
import type { DraftStore } from '../../drafts/draft-store.ts';
import type { BrowsePort } from '../../window/browse-port.ts';
import type { Running } from '../../window/running.ts';
import { createKit } from '../commands/kit.ts';
import { createModels } from '../models/models.ts';
import { createAttachments } from './attachments.ts';
import { createCardPlaces } from './card-place.ts';
import { type BoardSession, createBoardSession } from './board-session.ts';

export type Boards = ReturnType<typeof createBoards>;
export const BOARDS: InjectionKey<Boards> = Symbol('boards');

interface Context {
  documents: Pick<OpenDocuments, 'accompany' | 'all' | 'whileClosed'>;
  drafts: DraftStore;
  os: Pick<Os, 'storage' | 'fileUrl' | 'upload' | 'uploadPart' | 'invoke' | 'pickModel' | 'state'>;
  isReadonly(kb: string): boolean;
  untitled: string;
  save(document: OpenedDocument): Promise<boolean>;
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
  browse: Pick<BrowsePort, 'refreshTree'>;
  run: Running['run'];
}

/** The sessions of the window's boards, and what they share. */
export function createBoards({ documents, drafts, api, browse, run, ...context }: Context) {
  const sessions = new WeakMap<OpenedDocument, BoardSession>();
  const companions: ((board: BoardSession) => void)[] = [];

  function open(document: OpenedDocument): BoardSession {
    const board = createBoardSession(document, context);
    sessions.set(document, board);
    for (const accompany of companions) accompany(board);
    return board;
  }

  /** The session of an opened board. It lives as long as the document. */
  const boardOf = (document: OpenedDocument): BoardSession =>
    sessions.get(document) ?? documents.accompany(document, () => open(document));

  return {
    kit: createKit(),
    models: createModels(context.os),
    attachments: createAttachments({ api, os: context.os }),
    places: createCardPlaces({ documents, boardOf, drafts, api }),
    of: boardOf,

    /** Has something done for each board from its opening on, in a scope that ends with the board. */
    onOpen: (accompany: (board: BoardSession) => void) => void companions.push(accompany),

    /** Makes a document below another. Gives its id, or the empty text when it could not be made. */
    async addDocument(kb: string, parent: string, title: string): Promise<string> {
      let id = '';
      await run(async () => {
        const { entry } = await api.inv({ action: 'create', target: 'entry', kb, title, parent });
        id = entry.id;
        await browse.refreshTree();
      });
      return id;
    },

    /** Makes an ordinary document of an entry that belonged to a board, below another in the tree. */
    fileEntry: (kb: string, id: string, parent: string) =>
      run(async () => {
        await api.inv({ action: 'update', target: 'entry', kb, id, embedded: false });
        await api.inv({ action: 'move', target: 'entry', kb, id, parent });
        await browse.refreshTree();
      }),
  };
}
