/** The paths that objects move along, counted in widths and heights of the slide from where they stand. */

type Point = readonly [x: number, y: number];

/**
 * Spaces and commas match nothing and are skipped. Upper and lower case both match, as the case
 * tells absolute from relative points.
 */
const TOKEN = /[mlcze]|[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi;
const CURVE_STEPS = 16;

/**
 * A cubic Bézier curve on one axis: a and d are its ends, b and c its control points.
 */
const onCurve = ([a, b, c, d]: readonly number[], t: number): number =>
  (a ?? 0) * (1 - t) ** 3 + 3 * (b ?? 0) * t * (1 - t) ** 2 + 3 * (c ?? 0) * t * t * (1 - t) + (d ?? 0) * t ** 3;

function pointsOf(path: string): Point[] {
  const tokens: string[] = path.match(TOKEN) ?? [];
  const points: Point[] = [];
  // `command` stays in force until another letter comes, so further pairs after an L draw further
  // lines.
  let [command, start, now]: [string, Point, Point] = ['M', [0, 0], [0, 0]];
  const isNumber = () => tokens.length > 0 && !/^[a-z]/i.test(tokens[0] ?? '');
  const next = (): Point => {
    const [x, y] = [Number(tokens.shift() ?? 0), Number(tokens.shift() ?? 0)];
    // Lower case counts from `now`. A curve moves `now` only after its three points are read, so
    // all of them are relative to its beginning.
    return command === command.toLowerCase() ? [now[0] + x, now[1] + y] : [x, y];
  };
  while (tokens.length > 0) {
    if (!isNumber()) command = tokens.shift() ?? '';
    const kind = command.toUpperCase();
    if (kind === 'Z') points.push(start);
    if (!isNumber()) continue;
    if (kind === 'C') {
      const [from, one, two, to] = [now, next(), next(), next()];
      // Starts at 1, since the curve's beginning is where the path already stands.
      for (let i = 1; i <= CURVE_STEPS; i++) {
        const at = (axis: 0 | 1) => onCurve([from[axis], one[axis], two[axis], to[axis]], i / CURVE_STEPS);
        points.push([at(0), at(1)]);
      }
      now = to;
    } else if (kind === 'M' || kind === 'L') {
      now = next();
      if (kind === 'M') start = now;
      points.push(now);
    } else tokens.shift();
  }
  return points;
}

/**
 * Kept by the path's text, as the same path is asked for at moment after moment. The arrays are
 * shared between calls and must not be changed.
 */
const known = new Map<string, { points: Point[]; lengths: number[] }>();

function measured(path: string): { points: Point[]; lengths: number[] } {
  const old = known.get(path);
  if (old) return old;
  const points = pointsOf(path);
  let length = 0;
  // Each entry is the way covered up to that point: "M 0 0 L 0.2 0 L 0.2 0.2" gives 0, 0.2 and
  // 0.4. A share of 0.25 then wants 0.1, half of the first line.
  const lengths = points.map(([x, y], i) => {
    const [fromX, fromY] = points[i - 1] ?? [x, y];
    length += Math.hypot(x - fromX, y - fromY);
    return length;
  });
  const made = { points, lengths };
  known.set(path, made);
  return made;
}

/** Where on its path an object is after a share of the way. */
export function pointOn(path: string, share: number): Point {
  const { points, lengths } = measured(path);
  const wanted = share * (lengths.at(-1) ?? 0);
  const i = lengths.findIndex((length) => length >= wanted);
  const to: Point = points[i] ?? points.at(-1) ?? [0, 0];
  const from = points[i - 1];
  if (!from || i < 0) return to;
  const [before, after] = [lengths[i - 1] ?? 0, lengths[i] ?? 0];
  const part = after > before ? (wanted - before) / (after - before) : 1;
  return [from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part];
}
