import { addFileNode, removeNodes } from '../../../../src/common/board/editing/cards.ts';
import { dropCardSize, fileKind } from '../../../../src/common/board/editing/input-rules.ts';
import { addGroup } from '../../../../src/common/board/editing/sections.ts';
import { createFlow } from '../../../../src/common/board/layout/flow.ts';
import type { Point, Size } from '../../../../src/common/board/model/records.ts';
import { genId } from '../../../../src/common/ids.ts';
import { fileNameOf } from '../../../../src/common/ref-markers.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { fileStem } from '../../tree/collect-files.ts';
import type { Status } from '../../window/status.ts';
import type { CardPlaces } from '../session/card-place.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { Attachments } from '../session/attachments.ts';
import type { BoardSession } from '../session/board-session.ts';
import { createUploads } from './uploads.ts';

/** A file of the user's own computer, or the path of one in the workspace. */
export type Source = File | string;

export interface PlacingContext {
  os: Pick<Os, 'upload'>;
  tr: Tr;
  attachments: Attachments;
  places: Pick<CardPlaces, 'find' | 'change'>;
  status: Status;
}

interface NewCard {
  source: Source;
  name: string;
  isPicture: boolean;
  /** Shows a picture of the user's computer before it is stored. */
  url: string;
  size: Size;
  /** The card's id. */
  id: string;
}

const ROW_WIDTH = 1040;
const GALLERY_GAP = 40;
/** A section around cards begins this far before them. */
const FRAME = { x: 16, y: 28 };

/** Undefined when the browser can't show it. */
async function pictureSize(url: string): Promise<Size | undefined> {
  const image = new Image();
  const { promise, resolve } = Promise.withResolvers<Size | undefined>();
  // The size is known long before all of the picture is decoded.
  image.addEventListener('load', () => resolve({ width: image.naturalWidth, height: image.naturalHeight }));
  image.addEventListener('error', () => resolve(undefined));
  image.src = url;
  return promise;
}

async function newCard(source: Source): Promise<NewCard> {
  const name = typeof source === 'string' ? fileNameOf(source) : source.name;
  const kind = fileKind(name);
  const isPicture = kind === 'image';
  const url = isPicture && typeof source !== 'string' ? URL.createObjectURL(source) : '';
  const size = dropCardSize(kind, url ? await pictureSize(url) : undefined);
  return { source, name, isPicture, url, size, id: '' };
}

/** Puts the cards on the board, as one step to undo. Several pictures come first, in a section, whose id is given. */
function layOut(board: BoardSession, cards: readonly NewCard[], at: Point, label: string): string {
  const pictures = cards.filter(({ isPicture }) => isPicture);
  const gallery = pictures.length > 1 ? pictures : [];
  const others = cards.filter((card) => !gallery.includes(card));
  let section = '';
  board.change(({ doc }) => {
    let next = doc;
    function place(card: NewCard, flow: ReturnType<typeof createFlow>): void {
      const added = addFileNode(next, { ...flow.next(card.size), ...card.size, file: card.name });
      next = added.doc;
      card.id = added.id;
    }
    if (gallery.length === 0) {
      const rows = createFlow({ ...at, maxWidth: ROW_WIDTH });
      for (const card of others) place(card, rows);
      return { doc: next };
    }
    const framed = createFlow({ x: at.x + FRAME.x, y: at.y + FRAME.y, maxWidth: ROW_WIDTH });
    for (const card of gallery) place(card, framed);
    const grouped = addGroup(
      next,
      gallery.map(({ id }) => id),
      { label },
    );
    next = grouped.doc;
    section = grouped.id;
    const rows = createFlow({ x: at.x, y: framed.bottom() + GALLERY_GAP, maxWidth: ROW_WIDTH });
    for (const card of others) place(card, rows);
    return { doc: next };
  });
  board.selection.value = [section, ...cards.map(({ id }) => id)].filter(Boolean);
  return section;
}

/**
 * Places a card for each file, in rows from a point on. The cards are there at once, and get their documents one after
 * another. Gives the names of the files that could not be taken in.
 */
export async function placeFiles(
  { board }: BoardSurface,
  sources: readonly Source[],
  at: Point,
  { os, tr, attachments, places, status }: PlacingContext,
): Promise<string[]> {
  const cards = await Promise.all(sources.map(newCard));
  const gallery = layOut(board, cards, at, tr('canvasGallery'));
  for (const { id, url, name } of cards) {
    if (url) board.cards.media.set(id, { url, kind: 'image', path: '', name });
  }

  const { kb, id: host } = board.document;
  const hasEntry = await board.makeEntry();
  const upload = createUploads(os);
  const work = genId('drop');
  const failed: NewCard[] = [];
  for (const [done, card] of cards.entries()) {
    const { source, name, id } = card;
    const place = { kb, board: host, card: id };
    status.set(work, tr('canvasDropping', { done, total: cards.length }));
    try {
      if (!hasEntry) throw new Error(name);
      // The drop may have been undone meanwhile.
      if (!(await places.find(place))) continue;
      const path = typeof source === 'string' ? source : await upload(source);
      const entry = await attachments.ingest({ kb, id: host }, path, { title: fileStem(name) });
      await places.change(place, (node) => ({ ...node, file: entry.path, entry: entry.id }));
    } catch {
      failed.push(card);
    }
  }
  status.set(work, '');
  for (const { url } of cards) URL.revokeObjectURL(url);

  if (failed.length > 0) {
    const isLeft = (card: NewCard) => card.isPicture && !failed.includes(card);
    const frame = cards.filter(isLeft).length < 2 ? gallery : '';
    board.arrive(({ doc }) => ({ doc: removeNodes(doc, [frame, ...failed.map(({ id }) => id)]) }));
  }
  return failed.map(({ name }) => name);
}
