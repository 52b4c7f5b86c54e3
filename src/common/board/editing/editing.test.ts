/*
 * Checks the board's editing operations together, since many of them need both a canvas and a
 * drawing. Most tests start from one shared pair: the cards "a" and "b", of which "b" is locked,
 * joined by a connector, and a dashed star "s" with a text. Operations return new values, so a
 * test can start from the same pair again and compare a result with it to show that nothing
 * changed.
 */
import { expect, test } from 'vitest';
import { canvasOf, drawingOf, memo } from '../../../../test/support/board.ts';
import { deepFreeze } from '../../json.ts';
import { elementOf } from '../model/drawing.ts';
import { bringTo, stackOrder } from '../model/layers.ts';
import { addTextNode, removeNodes, setNodeImage } from './cards.ts';
import { cloneElements, cloneNodes, mergeCanvas } from './copies.ts';
import { cropDrag, imageView, uncropImage } from './cropping.ts';
import { addShape, addStroke, removeElements } from './elements.ts';
import { createHistory } from './history.ts';
import { dropBucket, dropCardSize, fileKind } from './input-rules.ts';
import { connectNodes, linkedShape, memoAtLinkDrop } from './links.ts';
import { placeMaterial, searchMaterials } from './materials.ts';
import { addGroup, addLanes, laneDrawIds, sectionDeleteIds } from './sections.ts';
import { paintStyle, restyleShape } from './styles.ts';

// Frozen, so that an operation that changed its input would throw.
const doc = deepFreeze(canvasOf([memo('a'), memo('b', 100, 100, { locked: true })], ['a>b']));
const drawing = deepFreeze(
  drawingOf([{ id: 's', type: 'star', x: 10, y: 10, width: 40, height: 40, text: 'Hi', strokeStyle: 'dash' }]),
);

test('new items go on top, and can be sent to the back', () => {
  const card = addTextNode(doc, { x: 0, y: 0, color: '7', width: 10 });
  // The negative width means that the line runs to the left: the element's width becomes 50, while
  // the sign survives in its points.
  const line = addShape(drawing, { type: 'elbowArrow', width: -50, height: 20 });
  // Colour '7' is unknown and falls back to '1', and the width of 10 is raised to 40.
  expect(card.doc.nodes.at(-1)).toMatchObject({ color: '1', width: 40 });
  expect(line.drawing.elements.at(-1)).toMatchObject({
    type: 'line',
    route: 'elbow',
    heads: 'end',
    width: 50,
    points: [
      [0, 0],
      [-50, 20],
    ],
  });
  expect(stackOrder(card.doc, line.drawing)).toEqual([card.id, line.id, 's', 'a', 'b']);

  const moved = bringTo(doc, drawing, ['b'], 'back');
  // The list itself is reordered along with the layers: "b" now comes before "a".
  expect(moved.doc.nodes).toMatchObject([
    { id: 'b', z: 1 },
    { id: 'a', z: 3 },
  ]);
  // The stroke runs to the left, yet `x` stays at its first point, 100, and not at the left edge,
  // 90, because the points are relative to that start.
  expect(
    addStroke(drawing, {
      points: [
        [100, 100],
        [90, 130],
      ],
    }).drawing.elements[1],
  ).toMatchObject({
    x: 100,
    width: 10,
    points: [
      [0, 0],
      [-10, 30],
    ],
  });
  // A single point makes no stroke, which the empty id reports.
  expect(addStroke(drawing, { points: [[1, 1]] }).id).toBe('');
});

test('a section takes its unlocked cards with it, and only a lane takes the drawing', () => {
  const section = addGroup(doc, ['a', 'b']);
  expect(section.doc.nodes[0]).toMatchObject({ x: -16, y: -28, width: 232, height: 194 });
  // The locked "b" is inside the section too, but is not deleted with it.
  expect(sectionDeleteIds(section.doc, [section.id])).toEqual([section.id, 'a']);
  expect(laneDrawIds(section.doc, drawing, [section.id])).toEqual([]);
  expect(removeNodes(doc, ['b'])).toEqual(doc);
  // "b" remains, but the connector has lost one of its ends.
  expect(removeNodes(doc, ['a']).edges).toEqual([]);

  const lanes = addLanes(doc, { count: 9 });
  // The count of 9 is cut to 6 lanes, and unlike the section above they take the star with them.
  expect([lanes.ids.length, laneDrawIds(lanes.doc, drawing, lanes.ids)]).toEqual([6, ['s']]);
});

