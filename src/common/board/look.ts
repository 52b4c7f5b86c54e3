// How a board looks, in board units: what the screen and exported pictures share.
import { type CanvasNode, DEFAULT_INK, type DrawingElement } from './model/records.ts';

/** A text: font size, line height as a factor of it, weight, and the space around it (top and bottom, left and right). */
export interface TextLook {
  size: number;
  line: number;
  weight: number;
  pad: readonly [number, number];
}

export const CARD_RADIUS = 14;
export const MEMO_TEXT: TextLook = { size: 15, line: 1.5, weight: 400, pad: [12, 12] };
export const AUTHOR_TEXT: TextLook = { size: 11, line: 1.3, weight: 400, pad: [8, 12] };
/** What is left for the text under the picture of a memo. */
export const MEMO_CAPTION_HEIGHT = 46;
export const CARD_TITLE: TextLook = { size: 13, line: 1.4, weight: 600, pad: [12, 12] };
export const CARD_NOTE: TextLook = { size: 12, line: 1.5, weight: 400, pad: [12, 12] };
/** What a generation card has been asked, and its answer. */
export const GEN_TEXT: TextLook = { size: 13, line: 1.5, weight: 400, pad: [12, 13] };
export const CAPTION_TEXT: TextLook = { size: 13, line: 1.3, weight: 400, pad: [4, 8] };
/** A caption lies this far within the lower edge of its card. */
export const CAPTION_INSET = 8;

export const GROUP_RADIUS = 8;
export const GROUP_TITLE_HEIGHT = 28;
export const GROUP_TITLE: TextLook = { size: 12, line: 1.3, weight: 600, pad: [4, 8] };

/** Its size is that of a shape without one of its own. */
export const SHAPE_TEXT: TextLook = { size: 14, line: 1.35, weight: 500, pad: [6, 6] };

export const CONNECTOR_WIDTH = 1.5;
export const CONNECTOR_COLOR = '#868e96';
export const CONNECTOR_LABEL: TextLook = { size: 11, line: 1.3, weight: 400, pad: [2, 8] };

/** How much of a preset's colour is in the paper of a memo, and of a section. */
export const MEMO_TINT = 0.16;
export const GROUP_TINT = 0.05;

/** The colour of each preset. */
export const NOTE_TINT: Readonly<Record<string, string>> = {
  1: '#e03131',
  2: '#f08c00',
  3: '#f59f00',
  4: '#2f9e44',
  5: '#1971c2',
  6: '#9c36b5',
};

/** The colour of a shape's text as CSS for the screen: a fill is as light on a dark board, and so its text stays dark. */
export function screenTextInk({ backgroundColor, fontColor = DEFAULT_INK }: DrawingElement): string {
  return backgroundColor === 'transparent' ? screenInk(fontColor) : fontColor;
}

/** Stickers, icons and emoji are as large as their card, which has no paper. 0 for any other memo. */
export const signSize = ({ material, width, height }: CanvasNode): number =>
  material && material !== 'wire' ? Math.min(width, height) * 0.7 : 0;

/** A stored colour as CSS for the screen, where what was drawn in the default ink turns light on a dark board. */
export const screenInk = (color: string): string => (color === DEFAULT_INK ? 'var(--fg)' : color);
