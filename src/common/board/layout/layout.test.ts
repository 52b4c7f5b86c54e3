/*
 * Checks the layout functions by their results: a test builds a small board, runs one or more
 * arrangements, and compares positions written as id and coordinates, or parts of the returned
 * objects. `doc` and `all` are shared between tests, so an arrangement that changed its input in
 * place would upset the tests after it. The mosaic is checked by properties over random cards, the
 * other layouts by exact numbers.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { canvasOf, drawingOf, memo, places } from '../../../../test/support/board.ts';
import { applyMoves } from '../editing/cards.ts';
import { neighbours, overlaps } from '../geometry/boxes.ts';
import { alignLayout, distributeLayout, matchSize } from './alignment.ts';
import { arrangeNodes } from './arrange.ts';
import { bentoPackCols } from './bento-packing.ts';
import { bentoLayout } from './bento.ts';
import { gridGutters, gridPatch, regroupPatch, summaryPatch } from './patches.ts';
import { insertStructure, mindmapPatch } from './structures.ts';

/**
 * The expected numbers below rest on memos 100 wide and 50 high: a spans 0 to 100 across, b 130 to
 * 230 and c 500 to 600. The colour on b is what puts it in a column of its own when regrouping.
 */
const doc = canvasOf([memo('a'), memo('b', 130, 70, { color: '2' }), memo('c', 500, 300)]);
const all = ['a', 'b', 'c'];

test('cards and shapes are aligned, spread and sized together; strokes stay out', () => {
  const drawing = drawingOf([
    { id: 's', type: 'star', x: 200, width: 200, height: 90 },
    { id: 'f', type: 'freedraw', x: 9999 },
  ]);
  // The right edge is the star's, 200 + 200 = 400, so a moves to 400 - 100 = 300. Had the stroke
  // at 9999 counted, both would have gone far to the right.
  const aligned = alignLayout(doc, drawing, ['a', 's', 'f'], 'right');
  expect(places([...aligned.doc.nodes.slice(0, 1), ...aligned.drawing.elements])).toEqual([
    'a 300,0',
    's 200,0',
    'f 9999,0',
  ]);
  // The outer cards stay. Between 0 and 600 the three widths leave 300 free, 150 for each gap, so
  // b goes to 100 + 150 = 250 and keeps its y.
  expect(places(distributeLayout(doc, drawing, all, 'horizontal').doc.nodes)).toEqual([
    'a 0,0',
    'b 250,70',
    'c 500,300',
  ]);
  expect(matchSize(doc, drawing, ['s', 'a'], 'height').doc.nodes[0]).toMatchObject({ width: 100, height: 90 });
});

test.each([
  ['row', ['a 0,0', 'b 124,0', 'c 248,0']],
  ['column', ['a 0,0', 'b 0,74', 'c 0,148']],
  ['grid', ['a 0,0', 'b 124,0', 'c 0,74']],
] as const)('cards are arranged in a %s', (mode, result) => {
  expect(places(arrangeNodes(doc, all, mode).nodes)).toEqual(result);
});

test('a section carries its cards, which are not arranged themselves', () => {
  const board = canvasOf([memo('a'), { id: 'g', type: 'group', x: 500, y: 300 }, memo('in', 510, 320)]);
  // The section takes the second place, at 100 + 24 = 124, and its card keeps its offset of 10,20
  // from the section's corner.
  expect(places(arrangeNodes(board, ['a', 'g', 'in'], 'row').nodes)).toEqual(['a 0,0', 'g 124,0', 'in 134,20']);
  // Without the carried card a single item is left to arrange, and the board comes back equal.
  expect(arrangeNodes(board, ['g', 'in'], 'row')).toEqual(board);
});

