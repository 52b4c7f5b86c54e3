/** Colours are 0x00BBGGRR. */
export const colorRefToCss = (color: number): string =>
  `rgb(${color & 255},${(color >> 8) & 255},${(color >> 16) & 255})`;

export interface Pen {
  kind: 'pen';
  /** The low four bits are the dashes (5 draws nothing), the next ones but four the end and the join. */
  style: number;
  /** Logical units; 0 draws one pixel wide. */
  w: number;
  color: number;
}

export interface Brush {
  kind: 'brush';
  /** 0 solid, 1 none, 2 hatched, 3, 5 and 6 a pattern. */
  style: number;
  color: number;
  hatch?: number;
  pat?: CanvasPattern | null;
}

export interface Font {
  kind: 'font';
  /** Negative is the height of the characters, positive that of the line. */
  h: number;
  w: number;
  i: boolean;
  charset: number;
  face: string;
  /** Tenths of a degree, counter-clockwise. */
  esc: number;
}

export type Rgb = readonly [red: number, green: number, blue: number];

export type GdiObject = Pen | Brush | Font | { kind: 'palette'; pal: Rgb[] } | { kind: 'region' };

export const pen = (style: number, w: number, color: number): Pen => ({ kind: 'pen', style, w, color });
export const brush = (style: number, color: number, hatch = 0, pat: CanvasPattern | null = null): Brush => ({
  kind: 'brush',
  style,
  color,
  hatch,
  pat,
});

export type Matrix = readonly [m11: number, m12: number, m21: number, m22: number, dx: number, dy: number];
export type Pair = readonly [x: number, y: number];
/** In canvas pixels. */
export type Box = readonly [x0: number, y0: number, x1: number, y1: number];

/** What is selected and set while a picture is played. It is saved and restored as a whole. */
export interface PlayerState {
  pen: Pen;
  brush: Brush;
  font: Font;
  text: number;
  bk: number;
  /** 1 transparent, 2 opaque. */
  bkMode: number;
  align: number;
  /** 1 alternate, 2 winding. */
  fill: number;
  x: number;
  y: number;
  windowOrigin: Pair;
  windowExtent: Pair | null;
  viewportOrigin: Pair;
  viewportExtent: Pair | null;
  mapMode: number;
  xf: Matrix;
  clip: Box | null;
  palette?: readonly Rgb[];
}

export const freshState = (): PlayerState => ({
  pen: pen(0, 1, 0),
  brush: brush(0, 0xffffff),
  font: { kind: 'font', h: -12, w: 400, i: false, face: 'Arial', esc: 0, charset: 0 },
  text: 0,
  bk: 0xffffff,
  bkMode: 2,
  align: 0,
  fill: 1,
  x: 0,
  y: 0,
  windowOrigin: [0, 0],
  windowExtent: null,
  viewportOrigin: [0, 0],
  viewportExtent: null,
  mapMode: 1,
  xf: [1, 0, 0, 1, 0, 0],
  clip: null,
});
