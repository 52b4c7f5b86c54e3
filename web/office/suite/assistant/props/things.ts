/*
 * Draws the objects the figure uses: those on the floor, those that float, headgear, and what is
 * held in mouth or paw. Markup is built once at load, and updates then rewrite the parts named by
 * `data-k` from the pose's values alone, with no memory of earlier frames. Several paths start
 * with an empty `d`, so they stay blank until their update has run. Drawing order matters
 * throughout, because a later shape hides an earlier one: paper slides out from behind the printer
 * and scraps fly up from behind the bin.
 */
import { move, setAttr } from '../drawing/attributes.ts';
import { paintedStroke, polylinePath } from '../figure/strokes.ts';
import { clamp, ease, fmtNum, hash01, lerp, type Point, ramp, rotateDeg } from '../timing.ts';
import {
  animateAura,
  auraArt,
  ballArt,
  brushArt,
  lineAttrs,
  paletteArt,
  pencilArt,
  ropeCoil,
  ropeKnot,
  ropeStroke,
  strokeAttrs,
  tennisBall,
} from './art.ts';
import type { Parts, PropSpec, PropState } from './prop.ts';

/** Where things stand on the floor. He looks there while he works with them. */
export const propSpots = { printer: [20, 172], trash: [24, 178], easel: [22, 180] } as const satisfies Record<
  string,
  Point
>;

const count = (length: number): number[] => Array.from({ length }, (_, i) => i);

/** A thing that floats in a glow of its own. */
function floating(svg: string, rx: number, ry: number, centre: Point, update?: PropSpec['update']): PropSpec {
  // The aura comes first in the markup so that it lies under the object.
  return {
    layer: 'fx',
    svg: `<g data-k="aura">${auraArt(rx, ry)}</g>${svg}`,
    // Wraps the object's own update, which runs last and so has the final word on any part it
    // touches. `centre` is the middle of the drawing where that isn't the origin, such as 3, 3 for
    // the magnifier with its handle.
    update: (parts, state, frame, group) => {
      for (const name of ['halo', 'inner']) setAttr(parts[name], 'transform', move(...centre));
      animateAura(parts, state.t ?? 0, rx, ry, centre);
      update?.(parts, state, frame, group);
    },
  };
}

/**
 * Paper and text come first, so the body, which reaches down to y = 4, covers the part that is
 * still inside.
 */
const printerArt = `<path data-k="paper" d="" fill="#fff" ${strokeAttrs(1.4)}/><path data-k="text" d="" ${lineAttrs('#9aa4b0', 1.3)}/>
<path d="M-17 -27H13L15 -14H-19Z" fill="#fff" ${strokeAttrs(1.5)}/>
<rect x="-29" y="-16" width="54" height="20" rx="4" fill="#d5dce5" ${strokeAttrs()}/><path d="M-29 -5H25V0Q25 4 21 4H-25Q-29 4 -29 0Z" fill="#aeb9c7"/><rect x="-29" y="-16" width="54" height="20" rx="4" fill="none" ${strokeAttrs()}/>
<path d="M-19 -3H15" ${lineAttrs('#4a5462', 3.4)}/><circle data-k="led" cx="19" cy="-10.5" r="2.1" fill="#4bd07f"/><path d="M7 -10.5H13" ${lineAttrs('#7d8896', 2.2)}/>`;

function updatePrinter(parts: Parts, { k = 0, led = 1 }: PropState): void {
  // From 2 to 23 units of paper below the slot at y = -3. At 0 the lower edge is at -1, hidden by
  // the body; it comes into sight once the length passes 7.
  const length = 2 + 21 * clamp(k);
  const edge = -3 + length;
  setAttr(parts.paper, 'd', `M-15 -3L-17 ${fmtNum(edge)}H13L11 -3Z`);
  // Rows are measured from the lower edge, so the text travels with the paper. At half way the
  // length is 12.5, and just the rows at 4 and 8 lie under 10.5; the others join as more paper
  // comes out.
  const rows = [4, 8, 12, 16].filter((row) => row < length - 2);
  setAttr(parts.text, 'd', rows.map((row, i) => `M-12 ${fmtNum(edge - row)}H${i % 2 ? 4 : 8}`).join(''));
  setAttr(parts.led, 'opacity', 0.25 + 0.75 * clamp(led));
}

/**
 * One wing with its root at 0, 0, spread to the right. Coordinates are written as `x y` pairs with
 * one space between, which the patterns in `envelopeArt` depend on.
 */
