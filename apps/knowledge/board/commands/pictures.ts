import { setNodeImage } from '../../../../src/common/board/editing/cards.ts';
import { uncropImage } from '../../../../src/common/board/editing/cropping.ts';
import { appendElement, changeElements } from '../../../../src/common/board/editing/elements.ts';
import type { CanvasNode, DrawingElement, Point, Size } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import type { BoardSession } from '../session/board-session.ts';
import { type AddedPicture, dataUrlOf } from '../session/pictures.ts';
import { selectedItems } from './selected.ts';

/** A pasted picture is shown no larger than this, in board units. */
const LONGEST_SIDE = 480;
/** A card's own picture lies in the board's text, and so is kept as small as it is shown. */
const CARD_PICTURE_PIXELS = 640;

/** The selected image, when nothing else is selected. */
export function selectedImage(surface: BoardSurface): DrawingElement | null {
  const { cards, elements, links } = selectedItems(surface);
  const [element] = elements;
  return element?.type === 'image' && cards.length + elements.length + links.length === 1 ? element : null;
}

/** The selected card of a mind map, tree or timeline, when nothing else is selected. */
function selectedStructureCard(surface: BoardSurface): CanvasNode | null {
  const { cards } = selectedItems(surface);
  return surface.board.selection.value.length === 1 && cards[0]?.diagram ? cards[0] : null;
}

async function sizeOf(picture: Blob): Promise<Size> {
  const url = URL.createObjectURL(picture);
  const image = new Image();
  image.src = url;
  try {
    await image.decode();
    return { width: image.naturalWidth || 320, height: image.naturalHeight || 240 };
  } finally {
    URL.revokeObjectURL(url);
  }
}

/**
 * Puts a picture on the selected structure card, or on the board around a point. False for what can't be shown as a
 * picture.
 */
export async function placePicture(surface: BoardSurface, picture: Blob, at: Point): Promise<boolean> {
  const { board } = surface;
  const card = selectedStructureCard(surface);
  if (board.readonly.value) return false;
  const natural = await sizeOf(picture).catch(() => null);
  if (!natural) return false;
  if (card) return setCardPicture(surface, card.id, picture);

  const added = board.pictures.add(picture);
  if (!added) return false;
  const { fileId, file } = added;
  const scale = Math.min(1, LONGEST_SIDE / Math.max(natural.width, natural.height));
  const [width, height] = [
    Math.max(1, Math.round(natural.width * scale)),
    Math.max(1, Math.round(natural.height * scale)),
  ];
  let id = '';
  board.change(({ drawing }) => {
    const place = { x: Math.round(at.x - width / 2), y: Math.round(at.y - height / 2), width, height };
    const appended = appendElement(drawing, { type: 'image', fileId, ...place });
    id = appended.id;
    return { drawing: { ...appended.drawing, files: { ...appended.drawing.files, [fileId]: file } } };
  });
  board.selection.value = [id];

  await settlePicture(board, added);
  return true;
}

/** Stores a picture that has just come onto the board, or keeps it in the board when that fails. */
export async function settlePicture({ arrive }: BoardSession, { fileId, store }: AddedPicture): Promise<void> {
  const instead = await store();
  if (!instead) return;
  arrive(({ drawing }) =>
    drawing.files[fileId] ? { drawing: { ...drawing, files: { ...drawing.files, [fileId]: instead } } } : {},
  );
}

/** Gives a card of a mind map, tree or timeline a picture. */
export async function setCardPicture({ board }: BoardSurface, id: string, picture: Blob): Promise<boolean> {
  const address = await embedded(picture).catch(() => '');
  if (!address) return false;
  board.change(({ doc }) => ({ doc: setNodeImage(doc, id, address) }));
  return true;
}

export function removeCardPicture({ board }: BoardSurface, id: string): void {
  board.change(({ doc }) => ({ doc: setNodeImage(doc, id) }));
}

/** As a data address, made smaller when it has more pixels than will be seen. */
async function embedded(picture: Blob): Promise<string> {
  const { width, height } = await sizeOf(picture);
  const scale = CARD_PICTURE_PIXELS / Math.max(width, height);
  if (scale >= 1) return dataUrlOf(picture);
  const bitmap = await createImageBitmap(picture, {
    resizeWidth: Math.max(1, Math.round(width * scale)),
    resizeHeight: Math.max(1, Math.round(height * scale)),
    resizeQuality: 'high',
  });
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0);
  bitmap.close();
  return dataUrlOf(await canvas.convertToBlob({ type: 'image/webp', quality: 0.9 }));
}

export function resetCrop({ board }: BoardSurface, id: string): void {
  if (!board.drawing.value.elements.some((element) => element.id === id && element.crop)) return;
  board.change(({ drawing }) => ({ drawing: changeElements(drawing, [id], uncropImage) }));
}
