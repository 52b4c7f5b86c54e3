import type { InjectionKey } from 'vue';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { OpenDocuments } from '../../documents/open-documents.ts';
import type { OpenedDocument } from '../../documents/opened-document.ts';
import { createKit } from '../commands/kit.ts';
import { type BoardSession, createBoardSession } from './board-session.ts';

export type Boards = ReturnType<typeof createBoards>;
export const BOARDS: InjectionKey<Boards> = Symbol('boards');

interface Context {
  documents: Pick<OpenDocuments, 'accompany'>;
  os: Pick<Os, 'storage' | 'fileUrl' | 'uploadPart'>;
  isReadonly(kb: string): boolean;
}

/** The sessions of the window's boards. */
export function createBoards({ documents, ...context }: Context) {
  const sessions = new WeakMap<OpenedDocument, BoardSession>();
  return {
    kit: createKit(),
    /** The session of an opened board. It lives as long as the document. */
    of(document: OpenedDocument): BoardSession {
      const session =
        sessions.get(document) ?? documents.accompany(document, () => createBoardSession(document, context));
      sessions.set(document, session);
      return session;
    },
  };
}
