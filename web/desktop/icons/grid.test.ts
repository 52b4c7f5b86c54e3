/*
 * Checks the grid arithmetic, the clean-up orders and the repair of stored positions on small
 * grids with one-letter icons. Layouts are compared as text such as 'a@0:1', which means column 0,
 * row 1.
 */
import { expect, test } from 'vitest';
import { cleanUpBy } from './clean-up.ts';
import {
  cellId,
  desktopIconGrid,
  insertIconInColumn,
  layoutDesktopIcons,
  layoutNarrowIcons,
  nearestFreeCell,
  nthCell,
  pageIconLayout,
} from './grid.ts';
import { normalizeIconLayouts, orderFromIconPos, pinLayoutCells, replaceLayoutIcons } from './positions.ts';

const cell = (col: number, row: number) => ({ col, row });
const items = (keys: string) => keys.split('').map((key) => ({ key }));
const shown = (layout: { key: string; col: number; row: number }[]) =>
  layout.map((item) => `${item.key}@${cellId(item)}`).join(' ');

// The last column needs no gap after it: (177 + 6) / 92 is just below 2, and (178 + 6) / 92 is
// exactly 2. A negative or NaN width still gives one column.
test.each([
  [177, 1],
  [178, 2],
  [-5, 1],
  [Number.NaN, 1],
])('a width of %d holds %d columns', (width, cols) => {
  expect(desktopIconGrid(width, 105, 86, 105, 6)).toEqual({ cols, rows: 1, perPage: cols });
});

// Here b loses its cell to a, which comes first, and c lies beyond the two columns. Both queue
// with d and e, and e ends up in a third column.
test('an icon whose cell is taken or out of sight gets the first free one, and none is lost from a full grid', () => {
  const pos = { a: cell(0, 1), b: cell(0, 1), c: cell(9, 0) };
  expect(shown(layoutDesktopIcons(items('abcde'), pos, 2, 2))).toBe('a@0:1 b@0:0 c@1:0 d@1:1 e@2:0');
});

// Three icons allow four pages of four columns, so column 9 is kept on the third page and column
// 1000 is refused.
test('narrow pages keep an empty one between two that are used, but a wild column makes none', () => {
  const layout = layoutNarrowIcons(items('abc'), { a: cell(9, 0), b: cell(1000, 0) }, 4, 2);
  expect(pageIconLayout(layout, 4).map(shown)).toEqual(['b@0:0 c@0:1', '', 'a@9:0']);
});

// All three free cells are one step from 2:2. Column 2 rules out 1:2, and the upper row then picks
// 2:1 over 2:3.
test('the nearest free cell prefers the same column, then the upper row', () => {
  const all = Array.from({ length: 16 }, (_, index) => cellId(nthCell(index, 4)));
  const taken = new Set(all.filter((id) => !['1:2', '2:1', '2:3'].includes(id)));
  expect(nearestFreeCell(taken, 2, 2, 4, 4)).toEqual(cell(2, 1));
  expect(nearestFreeCell(new Set(all), 2, 2, 4, 4)).toBeNull();
});

// The start is A, B and C down column 0 and D at 1:0. X at 0:1 pushes B to 0:2, C to 1:0 and D to
// 1:1; with a single column allowed, C has nowhere to go and the whole insertion is null.
test.each([
  [
    'pushes a full column on into the next',
    'X',
    0,
    1,
    2,
    { X: cell(0, 1), B: cell(0, 2), C: cell(1, 0), D: cell(1, 1) },
  ],
  ['stops at the cell that the icon left', 'C', 0, 0, 2, { C: cell(0, 0), A: cell(0, 1), B: cell(0, 2) }],
  ['moves nothing before the next icon', 'A', 0, 1, 2, {}],
  ['goes from below a column to the top of the next', 'A', 0, 3, 2, { A: cell(1, 0), D: cell(1, 1) }],
  ['fails where the run would leave the grid', 'X', 0, 1, 1, null],
])('an insertion %s', (_, src, col, row, cols, moves) => {
  expect(insertIconInColumn(layoutDesktopIcons(items('ABCD'), {}, 2, 3), src, col, row, 3, cols)).toEqual(moves);
});

// In one column of two rows a is shown at 0:0, but its stored 7:7 survives. c overflows to column
// 1 and is not stored. The folder then takes over the cell of b, the first key listed, and the
// null map is skipped.
test('pinning leaves stored cells and unseen icons alone, and a replacement inherits in every map', () => {
  const pos = { a: cell(7, 7) };
  expect(pinLayoutCells(pos, layoutDesktopIcons(items('abc'), pos, 1, 2), 1)).toBe(true);
  expect(pos).toEqual({ a: cell(7, 7), b: cell(0, 1) });
  replaceLayoutIcons([pos, null], ['b', 'a'], 'folder:1');
  expect(pos).toEqual({ 'folder:1': cell(0, 1) });
});

// Fractional and text coordinates are dropped along with their icon, extra fields are stripped,
// and an array does not pass for a map. A missing narrow map stays null, while an empty one stays
// empty.
test.each([
  [{ a: { ...cell(0, 1), x: 1 }, b: cell(0.5, 0), c: { col: '1', row: 1 } }, { a: cell(0, 1) }, null],
  [{ version: 2, wide: [cell(0, 0)], narrow: {} }, {}, {}],
  ['nonsense', {}, null],
])('the layout file %j is repaired', (stored, wide, narrow) => {
  expect(normalizeIconLayouts(stored)).toEqual({ version: 2, wide, narrow });
});

// Digits compare as numbers, so a2 precedes a10 by name. By kind a10 comes first, because its
// category sorts before the 'other' that a2 falls back to.
test.each([
  ['name', 'a2 a10 dir file sys'],
  ['kind', 'dir sys a10 a2 file'],
  ['created', 'file a10 a2 dir sys'],
  ['size', 'sys a2 a10 dir file'],
  ['tags', 'file a10 a2 dir sys'],
] as const)('cleaning up by %s gives %s', (field, order) => {
  const plain = { kind: 'app', installedAt: 0, mtime: 0, size: 0, category: '', tags: [], system: false } as const;
  const desktop = [
    { key: 'sys', system: true, size: 9 },
    { key: 'file', kind: 'file', installedAt: 1, tags: ['zeta', 'Alpha', ' '] },
    { key: 'a10', installedAt: 2, category: ' games ' },
    { key: 'a2' },
    { key: 'dir', kind: 'folder' },
  ] as const;
  const sortable = desktop.map((item) => ({
    ...plain,
    ...item,
    title: item.key,
    tags: 'tags' in item ? [...item.tags] : [],
  }));
  expect(orderFromIconPos(cleanUpBy(sortable, field, 2)).join(' ')).toBe(order);
});
