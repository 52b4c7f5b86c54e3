/*
 * Keeps one SVG group for each held thing and, on every draw, gives it the transforms and paths
 * that its frame asks for. A draw first collects the groups with a depth for the layers F and B,
 * then sorts them into the DOM, and finally hides the known groups that were not collected. Groups
 * are built on first use and kept by name, so an item that comes back reuses its elements.
 */
import { s as svg } from '../../core/dom.ts';
import { outlineColour } from '../figure/palette.ts';
import { scoutRig } from '../figure/rig.ts';
import { polylinePath } from '../figure/strokes.ts';
import type { PoseState } from '../poses/pose-state.ts';
import { animateAura, auraArt, pencilArt } from '../props/art.ts';
import { heldItems, type HeldItemSpec } from '../props/held-items.ts';
import type { Parts } from '../props/prop.ts';
import { fmtNum, type Point } from '../timing.ts';
import { move, setAttr, show } from './attributes.ts';
import type { HeldFrame, HeldFrames, SpineFrame } from './held-frames.ts';
import { partsOf } from './parts.ts';
import { vec3 } from './vec3.ts';

interface Piece {
  group: SVGElement;
  parts: Parts;
}

interface Placed {
  /**
   * A greater depth is nearer to the viewer and is painted later.
   */
  depth: number;
  group: SVGElement;
}

const { D } = scoutRig.cam;

const slabAndFaces = ({ edge = '#ccc', back, front }: HeldItemSpec): string =>
  `<path data-k="slab" d="" fill="${edge}" stroke="${outlineColour}" stroke-width="1.4" stroke-linejoin="round"/><g data-k="back">${back}</g><g data-k="front">${front}</g>`;

/**
 * Both strokes follow the same path; the narrower one leaves (4.6 - 2.6) / 2 = 1 unit of outline
 * on either side.
 */
const spineArt = [
  [outlineColour, 4.6],
  ['#8e2430', 2.6],
].map(
  ([colour, width], i) =>
    `<path data-k="s${i}" d="" stroke="${colour}" stroke-width="${width}" stroke-linecap="round"/>`,
);

/**
 * The first two points are where one unit to the right and one unit down end up, the third is the
 * origin. The factors keep four decimals, as small errors in them grow with the size of the art.
 */
const matrix = ([ax, ay]: Point, [bx, by]: Point, [x, y]: Point): string =>
  `matrix(${[ax, ay, bx, by].map((value) => Math.round(value * 1e4) / 1e4).join(' ')} ${fmtNum(x)} ${fmtNum(y)})`;

/** Draws held things in their order from far to near, in front of the arms and behind them. */
export class HeldLayer {
  readonly #layers: Parts;
  readonly #pieces = new Map<string, Piece>();

  constructor(layers: Parts) {
    this.#layers = layers;
  }

