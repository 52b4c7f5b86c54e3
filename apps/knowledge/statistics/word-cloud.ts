/*
 * Chooses words, gives them colours, and lays them out as a cloud that ECharts draws through a
 * custom series. buildCloudOption filters the terms and attaches colours and a tooltip; the layout
 * itself waits until the chart is drawn, when its size is known. Colour, angle and width are
 * worked out from the text alone and no chance is involved, so the same words in the same space
 * always end up in the same places.
 */
import type { CustomSeriesRenderItem } from 'echarts';
import { escapeHtml } from '../../../src/common/escape-html.ts';
import type { TermCount } from '../../../src/common/knowledge/records.ts';
import { isDisplayTerm } from '../../../src/common/knowledge/stopwords.ts';
import { readCloudPalette } from './chart-skin.ts';

export const CLOUD_LIMIT = 80;
/** For a page whose theme has too few colours. */
const CLOUD_PALETTE_VARS = ['var(--accent)', 'var(--accent-2)', 'var(--ok)', 'var(--warn)', 'var(--hl-title)'];
/**
 * A palette with fewer colours than this is passed over for the next one in buildCloudOption.
 */
const LEAST_PALETTE = 4;
const CLOUD_ANGLES = [-12, -6, 0, 6, 12];
const SIZE_RANGE: SizeRange = [14, 48];
const MARGIN = 12;
const GAP = 2;
/** Pixels on each side of a cell of the grid that tells what is taken. */
const CELL = 6;
const LEAST_SIZE = 12;
const SHRINK = 0.75;
/**
 * With the shrinking above, a word of 48 pixels is tried at 48, 36, 27, 20 and 15. One of 14 has a
 * single try, as 11 is below the least size.
 */
const TRIES = 5;

type SizeRange = readonly [least: number, greatest: number];

interface CloudWord {
  text: string;
  count?: number;
  index?: number;
}

interface PlacedWord {
  text: string;
  /** Its middle. */
  x: number;
  y: number;
  fontSize: number;
  /** In degrees. */
  rotation: number;
  /**
   * Width and height of the upright box around the turned word, without the gap to its neighbours.
   */
  bw: number;
  bh: number;
  /**
   * Place of the word in the list that was given, by which the drawing finds it again after
   * sorting.
   */
  index: number;
}

interface StatsTerms {
  index?: readonly { topTerms?: readonly TermCount[] }[];
}

/** The words of an index that say something about it. */
export function indexTermsFromStats(stats: StatsTerms | null | undefined, limit = CLOUD_LIMIT): TermCount[] {
  const terms = (stats?.index ?? []).flatMap(({ topTerms = [] }) => topTerms);
  // Filtered before the cut, so dropped words do not use up places. Terms of several retrievers
  // follow one another and are not merged.
  return terms.filter(({ term }) => isDisplayTerm(term)).slice(0, limit);
}

/** The same colour for the same word, as long as the palette stays. */
export function termColor(term: string, palette: readonly string[] = []): string {
  const colours = palette.length > 0 ? palette : CLOUD_PALETTE_VARS;
  let hash = 0;
  // Math.imul and the shift keep the hash a whole number from 0 to below 2^32, so the remainder is
  // a valid index however long the term is.
  for (const character of term) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0;
  return colours[hash % colours.length] ?? '';
}

export function cloudWordAngle(term: string): number {
  let hash = 0;
  // For node the hash is 4,077,350, which leaves 0 when divided by the five angles and so gives
  // -12 degrees.
  for (let at = 0; at < term.length; at++) hash = (Math.imul(hash, 33) + term.charCodeAt(at)) >>> 0;
  return CLOUD_ANGLES[hash % CLOUD_ANGLES.length] ?? 0;
}

/** An estimate, which needs no canvas and so is the same everywhere. */
export function cloudTextWidth(text: string, fontSize: number): number {
  // Characters beyond code 255 count as full squares, others as 0.56 of the size. At 20 pixels,
  // node takes 44.8 and two Chinese characters take 40.
  const widths = [...text].map((character) => (character.charCodeAt(0) > 255 ? fontSize : 0.56 * fontSize));
  return Math.max(
    0.5 * fontSize,
    widths.reduce((sum, width) => sum + width, 0),
  );
}

