import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import { errorMessage } from '../../../../src/common/errors.ts';
import { isWebUrl } from '../../../../src/common/urls.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { pageNote } from '../files/follow-cards.ts';
import type { Attachments } from '../session/attachments.ts';
import type { BoardSession } from '../session/board-session.ts';

declare module '../session/card-records.ts' {
  interface CardTask {
    /** Of a web card: the address as it is being typed. */
    draft?: string;
  }
}

/** Web cards, whose page can be taken into the base once the user has said yes. */
export function createWebPages({ attachments, tr }: { attachments: Attachments; tr: Tr }) {
  const draftOf = ({ cards }: BoardSession, { id, url }: CanvasNode) =>
    cards.tasks.get(id)?.draft ?? (url || 'https://');

  return {
    draftOf,

    edit(board: BoardSession, card: CanvasNode): void {
      board.cards.patchTask(card.id, { kind: 'web', status: 'edit', draft: draftOf(board, card), error: '' });
    },

    /** Shows the address, and asks whether the page is to be kept. */
    request(board: BoardSession, card: CanvasNode): void {
      const draft = draftOf(board, card).trim();
      const isAddress = isWebUrl(draft) && URL.canParse(draft);
      board.cards.patchTask(card.id, {
        kind: 'web',
        draft,
        status: isAddress ? 'confirm' : 'edit',
        error: isAddress ? '' : tr('canvasBadUrl'),
      });
      if (!isAddress || card.url === draft) return;
      board.change(({ doc }) => ({ doc: changeNodes(doc, [card.id], (now) => ({ ...now, url: draft })) }));
    },

    /** The user doesn't want the page itself. */
    reject: (board: BoardSession, { id }: CanvasNode) => void board.cards.tasks.delete(id),

    async confirm(board: BoardSession, { id, url = '' }: CanvasNode): Promise<void> {
      const { patchTask, notes, tasks } = board.cards;
      patchTask(id, { kind: 'web', status: 'working', error: '' });
      try {
        if (!(await board.makeEntry())) throw new Error(tr('canvasBadUrl'));
        const entry = await attachments.ingest(board.document, url);
        // The text comes later, when the page was read.
        notes.set(id, pageNote(entry));
        tasks.delete(id);
      } catch (error) {
        patchTask(id, { kind: 'web', status: 'edit', error: errorMessage(error) || tr('canvasBadUrl') });
      }
    },
  };
}