const WING = 'M0 0C4 -14 18 -21 27 -17C23 -13 24 -11 27 -9C21 -8 21 -5 23 -3C15 -4 8 2 0 0Z';
/**
 * Both wings come from one outline: each pair is moved 6 sideways and 9 up, and mirrored for the
 * left. The pair 4, -14 becomes -10, -23 on the left and 10, -23 on the right. The roots end at
 * -6, -9 and 6, -9, where `updateEnvelope` expects them.
 */
const envelopeArt = `<path data-k="trail" d="M20 9Q38 18 46 8M16 14Q32 27 44 20" ${lineAttrs('#8fb4df', 2)} stroke-dasharray="4 4"/>
<path data-k="wl" d="${WING.replaceAll(/(-?\d+(?:\.\d+)?) (-?\d+)/g, (_, x: string, y: string) => `${-Number(x) - 6} ${Number(y) - 9}`)}" fill="#fff" ${strokeAttrs(1.5)}/>
<path data-k="wr" d="${WING.replaceAll(/(-?\d+(?:\.\d+)?) (-?\d+)/g, (_, x: string, y: string) => `${Number(x) + 6} ${Number(y) - 9}`)}" fill="#fff" ${strokeAttrs(1.5)}/>
<rect x="-17" y="-11" width="34" height="23" rx="1.5" fill="#f8f1e5" ${strokeAttrs(1.7)}/><path d="M-16 11L-3 0M16 11L3 0" ${lineAttrs('#d8cbb5', 1.4)}/>
<path data-k="flap" d="" fill="#f3ece0" ${strokeAttrs(1.7)}/>
<g data-k="stamp"><rect x="7" y="-8.5" width="7" height="8" fill="#e2574c" stroke="#fff" stroke-width="1"/></g>`;

function updateEnvelope(parts: Parts, { t = 0, flap = 0, stamp = 0, wing = 0, trail = 0 }: PropState): void {
  // 0 is wide open with the point at -25, 1 is shut with the point at 3. Halfway it is at -11,
  // level with the hinge.
  const apex = lerp(-25, 3, clamp(flap));
  setAttr(parts.flap, 'd', `M-17 -11L0 ${fmtNum(apex)}L17 -11Z`);
  // Above the hinge line one sees the inside of the flap, which is darker.
  setAttr(parts.flap, 'fill', apex < -11 ? '#e9dfcd' : '#f3ece0');
  setAttr(parts.stamp, 'opacity', stamp);
  // Swings 26 degrees either way; multiplied by the side below, so the wings beat as mirror
  // images.
  const beat = 26 * Math.sin(28 * t);
  for (const [name, side] of [
    ['wl', -1],
    ['wr', 1],
  ] as const) {
    const size = fmtNum(Math.max(0.01, wing));
    const root = `${side * 6} -9`;
    // Moves the root to the origin, scales and turns there, and moves it back. Without this the
    // wings would swing about the envelope's middle and come loose from it.
    setAttr(
      parts[name],
      'transform',
      `translate(${root}) rotate(${fmtNum(beat * side)}) scale(${size}) translate(${-side * 6} 9)`,
    );
    setAttr(parts[name], 'opacity', wing);
  }
  setAttr(parts.trail, 'opacity', trail);
}

/**
 * The length of this list sets the number of scraps, for the markup and for the update.
 */
const PIECES = ['#fff', '#f4c63c', '#fff', '#8fb4df', '#fff', '#e2574c', '#fff'];
/**
 * The lid is nested in the can's group, so it shakes along and adds its own turn to that.
 */
const trashArt = `${PIECES.map((fill, i) => `<path data-k="p${i}" d="M-5 -3L-1 -5.5L4.5 -3.5L5.5 2L1 5L-4.5 3.5Z" fill="${fill}" ${strokeAttrs(1.2)}/>`).join('')}
<g data-k="can"><path d="M-17 -34H17L13.5 1Q0 4.5 -13.5 1Z" fill="#9fb0c2" ${strokeAttrs()}/><path d="M-9 -28L-7 -4M0 -28V-3M9 -28L7 -4" ${lineAttrs('#768a9f', 2.2)}/>
<g data-k="lid"><path d="M-5 -40Q0 -46 5 -40" fill="none" ${strokeAttrs()}/><rect x="-20" y="-40" width="40" height="6.5" rx="3" fill="#b9c7d5" ${strokeAttrs()}/></g></g>`;