interface LayoutOptions {
  width: number;
  height: number;
  sizeRange?: SizeRange;
  measure?: typeof cloudTextWidth;
}

/**
 * Places words from the middle outward within an ellipse, the most frequent first. A word that finds no room is made
 * smaller, and left out in the end.
 */
export function layoutCloudWords(
  given: readonly CloudWord[],
  { width, height, sizeRange = SIZE_RANGE, measure = cloudTextWidth }: LayoutOptions,
): PlacedWord[] {
  // The place is noted before blank texts are dropped, so it still points into the given list. A
  // count that is zero or no number becomes 1.
  const words = given
    .map(({ text, count, index }, place) => ({ text, count: Number(count) || 1, index: index ?? place }))
    .filter(({ text }) => text.trim());
  const [cx, cy] = [width / 2, height / 2];
  const [rx, ry] = [cx - MARGIN, cy - MARGIN];
  // Written as a negation so that a size that is no number ends here, too.
  if (words.length === 0 || !(Math.min(rx, ry) > 8)) return [];

  const counts = words.map(({ count }) => count);
  const [fewest, most] = [Math.min(...counts), Math.max(...counts)];
  // Worked out once for all words, from the middle outward. The order matters, since a word takes
  // the first spot that is free.
  const spots = ringSpots(cx, cy, rx, ry);
  const columns = Math.ceil(width / CELL);
  const rows = Math.ceil(height / CELL);
  // One byte for each cell, row after row; 1 means taken.
  const taken = new Uint8Array(columns * rows);

  function cellsOf(x: number, y: number, bw: number, bh: number) {
    const at = (value: number) => Math.floor(value / CELL);
    return { left: at(x - bw / 2), right: at(x + bw / 2), top: at(y - bh / 2), bottom: at(y + bh / 2) };
  }

  function isFree(x: number, y: number, bw: number, bh: number): boolean {
    // A quick look at the cell under the middle spares most of the work, as many spots are covered
    // already by earlier words.
    if (taken[Math.floor(y / CELL) * columns + Math.floor(x / CELL)]) return false;
    // The corner that is farthest out decides.
    const [dx, dy] = [(Math.abs(x - cx) + bw / 2) / rx, (Math.abs(y - cy) + bh / 2) / ry];
    if (dx * dx + dy * dy > 1) return false;
    const { left, right, top, bottom } = cellsOf(x, y, bw, bh);
    // Has to come before the rows are read: a column beyond the edge would run into the next row,
    // and a negative start would count from the end of the array.
    if (left < 0 || top < 0 || right >= columns || bottom >= rows) return false;
    for (let row = top; row <= bottom; row++) {
      // The end of a subarray is exclusive, hence the added 1 for the last column.
      if (taken.subarray(row * columns + left, row * columns + right + 1).includes(1)) return false;
    }
    return true;
  }

  return words
    .toSorted((a, b) => b.count - a.count)
    .flatMap(({ text, count, index }) => {
      // When all counts are equal the division would be 0 by 0. All words then begin at the
      // greatest size.
      const share = most === fewest ? 1 : (count - fewest) / (most - fewest);
      const rotation = cloudWordAngle(text);
      const [sin, cos] = [Math.sin, Math.cos].map((of) => Math.abs(of((rotation * Math.PI) / 180))) as [number, number];
      let fontSize = Math.round(sizeRange[0] + (sizeRange[1] - sizeRange[0]) * share);
      for (let tries = 0; tries < TRIES && fontSize >= LEAST_SIZE; tries++) {
        const length = measure(text, fontSize);
        // The box around the turned word. At 12 degrees, a length of 100 and a size of 20 give
        // about 102 by 40.
        const [bw, bh] = [length * cos + fontSize * sin, length * sin + fontSize * cos];
        const spot = spots.find(({ x, y }) => isFree(x, y, bw + GAP, bh + GAP));
        if (spot) {
          const { left, right, top, bottom } = cellsOf(spot.x, spot.y, bw + GAP, bh + GAP);
          // Covers the same box with its gap that was tested, so later words keep their distance.
          for (let row = top; row <= bottom; row++) taken.fill(1, row * columns + left, row * columns + right + 1);
          return { text, ...spot, fontSize, rotation, bw, bh, index };
        }
        fontSize = Math.round(fontSize * SHRINK);
      }
      // An empty list makes flatMap leave the word out.
      return [];
    });
}

