import type { TextBody } from '../model.ts';
import { setFit } from '../paint/text.ts';

/** The sizes that a text shrinks through, each with how much closer its lines get. */
const STEPS: readonly (readonly [scale: number, spacing: number])[] = [
  [1, 0],
  [0.925, 0.1],
  [0.85, 0.2],
  [0.775, 0.2],
  [0.7, 0.2],
  [0.625, 0.2],
  [0.55, 0.2],
  [0.475, 0.2],
  [0.4, 0.2],
  [0.325, 0.2],
  [0.25, 0.2],
];

const POINTS_PER_PIXEL = 0.75;

/** The height of a text, and of the room that its shape has for it, in points. */
function heights(words: HTMLElement): { text: number; room: number } {
  const box = words.parentElement;
  const style = box && getComputedStyle(box);
  const room =
    box && style ? box.clientHeight - Number.parseFloat(style.paddingTop) - Number.parseFloat(style.paddingBottom) : 0;
  return { text: words.offsetHeight * POINTS_PER_PIXEL, room: room * POINTS_PER_PIXEL };
}

/** Shrinks a text until it fits its shape, or as far as texts shrink. */
export function shrink(words: HTMLElement): Extract<TextBody['fit'], { t: 'text' }> {
  for (const [scale, spacing] of STEPS) {
    setFit(words, { scale, spacing });
    const { text, room } = heights(words);
    if (text <= room + 0.5) return { t: 'text', scale, spacing };
  }
  const [scale, spacing] = STEPS.at(-1) ?? [1, 0];
  return { t: 'text', scale, spacing };
}

/** How much higher a shape has to be for its text. */
export function missingHeight(words: HTMLElement): number {
  const { text, room } = heights(words);
  return text - room;
}
