/*
 * Resolves the theme colours of an element and the board's tints into plain colour strings that
 * canvas code can use as they are.
 */
import { CONNECTOR_COLOR, GROUP_TINT, MEMO_TINT, NOTE_TINT } from '../../../../src/common/board/look.ts';
import { DEFAULT_INK } from '../../../../src/common/board/model/records.ts';

/** The board's colours as a canvas takes them, which knows no CSS variables. */
export interface Inks {
  paper: string;
  border: string;
  accent: string;
  /** One pixel, in board units. */
  hairline: number;
  memo(color: string | undefined): string;
  section(color: string | undefined): string;
  stroke(color: string): string;
  linkOf(color: string | undefined): string;
}

/**
 * Theme and scale are read once, at the call, so a change of either needs new inks. At a scale of
 * 0.25, `hairline` is 4 board units.
 */
export function readInks(element: Element, scale: number): Inks {
  const style = getComputedStyle(element);
  const [paper = '', ink = '', accent = ''] = ['--bg-1', '--fg', '--accent'].map((name) =>
    style.getPropertyValue(name),
  );
  const tint = (color: string | undefined) => NOTE_TINT[color ?? ''] ?? paper;
  return {
    paper,
    accent,
    border: `color-mix(in srgb, ${ink} 12%, ${paper})`,
    hairline: 1 / scale,
    memo: (color) => `color-mix(in srgb, ${tint(color)} ${MEMO_TINT * 100}%, ${paper})`,
    section: (color) => `color-mix(in srgb, ${tint(color)} ${GROUP_TINT * 100}%, transparent)`,
    // A name in NOTE_TINT wins; any other text that isn't empty is taken as a colour itself.
    linkOf: (color = '') => NOTE_TINT[color] ?? (color || CONNECTOR_COLOR),
    stroke: (color) => (color === DEFAULT_INK ? ink : color),
  };
}
