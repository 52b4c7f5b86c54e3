import { clamp } from '../../../src/common/clamp.ts';
import { numberOr, positiveOr } from '../../../src/common/numbers.ts';

export interface SidePaneRules {
  min: number;
  /** The room that the main area keeps. */
  mainMin: number;
  /** The smallest width in a window too tight for `min` and `mainMin`. */
  floor: number;
  /** The room that the chat pane keeps while it covers the main area. */
  chatMin: number;
  default: number;
  gutter: number;
  storeKey: string;
}

/** A window's measurements, in the app's content pixels unless they are edges in the page. */
export interface SideGeometry {
  /** The app's width, the side pane included. */
  appWidth?: number;
  appLeft?: number | null;
  /** The right edge of the window's main row, when it has one. */
  rowRight?: number | null;
  /** The chat pane covers the main area. */
  mainHidden?: boolean;
  /** The width that the title-bar buttons above the pane need. */
  titleMin?: number;
  zoom?: number;
}

export interface DragRange {
  min: number;
  max: number;
}

export const DEFAULT_RULES: SidePaneRules = {
  min: 200,
  mainMin: 360,
  floor: 140,
  chatMin: 240,
  default: 280,
  gutter: 5,
  storeKey: 'sideWidth',
};

const SEPARATOR_RESERVE = 5;
const TIGHT_SHARE = 0.45;

/** An app's declaration, with the default in place of whatever is missing or makes no sense. */
export function sidePaneRules(declared: Partial<SidePaneRules>): SidePaneRules {
  const width = (key: Exclude<keyof SidePaneRules, 'storeKey'>) => positiveOr(declared[key], DEFAULT_RULES[key]);
  return {
    min: width('min'),
    mainMin: width('mainMin'),
    floor: width('floor'),
    chatMin: width('chatMin'),
    default: width('default'),
    gutter: Math.max(0, numberOr(declared.gutter, DEFAULT_RULES.gutter)),
    storeKey: declared.storeKey || DEFAULT_RULES.storeKey,
  };
}

/** How much of its preferred width the pane gets in an app this wide; all of it when the width is 0. */
export function shownSideWidth(
  preferred: number,
  appWidth: number | undefined,
  { min = DEFAULT_RULES.min, mainMin = DEFAULT_RULES.mainMin, floor = DEFAULT_RULES.floor } = {},
): number {
  const wanted = numberOr(preferred, 0);
  if (!appWidth) return wanted;
  const room = appWidth - SEPARATOR_RESERVE;
  if (room >= min + mainMin) return Math.min(wanted, room - mainMin);
  return clamp(wanted, floor, Math.floor(room * TIGHT_SHARE));
}

export function sideDragMax({
  appWidth = 0,
  appLeft,
  rowRight,
  mainHidden,
  mainMin = DEFAULT_RULES.mainMin,
  chatMin = DEFAULT_RULES.chatMin,
}: SideGeometry & Partial<SidePaneRules>): number {
  if (!mainHidden) return appWidth - mainMin;
  return typeof rowRight === 'number' && typeof appLeft === 'number' ? rowRight - appLeft - chatMin : Infinity;
}

export function sideDragRange({
  min = DEFAULT_RULES.min,
  titleButtonsMin = 0,
  zoom,
  ...geometry
}: SideGeometry & Partial<SidePaneRules> & { titleButtonsMin?: number }): DragRange {
  const lowest = Math.max(min, titleButtonsMin / positiveOr(zoom, 1));
  return { min: lowest, max: Math.max(lowest, sideDragMax(geometry)) };
}