test('copies get new ids, keep their links, and share neither lock nor running job', () => {
  const job = { action: 'video', model: 'm', id: 'j' };
  // The second connector leads to a card that does not exist, so no copy of it may appear.
  const source = canvasOf(
    [memo('a', 500, 300, { locked: true }), { id: 'g', type: 'file', x: 600, y: 400, gen: { mode: 'video', job } }],
    ['a>g', 'a>gone'],
  );
  const { doc: copied, ids } = cloneNodes(source, ['a', 'g']);
  // The first two connectors are the originals; exactly one copy follows, between the two new
  // cards.
  expect(copied.edges.slice(2)).toMatchObject([{ fromNode: ids[0], toNode: ids[1] }]);
  // Serialising leaves out keys that are undefined, so this looks only at what would be stored.
  expect(JSON.stringify(copied.nodes.slice(2))).not.toMatch(/locked|job/);
  // The top left corner, 500,300, moves to 0,0. Unlike a clone, a merged card keeps its lock. The
  // two connectors are the one from `doc` and the copy of "a>g".
  expect(mergeCanvas(doc, source)).toMatchObject({
    nodes: [{}, {}, { x: 0, y: 0, locked: true }, { x: 100, y: 100 }],
    edges: { length: 2 },
  });
});

test("a foreign element is copied from the editor's live drawing, whose records are proxies", () => {
  // The empty handler changes nothing about reading, but `structuredClone` throws on a proxy, so a
  // copy made that way would fail here.
  const live = drawingOf([new Proxy({ id: 'f', type: 'frame', points: [[1, 2]] }, {})]);
  const [original, copy] = cloneElements(live, ['f']).drawing.elements;
  expect(copy).toMatchObject({ x: 24, points: [[1, 2]], raw: { type: 'frame' } });
  expect(copy?.points).not.toBe(original?.points);
});

test('a connector released on blank board grows a card or shape that faces its source', () => {
  const star = { id: 's', type: 'star', x: 10, y: 10, width: 40, height: 40, angle: 0 };
  // The way from 0,0 to 0,200 leads down, so the top of the new shape faces the source. Its middle
  // sits on the release point, which puts `x` at 0 - 40 / 2 = -20.
  const spot = memoAtLinkDrop(star, { x: 0, y: 0 }, { x: 0, y: 200 });
  expect(spot).toMatchObject({ x: -20, y: 200, toSide: 'top', inherited: true });
  const added = linkedShape(drawing, star, spot);
  // The dash comes from the star in `drawing`, which is looked up by id; the `star` object passed
  // in has no stroke style.
  expect(added.drawing.elements[1]).toMatchObject({ type: 'star', y: 200, strokeStyle: 'dash' });
  expect(added.drawing.elements[1]).not.toHaveProperty('text');
  // "s" is no card of `doc`: a connector may end at a shape of the drawing.
  expect(connectNodes(doc, 's', added.id).edges[1]).toMatchObject({ fromSide: 'right', toEnd: 'arrow' });
  expect(connectNodes(doc, 'a', 'a')).toEqual(doc);
});

// Each row is a patch for a star with stroke #123456 and font size 20, and the part of the result
// that matters. A white fill alone brings its own grey stroke, marked as automatic, while a stroke
// given with it is kept and marked as chosen. The font size of 100 is not taken over. With `auto`,
// the stroke in the patch gives way to a computed one.
test.each([
  [{ fill: '#ffffff' }, { strokeColor: '#8c8c8c', strokeAuto: true }],
  [
    { fill: 'none', fontSize: 100 },
    { backgroundColor: 'transparent', strokeColor: '#123456', fontSize: 20 },
  ],
  [
    { fill: '#ffffff', strokeColor: '#e03131' },
    { strokeColor: '#e03131', strokeAuto: false },
  ],
  [{ fill: 'red', strokeColor: '#e03131', auto: true }, { strokeColor: '#1e1e1e' }],
])('the style %j gives %j', (patch, result) => {
  expect(restyleShape(elementOf({ type: 'star', strokeColor: '#123456', fontSize: 20 }), patch)).toMatchObject(result);
});

