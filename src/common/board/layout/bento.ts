/*
 * Converts card sizes to whole cells, tries a range of grid widths and keeps the packing with the
 * lowest score. The cell size is derived from the cards themselves, and all lengths include the
 * gaps between cells. The packing works purely in cells; its winner is turned back into boxes at
 * the end.
 */
import { clamp } from '../../clamp.ts';
import { inReadingOrder } from '../geometry/boxes.ts';
import { isGroup } from '../model/canvas.ts';
import type { Box, CanvasNode, Ids } from '../model/records.ts';
import { bentoPackCols, cellsOf, type Span } from './bento-packing.ts';

export const BENTO_MAX_SPAN = 4;
export const BENTO_ASPECT = 1.6;
const MAX_COLUMNS = 16;

/** Packs cards into a mosaic of whole cells, resizing them. Gives each card's box, relative to the mosaic's corner. */
export function bentoLayout(
  cards: readonly CanvasNode[],
  gap = 16,
  { rigid = [] }: { rigid?: Ids } = {},
): Map<string, Box> {
  if (cards.length === 0) return new Map();
  const step = unitCell(cards) + gap;
  // A block covers the gaps inside it but not the one after it: with cells of 100 and a gap of 16,
  // two cells are 216 long.
  const lengthOf = (cells: number) => cells * step - gap;
  const rigidIds = new Set(rigid);

  function spanOf(card: CanvasNode): Span {
    const { id } = card;
    if (rigidIds.has(id)) return { id, rigid: true, ...closestBlock(card, lengthOf) };
    // Text and sections only ever grow, or their content would no longer fit.
    const grows = card.type === 'text' || isGroup(card);
    // At a step of 116 and a gap of 16, a length of 250 is 2.29 cells: three for text, two for
    // other cards. The tiny allowance keeps rounding noise from adding a cell to an exact fit.
    // Growing cards may exceed the maximum span.
    const cells = (length: number) =>
      grows
        ? Math.max(1, Math.ceil((length + gap) / step - 1e-6))
        : clamp(Math.round((length + gap) / step), 1, BENTO_MAX_SPAN);
    return { id, rigid: false, cw: cells(card.width), ch: cells(card.height) };
  }

  // Large blocks go first, and since sorting is stable, equal ones keep their reading order.
  const spans = cards
    .toSorted(inReadingOrder)
    .map(spanOf)
    .sort((a, b) => cellsOf(b) - cellsOf(a));
  const needed = sum(spans.map(cellsOf));

  function attempt(columns: number) {
    const { tiles, rows } = bentoPackCols(spans, columns);
    const empty = rows * columns - sum(tiles.map(cellsOf));
    // Tiles come back in the order of the spans, so the index pairs each with its size before
    // stretching.
    const growth = sum(tiles.map((tile, index) => cellsOf(tile) / cellsOf(spans[index] ?? tile) - 1)) / tiles.length;
    // The logarithm makes twice too wide cost as much as twice too narrow.
    const misshape = Math.abs(Math.log(lengthOf(columns) / lengthOf(rows) / BENTO_ASPECT));
    return { tiles, score: (3 * empty) / needed + misshape + 1.5 * growth };
  }

  // The packing would search forever for a block wider than its grid, so no attempt may have fewer
  // columns than this.
  const widest = Math.max(...spans.map(({ cw }) => cw));
  let best = attempt(widest);
  for (let columns = widest + 1; columns <= Math.min(MAX_COLUMNS, sum(spans.map(({ cw }) => cw))); columns++) {
    const next = attempt(columns);
    // On a tie the narrower grid stays.
    if (next.score < best.score - 1e-9) best = next;
  }
  return new Map(
    best.tiles.map(({ id, r, c, cw, ch }) => [
      id,
      { x: c * step, y: r * step, width: lengthOf(cw), height: lengthOf(ch) },
    ]),
  );
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

function unitCell(cards: readonly CanvasNode[]): number {
  // Sections set the cell size only when there is nothing else to measure.
  const measured = cards.every(isGroup) ? cards : cards.filter((card) => !isGroup(card));
  const smallest = Math.min(...measured.map(({ width, height }) => Math.min(width, height)));
  // A smallest side of 200 gives cells of 120, while one of 72 gives 43, which is raised to 100.
  return smallest > 0 ? clamp(Math.round(smallest * 0.6), 100, 160) : 160;
}

/** The block of cells nearest to a card in shape above all, and then in area. */
function closestBlock(card: CanvasNode, lengthOf: (cells: number) => number): { cw: number; ch: number } {
  // At least 1, because the lengths are divided by these.
  const [width, height] = [Math.max(1, card.width), Math.max(1, card.height)];
  let best = { cw: 1, ch: 1, cost: Infinity };
  for (let ch = 1; ch <= BENTO_MAX_SPAN; ch++) {
    for (let cw = 1; cw <= BENTO_MAX_SPAN; cw++) {
      const [stretchX, stretchY] = [lengthOf(cw) / width, lengthOf(ch) / height];
      // The first term is zero when both sides stretch alike, the second when the area is
      // unchanged. Shape weighs double.
      const cost = 2 * Math.abs(Math.log(stretchX / stretchY)) + Math.abs(Math.log(stretchX * stretchY));
      if (cost < best.cost) best = { cw, ch, cost };
    }
  }
  return { cw: best.cw, ch: best.ch };
}
