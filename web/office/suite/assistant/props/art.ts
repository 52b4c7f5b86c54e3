/*
 * Draws the building blocks of the props as SVG markup, and moves some of them afterwards. Parts
 * that have to change carry a `data-k` name in the markup, and the animating functions address
 * them by it, so a name must be changed in both places. Most shapes are drawn about their own
 * origin, for a transform to place them. The tool drawings take their measures from one table.
 */
import { move, setAttr } from '../drawing/attributes.ts';
import { outlineColour, scoutPalette } from '../figure/palette.ts';
import { polylinePath } from '../figure/strokes.ts';
import { fmtNum, type Point, radians } from '../timing.ts';
import type { Parts, PropState } from './prop.ts';

/** Outlines that keep their width while a thing pops up. */
export const strokeAttrs = (width = 1.8): string =>
  `stroke="${outlineColour}" stroke-width="${width}" stroke-linejoin="round" stroke-linecap="round" vector-effect="non-scaling-stroke"`;

/** Lines without an outline, in one colour. */
export const lineAttrs = (colour: string, width: number): string =>
  `fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"`;

export const pawPrint = (x: number, y: number, scale: number, colour: string): string =>
  `<g transform="translate(${x} ${y}) scale(${scale})" fill="${colour}"><path d="M-6 4C-6 -1 -3 -3 0 -3C3 -3 6 -1 6 4C6 8 2.5 7 0 7C-2.5 7 -6 8 -6 4Z"/><ellipse cx="-7.5" cy="-3" rx="2.3" ry="3.2" transform="rotate(-24 -7.5 -3)"/><ellipse cx="-2.8" cy="-7" rx="2.3" ry="3.4"/><ellipse cx="2.8" cy="-7" rx="2.3" ry="3.4"/><ellipse cx="7.5" cy="-3" rx="2.3" ry="3.2" transform="rotate(24 7.5 -3)"/></g>`;

/** The outline, the rope and its twist. With a key, they are the parts `key`0 to `key`2. */
export function ropeStroke(path: string, key?: string): string {
  // Painted in this order, each strand covers the middle of the one before. The light rope of 5.2
  // leaves (8.4 - 5.2) / 2 = 1.6 units of outline on either side, and the dashes on top make the
  // twist.
  const strands = [
    lineAttrs(outlineColour, 8.4),
    lineAttrs('#f3e4c4', 5.2),
    `${lineAttrs('#cf4a44', 3.6)} stroke-dasharray="1.6 5.4"`,
  ];
  return strands
    .map((attributes, i) => `<path${key ? ` data-k="${key}${i}"` : ''} d="${path}" ${attributes}/>`)
    .join('');
}

/**
 * The circle is drawn after the loose ends and hides where they start.
 */
export const ropeKnot = (x: number, y: number): string =>
  `<g transform="translate(${x} ${y})"><path d="M2 -2.5L9 -5M3 0L10.5 .5M2 2.5L9 6" ${lineAttrs('#e3cfa4', 2.6)}/><circle r="5.2" fill="#f3e4c4" ${strokeAttrs(1.6)}/><path d="M-3.5 -2.5Q1 0 3 4M3.5 -2.5Q-1 0 -3.5 3.5" ${lineAttrs('#cf4a44', 1.5)}/></g>`;

/** A flattened spiral that rises as it widens, from its outer end inwards. */
export const ropeCoil: readonly Point[] = Array.from({ length: 65 }, (_, i): Point => {
  // 65 points make 64 steps and 2.6 turns. The last angle is about 16.3, which gives a radius of
  // about 21.3 and a rise of about 12.3 units. Unequal factors for x and y flatten the turns, and
  // the reversal puts that wide, high end first.
  const angle = (i / 64) * 2 * Math.PI * 2.6;
  const radius = 2.5 + 1.15 * angle;
  return [Math.cos(angle) * radius * 1.35, Math.sin(angle) * radius * 0.45 - 0.75 * angle];
}).reverse();

export const ballArt = `<circle r="7.5" fill="#d4e157" ${strokeAttrs(1.6)}/><path d="M-6 -4.3Q-1 0 -6 4.3M6 -4.3Q1 0 6 4.3" ${lineAttrs('#fffef0', 1.6)}/>`;
/**
 * The key sits on a group around the plain ball, so `ballArt` can also be used without a name.
 */
