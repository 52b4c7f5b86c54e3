/*
 * Holds, as plain data, the drawings of flat objects with two faces: markup for front and back, a
 * size, a thickness and a rim colour. The markup is put together once, when the module loads, and
 * its changeable parts carry `data-k` names. An `update` gets those parts with the pose's state
 * and rewrites their attributes, so names in markup and update must match. Nothing is remembered
 * between calls: a value left out falls back to 0, which empties a stroke or dims the screen.
 */
import { setAttr } from '../drawing/attributes.ts';
import { outlineColour } from '../figure/palette.ts';
import { handwritingPoints, notepadBaselines, paintedStroke, polylinePath } from '../figure/strokes.ts';
import { clamp, lerpPoint, type Point } from '../timing.ts';
import { bindingRings, lineAttrs, PALETTE_SHAPE, pageLines, paletteArt, pawPrint, strokeAttrs } from './art.ts';
import type { Parts } from './prop.ts';

/** What a pose says of a thing before the figure. With neither `pos` nor `anchor` both paws carry it. */
export interface HeldItemState {
  /** Scale; nothing shows below .02. */
  s?: number;
  /** Floats there. */
  pos?: Point;
  t?: number;
  /** Degrees turned from the viewer, and raised. */
  yaw?: number;
  tilt?: number;
  /** Turned to the dog instead. */
  facing?: 'dog';
  anchor?: 'L' | 'R';
  at?: Point;
  lift?: number;
  /** Glows. */
  float?: boolean;
  /**
   * How far each notepad line is written, by row; a missing entry counts as 0.
   */
  lines?: readonly number[];
  /**
   * How far each clipboard tick is drawn, by row, clamped to 0..1.
   */
  c?: readonly number[];
  flip?: number;
  /**
   * How far each of the canvas's three strokes is painted, clamped to 0..1.
   */
  k?: readonly number[];
  glow?: number;
}

export interface HeldItemSpec {
  w: number;
  h: number;
  /** How thick it is; 0 for a single leaf. */
  t: number;
  /** The colour of its rim. */
  edge?: string;
  /** Both faces, drawn about the middle. */
  front: string;
  back: string;
  /** Its outline, when it isn't the whole rectangle. */
  shape?: string;
  update?: (parts: Parts, state: HeldItemState, frontFacing: boolean) => void;
}

/**
 * Centred on the origin, as the faces must be: a 30 by 38 sheet starts at -15, -19.
 */
function sheet(w: number, h: number, fill: string, radius = 1.2): string {
  return `<rect x="${-w / 2}" y="${-h / 2}" width="${w}" height="${h}" rx="${radius}" fill="${fill}" ${strokeAttrs()}/>`;
}

/**
 * Empty paths named by prefix and index (`l0`, `l1`, `l2`); they show nothing until an update
 * fills in `d`.
 */
const strokes = (keys: string, colours: readonly string[], width: number) =>
  colours.map((colour, i) => `<path data-k="${keys}${i}" d="" ${lineAttrs(colour, width)}/>`).join('');

/**
 * Shared by the boxes, the page lines and the ticks, so that they stay level with each other.
 */
const ROWS = [-8, 2, 12];

/**
 * The first 40% of the progress draws the short stroke down from A to B, the rest the long one up
 * to C. At 0.7 the second stroke is (0.7 - 0.4) / 0.6 = half drawn.
 */
function tick(y: number, progress: number): string {
  const [A, B, C]: Point[] = [
    [-9.8, y - 1],
    [-7.8, y + 1.4],
    [-4.2, y - 4.6],
  ] as const;
  // An empty path also removes a tick that an earlier frame drew. The checks on the points are
  // there for the type checker.
  if (progress <= 0 || !A || !B || !C) return '';
  if (progress < 0.4) return polylinePath([A, lerpPoint(A, B, progress / 0.4)]);
  return polylinePath([A, B, lerpPoint(B, C, (progress - 0.4) / 0.6)]);
}

const page = (lines: readonly number[]) => sheet(22, 30, '#fffdf6') + pageLines(-8, 8, lines);
const cover = (more = '') => sheet(22, 30, '#b5333d') + more;
/**
 * Three rows of seven keys. The last one starts at -18.2 + 6 * 5.3 = 13.6 and ends at 17.8, within
 * the dark panel that reaches to 20.
 */
const KEYS = [-9.5, -5, -0.5].flatMap((y) =>
  Array.from({ length: 7 }, (_, i) => `<rect x="${-18.2 + i * 5.3}" y="${y}" width="4.2" height="3.3" rx=".7"/>`),
);

