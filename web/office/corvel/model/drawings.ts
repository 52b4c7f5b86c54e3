import type { DrawingObject } from '../../suite/drawing/model.ts';

/** A place within a cell; `x` and `y` are points from its corner. */
export interface AnchorPoint {
  readonly r: number;
  readonly c: number;
  readonly x: number;
  readonly y: number;
}

/** How an object on a sheet follows its cells. */
export type Anchor =
  | { readonly type: 'cells'; readonly from: AnchorPoint; readonly to: AnchorPoint; readonly keep?: 'size' | 'place' }
  | { readonly type: 'cell'; readonly from: AnchorPoint; readonly w: number; readonly h: number }
  | { readonly type: 'sheet'; readonly x: number; readonly y: number; readonly w: number; readonly h: number };

export interface AnchoredObject {
  readonly anchor: Anchor;
  /** Its own place is that on the sheet at the time of reading. */
  readonly object: DrawingObject;
}
