/*
 * Checks the geometry and list operations behind the editor by calling them directly on small
 * hand-made objects. It covers arranging and grouping, resizing, connectors and their ties,
 * copies, snapping, and the merged cells of tables. Group members are compared by their placement
 * on the page rather than by stored numbers, since the same look can be stored in different ways.
 * Table layouts are compared as short strings, one for each row.
 */
import { expect, test } from 'vitest';
import { edited } from '../../source/origins.ts';
import type { Connector, DrawingObject, Group, Placement, Shape, Table, TableCell } from '../model.ts';
import { onPage, placementOf } from '../placement.ts';
import {
  alignObjects,
  deleteObjects,
  distributeObjects,
  flipObjects,
  groupObjects,
  orderObjects,
  turnObjects,
  ungroupObjects,
} from './arrange.ts';
import { connected, endsOf, followTies, sitesOf } from './connectors.ts';
import { copiesFor, replaceObjects } from './records.ts';
import { type Grip, resized } from './resize.ts';
import { snapping } from './snap.ts';
import {
  deleteColumns,
  deleteRows,
  insertColumn,
  insertRow,
  mergeCells,
  newTable,
  ownerOf,
  splitCell,
} from './tables.ts';

/**
 * Small enough to reckon by hand: 20 wide and 10 high, so the middle lies 10 across and 5 down
 * from the corner.
 */
const box = (id: number, x: number, y: number, more: Partial<Shape> = {}): Shape => ({
  kind: 'shape',
  id: String(id),
  name: '',
  x,
  y,
  w: 20,
  h: 10,
  geom: 'rect',
  ...more,
});
const ids = (...list: number[]) => new Set(list.map(String));
/**
 * The list runs from the back to the front, so the last digit is the frontmost object.
 */
const order = (objects: readonly DrawingObject[]) => objects.map(({ id }) => id).join('');
/**
 * Going through JSON reaches numbers at any depth and drops keys that are undefined. Three
 * decimals hide the noise of sines and cosines, and adding 0 removes negative zeros, which toEqual
 * tells apart from 0.
 */
const round = (value: unknown) =>
  JSON.parse(
    JSON.stringify(value, (_, v: unknown) => (typeof v === 'number' ? Math.round(v * 1000) / 1000 + 0 : v)),
  ) as unknown;
/**
 * Includes members of groups, each with its placement as seen on the page instead of inside its
 * group.
 */
const onThePage = (objects: readonly DrawingObject[]) =>
  new Map(Array.from(onPage(objects), ({ object, placement }) => [object.id, round(placement)]));

/**
 * Turned, mirrored and stretched at once: 40 inner units across fill 80 on the page, while down
 * the scale is 1. A mistake in the order of these steps would show in the members' placements.
 */
const group: Group = {
  kind: 'group',
  id: '9',
  name: '',
  x: 100,
  y: 50,
  w: 80,
  h: 40,
  rot: 30,
  flipH: true,
  inner: { x: 0, y: 0, w: 40, h: 40 },
  items: [box(1, 0, 0, { rot: 90 }), box(2, 20, 30)],
};

test('members look the same out of their group, and in one that was drawn anew', () => {
  const before = onThePage([group]);
  const { objects, ids: freed } = ungroupObjects([group], ids(9));
  expect(freed).toEqual(['1', '2']);
  for (const object of objects) expect(round(placementOf(object))).toEqual(before.get(object.id));
  const again = groupObjects(objects, ids(1, 2), 'Group');
  // With the old group gone, 1 and 2 are the ids in use, so the new group gets 3.
  expect(again.id).toBe('3');
  const after = onThePage(again.objects);
  for (const id of freed) expect(after.get(id)).toEqual(before.get(id));
});

test('a member goes where it is put on the page, and its group stretches around it', () => {
  const place = { x: 300, y: 10, w: 20, h: 20, rot: 15 };
  const moved = replaceObjects([group], new Map([['2', place]]));
  // The placement is given in page coordinates, though the member is stored in those of a turned
  // and mirrored group, so it has to survive the way in and out again.
  expect(onThePage(moved).get('2')).toEqual(place);
  expect(onThePage(moved).get('1')).toEqual(onThePage([group]).get('1'));
});

// Object 2 has one object behind it, so going back by one and going to the very back give the same
// order; forward and front differ.
test.each([
  ['front', '1342'],
  ['back', '2134'],
  ['forward', '1324'],
  ['backward', '2134'],
] as const)('order: %s', (to, expected) => {
  expect(order(orderObjects([box(1, 0, 0), box(2, 0, 0), box(3, 0, 0), box(4, 0, 0)], ids(2), to))).toBe(expected);
});