function updateTrash(parts: Parts, { k = 0, shake = 0, lid = 0 }: PropState): void {
  setAttr(parts.can, 'transform', `rotate(${fmtNum(shake)})`);
  // Turns about a hinge near the left rim. Positive angles go clockwise, so a negative `lid` lifts
  // the right end.
  setAttr(parts.lid, 'transform', `rotate(${fmtNum(lid)} -16 -35)`);
  const progress = clamp(k);
  const flight = 1.15 * progress;
  for (const i of PIECES.keys()) {
    // Up to 60 degrees to either side of straight up.
    const angle = -90 + (hash01(i, 3) - 0.5) * 120;
    const [x, y] = rotateDeg(angle, (72 + hash01(i, 5) * 55) * flight, 0);
    const turn = flight * 500 * (hash01(i, 1) - 0.5);
    // Starts at the bin's mouth, 36 above the floor, and falls with the square of the flight. A
    // scrap thrown straight up at the lowest speed ends at -36 - 82.8 + 125.6, about 7 below the
    // floor spot.
    setAttr(parts[`p${i}`], 'transform', `${move(x, -36 + y + 95 * flight ** 2)} rotate(${fmtNum(turn)})`);
    // Hidden before the throw and after it, so scraps at rest don't show behind the bin.
    setAttr(parts[`p${i}`], 'opacity', progress > 0 && progress < 1 ? 1 - ramp(progress, 0.7, 1) : 0);
  }
}

/**
 * One entry for each ball, used for the drawn ring and for the path of the ball on it.
 */
const ORBIT_TILTS = [0, 58, -58];
/**
 * The radii 58 and 16 are repeated in `makeOrbitUpdate`; changing them in one place would take the
 * balls off their rings.
 */
const ORBITS = `<g data-k="orbits" fill="none" stroke="#b8cbe0" stroke-width="1.3" stroke-dasharray="3 4">${ORBIT_TILTS.map((tilt) => `<ellipse rx="58" ry="16" transform="rotate(${tilt})"/>`).join('')}</g>`;

/** Balls that circle the figure. One entry shows them before him and the other one behind, each in its turn. */
export function makeOrbitUpdate(front: boolean): NonNullable<PropSpec['update']> {
  // `a` is an angle in radians here, unlike the gears' degrees. `k` widens the orbits from 0.3 of
  // their size; the balls themselves don't grow with it.
  return (parts, { k = 0, a = 0 }) => {
    const size = 0.3 + 0.7 * ease.back(clamp(k));
    for (const [i, tilt] of ORBIT_TILTS.entries()) {
      // Each ball is faster than the one before, at 1, 1.5 and 2 times `a`, and starts 2.1 radians
      // further on.
      const angle = a * (1 + 0.5 * i) + 2.1 * i;
      const depth = Math.sin(angle);
      const [x, y] = rotateDeg(tilt, Math.cos(angle) * 58, depth * 16);
      // Nearer balls are larger: the scale runs from 0.6 at the back to 1.1 at the front.
      setAttr(parts[`b${i}`], 'transform', `${move(x * size, y * size)} scale(${fmtNum(0.85 + 0.25 * depth)})`);
      // Compares `depth > 0` with `front`, so a ball shows in exactly one of the two entries as
      // long as both get the same `a` and `k`. A depth of 0 belongs to the one behind.
      setAttr(parts[`b${i}`], 'opacity', depth > 0 === front ? 1 : 0);
    }
    // The rings are drawn in the entry behind alone, so the front one has no such part to scale.
    if (!front) setAttr(parts.orbits, 'transform', `scale(${fmtNum(size)})`);
  };
}

const BALLS = [0, 1, 2].map(tennisBall).join('');

/**
 * The legs are drawn twice, wide and dark under narrow and light, which gives them an outline. The
 * last group moves the origin to the middle of the sheet, -58 + 33 / 2 = -41.5, because painted
 * strokes are laid out about their centre.
 */
const easelArt = `<path d="M-3 -62L-17 0M3 -62L17 0M0 -62L3 -6" fill="none" stroke="#3b2a25" stroke-width="5.6" stroke-linecap="round"/><path d="M-3 -62L-17 0M3 -62L17 0M0 -62L3 -6" ${lineAttrs('#c08a52', 3)}/>
<rect x="-20" y="-58" width="40" height="33" fill="#fff" ${strokeAttrs()}/><rect x="-22" y="-26" width="44" height="4.5" rx="1.5" fill="#c08a52" ${strokeAttrs(1.4)}/>
<g transform="translate(0 -41.5)"><path data-k="a0" d="" ${lineAttrs('#3fa66b', 3.2)}/><path data-k="a1" d="" ${lineAttrs('#8a5a36', 2.2)}/><path data-k="a2" d="" ${lineAttrs('#f0a72e', 2.6)}/></g>`;

