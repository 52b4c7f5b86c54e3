import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { KnowledgeApi } from '../../data/knowledge-api.ts';
import { fileStem } from '../../tree/collect-files.ts';
import type { CardPlaces } from '../session/card-place.ts';
import type { Attachments } from '../session/attachments.ts';
import type { Unfiled } from './unfiled.ts';

/** Recording cards keep one size, so that nothing on the board moves when a recording begins or ends. */
export const REC_SIZE = { width: 320, height: 240 };

/** The same card, showing a sound file. */
export function soundCard({ text: _text, ...card }: CanvasNode, file: { path: string; id: string }): CanvasNode {
  const [width, height] = [Math.max(card.width, REC_SIZE.width), Math.max(card.height, REC_SIZE.height)];
  return { ...card, type: 'file', file: file.path, entry: file.id, width, height };
}

export interface FilingContext {
  api: Pick<KnowledgeApi, 'inv'>;
  attachments: Pick<Attachments, 'ingest'>;
  places: Pick<CardPlaces, 'change'>;
}

/**
 * Makes a document of a recording, and has its card show it. Gives the document, and whether the card was still there.
 * Filing the same recording again finds the document that it has become.
 */
export async function fileRecording(
  { kb, boardId, nodeId, path, text }: Pick<Unfiled, 'kb' | 'boardId' | 'nodeId' | 'path' | 'text'>,
  { api, attachments, places }: FilingContext,
): Promise<{ entry: { id: string; path: string }; isPlaced: boolean }> {
  const entry = await attachments.ingest({ kb, id: boardId }, path, { title: fileStem(path) });
  if (text) {
    const call = { action: 'update', target: 'entry', kb, id: entry.id, content: text, summary: '' } as const;
    await api.inv(call, { reportError: false });
  }
  const isPlaced = await places.change({ kb, board: boardId, card: nodeId }, (card) =>
    card.type === 'text' ? soundCard(card, entry) : card,
  );
  return { entry, isPlaced };
}