test('objects line up with each other, or one with its page, and share the room between them', () => {
  const objects = [box(1, 0, 0), box(2, 30, 20), box(3, 100, 40)];
  const page = { x: 0, y: 0, w: 200, h: 100 };
  const xs = (list: readonly DrawingObject[]) => list.map(({ x }) => x);
  // The right edges lie at 20 and 120, so object 1 moves to 100. Object 2 is not selected and
  // stays.
  expect(xs(alignObjects(objects, ids(1, 3), 'right', page))).toEqual([100, 30, 100]);
  // A single object has nothing to line up with but the page: (200 - 20) / 2 is 90.
  expect(xs(alignObjects(objects, ids(2), 'center', page))).toEqual([0, 90, 100]);
  // From 0 to 120 the three objects fill 60, which leaves two gaps of 30 and puts the middle one
  // at 50.
  expect(xs(distributeObjects(objects, ids(1, 2, 3), 'across'))).toEqual([0, 50, 100]);
});

test('turning and mirroring leave charts upright', () => {
  const chart: DrawingObject = { kind: 'chart', id: '2', name: '', x: 0, y: 0, w: 1, h: 1, part: '' };
  // The shape goes from 300 to 390, which wraps to 30; the chart gets no rot at all.
  const turned = turnObjects([box(1, 0, 0, { rot: 300 }), chart], ids(1, 2), 90);
  expect(turned.map(({ rot }) => rot)).toEqual([30, undefined]);
  // Mirroring reverses the sense of a turn, so 30 becomes 330.
  expect(flipObjects(turned, ids(1), 'across')[0]).toMatchObject({ rot: 330, flipH: true });
  // The group is turned and mirrored, but the chart that leaves it takes on neither.
  const [freed] = ungroupObjects([{ ...group, items: [chart] }], ids(9)).objects;
  expect(freed).toMatchObject({ rot: 0, flipH: false });
});

// In the second case the left side is dragged by 30 across a width of 20, so it passes the right
// side, and the box is 10 wide and mirrored. In the third, rot 90 makes 10 down the page 10 more
// width; the middle moves from (10, 5) to (10, 10), which gives x -5 and y 5.
test.each<[Grip, Placement, [number, number], Partial<Placement>]>([
  [{ across: 1, down: 0 }, { x: 0, y: 0, w: 20, h: 10 }, [5, 9], { x: 0, y: 0, w: 25, h: 10 }],
  [{ across: -1, down: -1 }, { x: 0, y: 0, w: 20, h: 10 }, [30, 2], { x: 20, y: 2, w: 10, h: 8, flipH: true }],
  [{ across: 1, down: 0 }, { x: 0, y: 0, w: 20, h: 10, rot: 90 }, [0, 10], { x: -5, y: 5, w: 30, h: 10 }],
])('dragging the grip %o of %o by %o', (grip, place, [dx, dy], expected) => {
  expect(round(resized(place, grip, dx, dy))).toMatchObject(expected);
});

const line: Connector = { kind: 'connector', id: '5', name: '', x: 0, y: 0, w: 0, h: 0, geom: 'bentConnector3' };

// The angles tell which way the line leaves each site, and they decide the number of bends.
// Leaving to the right for a site on the right takes three pieces; with that site on the left, the
// line has to go around and takes five.
test.each([
  [0, 180, [100, 50], 'bentConnector3'],
  [0, 180, [-100, 50], 'bentConnector5'],
  [0, 0, [100, 50], 'bentConnector3'],
  [90, 180, [100, 50], 'bentConnector2'],
  [270, 180, [100, 50], 'bentConnector4'],
  [180, 90, [-60, -80], 'bentConnector2'],
])('a connector that leaves at %i° for a site at %i° ends there', (from, to, [x = 0, y = 0], geom) => {
  const laid = connected(line, { x: 10, y: 10, angle: from }, { x: x + 10, y: y + 10, angle: to });
  expect(laid.geom).toBe(geom);
  expect(round(endsOf(laid))).toEqual([
    { x: 10, y: 10 },
    { x: x + 10, y: y + 10 },
  ]);
});

test('a connector follows what it is tied to, and is loose when that is gone or stayed behind', () => {
  // Site 3 is the middle of the right side and site 1 that of the left, so the ends belong at (20,
  // 5) and, after the move, (100, 5).
  const tied: Connector = { ...line, geom: 'line', from: { id: '1', site: 3 }, to: { id: '2', site: 1 } };
  const objects = [box(1, 0, 0), box(2, 100, 40), tied];
  const moved = followTies(replaceObjects(objects, new Map([['2', { x: 100, y: 0, w: 20, h: 10 }]])), ids(2));
  expect(endsOf(moved[2]!)).toEqual([
    { x: 20, y: 5 },
    { x: 100, y: 5 },
  ]);
  // Deleting one shape leaves the tie to the other alone.
  expect(deleteObjects(objects, ids(1)).at(-1)).toMatchObject({ to: { id: '2' } });
  // The highest id in use is 5, so the copies get 6 and 7. The tie to the copied shape now names
  // its copy, while the one to the shape left behind is dropped.
  const [shape, copy] = copiesFor(objects, [objects[0]!, tied]) as [Shape, Connector];
  expect([shape.id, copy.id, copy.from, copy.to]).toEqual(['6', '7', { id: '6', site: 3 }, undefined]);
});

test('a copy of a placeholder stands where it was, whatever the layout of its new page says', () => {
  // Without its placed mark, the copy's own x and y count.
  const title = box(1, 30, 40, { placeholder: { type: 'title' }, placed: 'by-layout' });
  const [copy] = copiesFor([], [title]);
  expect([copy?.x, copy?.y, copy?.placed]).toEqual([30, 40, undefined]);
});