test('the painter takes away what its source lacks, and never crosses from cards to shapes', () => {
  const two = addShape(drawing);
  // The new rectangle has no stroke style, so the star must lose its dash. The card "a" is listed
  // as well, although the source is a shape.
  expect(paintStyle(doc, two.drawing, two.id, ['s', 'a']).drawing.elements[0]).not.toHaveProperty('strokeStyle');
  expect(paintStyle(doc, drawing, 'a', ['s']).drawing).toEqual(drawing);
});

test('pictures are cropped, shared by copies, and accepted on structure cards only when embedded', () => {
  const image = { type: 'image', fileId: 'f', width: 100, height: 100 };
  // The left edge is dragged far past the right one, so it stops where a twentieth of the picture
  // is left: at 95 of 100.
  const cropped = cropDrag(elementOf(image), 'w', 500, 0);
  expect(cropped.crop).toEqual({ x: 0.95, y: 0, w: 0.05, h: 1 });
  // The picture stays where it is under the frame.
  expect(cropped).toMatchObject({ x: 95, width: 5 });
  expect(imageView(cropped)).toEqual({ x: -95, y: 0, width: 100, height: 100 });
  // The frame shrinks to 60 by 40. As the picture is mirrored, the 40 cut off at the right come
  // from its own left side, hence the crop's `x` of 0.4.
  const turned = cropDrag(elementOf({ ...image, flipX: true, angle: 0.5 }), 'se', 60, 40);
  expect(turned.crop).toEqual({ x: 0.4, y: 0, w: 0.6, h: 0.4 });
  const restored = uncropImage(turned);
  // Turning the middle back and forth leaves small fractions, which are rounded away before
  // comparing.
  expect([restored.x, restored.y, restored.width].map(Math.round)).toEqual([0, 0, 100]);

  const twice = drawingOf(
    [
      { ...image, id: '1' },
      { ...image, id: '2' },
    ],
    { f: {} },
  );
  // The shared file outlives the first element and goes with the last one that shows it.
  expect([removeElements(twice, ['1']).files, removeElements(twice, ['1', '2']).files]).toEqual([{ f: {} }, {}]);

  const mind = canvasOf([memo('m', 0, 0, { diagram: 'mind' })]);
  expect(setNodeImage(mind, 'm', 'data:image/png;base64,AA').nodes[0]?.height).toBe(120);
  expect(setNodeImage(mind, 'm', 'https://tracker.example/x.png')).toEqual(mind);
});

test('materials are found by their translated name and placed by kind and id', () => {
  // Spaces and letter case in the query do not count. Only one key has a translation here, so a
  // single material can match.
  const found = searchMaterials(' STERN ', (key) => (key === 'materialStar' ? 'Stern' : ''));
  expect(found).toEqual([{ kind: 'icon', id: 'star', text: '★', name: 'Stern' }]);
  expect(placeMaterial(doc, { kind: 'icon', id: 'star' }).doc.nodes[2]).toMatchObject({
    text: '★',
    width: 72,
    material: 'icon',
  });
  // There is no such material under this kind, so nothing is added.
  expect(placeMaterial(doc, { kind: 'wire', id: 'star' }).id).toBe('');
});

test('history keeps its limit, and a change ends redo', () => {
  const history = createHistory<number>(2);
  for (const state of [1, 2, 3]) history.push(state);
  // With a limit of 2, state 1 has been pushed out, so the third undo finds nothing and gives
  // null. That failed step does not record its argument, so redo still returns 3.
  expect([history.undo(4), history.undo(3), history.undo(2), history.redo(2)]).toEqual([3, 2, null, 3]);
  // State 4 is still waiting for redo at this point, and the push discards it.
  history.push(3);
  expect(history.canRedo).toBe(false);
});

test('dropped files are told apart by name', () => {
  // "a.drawio.xml" is told by its double ending, as "xml" alone is not a listed extension. "notes"
  // has no dot, so the whole name is tried as an extension and matches none.
  expect(['Photo.JPEG', 'a.webm', 'a.drawio.xml', 'notes', 'a.opml'].map(fileKind)).toEqual([
    'image',
    'audio',
    'drawio',
    'file',
    'outline',
  ]);
  expect(dropBucket('clip.mp4')).toBe('file');
  // The longer side is scaled to 300, which would make the other 75, so it is raised to 120.
  expect(dropCardSize('image', { width: 4000, height: 1000 })).toEqual({ width: 300, height: 120 });
});
