/*
 * Turns drawing requests in logical units into calls on a canvas, using the pen, brush, font, clip
 * and mapping held in one state object. Points go through pt and then through the map given to the
 * constructor. Figures are painted at once, or gathered as steps while a path is open and painted
 * by fillPath. A picture transfer that may be half of a transparent picture waits in heldBack;
 * later painting, text or transfers draw it first or join it, which keeps the order. After the
 * last record finish has to be called, or a half still waiting is not drawn.
 */
import { fontStack } from '../core/fonts.ts';
import { type Context, newCanvas } from './canvas.ts';
import { type Box, type Brush, brush, colorRefToCss, freshState, type Pair, type PlayerState } from './objects.ts';

export type Point = readonly [x: number, y: number];
/**
 * Adds a figure to the current canvas path. Its points are mapped before the step is made, so a
 * later change of the mapping does not move it.
 */
type Step = (context: Context) => void;

/** Lines in a tile of eight by eight pixels, by the number of the hatching. */
const HATCH_LINES: Record<number, readonly (readonly [number, number, number, number])[]> = (() => {
  const [horizontal, vertical] = [[0, 4, 8, 4] as const, [4, 0, 4, 8] as const];
  const [forward, backward] = [[0, 0, 8, 8] as const, [0, 8, 8, 0] as const];
  return {
    0: [horizontal],
    1: [vertical],
    2: [forward],
    3: [backward],
    4: [horizontal, vertical],
    5: [forward, backward],
  };
})();

/** How a transfer combines a picture with what is there. */
export const ROP = {
  SRCCOPY: 0xcc0020,
  SRCAND: 0x8800c6,
  SRCINVERT: 0x660046,
  SRCPAINT: 0xee0086,
  PATCOPY: 0xf00021,
  WHITENESS: 0xff0062,
  BLACKNESS: 0x42,
} as const;

/**
 * Each blend equals its bitwise operation where one of the two values is 0 or 255: the difference
 * of 255 and 100 is 155, and so is their exclusive or. A code without an entry draws plainly over
 * what is there.
 */
const COMPOSITE: Partial<Record<number, GlobalCompositeOperation>> = {
  [ROP.SRCINVERT]: 'difference',
  [ROP.SRCPAINT]: 'lighten',
  [ROP.SRCAND]: 'multiply',
};

/**
 * A rectangle in pixels of the image. A negative size mirrors it in bitmap, and a size of 0 stands
 * for the whole image.
 */
interface Part {
  image: HTMLCanvasElement;
  sx: number;
  sy: number;
  sw: number;
  sh: number;
}

/**
 * In logical units, mapped only when the picture is drawn.
 */
interface Target {
  dx: number;
  dy: number;
  dw: number;
  dh: number;
}

/** The first half of a picture with transparent parts, which is stored as two transfers to one place. */
interface HeldBack extends Part, Target {
  rop: number;
  draw: () => void;
}

const sameTarget = (a: Target, b: Target) => a.dx === b.dx && a.dy === b.dy && a.dw === b.dw && a.dh === b.dh;

/** Draws what the records of a metafile ask for. */
export class MetafilePlayer {
  readonly context: Context;
  /** From device space to canvas pixels. */
  readonly map: (x: number, y: number) => Point;
  state: PlayerState = freshState();
  readonly stack: PlayerState[] = [];
  /** The steps of an open path, which nothing draws yet. */
  path: Step[] | null = null;
  /**
   * Used by fillPath when no path is open. Painting does not clear it, so the same steps can be
   * painted again.
   */
  lastPath: Step[] | null = null;
  private heldBack: HeldBack | null = null;

  constructor(context: Context, map: (x: number, y: number) => Point) {
    this.context = context;
    this.map = map;
  }

  /* ------------------------------------------------------------------ state */

  save(): void {
    // The copy is shallow, so pens, brushes, fonts, pairs and boxes must be replaced and not
    // changed in place, or the saved levels would change too.
    this.stack.push({ ...this.state });
  }