test('a mosaic never overlaps or shrinks a memo, and gives spare columns to what may stretch', async () => {
  // From 40 up, a side is at or above the least width (40) and height (32) that a normalized card
  // may have.
  const side = fc.integer({ min: 40, max: 700 });
  const card = fc.record({ width: side, height: side, type: fc.constantFrom('text', 'file') });
  await fc.assert(
    fc.property(fc.array(card, { minLength: 1, maxLength: 12 }), (raw) => {
      const { nodes } = canvasOf(raw);
      const mosaic = bentoLayout(nodes, 16, {
        rigid: nodes.flatMap(({ id, type }, index) => (type === 'file' && index % 2 ? id : [])),
      });
      const tiles = [...mosaic.values()];
      // Collecting the offenders instead of a yes or no makes a failure show which tiles collide.
      // The identity check keeps a tile from being compared with itself.
      expect(tiles.filter((a) => tiles.some((b) => a !== b && overlaps(a, b)))).toEqual([]);
      for (const { id, width, height } of nodes.filter(({ type }) => type === 'text')) {
        expect(mosaic.get(id)).toSatisfy((tile) => tile.width >= width && tile.height >= height);
      }
    }),
  );
  const spans = [
    { id: 'r', rigid: true, cw: 1, ch: 1 },
    { id: 'f', rigid: false, cw: 1, ch: 1 },
  ];
  // Two of the four columns are spare. The rigid tile keeps its one column, and the other grows
  // from 1 to 3.
  expect(bentoPackCols(spans, 4).tiles).toMatchObject([
    { c: 0, cw: 1 },
    { c: 1, cw: 3 },
  ]);
});

test('the grid preview wraps at the width of the selection, with gutters that can be grabbed', () => {
  // The selection is 250 wide, so a and b fit in 100 + 4 + 100 = 204 and c wraps. Only x is given,
  // so rows keep the default gap of 24 and c lands at 50 + 24 = 74.
  const patch = gridPatch(canvasOf([memo('a'), memo('b', 150, 10), memo('c', 20, 200)]), all, { x: 4 });
  expect(places(patch.moves)).toEqual(['a 0,0', 'b 104,0', 'c 0,74']);
  expect(gridGutters(patch.nodes)).toEqual([
    { axis: 'x', x: 98, y: 0, w: 8, h: 50 },
    { axis: 'y', x: 0, y: 50, w: 204, h: 24 },
  ]);
  expect(summaryPatch(doc, ['a', 'b']).nodes).toMatchObject([{ x: 278, y: 0, text: 'a\n\nb' }]);
  expect(places(applyMoves(doc, regroupPatch(doc, all).moves).nodes)).toEqual(['a 0,0', 'b 148,0', 'c 0,74']);
});

test.each([
  [[], []],
  [
    ['a>b', 'b>c'],
    ['a 0,0', 'b 280,0', 'c 560,0'],
  ],
  [
    ['a>b', 'a>c'],
    ['a 0,37', 'b 280,0', 'c 280,74'],
  ],
  [
    ['b>c', 'c>b'],
    ['a 0,0', 'b 0,86', 'c 280,86'],
  ],
])('a mind map of the links %j places %j', (links, result) => {
  // Moves come out with children before their parent, so both sides are compared in sorted order.
  // In the last case b and c link to each other and neither is a root; they still get a block, at
  // 50 + 36 = 86.
  expect(places(mindmapPatch(canvasOf(doc.nodes, links)).moves).sort()).toEqual(result);
});

// At this depth a layout or export that called itself once per level would risk overflowing the
// stack.
test('a chain of 20,000 cards is laid out and written as an outline', () => {
  const cards = Array.from({ length: 20_000 }, (_, n) => memo(`n${n}`));
  const links = neighbours(cards).map(([from, to]) => `${from.id}>${to.id}`);
  const { moves, mm } = mindmapPatch(canvasOf(cards, links));
  expect(moves.find(({ id }) => id === 'n19999')).toMatchObject({ x: 19_999 * 280, y: 0 });
  expect(mm?.endsWith(`${'</node>'.repeat(20_000)}</map>`)).toBe(true);
});

test('a stamped mind map has its topic in the middle, linked to each branch', () => {
  // An unknown kind gives the mind map. Its topic is the third card stamped, in column 1 and row
  // 0.5: x is 10 + 224 and y is 0.5 * 100.
  const { nodes, edges } = insertStructure('anything', { x: 10, labels: ['Topic'] });
  expect(nodes[2]).toMatchObject({ text: 'Topic', x: 234, y: 50, diagram: 'mind' });
  expect(edges.map(({ fromNode, fromSide }) => fromNode === nodes[2]?.id && fromSide)).toEqual([
    'left',
    'left',
    'right',
    'right',
  ]);
});
