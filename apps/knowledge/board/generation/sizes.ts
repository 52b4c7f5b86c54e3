import { hasOutput } from './outputs.ts';
import type { CanvasNode, GenMode, Size } from '../../../../src/common/board/model/records.ts';

export const GEN_SIZE: Readonly<Record<GenMode, Size>> = {
  text: { width: 300, height: 220 },
  image: { width: 300, height: 248 },
  video: { width: 300, height: 248 },
  music: { width: 300, height: 156 },
  speech: { width: 300, height: 156 },
  ask: { width: 320, height: 360 },
};

const isNear = (card: Size, { width, height }: Size, by: number) =>
  Math.abs(card.width - width) < by && Math.abs(card.height - height) < by;

/** Nobody has given the card a size of its own. */
const hasPresetSize = (card: Size) => Object.values(GEN_SIZE).some((size) => isNear(card, size, 10));

/** The size of an empty card for another kind of output. One that the user has resized keeps its size. */
export function sizeForMode(card: CanvasNode, mode: GenMode): Size {
  const { width, height, gen } = card;
  const isFilled = hasOutput(card) || Boolean(gen?.text ?? gen?.job);
  return isFilled || !hasPresetSize(card) || isNear(card, GEN_SIZE[mode], 2) ? { width, height } : GEN_SIZE[mode];
}

/** The size of a card that shows a picture: it takes the picture's shape, and its width stays. */
export function sizeForPicture({ width, height }: Size, picture: Size | null): Size {
  if (!picture || !hasPresetSize({ width, height })) return { width, height };
  return { width, height: Math.round(Math.min(Math.max((width * picture.height) / picture.width, 120), 600)) };
}

/** What hangs below a selected card whose result has the card to itself, with its distance. */
export function formHeight(card: CanvasNode): number {
  const { gen } = card;
  return gen && gen.mode !== 'ask' && !gen.plain && hasOutput(card) ? 94 : 0;
}