  /** So many levels when negative, one otherwise. */
  restore(levels: number): void {
    // Limited to what was saved: -3 with two saved levels restores two, and an empty stack leaves
    // the state alone.
    const count = Math.min(levels < 0 ? -levels : 1, this.stack.length);
    for (let i = 0; i < count; i++) this.state = this.stack.pop() ?? this.state;
  }

  pt(x: number, y: number): Point {
    const { xf, mapMode, windowOrigin: wo, windowExtent: we, viewportOrigin: vo, viewportExtent: ve } = this.state;
    // The world transform comes first; window and viewport work on its result.
    const [X, Y] = [xf[0] * x + xf[2] * y + xf[4], xf[1] * x + xf[3] * y + xf[5]];
    // Without a window extent, or in any mode but 7 and 8, the origins only shift the point and
    // nothing is scaled.
    if (!we || (mapMode !== 7 && mapMode !== 8)) return this.map(X - wo[0] + vo[0], Y - wo[1] + vo[1]);
    const extent = ve ?? we;
    // With window origin 100, window extent 1000, viewport origin 0 and viewport extent 500, x =
    // 300 becomes (300 - 100) × 500 / 1000 = 100. An extent of 0 divides by 1 instead.
    return this.map(((X - wo[0]) * extent[0]) / (we[0] || 1) + vo[0], ((Y - wo[1]) * extent[1]) / (we[1] || 1) + vo[1]);
  }

  /** Canvas pixels in a logical unit along both axes. */
  scale(): Pair {
    // Shifts cancel out in the difference. If the second point lands 500 pixels to the right of
    // the first, the horizontal factor is 0.5.
    const [a, b] = [this.pt(0, 0), this.pt(1000, 1000)];
    return [Math.abs(b[0] - a[0]) / 1000, Math.abs(b[1] - a[1]) / 1000];
  }

  /**
   * The clip is kept in canvas pixels, so later changes of the mapping leave it in place. It can
   * only shrink here; restoring a saved state widens it again. Boxes that do not meet leave a
   * right edge before the left one, which withClip turns into an empty area.
   */
  intersectClip(x1: number, y1: number, x2: number, y2: number): void {
    const [left, top, width, height] = this.box(x1, y1, x2, y2);
    const { clip } = this.state;
    const box: Box = [left, top, left + width, top + height];
    this.state.clip = clip
      ? [Math.max(clip[0], box[0]), Math.max(clip[1], box[1]), Math.min(clip[2], box[2]), Math.min(clip[3], box[3])]
      : box;
  }

  /* ---------------------------------------------------------- pens and brushes */

  private get penOn(): boolean {
    return (this.state.pen.style & 15) !== 5;
  }

  private get brushOn(): boolean {
    return this.state.brush.style !== 1;
  }

  private applyPen(): void {
    const { context } = this;
    const { style, w, color } = this.state.pen;
    const [x, y] = this.scale();
    // Averages both axes and never goes below one pixel: a width of 40 at 0.05 pixels per unit
    // gives 2, and a width of 0 gives 1.
    const width = Math.max(1, (w * (x + y)) / 2);
    const dashes: Record<number, number[]> = { 1: [3, 1], 2: [1, 1], 3: [3, 1, 1, 1], 4: [3, 1, 1, 1, 1, 1] };
    context.strokeStyle = colorRefToCss(color);
    context.lineWidth = width;
    // Dashes grow with the line: style 1 at a width of 2 draws 6 pixels and skips 2.
    context.setLineDash((dashes[style & 15] ?? []).map((length) => length * width));
    // The end is in bits 8 to 11 and the join in bits 12 to 15: 0x1100 gives square ends and
    // bevelled joins, and 0 gives round ones.
    context.lineCap = ({ 1: 'square', 2: 'butt' } as const)[(style >> 8) & 15] ?? 'round';
    context.lineJoin = ({ 1: 'bevel', 2: 'miter' } as const)[(style >> 12) & 15] ?? 'round';
  }

