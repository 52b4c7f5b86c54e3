import { LaserPointer, type SizeMappingDetails } from '@excalidraw/laser-pointer';
import { boundsOf, neighbours } from '../../../src/common/board/geometry/boxes.ts';
import type { Point } from '../../../src/common/board/model/records.ts';

const FADE_MS = 1000;
const TAPER_POINTS = 50;
const MIN_OUTLINE = 4;

/** An SVG path, to be drawn in a box of `w` by `h` at that place on the board. */
export interface LaserFrame {
  d: string;
  left: number;
  top: number;
  w: number;
  h: number;
}

const easeOut = (share: number) => 1 - (1 - share) ** 4;

/** The fading trails of the laser pointer. While the set is `active`, call `frame` for every display frame. */
export function createLaserTrails(clock: () => number = () => performance.now()) {
  let current: LaserPointer | null = null;
  let past: LaserPointer[] = [];

  // The time at which a point was added travels in the library's slot for pen pressure.
  function sizeMapping({ pressure: stamp, totalLength, currentIndex }: SizeMappingDetails): number {
    const byAge = Math.max(0, 1 - (clock() - stamp) / FADE_MS);
    const byPlace = 1 - Math.min(TAPER_POINTS, totalLength - currentIndex) / TAPER_POINTS;
    return Math.min(easeOut(byAge), easeOut(byPlace));
  }

  return {
    get active() {
      return current !== null || past.length > 0;
    },

    startPath(x: number, y: number): void {
      current = new LaserPointer({ simplify: 0, streamline: 0.4, keepHead: true, sizeMapping });
      current.addPoint([x, y, clock()]);
    },

    addPointToPath: (x: number, y: number): void => current?.addPoint([x, y, clock()]),

    endPath(): void {
      if (!current) return;
      current.close();
      current.options.keepHead = false;
      past.push(current);
      current = null;
    },

    clear(): void {
      current = null;
      past = [];
    },

    /** What is visible now, at a width that is the same on screen at every zoom; null for nothing. */
    frame(zoom = 1): LaserFrame | null {
      const outlineOf = (trail: LaserPointer) =>
        trail.getStrokeOutline(trail.options.size / (zoom || 1)).map(([x, y]) => ({ x, y }));
      const outlines = [...past, ...(current ? [current] : [])].map(outlineOf);
      past = past.filter((_trail, index) => outlines[index]?.length);

      const visible = outlines.filter(({ length }) => length >= MIN_OUTLINE);
      if (visible.length === 0) return null;
      const { x: left, y: top, width, height } = boundsOf(visible.flat());
      const paths = visible.map((outline) => laserSvgPath(outline.map(({ x, y }) => ({ x: x - left, y: y - top }))));
      return { d: paths.join(' '), left, top, w: Math.max(1, width), h: Math.max(1, height) };
    },
  };
}

/** A closed, smooth curve through the midpoints of an outline. */
function laserSvgPath(outline: Point[]): string {
  const write = ({ x, y }: Point) => `${x.toFixed(2)},${y.toFixed(2)}`;
  const [start, control] = outline.slice(0, 2).map(write);
  const [, middle, ...further] = neighbours(outline).map(([a, b]) => write({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }));
  return `M${start} Q${control} ${middle} T${further.join(' ')} Z`;
}
