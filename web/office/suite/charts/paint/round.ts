/*
 * Draws pies, doughnuts and radars around the middle of the room they get, with `onCircle` turning
 * an angle and a radius into a place on the page. `paintPie` settles the radius first, then goes
 * through the values of each ring with a running angle, making a slice and perhaps a label for
 * each share. `paintRadar` gives the categories equal angles and lets a scale turn values into
 * distances from the centre. Both collect texts apart from shapes and return them last, so that
 * they lie on top.
 */
import { s } from '../../core/dom.ts';
import { type ChartGroup, type ChartRecord, type ChartSeries, FAINT } from '../model.ts';
import { scaleFor } from '../scale.ts';
import { type Brush, type Rect, stroke } from './frame.ts';
import { categoryText, labelAt, labelText, shownNumber } from './labels.ts';
import { fillAt, lineOf, markerAt, markerOf } from './series-look.ts';
import { lines, shortened, widthOf, wordsFor, write, writeAll } from './words.ts';

type Point = readonly [x: number, y: number];

/** Angles run clockwise from the top. */
const onCircle = (cx: number, cy: number, r: number, angle: number): Point => [
  cx + r * Math.sin(angle),
  cy - r * Math.cos(angle),
];

/**
 * Angles are in radians, with `from` before `to`. An `inner` of 0 closes the slice at the centre;
 * otherwise a second arc forms its inner edge.
 */
function slice(cx: number, cy: number, inner: number, outer: number, from: number, to: number): string {
  // An SVG arc that ends where it starts draws nothing, so a full turn is made of two half
  // circles. The tolerance catches shares that add up to slightly less than a full turn.
  if (to - from >= 2 * Math.PI - 1e-6) {
    const ring = (r: number) => `M${cx} ${cy - r}A${r} ${r} 0 1 1 ${cx} ${cy + r}A${r} ${r} 0 1 1 ${cx} ${cy - r}z`;
    return ring(outer) + (inner > 0 ? ring(inner) : '');
  }
  // Two arcs of the same radius join the same ends. A slice of 270° needs the large one, a slice
  // of 90° the small one.
  const large = to - from > Math.PI ? 1 : 0;
  const [a, b] = [onCircle(cx, cy, outer, from), onCircle(cx, cy, outer, to)];
  const arc = `M${a.join(' ')}A${outer} ${outer} 0 ${large} 1 ${b.join(' ')}`;
  if (inner === 0) return `${arc}L${cx} ${cy}z`;
  // The inner arc runs back from `to` to `from`, hence the swapped points and the opposite sweep
  // flag.
  const [c, d] = [onCircle(cx, cy, inner, to), onCircle(cx, cy, inner, from)];
  return `${arc}L${c.join(' ')}A${inner} ${inner} 0 ${large} 0 ${d.join(' ')}z`;
}

export function paintPie(brush: Brush, chart: ChartRecord, group: ChartGroup, room: Rect, size: number): SVGElement[] {
  // A pie shows just its first series, while a doughnut gives each series a ring, from the inside
  // outwards.
  const rings = group.si.flatMap((i) => chart.series[i] ?? []).slice(0, group.type === 'pie' ? 1 : undefined);
  const outside = rings.some((series) => series.vals.some((_, i) => isLabelOutside(series, i, group)));
  // Shares aren't worked out yet, so labels are measured with a share of 1, which stands for 100%.
  const widest = outside
    ? Math.max(
        0,
        ...(rings[0]?.vals ?? []).map((_, i) =>
          widthOf(labelText(chart, rings[0]!, i, 1), wordsFor(brush.theme, size)),
        ),
      )
    : 0;
  const outOf = ({ points, out = 0 }: ChartSeries, i: number) => points?.[i]?.out ?? out;
  const most = Math.max(0, ...rings.flatMap((series) => series.vals.map((_, i) => outOf(series, i))));
  // Leaves space for the slice that is pulled out furthest: with 120 free and `most` at 20, the
  // radius is 100 and the slice reaches 120. It never falls below 4.
  const full = Math.max(
    4,
    Math.min(room.w / 2 - widest - 4, room.h / 2 - (outside ? size * 1.6 : 0) - 4) / (1 + most / 100),
  );
  const [cx, cy] = [room.x + room.w / 2, room.y + room.h / 2];
  const hole = group.type === 'doughnut' ? (full * (group.hole ?? 50)) / 100 : 0;
  const width = (full - hole) / Math.max(1, rings.length);
  const labels: SVGElement[] = [];
  const slices = rings.flatMap((series, ring) => {
    // Negative values count by their size: 30, -10 and 60 give shares of 0.3, 0.1 and 0.6. The 1
    // avoids dividing by zero when all values are zero or null.
    const total = series.vals.reduce<number>((sum, value) => sum + Math.abs(value ?? 0), 0) || 1;
    const [inner, outer] = [hole + ring * width, hole + (ring + 1) * width];
    let from = ((group.firstAng ?? 0) * Math.PI) / 180;
    return series.vals.flatMap((value, i) => {
      const share = Math.abs(value ?? 0) / total;
      // An empty share gets neither slice nor label, and the angle stays where it is for the next
      // value.
      if (share === 0) return [];
      const to = from + share * 2 * Math.PI;
      const middle = (from + to) / 2;
      const out = (outer * outOf(series, i)) / 100;
      const [x, y] = onCircle(cx, cy, out, middle);
      const d = slice(x, y, inner, outer, from, to);
      const text = labelText(chart, series, i, share);
      if (text) {
        const own = labelAt(series, i);
        const words = wordsFor(brush.theme, size, chart.font, own?.font);
        const within = lines(text, words, outer * 0.8).join('\n');
        // A label without a fixed place goes outside a pie when its slice is too narrow. At a
        // radius of 100, a share of 0.05 allows about 19, so a text 30 wide moves out.
        const beyond =
          isLabelOutside(series, i, group) ||
          (group.type === 'pie' &&
            (own?.pos ?? 'bestFit') === 'bestFit' &&
            share * 2 * Math.PI * outer * 0.6 < widthOf(within, words));
        // Measured from the slice's own centre, so the label moves along with a slice that is
        // pulled out. Inside a pie it sits at 0.62 of the radius, in a doughnut halfway through
        // the ring.
        const [lx, ly] = onCircle(
          x,
          y,
          beyond
            ? outer + 5 + words.size * 0.3
            : own?.pos === 'inEnd'
              ? outer - words.size
              : (inner + outer) / 2 + (inner ? 0 : outer * 0.12),
          middle,
        );
        // Outer labels grow away from the circle, except near the top and bottom, where they are
        // centred.
        const anchor = !beyond || Math.abs(Math.sin(middle)) < 0.2 ? 'middle' : Math.sin(middle) > 0 ? 'start' : 'end';
        const [dx, dy] = brush.shift(own?.layout);
        const beside = anchor === 'start' ? room.x + room.w - lx : anchor === 'end' ? lx - room.x : room.w;
        const shown = beyond ? lines(text, words, Math.max(beside, words.size * 4)).join('\n') : within;
        labels.push(...writeAll(shown, words, { x: lx + dx, y: ly + dy, anchor }));
      }
      from = to;
      const line = series.points?.[i]?.line ?? series.line ?? stroke('#FFFFFF', 1);
      // The box spans the whole circle, not just the slice, so a gradient or pattern is laid out
      // over the full disc.
      return brush.path(d, fillAt(chart, group, series, i), line, {
        x: x - outer,
        y: y - outer,
        w: 2 * outer,
        h: 2 * outer,
      });
    });
  });
  return [...slices, ...labels];
}

