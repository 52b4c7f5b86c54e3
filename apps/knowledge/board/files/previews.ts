import { fileKind } from '../../../../src/common/board/editing/input-rules.ts';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { EntryDetail } from '../../../../src/common/knowledge/records.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import type { OpenedDocument } from '../../documents/opened-document.ts';
import { entrySystemPath } from '../../entries/files.ts';
import type { BrowsePort } from '../../window/browse-port.ts';
import type { BoardSession } from '../session/board-session.ts';

const EXTENSION = /\.[a-z0-9]{1,8}$/i;

/** The preview chooses its viewer by the extension, which titles often lack. */
export function previewName(path: string, title: string): string {
  const name = path.split(/[\\/]/).at(-1) ?? '';
  return EXTENSION.test(name) ? name : title || name;
}

/** A drawing lies in the board itself. */
const isDrawing = ({ file = '' }: CanvasNode) => fileKind(file) === 'drawing';

interface Context {
  os: Pick<Os, 'open'>;
  api: Pick<KnowledgeApi, 'getEntry'>;
  browse: Pick<BrowsePort, 'jumpTo'>;
  save(document: OpenedDocument): Promise<boolean>;
}

/** Opens what lies behind a card: a file in the preview, and what has only a text as a document. */
export function createPreviews({ os, api, browse, save }: Context) {
  const read = (kb: string, id = ''): Promise<EntryDetail | undefined> =>
    id ? api.getEntry(kb, id).catch(() => undefined) : Promise.resolve(undefined);

  /** False when the entry has no file. */
  function previewFile(kb: string, entry: EntryDetail | undefined, title: string): boolean {
    const path = entrySystemPath(entry, kb);
    if (path) os.open('preview', { path, name: previewName(path, entry?.title || title) });
    return path !== '';
  }

  /** Whoever goes to another document leaves the board as others are to see it. */
  async function openDocument({ document }: BoardSession, id: string): Promise<void> {
    if (document.dirty) await save(document);
    await browse.jumpTo(document.kb, id, null, { document: true });
  }

  /** The document of a file card, of a section that lists documents, or of the page that a web card shows. */
  const documentOf = ({ cards }: BoardSession, card: CanvasNode): string | undefined =>
    card.type === 'link' ? cards.notes.get(card.id)?.entryId : (card.entry ?? card.doc);

  return {
    documentOf,
    isPreviewed: (board: BoardSession, card: CanvasNode) =>
      Boolean(documentOf(board, card)) && card.type !== 'group' && !isDrawing(card),

    async preview(board: BoardSession, card: CanvasNode): Promise<void> {
      if (card.type === 'group' || isDrawing(card)) return;
      const { kb } = board.document;
      const { media, titles, notes } = board.cards;
      const title = titles.get(card.id) || notes.get(card.id)?.title || card.url || '';
      const { path, name } = media.get(card.id) ?? {};
      if (path) {
        os.open('preview', { path, name: previewName(path, name || title) });
        return;
      }
      const entry = await read(kb, documentOf(board, card));
      if (entry && !previewFile(kb, entry, title)) await openDocument(board, entry.id);
    },

    async previewDocument(board: BoardSession, { id, title }: { id: string; title: string }): Promise<void> {
      const { kb } = board.document;
      if (!previewFile(kb, await read(kb, id), title)) await openDocument(board, id);
    },

    openDocument,
  };
}
