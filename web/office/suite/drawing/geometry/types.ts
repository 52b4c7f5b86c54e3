/** How a sub-path is filled: as the shape is, not at all, or in a lighter or darker shade of its fill. */
export type PathFill = 'norm' | 'none' | 'lighten' | 'lightenLess' | 'darken' | 'darkenLess';

/** One figure of a shape, ready to paint. */
export interface SubPath {
  /** SVG path data in the shape's own coordinates. */
  d: string;
  fill: PathFill;
  stroke: boolean;
  /** An outline that does not close. */
  open?: boolean;
  rule?: 'evenodd';
}

/** Adjustments by name, in 1/100,000 of a length or 1/60,000 of a degree. */
export type Adjustments = Readonly<Record<string, number>>;

/** A yellow point that changes a shape's form. */
export interface HandleSpec {
  pos: (w: number, h: number, adjustments: Adjustments) => [x: number, y: number];
  /** The adjustments that bring the handle to a point; only those that it drives. */
  set: (x: number, y: number, w: number, h: number, adjustments?: Adjustments) => Record<string, number>;
}

/** Where a connector can end, and the direction in degrees in which it leaves. */
export interface ConnectionSite {
  x: number;
  y: number;
  angle: number;
}

export type TextRect = [left: number, top: number, right: number, bottom: number];

export interface PresetRecord {
  name: string;
  /** English. */
  label: string;
  fn: (w: number, h: number, adjustments: Adjustments) => SubPath[];
  adj?: Adjustments;
  handles?: HandleSpec[];
  text?: (w: number, h: number, adjustments: Adjustments) => TextRect;
  sites?: (w: number, h: number, adjustments: Adjustments) => ConnectionSite[];
  isLine?: boolean;
}

export type PathCommand =
  | ['M', x: number, y: number]
  | ['L', x: number, y: number]
  | ['C', x1: number, y1: number, x2: number, y2: number, x: number, y: number]
  | ['Q', x1: number, y1: number, x: number, y: number]
  /** Radii, then the start and the sweep in degrees, as directions from the centre. */
  | ['A', wR: number, hR: number, stAng: number, swAng: number]
  | ['Z'];

export interface CustomPath {
  /** The path's own extent; 0 stands for the shape's. */
  w: number;
  h: number;
  cmds: PathCommand[];
  fill?: PathFill;
  stroke?: boolean;
}

/** A shape that a document draws itself. */
export interface CustomGeometry {
  paths: CustomPath[];
  text?: TextRect;
  sites?: ConnectionSite[];
  /** The size of the shape for which the text's place and the sites hold; they stretch with it. */
  size?: { w: number; h: number };
}

/** What the geometry reads of a shape. Lengths are in whatever unit the caller uses. */
export interface ShapeDescriptor {
  geom: string;
  adj?: Adjustments;
  /** With the geometry "custom". */
  path?: CustomGeometry;
  x?: number;
  y?: number;
  w: number;
  h: number;
  flipH?: boolean;
  flipV?: boolean;
  /** The text's place, whatever the preset says. */
  txRect?: TextRect;
}