  draw({ items, spine }: HeldFrames, { write }: PoseState): void {
    const placed: Record<'F' | 'B', Placed[]> = { F: [], B: [] };
    if (spine) placed.F.push({ depth: 1000, group: this.#drawSpine(spine) });
    for (const [name, frame] of items) {
      const spec = heldItems[name];
      if (!spec) continue;
      // The sideways place decides; the height on the screen only settles near ties, the lower
      // thing going further back.
      const depth = frame.C2[0] * D[2] - 0.01 * frame.C2[1];
      placed[frame.layer].push({ depth, group: this.#drawItem(name, spec, frame) });
      // One glow serves the whole book, so of its frames only `bookR` gets one. Its depth of
      // -10,000 puts it behind the things themselves.
      const glows = frame.st.float && name !== 'bookL' && name !== 'bookP';
      if (glows) placed[frame.layer].push({ depth: -10_000, group: this.#drawAura(name, spec, frame, spine) });
    }
    const page = write ? items.get(write.on) : undefined;
    if (write && page && (write.s ?? 1) > 0.02) {
      // The inner shift brings the art's point (0, 15) to the origin, so the pencil turns and
      // scales about that point and it stays on the page.
      const { group } = this.#piece('pencil', `<g transform="translate(0 -15)">${pencilArt()}</g>`);
      const place = move(...page.pt(write.uv[0], write.uv[1], write.lift));
      setAttr(group, 'transform', `${place} rotate(${fmtNum(write.r)}) scale(${fmtNum(write.s ?? 1)})`);
      placed.F.push({ depth: 10_000, group });
    }
    arrange(this.#layers.heldF, placed.F);
    arrange(this.#layers.heldB, placed.B);
    // Has to follow the collecting, since a group left out of both lists is recognised only by its
    // absence here.
    const used = new Set([...placed.F, ...placed.B].map(({ group }) => group));
    for (const { group } of this.#pieces.values()) show(group, used.has(group));
  }

  #piece(name: string, art: string): Piece {
    // The art counts only on the first call for a name; later calls get the existing elements
    // back.
    const known = this.#pieces.get(name);
    if (known) return known;
    const group = svg('g');
    group.innerHTML = art;
    const piece = { group, parts: partsOf(group, 'k') };
    this.#pieces.set(name, piece);
    return piece;
  }

  #drawItem(name: string, spec: HeldItemSpec, { C2, s, st, n, pw, pu, pt }: HeldFrame): SVGElement {
    const { group, parts } = this.#piece(name, slabAndFaces(spec));
    const isFacing = vec3.dot(n, D) >= 0;
    const down: Point = [-pu[0] * s, -pu[1] * s];
    setAttr(parts.front, 'transform', matrix([pw[0] * s, pw[1] * s], down, C2));
    // The width axis is reversed because the back is seen from the other side; without that its
    // art would appear mirrored.
    setAttr(parts.back, 'transform', matrix([-pw[0] * s, -pw[1] * s], down, C2));
    show(parts.front, isFacing);
    show(parts.back, !isFacing);
    // The slab lies on whichever side is turned away: at -t behind a visible front, at +t behind a
    // visible back.
    const [u, v, depth] = [spec.w / 2, spec.h / 2, isFacing ? -spec.t : spec.t];
    const corners = [pt(-u, -v, depth), pt(u, -v, depth), pt(u, v, depth), pt(-u, v, depth)];
    const slab = spec.shape ?? `${polylinePath(corners)}Z`;
    setAttr(parts.slab, 'd', spec.t > 0 ? slab : '');
    // A custom shape is given in the item's own units, so it needs the matrix; the corners from
    // `pt` are already on the screen.
    if (spec.shape) setAttr(parts.slab, 'transform', matrix([pw[0] * s, pw[1] * s], down, pt(0, 0, depth)));
    spec.update?.(parts, st, isFacing);
    return group;
  }

  #drawAura(name: string, { w, h }: HeldItemSpec, { C2, s, st, pw, pu }: HeldFrame, spine?: SpineFrame): SVGElement {
    const isBook = name === 'bookR';
    const { group, parts } = this.#piece(`aura ${name}`, auraArt(1, 1));
    const centre = isBook && spine ? spine.C2 : C2;
    // Uses the width as seen, so a thing turned edge-on gets a narrow glow. With w 20, s 1 and a
    // full-length axis, rx is 13.2, or 27.72 for a book, which spans two pages.
    const rx = Math.hypot(...pw) * w * s * 0.66 * (isBook ? 2.1 : 1);
    const ry = Math.hypot(...pu) * h * s * 0.62;
    for (const [part, size] of [
      [parts.halo, 1],
      [parts.inner, 0.68],
    ] as const) {
      setAttr(part, 'cx', centre[0]);
      setAttr(part, 'cy', centre[1]);
      setAttr(part, 'rx', rx * size);
      setAttr(part, 'ry', ry * size);
    }
    animateAura(parts, st.t ?? 0, rx, ry, centre);
    return group;
  }

  #drawSpine({ C2, s, pu, pn }: SpineFrame): SVGElement {
    const { group, parts } = this.#piece('spine', spineArt.join(''));
    // Moves the spine 1.2 units against the normal, to the rear of the pages.
    const [x, y] = [C2[0] - 1.2 * s * pn[0], C2[1] - 1.2 * s * pn[1]];
    const ends = [15 * s, -15 * s].map((reach): Point => [x + pu[0] * reach, y + pu[1] * reach]);
    for (const line of [parts.s0, parts.s1]) setAttr(line, 'd', polylinePath(ends));
    return group;
  }
}

/** Puts the groups into the layer from far to near, and moves only those that are out of place. */
function arrange(layer: SVGElement | undefined, placed: Placed[]): void {
  if (!layer) return;
  for (const [i, { group }] of placed.toSorted((a, b) => a.depth - b.depth).entries()) {
    const there = layer.children[i];
    // With A, B in the layer and B, A wanted, B goes before A and the second step finds A in
    // place, so one move is enough. Hidden groups drift to the end.
    if (there !== group) layer.insertBefore(group, there ?? null);
  }
}