export const tennisBall = (index: number): string => `<g data-k="b${index}">${ballArt}</g>`;

const STAR = 'M0 -5L1.3 -1.3L5 0L1.3 1.3L0 5L-1.3 1.3L-5 0L-1.3 -1.3Z';
export const sparkle = (key: string, colour = '#f7c93f'): string =>
  `<path data-k="${key}" d="${STAR}" fill="${colour}"/>`;

/** The glow behind things that float. */
export const auraArt = (rx: number, ry: number): string =>
  `<ellipse data-k="halo" rx="${rx}" ry="${ry}" fill="#8fd0ff" opacity=".34"/><ellipse data-k="inner" rx="${fmtNum(rx * 0.7)}" ry="${fmtNum(ry * 0.7)}" fill="#e3f4ff" opacity=".5"/>${[0, 1, 2].map((i) => sparkle(`sp${i}`)).join('')}`;

export function animateAura(parts: Parts, t: number, rx: number, ry: number, [cx, cy]: Point = [0, 0]): void {
  setAttr(parts.halo, 'opacity', 0.34 + 0.12 * Math.sin(3 * t));
  for (const i of [0, 1, 2]) {
    // 2.094 is about a third of a full turn in radians, which spaces the three sparkles evenly on
    // their ellipse, 5 % outside the glow.
    const angle = 1.4 * t + 2.094 * i;
    // Between 0.6 and 1.05, so a sparkle never shrinks to nothing. Adding `i` keeps the three from
    // twinkling together.
    const scale = 0.6 + 0.45 * Math.abs(Math.sin(2.6 * t + i));
    const place = move(cx + Math.cos(angle) * rx * 1.05, cy + Math.sin(angle) * ry * 1.05);
    setAttr(parts[`sp${i}`], 'transform', `${place} scale(${fmtNum(scale)})`);
  }
}

/**
 * The paths are empty and draw nothing until `rayLines` has given them their ends.
 */
export const rayArt = (colour: string): string =>
  [0, 1, 2].map((i) => `<path data-k="l${i}" d="" ${lineAttrs(colour, 2.6)}/>`).join('');

/** Three short lines that run outwards again and again, as from a call. */
export function rayLines(parts: Parts, { d, t = 0 }: PropState, defaultDir: number): void {
  // Starts anew 2.2 times a second. In each run the inner ends go from 14 to 20 units out and the
  // opacity falls from 1 to 0.3, so the lines are faint when they leap back.
  const progress = (2.2 * t) % 1;
  for (const i of [0, 1, 2]) {
    // The middle line points along `d` and its neighbours 24 degrees to either side. `??` lets a
    // direction of 0 count as given.
    const angle = radians((d ?? defaultDir) + (i - 1) * 24);
    const from = 14 + 6 * progress;
    const to = from + (i === 1 ? 8 : 6);
    const ends: Point[] = [from, to].map((radius) => [Math.cos(angle) * radius, Math.sin(angle) * radius]);
    setAttr(parts[`l${i}`], 'd', polylinePath(ends));
    setAttr(parts[`l${i}`], 'opacity', 1 - 0.7 * progress);
  }
}

/**
 * The arc takes the long way round over the top and stays open at the bottom, like a ring that
 * goes through the paper.
 */
export const bindingRings = (xs: readonly number[], y: number): string =>
  xs
    .map((x) => `<path d="M${x - 1} ${y + 2}A1.6 3 0 1 1 ${x + 1.2} ${y + 1.6}" fill="none" ${strokeAttrs(1.4)}/>`)
    .join('');

/**
 * All the lines share one path, each y adding a move and a horizontal stroke.
 */
export const pageLines = (x1: number, x2: number, ys: readonly number[]): string =>
  `<path d="${ys.map((y) => `M${x1} ${y}H${x2}`).join('')}" fill="none" stroke="#b9b4ab" stroke-width="1.2" vector-effect="non-scaling-stroke"/>`;

