import type { Point } from '../../../../src/common/board/model/records.ts';

export type ToolName =
  | 'select'
  | 'hand'
  | 'pen'
  | 'highlight'
  | 'eraser'
  | 'link'
  | 'memo'
  | 'rect'
  | 'ellipse'
  | 'line'
  | 'region'
  | 'section';

/** A place, in board units and in pixels from the top left corner of the stage. */
export interface StagePoint extends Point {
  lx: number;
  ly: number;
}

/** A press, move or release of the mouse, a pen or a finger. */
export interface BoardPointer extends StagePoint {
  /** In window pixels. */
  cx: number;
  cy: number;
  shift: boolean;
  /** Shift, Ctrl or Command: what is pressed joins what is selected. */
  additive: boolean;
  /** Where it went since the last move. A fast pen makes several points between two frames. */
  trail(): Point[];
}

/**
 * What goes on from a press to its release. Each kind is a function that starts it and gives these. One goes on at a
 * time.
 */
export interface Gesture {
  /** The class of the stage while it lasts. */
  cursor?: string;
  move?(point: BoardPointer): void;
  release?(point: BoardPointer): void;
  /** Escape, a second finger or a lost pointer: everything is put back. */
  cancel?(): void;
}

/** Movement in window pixels that makes a press a drag. */
export const DRAG_SLOP = 4;

export const hasLeft = (start: { cx: number; cy: number }, { cx, cy }: { cx: number; cy: number }): boolean =>
  Math.hypot(cx - start.cx, cy - start.cy) >= DRAG_SLOP;
