import type { TextKey } from '../../texts/dictionary.ts';

/** Of the six colours, in their order. */
export const COLOR_NAMES = [
  'canvasColorRed',
  'canvasColorOrange',
  'canvasColorYellow',
  'canvasColorGreen',
  'canvasColorBlue',
  'canvasColorPurple',
] as const satisfies readonly TextKey[];

/** What shapes are filled with: a pale tint of each of the six colours, so that a text stays readable. */
export const FILL_COLORS = ['#ffd6d6', '#ffe0b8', '#fff0b3', '#cdeed4', '#cfe4fa', '#ecd6f4'] as const;
