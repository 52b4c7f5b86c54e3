/*
 * Drives the editor in a real browser through mouse and keyboard, then reads the objects back from
 * the app in the page. Points are given in the document's units and turned into window pixels just
 * before each mouse call. Within a test the steps build on each other: what was drawn or selected
 * before decides what the next press hits. Expected numbers follow from the drags, apart from
 * small misses that ties or rounding absorb.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DrawingApp } from '../../../../../test/support/browser/fixtures/drawing/app.ts';
import { openDrawing } from '../../../../../test/support/browser/office-page.ts';
import type { DrawingObject, TableObject } from '../model.ts';

/**
 * Exists in the browser page, so it can be used inside functions passed to evaluate and nowhere
 * else.
 */
declare const L: { app: DrawingApp };

type Point = readonly [x: number, y: number];

/** The page lies 40 pixels from the window's corner. */
const onScreen = ([x, y]: Point): [number, number] => [40 + (x * 4) / 3, 40 + (y * 4) / 3];

/**
 * The key goes down after the button, so the press itself is a plain one and does not add to the
 * selection; it is released after the button, so the last step still sees it. The stop halfway
 * gives the drag more than one movement.
 */
async function drag(page: Page, from: Point, to: Point, key?: string): Promise<void> {
  await page.mouse.move(...onScreen(from));
  await page.mouse.down();
  if (key) await page.keyboard.down(key);
  await page.mouse.move(...onScreen([(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]));
  await page.mouse.move(...onScreen(to));
  await page.mouse.up();
  if (key) await page.keyboard.up(key);
}

const click = async (page: Page, at: Point) => page.mouse.click(...onScreen(at));

type Drawn = Omit<DrawingObject, 'kind'> & { kind: string; geom?: string; from?: object; to?: object; crop?: object };

/**
 * Rounding absorbs the fractions that come from whole pixels, but it also turns a share such as
 * 0.1 into 0.
 */
async function objects(page: Page): Promise<Drawn[]> {
  const list = await page.evaluate(() => L.app.objects());
  return JSON.parse(
    JSON.stringify(list, (_, value: unknown) => (typeof value === 'number' ? Math.round(value) : value)),
  ) as Drawn[];
}

const tool = (page: Page, chosen: object) => page.evaluate((next) => L.app.editor.setTool(next as never), chosen);

test('by pointer: draw, connect, move, turn, group and take back', async () => {
  const page = await openDrawing();
  await tool(page, { kind: 'shape', geom: 'roundRect' });
  await drag(page, [50, 50], [170, 110]);
  await tool(page, { kind: 'shape', geom: 'ellipse' });
  // Shift makes both sides as long as the longer one, so 120 by 40 becomes 120 by 120.
  await drag(page, [350, 200], [470, 240], 'Shift');
  await tool(page, { kind: 'line', geom: 'bentConnector3' });
  await drag(page, [250, 30], [300, 60]);
  // The new line is still selected, so its ends can be dragged. They are let go 2 units away from
  // (170, 80) and (410, 200), the sites that they should be pulled to.
  await drag(page, [250, 30], [172, 82]);
  await drag(page, [300, 60], [408, 202]);
  expect(await objects(page)).toMatchObject([
    { geom: 'roundRect', x: 50, y: 50, w: 120, h: 60 },
    { geom: 'ellipse', x: 350, y: 200, w: 120, h: 120 },
    { geom: 'bentConnector2', from: { id: '2', site: 3 }, to: { id: '3', site: 0 }, x: 170, y: 80, w: 240, h: 120 },
  ]);

  // The ellipse is taken at its middle and moved by 100 both ways. Its upper site goes to (510,
  // 300), so the line spans 340 by 220.
  await drag(page, [410, 260], [510, 360]);
  expect((await objects(page))[2]).toMatchObject({ x: 170, y: 80, w: 340, h: 220 });
  // The handle for turning sits 18 above the frame. Going from straight above the middle at (510,
  // 360) to its right makes a quarter turn.
  await drag(page, [510, 300 - 18], [600, 360]);
  expect((await objects(page))[1]).toMatchObject({ x: 450, y: 300, rot: 90 });

  // Starts on the empty page and surrounds all three objects, so the drag selects them.
  await drag(page, [20, 20], [600, 500]);
  expect(await page.evaluate(() => [...L.app.editor.ids])).toEqual(['2', '3', '4']);
  await page.evaluate(() => L.app.undo());
  expect((await objects(page))[1]?.rot).toBe(0);
  // The three Move entries are the two ends and the ellipse; the turn was taken back, and
  // selecting leaves no entry.
  expect(await page.evaluate(() => L.app.labels())).toEqual(['', 'Draw', 'Draw', 'Draw', 'Move', 'Move', 'Move']);
});

test('copies that a drag shows go when Ctrl is released on the way', async () => {
  const page = await openDrawing();
  await tool(page, { kind: 'shape', geom: 'rect' });
  await drag(page, [50, 50], [170, 110]);
  const drawn = page.locator('.drawn[data-id]');
  await page.mouse.move(...onScreen([60, 60]));
  await page.mouse.down();
  await page.keyboard.down('Control');
  await page.mouse.move(...onScreen([200, 200]));
  // The original and the copy that the drag shows, which is not in the document yet.
  expect(await drawn.count()).toBe(2);
  await page.keyboard.up('Control');
  // The key is read at the next movement, so one more is needed for the copy to go.
  await page.mouse.move(...onScreen([210, 200]));
  expect(await drawn.count()).toBe(1);
  await page.mouse.up();
  expect(await objects(page)).toHaveLength(1);
});

test('forms are drawn by clicks, and pictures are cut', async () => {
  const page = await openDrawing();
  await tool(page, { kind: 'freeform' });
  // The last click falls on the first point, which closes the form and gives it a fill.
  for (const point of [
    [100, 100],
    [200, 100],
    [200, 200],
    [100, 100],
  ] as const)
    await click(page, point);
  await tool(page, { kind: 'curve' });
  for (const point of [
    [300, 100],
    [350, 150],
    [400, 100],
  ] as const)
    await click(page, point);
  // The curve is still open, so a key has to end it, and it stays without a fill.
  await page.keyboard.press('Enter');
  expect(await objects(page)).toMatchObject([
    { geom: 'custom', x: 100, y: 100, w: 100, h: 100, fill: { t: 'solid' } },
    { geom: 'custom', x: 300, y: 100, w: 100, h: 50, fill: { t: 'none' } },
  ]);

  const picture: DrawingObject = {
    kind: 'picture',
    id: '2',
    name: '',
    x: 100,
    y: 100,
    w: 200,
    h: 100,
    geom: 'rect',
    media: '',
  };
  await page.evaluate((object) => L.app.load([object]), picture);
  await click(page, [200, 150]);
  await page.evaluate(() => L.app.editor.startCutting());
  // Takes the left side 50 inwards: the frame now begins at 150 and is 150 wide, with the whole at
  // -50.
  await drag(page, [100, 150], [150, 150]);
  // Slides the picture 30 to the right behind the frame, so the whole lies at -20. Then 20 / 200
  // is cut on the left and 30 / 200 on the right.
  await drag(page, [200, 150], [230, 150]);
  expect((await objects(page))[0]).toMatchObject({ x: 150, w: 150, crop: { l: 0, r: 0 } });
  // Read without rounding, which would hide these shares.
  expect(await page.evaluate(() => (L.app.objects()[0] as { crop?: object }).crop)).toEqual({
    l: 0.1,
    t: 0,
    r: 0.15,
    b: 0,
  });
});

test('by keyboard: choose, move, size, turn, write and delete', async () => {
  const page = await openDrawing();
  const box = (id: string, x: number): DrawingObject => ({
    kind: 'shape',
    id,
    name: '',
    x,
    y: 50,
    w: 60,
    h: 40,
    geom: 'rect',
    fill: { t: 'solid', c: '#FF0000', a: 1 },
  });
  await page.evaluate((list) => L.app.load(list), [box('2', 50), box('3', 200)]);
  // The first Tab selects the back object, the second the one after it.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  // Right adds 6 to x, Ctrl moves y by 1 to 51, and Shift makes the height 46 around the same
  // middle, so y becomes 48. Alt turns by 15.
  for (const key of ['ArrowRight', 'Control+ArrowDown', 'Shift+ArrowUp', 'Alt+ArrowRight'])
    await page.keyboard.press(key);
  expect((await objects(page))[1]).toMatchObject({ x: 206, y: 48, w: 60, h: 46, rot: 15 });
  // No text is open yet: the first letter has to open it and still be written.
  await page.keyboard.type('Hi');
  await page.keyboard.press('Escape');
  expect((await objects(page))[1]).toMatchObject({ text: { paragraphs: [{ runs: [{ text: 'Hi' }] }] } });
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Delete');
  expect((await objects(page)).map(({ id }) => id)).toEqual(['3']);
});

test('in a table: choose cells, drag a line, and type until a row grows and another begins', async () => {
  const page = await openDrawing();
  const cell = { text: { paragraphs: [{ props: {}, runs: [] }] } };
  const rows = [0, 1, 2].map(() => ({ h: 30, cells: [cell, cell, cell] }));
  const table: DrawingObject = {
    kind: 'table',
    id: '2',
    name: '',
    x: 60,
    y: 60,
    w: 300,
    h: 90,
    table: { columns: [100, 100, 100], rows, bands: {} },
  };
  await page.evaluate((object) => L.app.load([object]), table);
  // Goes from the first cell to the third column of the second row, which picks cells instead of
  // moving the table.
  await drag(page, [90, 75], [290, 105]);
  expect(await page.evaluate(() => L.app.editor.cells)).toEqual({ r1: 0, c1: 0, r2: 1, c2: 2 });
  // The line between the first two columns lies at 160. Moving it by 40 widens the first column
  // and the table, not the second column.
  await drag(page, [160, 75], [200, 75]);
  expect((await objects(page))[0]).toMatchObject({ x: 60, w: 340, table: { columns: [140, 100, 100] } });
  await click(page, [90, 75]);
  await page.keyboard.type('one');
  // A second paragraph makes the text higher than its row of 30, so the row and the table grow.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await page.keyboard.type('two');
  const [grown] = await objects(page);
  expect(grown?.h).toBeGreaterThan(100);
  const [row] = (grown as unknown as TableObject).table.rows;
  expect(row?.cells.map(({ text }) => text.paragraphs[0]?.runs[0]?.text)).toEqual(['one', 'two', undefined]);
  // From the second cell seven Tabs reach the ninth and last one, and the eighth begins a fourth
  // row.
  for (let cell = 2; cell <= 9; cell++) await page.keyboard.press('Tab');
  await page.keyboard.type('new');
  const longer = (await objects(page))[0] as unknown as TableObject;
  expect(longer.table.rows[3]?.cells[0]?.text.paragraphs[0]?.runs[0]?.text).toBe('new');
});