  private applyBrush(): void {
    const { brush: own, bk, bkMode } = this.state;
    // The gaps between the lines take the background colour only in opaque mode; otherwise what
    // lies below shows through.
    const hatched = own.style === 2 ? this.hatchPattern(own, bkMode === 2 ? colorRefToCss(bk) : null) : null;
    this.context.fillStyle = hatched ?? own.pat ?? colorRefToCss(own.color);
  }

  private hatchPattern({ hatch = 0, color }: Brush, background: string | null): CanvasPattern | null {
    const { canvas, context } = newCanvas(8, 8);
    if (background) {
      context.fillStyle = background;
      context.fillRect(0, 0, 8, 8);
    }
    context.strokeStyle = colorRefToCss(color);
    context.beginPath();
    for (const [x1, y1, x2, y2] of HATCH_LINES[hatch] ?? HATCH_LINES[0] ?? []) {
      // Half a pixel puts a line one pixel wide onto one row or column instead of blurring it over
      // two.
      context.moveTo(x1 + 0.5, y1 + 0.5);
      context.lineTo(x2 + 0.5, y2 + 0.5);
    }
    context.stroke();
    return this.context.createPattern(canvas, 'repeat');
  }

  /**
   * Limits one drawing to the clip. Styles, transforms and blending set by the callback end with
   * it, even when it throws, so each drawing must set what it needs.
   */
  private withClip(draw: () => void): void {
    const { context } = this;
    const { clip } = this.state;
    context.save();
    try {
      if (clip) {
        context.beginPath();
        context.rect(clip[0], clip[1], Math.max(0, clip[2] - clip[0]), Math.max(0, clip[3] - clip[1]));
        context.clip();
      }
      draw();
    } finally {
      context.restore();
    }
  }

  /* ----------------------------------------------------------------- figures */

  /** Fills and then strokes a figure, or adds it to an open path. */
  shape(build: Step, fillable: boolean): void {
    // Whether the figure is filled or stroked is then left to fillPath.
    if (this.path) {
      this.path.push(build);
      return;
    }
    this.paint([build], fillable && this.brushOn, this.penOn);
  }

  private paint(steps: readonly Step[], fill: boolean, stroke: boolean): void {
    // A waiting half picture is older than this figure and has to lie below it.
    this.finish();
    this.withClip(() => {
      const { context } = this;
      // Also clears the rectangle that withClip left in the current path, which would otherwise be
      // painted too.
      context.beginPath();
      for (const step of steps) step(context);
      // Filling comes first, or it would cover the inner half of the outline.
      if (fill) {
        this.applyBrush();
        context.fill(this.state.fill === 1 ? 'evenodd' : 'nonzero');
      }
      if (stroke) {
        this.applyPen();
        context.stroke();
      }
    });
  }

  fillPath(mode: 'fill' | 'stroke' | 'both'): void {
    const steps = this.path ?? this.lastPath;
    // Ends the open path even if nothing in it gets painted.
    this.path = null;
    if (steps) this.paint(steps, mode !== 'stroke' && this.brushOn, mode !== 'fill' && this.penOn);
  }

  poly(points: readonly Point[], closed: boolean): void {
    this.polyPoly([points], closed);
  }

  polyPoly(lists: readonly (readonly Point[])[], closed: boolean): void {
    // Lists with fewer than two points are dropped. The others share one step, so the fill rule
    // sees them together and an inner polygon can become a hole.
    const figures = lists.filter((points) => points.length > 1).map((points) => points.map(([x, y]) => this.pt(x, y)));
    if (figures.length === 0) return;
    this.shape((context) => {
      for (const points of figures) {
        points.forEach(([x, y], i) => (i === 0 ? context.moveTo(x, y) : context.lineTo(x, y)));
        if (closed) context.closePath();
      }
    }, closed);
  }

