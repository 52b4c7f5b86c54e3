import type { Box, Point } from '../model/records.ts';

export interface Frame extends Point {
  w: number;
  h: number;
}

export interface Turn extends Point {
  angle: number;
  flipX?: boolean;
  flipY?: boolean;
}

export type SceneItem =
  | ({ kind: 'rect'; fill: string; stroke?: string; width?: number; radius?: number } & Frame)
  /** An SVG path, relative to the point. */
  | ({ kind: 'path'; d: string; fill?: string; stroke?: string; width?: number; dash?: string } & Point)
  /** The point is at half the height of the first line, and `line` is the way from one line to the next. */
  | ({ kind: 'text'; text: string; size: number; line: number; weight: number; color: string } & Point & {
        centered?: boolean;
      })
  /** `box` is where the whole picture lies inside the frame; without it the picture keeps its proportions. */
  | ({ kind: 'image'; href: string; box?: Box; fit?: 'cover' | 'contain'; radius?: number } & Frame)
  /** Items that are turned about a point, cut off at a frame, or translucent. */
  | { kind: 'part'; turn?: Turn; clip?: Frame; opacity?: number; items: SceneItem[] };

/** A board flattened to simple things to draw, the later over the earlier, as it looks in the light theme. */
export interface Scene {
  items: SceneItem[];
  bounds: Box;
}