/** Points on rings around the middle, each from its right counter-clockwise. */
function ringSpots(cx: number, cy: number, rx: number, ry: number): { x: number; y: number }[] {
  const spots = [{ x: cx, y: cy }];
  // The number of rings follows from the width, and the height is pressed together below by ry /
  // rx. For 600 by 300 the radii are 288 and 138, which makes 48 rings.
  for (let ring = 1; ring <= Math.ceil(rx / CELL); ring++) {
    for (let point = 0; point < 8 * ring; point++) {
      // The sign is negative because y grows downward on the screen.
      const angle = (-2 * Math.PI * point) / (8 * ring);
      spots.push({ x: cx + CELL * ring * Math.cos(angle), y: cy + (CELL * ring * Math.sin(angle) * ry) / rx });
    }
  }
  return spots;
}

/**
 * ECharts calls this once for each word, yet the place of one depends on all others. The first
 * call therefore lays out the whole cloud and keeps it in the context, where the following calls
 * look up their own word by its index.
 */
const drawWord =
  (sizeRange: SizeRange): CustomSeriesRenderItem =>
  (params, api) => {
    // One pass hands the same record to all of its calls.
    params.context.placed ??= new Map(
      layoutCloudWords(
        Array.from({ length: params.dataInsideLength }, (_, index) => {
          return { text: String(api.value(0, index)), count: Number(api.value(1, index)), index };
        }),
        { width: api.getWidth(), height: api.getHeight(), sizeRange },
      ).map((word) => [word.index, word]),
    );
    const word = (params.context.placed as ReadonlyMap<number, PlacedWord>).get(params.dataIndexInside);
    // The word found no room, and nothing is drawn for it.
    if (!word) return undefined;
    const colour = api.visual('color');
    return {
      type: 'text',
      x: word.x,
      y: word.y,
      rotation: (word.rotation * Math.PI) / 180,
      style: {
        x: 0,
        y: 0,
        text: word.text,
        font: `${word.fontSize}px sans-serif`,
        fill: typeof colour === 'string' ? colour : '#333',
        align: 'center',
        verticalAlign: 'middle',
      },
    };
  };

export interface CloudTheme {
  palette?: readonly string[];
  hint?: string;
  /** Between a word and its count. */
  countSep?: string;
  limit?: number;
  /** Also words that say little. */
  allowAll?: boolean;
}

interface HoveredWord {
  name?: string;
  value?: readonly [term: string, count: number];
}

export function buildCloudOption(terms: readonly TermCount[], theme: CloudTheme = {}) {
  const { hint = '', countSep = ' · ×', limit = CLOUD_LIMIT, allowAll = false } = theme;
  // The palette that was passed comes first, then that of the page, then the fixed variables. The
  // first with at least four colours is used.
  const given = [theme.palette?.filter(Boolean) ?? [], readCloudPalette()];
  const palette = given.find(({ length }) => length >= LEAST_PALETTE) ?? CLOUD_PALETTE_VARS;
  const shown = terms.filter(({ term }) => (allowAll ? term.trim() : isDisplayTerm(term))).slice(0, limit);

  return {
    tooltip: {
      confine: true,
      formatter({ name, value }: HoveredWord): string {
        const count = value?.[1] ? `${countSep}${value[1]}` : '';
        const lines = [`${name || value?.[0] || ''}${count}`, hint.trim()];
        // Each line is escaped before they are joined, so the break remains the only markup and
        // words cannot bring in their own. Empty lines are dropped first, so no break is left
        // over.
        return lines.filter(Boolean).map(escapeHtml).join('<br/>');
      },
    },
    series: [
      {
        type: 'custom',
        /** Tells the skins that the words have colours of their own. */
        cloud: true,
        coordinateSystem: 'none',
        cursor: 'pointer',
        renderItem: drawWord(SIZE_RANGE),
        itemPayload: { sizeRange: [...SIZE_RANGE] },
        dimensions: ['name', 'value'],
        encode: { itemName: 0, tooltip: [0, 1] },
        data: shown.map(({ term, count }) => ({
          name: term,
          value: [term, count || 1],
          itemStyle: { color: termColor(term, palette) },
        })),
      },
    ],
  };
}