  bezier(points: readonly Point[], fromCurrent: boolean): void {
    const { state } = this;
    const control: Point[] = fromCurrent ? [[state.x, state.y], ...points] : [...points];
    if (control.length < 4) return;
    // Inside an open path the curve goes on from the last point; a moveTo would start a new figure
    // and break the outline.
    const continued = fromCurrent && this.path !== null;
    const mapped = control.map(([x, y]) => this.pt(x, y));
    this.shape((context) => {
      const [first = [0, 0]] = mapped;
      if (!continued) context.moveTo(first[0], first[1]);
      // Each curve takes three points after its start: seven control points give two curves, and
      // an incomplete last group is ignored.
      for (let i = 1; i + 2 < mapped.length; i += 3) {
        const [a = first, b = first, c = first] = mapped.slice(i, i + 3);
        context.bezierCurveTo(a[0], a[1], b[0], b[1], c[0], c[1]);
      }
    }, false);
    // Kept in logical units, because the next record may continue from here under another mapping.
    [state.x, state.y] = control.at(-1) ?? [state.x, state.y];
  }

  /** Two corners as left, top, width and height on the canvas. */
  private box(x1: number, y1: number, x2: number, y2: number): [number, number, number, number] {
    // Works whichever corner comes first and when the mapping flips an axis, so the sizes are
    // never negative.
    const [a, b] = [this.pt(x1, y1), this.pt(x2, y2)];
    return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.abs(b[0] - a[0]), Math.abs(b[1] - a[1])];
  }

  /** With a width and a height of its round corners, if any. */
  rect(x1: number, y1: number, x2: number, y2: number, cornerWidth = 0, cornerHeight = 0): void {
    const [left, top, width, height] = this.box(x1, y1, x2, y2);
    const [sx, sy] = this.scale();
    // A corner size is a whole diameter, so half of it is the radius: 20 units at 0.5 pixels give
    // 5. Half the side is the upper limit.
    const radii = { x: Math.min(width / 2, (cornerWidth * sx) / 2), y: Math.min(height / 2, (cornerHeight * sy) / 2) };
    this.shape((context) => {
      if (radii.x > 0 && radii.y > 0) context.roundRect(left, top, width, height, radii);
      else context.rect(left, top, width, height);
    }, true);
  }

  ellipse(x1: number, y1: number, x2: number, y2: number): void {
    const [left, top, width, height] = this.box(x1, y1, x2, y2);
    const [rx, ry] = [width / 2, height / 2];
    this.shape((context) => {
      // Starts at angle 0, where the ellipse begins; in an open path a line would otherwise run
      // there from the previous figure.
      context.moveTo(left + width, top + ry);
      context.ellipse(left + rx, top + ry, rx, ry, 0, 0, 2 * Math.PI);
      context.closePath();
    }, true);
  }

  /** Part of the ellipse in a box, between the rays through two points. */
  arc([l, t, r, b]: Box, [xs, ys]: Point, [xe, ye]: Point, kind: 'arc' | 'pie' | 'chord'): void {
    const [left, top, width, height] = this.box(l, t, r, b);
    const [rx, ry] = [width / 2, height / 2];
    // A flat box would make the angles below divide by zero.
    if (rx === 0 || ry === 0) return;
    const [cx, cy] = [left + rx, top + ry];
    // Dividing by the radii gives the angle that the canvas expects for an ellipse: with radii 100
    // and 50, the offset (100, 50) is at 45 degrees.
    const angle = ([x, y]: Point) => Math.atan2((y - cy) / ry, (x - cx) / rx);
    const [start, end] = [angle(this.pt(xs, ys)), angle(this.pt(xe, ye))];
    const [first, second] = [this.pt(l, t), this.pt(r, b)];
    // True when exactly one axis is flipped. The arc, normally counter-clockwise, then runs
    // clockwise; two flips cancel each other.
    const mirrored = first[0] > second[0] !== first[1] > second[1];
    this.shape((context) => {
      if (kind === 'pie') context.moveTo(cx, cy);
      else context.moveTo(cx + rx * Math.cos(start), cy + ry * Math.sin(start));
      // Equal angles mean the whole ellipse, for which the canvas would draw nothing without the
      // full turn.
      if (start === end) context.ellipse(cx, cy, rx, ry, 0, start, start + 2 * Math.PI);
      else context.ellipse(cx, cy, rx, ry, 0, start, end, !mirrored);
      if (kind !== 'arc') context.closePath();
    }, kind !== 'arc');
  }

  /* -------------------------------------------------------------------- text */

  text(x: number, y: number, string: string, advances: readonly number[] | null = null): void {
    if (!string) return;
    this.finish();
    const { context, state } = this;
    const { font, align } = state;
    const [sx, sy] = this.scale();
    // At 2 pixels per unit, a height of -12 gives 24 pixels and 12 gives 19.68, as a line is
    // taller than its characters. A height of 0 counts as 12 without that reduction.
    const size = Math.max(1, Math.abs(font.h || 12) * sy * (font.h > 0 ? 0.82 : 1));
    // With the lowest bit set, the text starts at the current position, and x and y are ignored.
    const updates = (align & 1) !== 0;
    const [px, py] = updates ? this.pt(state.x, state.y) : this.pt(x, y);
    this.withClip(() => {
      context.font = `${font.i ? 'italic ' : ''}${font.w >= 600 ? 'bold ' : ''}${size}px ${fontStack(font.face || 'Arial')}`;
      context.fillStyle = colorRefToCss(state.text);
      // Centre is tested first because its value 6 contains the bit for right.
      context.textAlign = (align & 6) === 6 ? 'center' : align & 2 ? 'right' : 'left';
      const vertical = align & 24;
      context.textBaseline = vertical === 24 ? 'alphabetic' : vertical === 8 ? 'bottom' : 'top';
      context.translate(px, py);
      // The canvas turns clockwise for positive angles, hence the minus: 900 becomes a quarter
      // turn to the left around the point of the text.
      if (font.esc) context.rotate((-font.esc / 10) * (Math.PI / 180));
      // Single characters are placed only when there is one advance for each UTF-16 unit and the
      // text is aligned left; otherwise the canvas spaces the string itself.
      if (advances?.length === string.length && context.textAlign === 'left') {
        let offset = 0;
        Array.from({ length: string.length }, (_, i) => {
          context.fillText(string.charAt(i), offset, 0);
          offset += (advances[i] ?? 0) * sx;
        });
      } else context.fillText(string, 0, 0);
      // Turns pixels back into logical units: 60 pixels at 0.5 pixels per unit move the position
      // by 120.
      if (updates) state.x += context.measureText(string).width / (sx || 1);
    });
  }

  /* --------------------------------------------------------------- transfers */

  blit(part: Part | null, target: Target, rop: number): void {
    if (!part) return;
    const mask = this.heldBack;
    // Only a transfer to exactly the same target can be the second half. If joinMask refuses the
    // pair, both are treated as separate transfers.
    if (mask && sameTarget(mask, target)) {
      const joined = joinMask(mask, part, rop);
      if (joined) {
        this.heldBack = null;
        this.bitmap({ image: joined, sx: 0, sy: 0, sw: joined.width, sh: joined.height }, target);
        return;
      }
    }
    this.finish();
    // Either code may begin a transparent picture, so it waits until the next drawing shows
    // whether a second half follows.
    if (rop === ROP.SRCAND || rop === ROP.SRCPAINT) {
      // Mapping and clip may change before the half is drawn, so it keeps those of its own record.
      const state = { ...this.state };
      const draw = () => {
        const now = this.state;
        this.state = state;
        this.bitmap(part, target, COMPOSITE[rop]);
        this.state = now;
      };
      this.heldBack = { ...part, ...target, rop, draw };
      return;
    }
    this.bitmap(part, target, COMPOSITE[rop]);
  }

  /** Draws a half picture whose other half has not come. */
  finish(): void {
    const { heldBack } = this;
    // Cleared before drawing, so that the half is not drawn twice.
    this.heldBack = null;
    heldBack?.draw();
  }

  bitmap({ image, sx, sy, sw, sh }: Part, { dx, dy, dw, dh }: Target, composite?: GlobalCompositeOperation): void {
    const [a, b] = [this.pt(dx, dy), this.pt(dx + dw, dy + dh)];
    const [left, top, width, height] = this.box(dx, dy, dx + dw, dy + dh);
    // A mirrored target and a negative source size cancel each other.
    const [flipX, flipY] = [b[0] < a[0] !== sw < 0, b[1] < a[1] !== sh < 0];
    const [x, y] = [Math.max(0, sx), Math.max(0, sy)];
    // The source ends at the edge of the image: from x = 80 in an image 100 wide, a width of 50
    // becomes 20, stretched over the whole target.
    const [w, h] = [
      Math.min(Math.abs(sw) || image.width, image.width - x),
      Math.min(Math.abs(sh) || image.height, image.height - y),
    ];
    if (w <= 0 || h <= 0) return;
    this.withClip(() => {
      const { context } = this;
      context.imageSmoothingEnabled = true;
      if (composite) context.globalCompositeOperation = composite;
      // For a flip the origin moves to the far edge, from where the negative scale draws back over
      // the same box.
      context.translate(flipX ? left + width : left, flipY ? top + height : top);
      context.scale(flipX ? -1 : 1, flipY ? -1 : 1);
      context.drawImage(image, x, y, w, h, 0, 0, width, height);
    });
  }

  patBlt(rop: number, x: number, y: number, w: number, h: number): void {
    const fills: Record<number, Brush> = {
      [ROP.PATCOPY]: this.state.brush,
      [ROP.WHITENESS]: brush(0, 0xffffff),
      [ROP.BLACKNESS]: brush(0, 0),
    };
    const filled = fills[rop];
    if (!filled) return;
    const { pen, brush: own } = this.state;
    // Borrows the state to let rect do the work, with a pen of style 5 so that no outline appears.
    // Brush and pen are put back afterwards.
    Object.assign(this.state, { brush: filled, pen: { ...pen, style: 5 } });
    this.rect(x, y, x + w, y + h);
    Object.assign(this.state, { brush: own, pen });
  }
}