test('a connector follows a member of its group, and is loose when that is gone', () => {
  const tied: Connector = { ...line, geom: 'line', from: { id: '1', site: 3 }, to: { id: '2', site: 1 } };
  const all = ids(1, 2, Number(line.id));
  const { objects, id } = groupObjects([box(1, 0, 0), box(2, 100, 40), tied], all, 'Group');
  const turned = turnObjects(objects, new Set([id]), 30);
  // The member is moved after its group was turned, so the connector has to be laid through the
  // group's coordinates to meet both sites on the page.
  const moved = followTies(replaceObjects(turned, new Map([['2', { x: 90, y: 70, w: 20, h: 10 }]])), ids(2));
  const places = new Map(Array.from(onPage(moved), (place) => [place.object.id, place]));
  const siteOf = (shape: string, site: number) => {
    const { object, placement } = places.get(shape)!;
    const { x, y } = sitesOf(object, placement)[site]!;
    return { x, y };
  };
  expect(round(endsOf(places.get(line.id)!.placement))).toEqual(round([siteOf('1', 3), siteOf('2', 1)]));
  expect(deleteObjects(turned, ids(1))).toMatchObject([{ items: [{ id: '2' }, { to: { id: '2' } }] }]);
  // A partial match says nothing about keys that are left over, so the absence of the tie is
  // checked by itself. Rounding has already dropped keys that are undefined.
  expect(round(deleteObjects(turned, ids(1)))).not.toHaveProperty('0.items.1.from');
});

test('a dragged box is pulled to edges and middles that are near', () => {
  const snap = snapping([{ x: 0, y: 0, w: 100, h: 50 }]);
  // The left edge at 98 is 2 short of the page's right edge at 100. Down the page nothing lies
  // within 4, so dy stays 0 and there is one guide.
  expect(snap({ x: 98, y: 200, w: 10, h: 10 }, 4)).toEqual({ dx: 2, dy: 0, guides: [{ way: 'down', at: 100 }] });
  // The middle of the box is (51, 26) and that of the page (50, 25).
  expect(snap({ x: 46, y: 21, w: 10, h: 10 }, 4)).toMatchObject({ dx: -1, dy: -1 });
});

/** Its size as its text. */
const withName = (cell: TableCell): TableCell => {
  // The text records the size before a deletion, so it still tells afterwards which cell the words
  // came from.
  const text = `${cell.rows ?? 1}${cell.cols ?? 1}`;
  return edited(cell, { text: { paragraphs: [{ props: {}, runs: cell.merged ? [] : [{ text, props: {} }] }] } });
};

/**
 * A cell that shows gives its rows and columns, as 22 for two by two. One that is covered gives
 * the first letter of its merged mark: h beside the owner, v below it, b for both.
 */
const cells = (table: Table) =>
  table.rows.map((row) =>
    row.cells.map((cell) => cell.merged?.slice(0, 1) ?? `${cell.rows ?? 1}${cell.cols ?? 1}`).join(' '),
  );

test('a table keeps its merged cells whole when rows and columns come and go', () => {
  const merged = mergeCells(newTable(3, 3, { w: 90, h: 60 }), { r1: 0, c1: 0, r2: 1, c2: 1 });
  expect(cells(merged)).toEqual(['22 h 11', 'v b 11', '11 11 11']);
  expect(ownerOf(merged, 1, 1)).toEqual([0, 0]);
  // A row put inside the merged block makes it taller, and the new cells there are covered too.
  expect(cells(insertRow(merged, 1))).toEqual(['32 h 11', 'v b 11', 'v b 11', '11 11 11']);
  expect(cells(insertColumn(merged, 1))).toEqual(['23 h h 11', 'v b b 11', '11 11 11 11']);
  // Column 2 is the block's far edge, so the new column lies outside and the block keeps its
  // width.
  expect(cells(insertColumn(merged, 2))).toEqual(['22 h 11 11', 'v b 11 11', '11 11 11 11']);
  expect(cells(deleteRows(merged, 1, 1)!)).toEqual(['12 h 11', '11 11 11']);
  const named = edited(merged, { rows: merged.rows.map((row) => edited(row, { cells: row.cells.map(withName) })) });
  // Row 0 and column 0 hold the cell that owns the block. Its text has to pass to the cell that
  // owns what is left, which is why 22 is still read in a block of another size.
  const left = [deleteRows(named, 0, 0), deleteColumns(named, 0, 0)];
  expect(left.map((table) => cells(table!))).toEqual([
    ['12 h 11', '11 11 11'],
    ['21 11', 'v 11', '11 11'],
  ]);
  expect(left.map((table) => table?.rows[0]?.cells[0]?.text.paragraphs[0]?.runs[0]?.text)).toEqual(['22', '22']);
  // No column would be left, which gives null instead of an empty table.
  expect(deleteColumns(merged, 0, 2)).toBeNull();
  expect(cells(splitCell(merged, 0, 0))).toEqual(['11 11 11', '11 11 11', '11 11 11']);
});