/**
 * Measures in drawing units. `len` is the pencil's body alone, but for the brush it counts from
 * the neck and so includes the metal band.
 */
interface ToolSpec {
  len: number;
  w: number;
  cone: number;
  body: string;
  end: string;
  tipC: string;
}

export const toolSpecs = {
  pencil: { len: 17, w: 4.6, cone: 4.2, body: '#f2c230', end: '#e88a9a', tipC: '#f0d9b5' },
  brush: { len: 20, w: 3.4, cone: 5.5, body: '#b9773e', end: '#c3cad3', tipC: '#3fa66b' },
} as const satisfies Record<string, ToolSpec>;

const box = (x: number, y: number, w: number, h: number, fill: string, more = '') =>
  `<rect x="${fmtNum(x)}" y="${fmtNum(y)}" width="${fmtNum(w)}" height="${fmtNum(h)}" fill="${fill}" ${more}/>`;

/** Standing on its point, 15 units below the middle. */
export function pencilArt(): string {
  const { len, w, cone, body, end, tipC } = toolSpecs.pencil;
  // The neck is where the wood starts to taper: 15 - 4.2 = 10.8, which puts the body's top at -6.2
  // and the rubber's at -9.2.
  const [half, neck] = [w / 2, 15 - cone];
  const top = neck - len;
  return [
    box(-half, top - 3, w, 4, end, `rx="1.5" ${strokeAttrs(1.4)}`),
    box(-half, top, w, len, body, strokeAttrs(1.4)),
    `<path d="M-.6 ${fmtNum(top + 1)}V${fmtNum(neck)}" stroke="#fff" stroke-width=".9" opacity=".55"/>`,
    `<path d="M${-half} ${fmtNum(neck)}L0 15L${half} ${fmtNum(neck)}Z" fill="${tipC}" ${strokeAttrs(1.4)}/>`,
    `<path d="M-.9 13.4L0 15L.9 13.4Z" fill="${outlineColour}"/>`,
  ].join('');
}

/** The painting end up, 20 units above the grip. Its colour is the part `tip`. */
export function brushArt(): string {
  const { len, w, cone, body, end, tipC } = toolSpecs.brush;
  const half = w / 2;
  // -20 + 5.5 = -14.5, where the bristles end and the band begins. `painting` in the work poses
  // counts on the painting end being at -20; if it moves here, the brush there misses its stroke.
  const neck = -20 + cone;
  return [
    `<path d="M${-half} ${neck + 4}L-.7 ${neck + len}Q0 ${neck + len + 1.5} .7 ${neck + len}L${half} ${neck + 4}Z" fill="${body}" ${strokeAttrs(1.4)}/>`,
    box(-half, neck, w, 4.2, end, strokeAttrs(1.4)),
    `<path data-k="tip" d="M${-half - 0.3} ${neck}Q${-half - 1} ${neck - 3} 0 -20Q${half + 1} ${neck - 3} ${half + 0.3} ${neck}Z" fill="${tipC}" ${strokeAttrs(1.4)}/>`,
  ].join('');
}

export const PALETTE_SHAPE =
  'M-20 1C-20 -11 -8 -16 4 -15.5C15 -15 21 -8 20 -1C19 5 12 3.5 9.5 7C7.5 10 10 15 3 15.5C-10 16 -20 11 -20 1Z';
const DABS: readonly (readonly [number, number, string])[] = [
  [-12, -3, '#e2574c'],
  [-5, -9, '#f4c63c'],
  [4, -10, '#3fa66b'],
  [12, -6, '#3f7fd0'],
  [-11, 6, scoutPalette.white],
];

/**
 * The thumb hole is a brown ellipse painted on the board, not an opening, so nothing behind it
 * shows through.
 */
export const paletteArt: string = [
  `<path d="${PALETTE_SHAPE}" fill="#d9a468" ${strokeAttrs(1.6)}/>`,
  `<ellipse cx="0" cy="8" rx="3" ry="2.3" fill="#8d6033" ${strokeAttrs(1.2)}/>`,
  ...DABS.map(([x, y, colour]) => `<ellipse cx="${x}" cy="${y}" rx="3.2" ry="2.6" fill="${colour}"/>`),
].join('');