/**
 * The `scr` part is dimmed by `floatLaptop`, where a pose that gives no glow gets a fully lit
 * screen.
 */
const laptopArt = `<path d="M-20 9L-23 15Q0 18 23 15L20 9Z" fill="#c3cad3" ${strokeAttrs(1.6)}/><rect x="-20" y="-16" width="40" height="26" rx="2.5" fill="#3c4654" ${strokeAttrs()}/><rect data-k="scr" x="-17" y="-13" width="34" height="19.5" rx="1" fill="#bfe9d2"/><path d="M-13 -8H-2M-9 -4H6M-9 0H2M-13 4H-6" ${lineAttrs('#2f8f5b', 1.7)}/>`;

const HAT = `<path d="M-25 3Q0 -9 25 3Q22 11 0 9.5Q-22 11 -25 3Z" fill="#3a4f9c" ${strokeAttrs()}/><path d="M-17 1C-10 -18 -4 -33 9 -46C9 -30 13 -14 17 1Q0 7 -17 1Z" fill="#4c66c4" ${strokeAttrs()}/><path d="M-16 -2Q0 4.5 16.5 -2L15 -8Q0 -2 -13.5 -8Z" fill="#f4c63c"/><path d="M0 -27L1.5 -23L5.5 -23L2.4 -20.5L3.5 -16.5L0 -19L-3.5 -16.5L-2.4 -20.5L-5.5 -23L-1.5 -23Z" fill="#ffe27a"/>`;

/**
 * Spread after the signs in `scoutProps`, so a name used in both would show the entry from here.
 * Entries without an `update` are fixed drawings. Those for the left and right paw share their
 * art, and the palette for the right is mirrored by a negative x scale.
 */