/** Flat things that have two faces and a rim, and turn in space. */
export const heldItems: Readonly<Record<string, HeldItemSpec>> = {
  notepad: {
    w: 30,
    h: 38,
    t: 1.6,
    edge: '#e8ddc6',
    front: `${sheet(30, 38, '#fffdf6')}${pageLines(-14, 14, [-5, 1, 7, 13])}<path d="M-11 -18V18" ${lineAttrs('#e98a8a', 0.8)}/>${bindingRings([-11, -5.5, 0, 5.5, 11], -19)}${strokes('l', ['#2c4f8f', '#2c4f8f', '#2c4f8f'], 1.5)}`,
    back: sheet(30, 38, '#c9a777'),
    update: (parts, { lines = [] }) => {
      for (const [i, base] of notepadBaselines.entries())
        setAttr(parts[`l${i}`], 'd', polylinePath(handwritingPoints(-9, 11, base, lines[i] ?? 0, 1.7 * i)));
    },
  },
  clipboard: {
    w: 34,
    h: 44,
    t: 2.4,
    edge: '#8d6033',
    front: `${sheet(34, 44, '#bd8a52', 2.5)}<rect x="-14" y="-16" width="28" height="35" fill="#fffdf6" stroke="#d8cbb5" stroke-width="1"/><path d="M-8 -18V-20.5Q-8 -22 -5 -22H-3Q-2.5 -25 0 -25T3 -22H5Q8 -22 8 -20.5V-18Z" fill="#c3cad3" ${strokeAttrs(1.5)}/>${ROWS.map((y) => `<rect x="-11" y="${y - 3}" width="5.6" height="5.6" rx=".8" fill="#fff" ${strokeAttrs(1.1)}/>`).join('')}${pageLines(-2, 10, ROWS)}${strokes('c', ['#2f9a5c', '#2f9a5c', '#2f9a5c'], 2.3)}`,
    back: sheet(34, 44, '#a5743f', 2.5),
    // The clamp keeps a tick from running on past its end point when a pose overshoots 1.
    update: (parts, { c = [] }) => {
      for (const [i, y] of ROWS.entries()) setAttr(parts[`c${i}`], 'd', tick(y, clamp(c[i] ?? 0)));
    },
  },
  bookL: { w: 22, h: 30, t: 2.2, edge: '#b5333d', front: page([-10, -6, -2, 2, 6]), back: cover() },
  bookR: {
    w: 22,
    h: 30,
    t: 2.2,
    edge: '#b5333d',
    front: page([-10, -6, -2, 2, 6, 10]),
    back: cover(`<path d="M-6 -9.5H6M-4 -6H4" ${lineAttrs('#f4c63c', 1.5)}/>${pawPrint(0, 4, 0.55, '#f4c63c')}`),
  },
  bookP: { w: 22, h: 30, t: 0, front: page([-10, -6, -2, 2, 6]), back: page([-10, -6, -2, 2, 6, 10]) },
  laptopBase: {
    w: 46,
    h: 30,
    t: 2.6,
    edge: '#9aa4b0',
    front: `${sheet(46, 30, '#c3cad3', 2)}<rect x="-20" y="-11.5" width="40" height="15.5" rx="1.5" fill="#4a5462"/><g fill="#e8edf3">${KEYS.join('')}</g><rect x="-6" y="6" width="12" height="6.5" rx="1.2" fill="#aab3bd"/>`,
    back: sheet(46, 30, '#9aa4b0', 2),
  },
  laptopLid: {
    w: 46,
    h: 30,
    t: 1.6,
    edge: '#3c4654',
    front: `${sheet(46, 30, '#3c4654', 2)}<g data-k="scr"><rect x="-20" y="-12" width="40" height="24" rx="1" fill="#bfe9d2"/><path d="M-16 -7H-3M-12 -2.5H6M-12 2H2M-16 6.5H-8" ${lineAttrs('#2f8f5b', 1.7)}/></g>`,
    back: sheet(46, 30, '#c3cad3', 2) + pawPrint(0, 0, 0.6, '#7d8896'),
    // The screen keeps an opacity of 0.35 without any glow, so its text stays faintly readable; a
    // glow of 0.5 gives 0.675.
    update: (parts, { glow = 0 }) => setAttr(parts.scr, 'opacity', 0.35 + 0.65 * clamp(glow)),
  },
  canvas: {
    w: 34,
    h: 30,
    t: 2.2,
    edge: '#d8cbb5',
    front: sheet(34, 30, '#fff') + strokes('a', ['#3fa66b', '#8a5a36', '#f0a72e'], 2.6),
    back: `${sheet(34, 30, '#e8ddc6')}<rect x="-12.5" y="-10.5" width="25" height="21" fill="#f8f1e5" stroke="${outlineColour}" stroke-width="1"/><path d="M0 -14V14" ${lineAttrs('#c9a777', 2.6)}/>`,
    update: (parts, { k = [] }) => {
      for (const i of [0, 1, 2]) setAttr(parts[`a${i}`], 'd', paintedStroke(i, clamp(k[i] ?? 0)));
    },
  },
  palette: {
    w: 42,
    h: 34,
    t: 1.4,
    edge: '#a5743f',
    shape: PALETTE_SHAPE,
    front: paletteArt,
    back: `<path d="${PALETTE_SHAPE}" fill="#bd8a52" ${strokeAttrs(1.6)}/>`,
  },
};
