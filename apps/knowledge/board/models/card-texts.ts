// What a model writes for a card: a memo or document tidied up, a picture in words.

import { shallowReactive } from 'vue';
import { changeNodes } from '../../../../src/common/board/editing/cards.ts';
import { indexBody } from '../../../../src/common/board/marker.ts';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { isNativeNote } from '../../entries/kinds.ts';
import type { TextKey, Tr } from '../../texts/dictionary.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { Models } from './models.ts';

const SUMMARY_MAX = 500;
const SOUND_SUMMARY_MAX = 4000;

interface Context {
  api: Pick<KnowledgeApi, 'inv' | 'getEntry'>;
  tr: Tr;
  models: Models;
}

export function createCardTexts({ api, tr, models }: Context) {
  /** The cards that a model is writing for. */
  const busy = shallowReactive(new Set<string>());
  const keyOf = ({ document }: BoardSession, card: string) => `${document.key}/${card}`;

  /** The card says that something is going on, and what was wrong when nothing came of it. */
  async function showing(
    board: BoardSession,
    card: string,
    need: TextKey,
    work: () => Promise<boolean>,
  ): Promise<void> {
    const { hints } = board.cards;
    const key = keyOf(board, card);
    if (busy.has(key)) return;
    busy.add(key);
    hints.set(card, tr('canvasWorking'));
    const isDone = await work().catch(() => false);
    busy.delete(key);
    if (isDone) hints.delete(card);
    else hints.set(card, tr(need));
  }

  /** The card's text follows from the base, which tells of the change. */
  async function rewrite(kb: string, id: string, content: string): Promise<void> {
    const call = {
      action: 'update',
      target: 'entry',
      kb,
      id,
      content,
      summary: content.slice(0, SUMMARY_MAX),
    } as const;
    await api.inv(call, { reportError: false });
  }

  return {
    isBusy: (board: BoardSession, card: string) => busy.has(keyOf(board, card)),

    async tidyMemo(board: BoardSession, { id, text = '' }: CanvasNode): Promise<void> {
      if (!text.trim()) return;
      await showing(board, id, 'canvasNeedChat', async () => {
        const tidied = await models.ask(tr('canvasTidyPrompt') + text.trim());
        // What was typed meanwhile is newer.
        board.change(({ doc }) => ({
          doc: changeNodes(doc, [id], (card) => (tidied && card.text === text ? { ...card, text: tidied } : card)),
        }));
        return tidied !== '';
      });
    },

    /** Only for a text that was written in the base: that of a file belongs to the file. */
    async tidyDocument(board: BoardSession, { id, entry: entryId = '' }: CanvasNode): Promise<void> {
      const { kb } = board.document;
      await showing(board, id, 'canvasNeedChat', async () => {
        const entry = await api.getEntry(kb, entryId);
        const text = indexBody(entry?.body ?? '').trim();
        if (!text || !isNativeNote(entry)) return true;
        const tidied = await models.ask(tr('canvasTidyPrompt') + text);
        const now = tidied && (await api.getEntry(kb, entryId));
        if (now && now.contentHash === entry?.contentHash) await rewrite(kb, entryId, tidied);
        return tidied !== '';
      });
    },

    /** The text of a sound stays as it was said, line by line. What it comes to is its summary. */
    async tidySound(board: BoardSession, { id, entry = '' }: CanvasNode): Promise<void> {
      const { kb } = board.document;
      const { transcript = '' } = board.cards.notes.get(id) ?? {};
      await showing(board, id, 'canvasNeedChat', async () => {
        const summary = (await models.ask(tr('canvasTidyPrompt') + transcript)).slice(0, SOUND_SUMMARY_MAX);
        if (!summary) return false;
        await api.inv({ action: 'update', target: 'entry', kb, id: entry, summary }, { reportError: false });
        return true;
      });
    },

    async describePicture(board: BoardSession, { id, entry = '' }: CanvasNode): Promise<void> {
      const { path = '' } = board.cards.media.get(id) ?? {};
      await showing(board, id, 'canvasNeedVision', async () => {
        const description = path && (await models.describe(tr('canvasDescribePrompt'), path));
        if (description && entry) await rewrite(board.document.kb, entry, description);
        return description !== '';
      });
    },
  };
}