const isLabelOutside = (series: ChartSeries, i: number, { type }: ChartGroup) =>
  type === 'pie' && labelAt(series, i)?.pos === 'outEnd';

export function paintRadar(
  brush: Brush,
  chart: ChartRecord,
  group: ChartGroup,
  room: Rect,
  size: number,
): SVGElement[] {
  const all = group.si.flatMap((i) => chart.series[i] ?? []);
  const axis = chart.ax?.v ?? {};
  const words = wordsFor(brush.theme, size, chart.font, chart.ax?.c?.font);
  // Fewer than three corners would enclose no area, so the web has at least three even with one or
  // two categories.
  const count = Math.max(3, chart.cats.length);
  const widest = Math.min(room.w / 4, Math.max(0, ...chart.cats.map((_, i) => widthOf(categoryText(chart, i), words))));
  const r = Math.max(8, Math.min(room.w / 2 - widest - 6, room.h / 2 - size * 1.8));
  const [cx, cy] = [room.x + room.w / 2, room.y + room.h / 2];
  const scale = scaleFor(
    all.flatMap(({ vals }) => vals.flatMap((value) => value ?? [])),
    axis,
    r / 18,
  );
  const angle = (i: number) => (i / count) * 2 * Math.PI;
  // A value below the scale would give a negative radius and land on the opposite side, so it is
  // held at the centre.
  const at = (value: number, i: number) => onCircle(cx, cy, Math.max(0, scale.at(value)) * r, angle(i));
  const around = (points: readonly Point[]) => `M${points.map((point) => point.join(' ')).join('L')}z`;

  const web = scale.ticks.flatMap((tick) =>
    brush.path(around(Array.from({ length: count }, (_, i) => at(tick, i))), undefined, axis.grid?.line ?? FAINT, room),
  );
  const spokes = Array.from({ length: count }, (_, i) => at(scale.max, i)).flatMap(([x, y]) =>
    brush.line(cx, cy, x, y, axis.line ?? FAINT),
  );
  const figures = all.flatMap((series) => {
    // A missing value is drawn at the scale's minimum. Leaving it out would shift the later values
    // to the wrong spokes.
    const points = series.vals.map((value, i) => at(value ?? scale.min, i));
    const filled = group.radarStyle === 'filled';
    const marker = markerOf(chart, group, series);
    const figure = brush.path(
      around(points),
      filled ? fillAt(chart, group, series, -1) : undefined,
      filled ? series.line : lineOf(chart, group, series),
      room,
    );
    if (filled) for (const element of figure) element.setAttribute('fill-opacity', '0.6');
    return [...figure, ...(marker ? points.flatMap(([x, y]) => markerAt(brush, x, y, marker)) : [])];
  });
  const names = chart.cats.map((_, i) => {
    const [x, y] = onCircle(cx, cy, r + words.size * 0.9, angle(i));
    const side = Math.sin(angle(i));
    return write(shortened(categoryText(chart, i), words, widest + 4), words, {
      x,
      y,
      anchor: Math.abs(side) < 0.1 ? 'middle' : side > 0 ? 'start' : 'end',
    });
  });
  // The numbers stand just left of the spoke that points straight up, at the height where each
  // tick crosses it.
  const values = axis.hidden
    ? []
    : scale.ticks.map((tick) =>
        write(shownNumber(tick, axis.format ?? all[0]?.format), wordsFor(brush.theme, size, chart.font, axis.font), {
          x: cx - 3,
          y: at(tick, 0)[1],
          anchor: 'end',
        }),
      );
  return [s('g', null, ...web, ...spokes), ...figures, ...names, ...values];
}