export const things: Record<string, PropSpec> = {
  printer: { layer: 'front', at: propSpots.printer, svg: printerArt, update: updatePrinter },
  trash: { layer: 'front', at: propSpots.trash, svg: trashArt, update: updateTrash },
  easel: {
    layer: 'back',
    at: propSpots.easel,
    svg: easelArt,
    // Same strokes as on the held canvas, but with a progress value of its own for each, not a
    // list.
    update: (parts, { k1 = 0, k2 = 0, k3 = 0 }) => {
      for (const [i, k] of [k1, k2, k3].entries()) setAttr(parts[`a${i}`], 'd', paintedStroke(i, clamp(k)));
    },
  },
  floppy: {
    layer: 'front',
    at: [92, 150],
    clipToFloor: true,
    svg: `<path d="M-13 -13H9.5L13 -9.5V13H-13Z" fill="#3f7fd0" ${strokeAttrs()}/><rect x="-7" y="-13" width="13" height="9" fill="#d5dce5" ${strokeAttrs(1.2)}/><rect x="1.5" y="-11" width="2.6" height="5" fill="#4a5462"/><rect x="-9" y="0" width="18" height="13" fill="#fff" ${strokeAttrs(1.2)}/><path d="M-6 4.5H6M-6 8.5H3" ${lineAttrs('#9aa4b0', 1.4)}/>`,
  },
  envelope: { layer: 'fx', at: [44, 104], svg: envelopeArt, update: updateEnvelope },
  stampDrop: {
    layer: 'fx',
    at: [54, 70],
    svg: `<rect x="-3.5" y="-4" width="7" height="8" fill="#e2574c" stroke="#fff" stroke-width="1"/>`,
  },
  floatMag: floating(
    `<path d="M8 8L19 19" fill="none" stroke="#3b2a25" stroke-width="7.5" stroke-linecap="round"/><path d="M10 10L19 19" ${lineAttrs('#b9773e', 4)}/><circle r="12" fill="#d8f0ff" fill-opacity=".7" ${strokeAttrs(2.4)}/><circle r="10" fill="none" stroke="#c3cad3" stroke-width="2"/><path d="M-6 -3Q-4 -7 1 -7" ${lineAttrs('#fff', 2.2)}/>`,
    23,
    21,
    [3, 3],
  ),
  floatLaptop: floating(laptopArt, 31, 25, [0, 0], (parts, { glow = 1 }) =>
    setAttr(parts.scr, 'opacity', 0.35 + 0.65 * clamp(glow)),
  ),
  floatWand: floating(
    `<path d="M0 -27L0 8" fill="none" stroke="#3b2a25" stroke-width="5.4" stroke-linecap="round"/><path d="M0 -20L0 7.5" ${lineAttrs('#4a3a6e', 2.8)}/><path d="M0 -27L0 -22" ${lineAttrs('#fff', 3)}/>`,
    11,
    23,
    [0, -9],
  ),
  floatPalette: floating(paletteArt, 26, 21, [0, 0]),
  floatBrush: floating(brushArt(), 9, 17, [0, -8], (parts, { c: colour }) =>
    setAttr(parts.tip, 'fill', colour ?? '#3fa66b'),
  ),
  techy: {
    layer: 'head',
    at: [100, 44],
    svg: `<path d="M-35 23C-36 -9 -22 -16 0 -16C22 -16 36 -9 35 23" fill="none" stroke="#3b2a25" stroke-width="7" stroke-linecap="round"/><path d="M-35 23C-36 -9 -22 -16 0 -16C22 -16 36 -9 35 23" ${lineAttrs('#5b6b80', 3.6)}/><path d="M0 -17V-29" fill="none" ${strokeAttrs(2)}/><circle data-k="g" cy="-32" r="9" fill="#7af0a8"/><circle cy="-32" r="4.3" fill="#4bd07f" ${strokeAttrs(1.5)}/>${[-36, 36].map((x) => `<rect x="${x - 6}" y="15" width="12" height="22" rx="5.5" fill="#3f7fd0" ${strokeAttrs()}/>`).join('')}`,
    // Dark unless the pose gives a glow, and at most 0.6 opaque so that what lies behind shines
    // through.
    update: (parts, { glow = 0 }) => setAttr(parts.g, 'opacity', 0.6 * clamp(glow)),
  },
  wizard: { layer: 'head', at: [101, 39], svg: `<g transform="rotate(4)">${HAT}</g>` },
  beret: {
    layer: 'head',
    at: [97, 41],
    svg: `<path d="M1 -13Q2 -18 5 -19" fill="none" ${strokeAttrs(2.6)}/><path d="M-30 -1C-33 -13 -12 -17 3 -15C20 -13 30 -6 25 2C21 7.5 -25 8 -30 -1Z" fill="#c23b46" ${strokeAttrs()}/><path d="M-21 4.5Q0 8.5 21 3.5" ${lineAttrs('#8e2430', 2.6)}/><path d="M-22 -7Q-13 -12 -3 -12" ${lineAttrs('#e2737b', 2.2)}/>`,
  },
  ropeMouth: {
    layer: 'head',
    at: [100, 96],
    svg: `${ropeStroke('M-30 9Q-15 -3 0 0T30 8')}${ropeKnot(31, 8)}<g transform="scale(-1 1)">${ropeKnot(31, 9)}</g>`,
  },
  ropePile: {
    layer: 'front',
    at: [50, 176],
    svg: `<g data-k="pile">${ropeStroke(polylinePath(ropeCoil), 'r')}</g>`,
    update: (parts, { coil = 1, sq = 0 }) => {
      // Shows the rope up to a point on its coil. Two points stay even at 0, so there is a short
      // piece left to draw; at 0.5 it is 2 + 32 = 34 points.
      const path = polylinePath(ropeCoil.slice(0, 2 + Math.round(63 * clamp(coil))));
      // The rope is made of strokes laid over each other, so they must share one path or its
      // outline and filling would part.
      for (const i of count(3)) setAttr(parts[`r${i}`], 'd', path);
      // Squashing makes the pile wider as it gets lower: a `sq` of 1 gives 1.25 by 0.65. It is
      // scaled about its origin, the spot where it lies.
      setAttr(parts.pile, 'transform', `scale(${fmtNum(1 + 0.25 * sq)} ${fmtNum(1 - 0.35 * sq)})`);
    },
  },
  ball: { layer: 'fx', at: [40, 170], svg: ballArt },
  mouthBall: { layer: 'head', at: [98, 98], svg: ballArt },
  ballsBack: { layer: 'back', at: [100, 108], svg: ORBITS + BALLS, update: makeOrbitUpdate(false) },
  ballsFront: { layer: 'fx', at: [100, 108], svg: BALLS, update: makeOrbitUpdate(true) },
  brush: { layer: 'handR', at: [0, 0], svg: `<g transform="translate(0 -2)">${brushArt()}</g>` },
  brushL: { layer: 'handL', at: [0, 0], svg: `<g transform="translate(0 -2)">${brushArt()}</g>` },
  palette: { layer: 'handL', at: [0, 0], svg: `<g transform="translate(-10 -4) scale(.8)">${paletteArt}</g>` },
  paletteR: { layer: 'handR', at: [0, 0], svg: `<g transform="translate(10 -4) scale(-.8 .8)">${paletteArt}</g>` },
  pencil: { layer: 'handR', at: [0, 0], svg: pencilArt() },
};
