import type { ChartGroup, ChartRecord, ChartSeries } from '../model.ts';
import { type Brush, type Rect } from './frame.ts';
import { categoryText } from './labels.ts';
import { fillAt, isLine, lineOf, markerAt, markerOf } from './series-look.ts';
import { shortened, type Words, widthOf, wordsFor, write } from './words.ts';

interface Entry {
  text: string;
  sign: (x: number, y: number, width: number) => SVGElement[];
}

function entriesOf(brush: Brush, chart: ChartRecord, words: Words): Entry[] {
  const groups = chart.groups ?? [];
  const box = (group: ChartGroup, series: ChartSeries, i: number) => (x: number, y: number, width: number) => {
    const side = Math.min(width, words.size * 0.7);
    return brush.rect(
      { x: x + (width - side) / 2, y: y - side / 2, w: side, h: side },
      fillAt(chart, group, series, i),
      undefined,
    );
  };
  const [only] = groups;
  const [first] = chart.series;
  const each =
    only &&
    groups.length === 1 &&
    first &&
    (only.type === 'pie' ||
      only.type === 'doughnut' ||
      (only.vary && chart.series.length === 1 && only.type === 'bar'));
  if (each) return chart.cats.map((_, i) => ({ text: categoryText(chart, i), sign: box(only, first, i) }));
  return groups.flatMap((group) =>
    group.si.flatMap((i): Entry[] => {
      const series = chart.series[i];
      if (!series) return [];
      if (!isLine(group)) return [{ text: series.name, sign: box(group, series, -1) }];
      const marker = markerOf(chart, group, series);
      const sign: Entry['sign'] = (x, y, width) => [
        ...brush.line(x, y, x + width, y, lineOf(chart, group, series)),
        ...(marker ? markerAt(brush, x + width / 2, y, marker) : []),
      ];
      return [{ text: series.name, sign }];
    }),
  );
}

/** Paints the legend at its side, and gives the room that it leaves. */
export function paintLegend(
  brush: Brush,
  chart: ChartRecord,
  { room, frame }: { room: Rect; frame: { w: number; h: number } },
  size: number,
): { elements: SVGElement[]; rest: Rect } {
  const side = chart.legend ?? 'r';
  if (side === 'none') return { elements: [], rest: room };
  const words = wordsFor(brush.theme, size, chart.font, chart.legendFont);
  const entries = entriesOf(brush, chart, words).filter((_, i) => !chart.unlisted?.includes(i));
  const [sign, line] = [words.size * (chart.groups?.some(isLine) ? 2.2 : 0.9), words.size * 1.5];
  const upright = side === 'r' || side === 'l' || side === 'tr';
  const most = upright ? room.w * 0.35 : room.w - 8;
  const texts = entries.map(({ text }) => shortened(text.replace(/\s+/g, ' '), words, most - sign - 8));
  const widths = texts.map((text) => sign + 4 + widthOf(text, words) + 10);

  const rows: number[][] = [];
  if (upright) for (const i of entries.keys()) rows.push([i]);
  else {
    let used = Infinity;
    widths.forEach((width, i) => {
      if (used + width > most) {
        rows.push([]);
        used = 0;
      }
      rows.at(-1)?.push(i);
      used += width;
    });
  }
  const shown = rows.slice(0, Math.max(1, Math.floor((upright ? room.h : room.h * 0.35) / line)));
  const lengths = shown.map((row) => row.reduce((sum, i) => sum + (widths[i] ?? 0), 0));
  const [w, h] = [Math.max(0, ...lengths), shown.length * line];

  const { x, y } = chart.legendLayout ?? {};
  const given = x === undefined || y === undefined ? null : { x: x * frame.w, y: y * frame.h };
  const place =
    given ??
    {
      r: { x: room.x + room.w - w, y: room.y + (room.h - h) / 2 },
      tr: { x: room.x + room.w - w, y: room.y },
      l: { x: room.x + 4, y: room.y + (room.h - h) / 2 },
      t: { x: room.x + (room.w - w) / 2, y: room.y },
      b: { x: room.x + (room.w - w) / 2, y: room.y + room.h - h },
    }[side];
  const elements = shown.flatMap((row, r) => {
    let x = place.x + (upright ? 0 : (w - (lengths[r] ?? 0)) / 2);
    const y = place.y + (r + 0.5) * line;
    return row.flatMap((i) => {
      const made = [
        ...(entries[i]?.sign(x, y, sign) ?? []),
        write(texts[i] ?? '', words, { x: x + sign + 4, y, anchor: 'start' }),
      ];
      x += widths[i] ?? 0;
      return made;
    });
  });
  const rest = { ...room };
  if (side === 'r' || side === 'tr') rest.w -= w + 4;
  if (side === 'l') Object.assign(rest, { x: room.x + w + 8, w: room.w - w - 8 });
  if (side === 't') Object.assign(rest, { y: room.y + h + 4, h: room.h - h - 4 });
  if (side === 'b') rest.h -= h + 4;
  return { elements, rest };
}
