import type { LineEnd } from '../model.ts';

type Point = [x: number, y: number];

/** How long and wide an end is, in widths of its line. */
const SIZES: Record<string, number> = { sm: 2, med: 3, lg: 5 };
/** The ends of a thinner line are as large as those of this one. */
const THINNEST = 2;

/** What of an end's length the line itself gives up, so that it does not stick out at the tip. */
const COVERED: Record<string, number> = { triangle: 0.9, stealth: 0.6, arrow: 0.1 };

interface Sized {
  length: number;
  half: number;
}

function sizeOf({ w, len }: LineEnd, width: number): Sized {
  const unit = Math.max(width, THINNEST);
  return { length: (SIZES[len] ?? 3) * unit, half: ((SIZES[w] ?? 3) * unit) / 2 };
}

/** The figure of an end whose tip is at the origin and which points to the right. */
function figure(type: string, { length, half }: Sized): { d: string; open?: boolean } {
  switch (type) {
    case 'arrow':
      return { d: `M${-length},${-half} L0,0 L${-length},${half}`, open: true };
    case 'stealth':
      return { d: `M0,0 L${-length},${half} L${-length * 0.6},0 L${-length},${-half} Z` };
    case 'diamond':
      return { d: `M${length / 2},0 L0,${half} L${-length / 2},0 L0,${-half} Z` };
    case 'oval':
      return {
        d: `M${-length / 2},0 a${length / 2},${half} 0 1 0 ${length},0 a${length / 2},${half} 0 1 0 ${-length},0 Z`,
      };
    default:
      return { d: `M0,0 L${-length},${half} L${-length},${-half} Z` };
  }
}

interface Segment {
  letter: string;
  /** Of an arc: its radii and flags. */
  arc?: string;
  points: Point[];
}

/** Absolute path data as the geometry writes it: letters, and pairs joined by commas. */
function segmentsOf(d: string): Segment[] {
  return Array.from(d.matchAll(/([MLCQAZ])([^MLCQAZ]*)/g), ([, letter = '', rest = '']) => {
    const pairs = rest.trim().split(/\s+/).filter(Boolean);
    const points = pairs.filter((pair) => pair.includes(',')).map((pair) => pair.split(',').map(Number) as Point);
    if (letter !== 'A') return { letter, points };
    return { letter, arc: pairs.slice(0, 4).join(' '), points: points.slice(-1) };
  });
}

const written = (segments: readonly Segment[]): string =>
  segments.map(({ letter, arc, points }) => `${letter}${arc ? `${arc} ` : ''}${points.join(' ')}`).join(' ');

const distance = ([ax, ay]: Point, [bx, by]: Point): number => Math.hypot(bx - ax, by - ay);
const between = ([ax, ay]: Point, [bx, by]: Point, t: number): Point => [ax + (bx - ax) * t, ay + (by - ay) * t];

/** A Bézier curve's first part, up to `t`. */
function curveUpTo(points: readonly Point[], t: number): Point[] {
  const kept: Point[] = [];
  for (
    let row = [...points];
    row.length > 0;
    row = row.slice(1).map((point, i) => between(row[i] ?? point, point, t))
  ) {
    kept.push(row[0] ?? [0, 0]);
  }
  return kept;
}

/** The curve that runs from its start until it is `short` of its end. */
function shortened(points: readonly Point[], short: number): Point[] {
  const end = points.at(-1) ?? [0, 0];
  let [low, high] = [0, 1];
  for (let i = 0; i < 16; i++) {
    const middle = (low + high) / 2;
    if (distance(curveUpTo(points, middle).at(-1) ?? end, end) > short) low = middle;
    else high = middle;
  }
  return curveUpTo(points, low);
}

export interface DrawnEnd {
  d: string;
  transform: string;
  /** Stroked like the line, not filled. */
  open?: boolean;
}

/** Puts ends on an open path: their figures, and the path without what they cover. */
export function withEnds(
  d: string,
  width: number,
  { head, tail }: { head?: LineEnd; tail?: LineEnd },
): { d: string; ends: DrawnEnd[] } {
  const segments = segmentsOf(d);
  const [start] = segments;
  if (!start || segments.length < 2 || segments.some(({ letter }) => letter === 'Z')) return { d, ends: [] };
  const ends: DrawnEnd[] = [];

  /** Shortens a curve at its end, and draws the figure along the way that is left. */
  function finish(curve: readonly Point[], end: LineEnd): Point[] {
    const size = sizeOf(end, width);
    const tip = curve.at(-1) ?? [0, 0];
    const whole = distance(curve[0] ?? tip, tip);
    const covered = Math.min(size.length * (COVERED[end.type] ?? 0), whole * 0.95);
    const rest = covered > 0 ? shortened(curve, covered) : [...curve];
    const from =
      covered > 0 ? (rest.at(-1) ?? tip) : (shortened(curve, Math.min(size.length, whole) / 2).at(-1) ?? tip);
    const angle = (Math.atan2(tip[1] - from[1], tip[0] - from[0]) * 180) / Math.PI;
    ends.push({ ...figure(end.type, size), transform: `translate(${tip.join(' ')}) rotate(${angle})` });
    return rest;
  }

  const last = segments.at(-1);
  const before = segments.at(-2)?.points.at(-1);
  if (tail && last && before) {
    const rest = finish([before, ...last.points], tail);
    if (!last.arc) last.points = rest.slice(1);
  }
  const [, second] = segments;
  const from = start.points[0];
  if (head && second && from) {
    const rest = finish([from, ...second.points].reverse(), head).reverse();
    if (!second.arc) {
      start.points = rest.slice(0, 1);
      second.points = rest.slice(1);
    }
  }
  return { d: written(segments), ends };
}
