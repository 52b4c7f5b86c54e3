/*
 * Draws a word cloud, one text for each item. The first item of a render pass lays out all the
 * words with `layOut`, and the result is shared, so each item merely looks up its own place by
 * data index. The layout goes from the heaviest word to the lightest and tries the points of one
 * spiral in order, taking the first where the word's box stays inside the chart and clear of the
 * boxes already placed.
 */
import { type CustomSeriesRenderItem, format } from 'echarts';
import { itemColour, itemIndexes, oncePerPass, payloadOf } from './render-pass.ts';

interface Settings {
  sizeRange: [least: number, greatest: number];
  /** In degrees. */
  rotationRange: [from: number, to: number];
  /** The gap between words. */
  gridSize: number;
  textStyle: { fontFamily?: string; fontWeight?: string | number; color?: unknown };
}

/**
 * A box around a word, with `x` and `y` at its centre, not at a corner.
 */
interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface PlacedWord extends Box {
  text: string;
  font: string;
  rotation: number;
}

const SPIRAL_STEP = 5;
/**
 * Multiplied by a word's rank, it spreads the angles over the range: the first shares are 0.5,
 * 0.118 and 0.736.
 */
const GOLDEN_RATIO = 0.618;

/** Items are [word, weight]. Heavier words are placed first, outward from the centre; what does not fit is left out. */
export const wordCloud: CustomSeriesRenderItem = (params, api) => {
  const settings = payloadOf<Settings>(params);
  const placed = oncePerPass(params, () => {
    const words = itemIndexes(params).map((index) => ({
      index,
      text: String(api.value(0, index)),
      weight: Number(api.value(1, index)) || 0,
    }));
    return layOut(words, api.getWidth(), api.getHeight(), settings);
  });
  // A word that found no room has no entry and draws nothing.
  const word = placed.get(params.dataIndexInside);
  if (!word) return undefined;
  const { x, y, rotation, text, font } = word;
  const fill = typeof settings.textStyle?.color === 'string' ? settings.textStyle.color : itemColour(api);
  return { type: 'text', x, y, rotation, style: { text, font, fill, align: 'center', verticalAlign: 'middle' } };
};

function layOut(
  words: { index: number; text: string; weight: number }[],
  chartWidth: number,
  chartHeight: number,
  { sizeRange = [12, 56], rotationRange = [0, 0], gridSize = 4, textStyle = {} }: Partial<Settings>,
): Map<number, PlacedWord> {
  const byWeight = words.toSorted((a, b) => b.weight - a.weight);
  const lightest = byWeight.at(-1)?.weight ?? 0;
  // When all weights are equal the spread is 0, and each word gets the middle size, 34 for the
  // default range, instead of a division by zero.
  const spread = (byWeight[0]?.weight ?? 0) - lightest;
  const between = ([from, to]: [number, number], share: number) => from + (to - from) * share;
  const spots = spiral(chartWidth, chartHeight);
  // Keyed by data index, because sorting has changed the order of the words.
  const placed = new Map<number, PlacedWord>();
  const taken: Box[] = [];

  for (const [rank, { index, text, weight }] of byWeight.entries()) {
    const size = Math.round(between(sizeRange, spread ? (weight - lightest) / spread : 0.5));
    const font = `${textStyle.fontWeight ?? 600} ${size}px ${textStyle.fontFamily ?? 'sans-serif'}`;
    // Scattered but not random, so that a redraw gives the same picture.
    const rotation = (between(rotationRange, (0.5 + rank * GOLDEN_RATIO) % 1) * Math.PI) / 180;
    // The upright box around the turned word: a length of 100 and a size of 20, turned by 90
    // degrees, take up 20 by 100 before the gap is added.
    const [sin, cos] = [Math.abs(Math.sin(rotation)), Math.abs(Math.cos(rotation))];
    const length = format.getTextRect(text, font).width;
    const width = length * cos + size * sin + gridSize;
    const height = length * sin + size * cos + gridSize;

    // The comparisons are doubled to avoid halves. Two boxes are clear of each other when, on
    // either axis, their centres are at least half their summed extents apart.
    const spot = spots.find(
      ({ x, y }) =>
        Math.abs(2 * x - chartWidth) + width <= chartWidth &&
        Math.abs(2 * y - chartHeight) + height <= chartHeight &&
        taken.every(
          (box) => 2 * Math.abs(box.x - x) >= box.width + width || 2 * Math.abs(box.y - y) >= box.height + height,
        ),
    );
    if (!spot) continue;
    const word = { ...spot, width, height, text, font, rotation };
    placed.set(index, word);
    taken.push(word);
  }
  return placed;
}

/** Evenly spaced points on a spiral from the centre, stretched to the chart's shape. */
function spiral(width: number, height: number): { x: number; y: number }[] {
  const reach = Math.max(width, height) / 2;
  const points = [];
  // The radius grows by 10 pixels with each full turn, twice the step.
  for (let angle = 0, radius = 0; radius < reach; radius = (SPIRAL_STEP * angle) / Math.PI) {
    const share = radius / reach;
    points.push({ x: (width / 2) * (1 + share * Math.cos(angle)), y: (height / 2) * (1 + share * Math.sin(angle)) });
    // Dividing by the radius keeps steps along the curve near 5 pixels. The lower bound prevents a
    // division by zero at the centre.
    angle += SPIRAL_STEP / Math.max(radius, SPIRAL_STEP);
  }
  return points;
}