/** A source rectangle, scaled to so many pixels. */
function resampleImage({ image, sx, sy, sw, sh }: Part, width: number, height: number): ImageData {
  const { context } = newCanvas(width, height);
  const [x, y] = [Math.max(0, sx), Math.max(0, sy)];
  const w = Math.max(1, Math.min(Math.abs(sw) || image.width, image.width));
  const h = Math.max(1, Math.min(Math.abs(sh) || image.height, image.height));
  context.drawImage(image, x, y, w, h, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/**
 * One picture from its two halves. Usually the first is white where the page shows through, and the second black there; some
 * programs write first what is opaque in white, and then the picture with white around it.
 */
function joinMask(mask: HeldBack, part: Part, rop: number): HTMLCanvasElement | null {
  // Order matters: the mask has to come first, and any other pair gives null.
  const usual = mask.rop === ROP.SRCAND && (rop === ROP.SRCINVERT || rop === ROP.SRCPAINT);
  if (!usual && !(mask.rop === ROP.SRCPAINT && rop === ROP.SRCAND)) return null;
  // Both halves are brought to the larger size, so that their pixels can be compared one to one.
  const width = Math.max(Math.abs(mask.sw) || mask.image.width, Math.abs(part.sw) || part.image.width);
  const height = Math.max(Math.abs(mask.sh) || mask.image.height, Math.abs(part.sh) || part.image.height);
  const [masks, pixels] = [resampleImage(mask, width, height), resampleImage(part, width, height)];
  const light = (data: Uint8ClampedArray, at: number) => (data[at] ?? 0) + (data[at + 1] ?? 0) + (data[at + 2] ?? 0);
  for (let at = 0; at < pixels.data.length; at += 4) {
    const [covered, colour] = [light(masks.data, at), light(pixels.data, at)];
    // Sums run from 0 to 765, and 384 is about the middle. In the usual order, a white mask (765)
    // over black (0) becomes transparent, but a colour sum of 30 stays opaque. In the other order,
    // a dark mask with a sum above 741, nearly white, becomes transparent.
    const opaque = usual ? covered < 384 || colour >= 24 : covered >= 384 || colour <= 765 - 24;
    pixels.data[at + 3] = opaque ? 255 : 0;
  }
  const { canvas, context } = newCanvas(width, height);
  context.putImageData(pixels, 0, 0);
  return canvas;
}
