/*
 * Checks the board in a real browser: drawing by mouse and touch, undo, dragging, deleting, full
 * screen and saving. The drawing helpers share the Press type, so drawFlowChart runs unchanged
 * with either kind of pointer, at points counted from the corner of the stage. Other tests skip
 * the drawing and store a packed body through the app's calls, which gives cards with known ids
 * and coordinates. The expected positions follow from those coordinates, so changing a node means
 * working out the numbers again.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { packBody } from '../../../src/common/board/body/body.ts';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { firstBase, invokeKnowledge, newBoard, saveByKey } from '../../support/browser/knowledge-app.ts';
import { loadShell, openShell } from '../../support/browser/shell.ts';

/** What is drawn, as the page holds it. */
const pictureOf = (stage: Locator) =>
  stage.locator('.board-world').evaluate((world) => world.innerHTML.replaceAll(/<!--.*?-->| selected| hover/g, ''));

/**
 * One gesture: down at the first point, through the others in order, then up. With a single point
 * it is a plain click or tap.
 */
type Press = (...points: [x: number, y: number][]) => Promise<void>;

/** Presses at the first point and moves through the others. */
async function byMouse(stage: Locator): Promise<Press> {
  // The corner is read once, so a Press stays valid only while the stage keeps its place on the
  // page.
  const { x: left = 0, y: top = 0 } = (await stage.boundingBox()) ?? {};
  const { mouse } = stage.page();
  return async ([x, y], ...others) => {
    await mouse.move(left + x, top + y);
    await mouse.down();
    for (const [toX, toY] of others) await mouse.move(left + toX, top + toY, { steps: 4 });
    await mouse.up();
  };
}

async function byFinger(stage: Locator): Promise<Press> {
  const { x: left = 0, y: top = 0 } = (await stage.boundingBox()) ?? {};
  // Touches that move go through the DevTools protocol, which ties this helper to Chromium.
  const devtools = await stage.page().context().newCDPSession(stage.page());
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [number, number][]) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y]) => ({ x: left + x, y: top + y })),
    });
  return async (start, ...others) => {
    await touch('touchStart', start);
    // A finger gets one move for each point and nothing between, so callers pass a middle point to
    // make it a real drag.
    for (const point of others) await touch('touchMove', point);
    // The protocol wants an empty list of points at the end of a touch, hence no argument.
    await touch('touchEnd');
  };
}

/** A circle and a diamond with a connector between them, and words in both. */
async function drawFlowChart(page: Page, stage: Locator, press: Press, [x, y]: [number, number]): Promise<void> {
  const { keyboard } = page;
  // The letters choose the tool for the gesture that follows: o for the circle, d for the diamond,
  // c for the connector.
  await keyboard.press('o');
  await press([x, y], [x + 50, y + 50], [x + 90, y + 90]);
  await keyboard.press('d');
  await press([x, y + 170], [x + 50, y + 220], [x + 90, y + 260]);
  await keyboard.press('c');
  // Both ends lie 4 pixels inside the shapes. With y at 90 the circle ends at 180 and the diamond
  // begins at 260, and the connector runs from 176 to 264.
  await press([x + 45, y + 86], [x + 45, y + 120], [x + 45, y + 174]);
  // These are the middles of the shapes: y + 45 in the circle from y to y + 90, and y + 215 in the
  // diamond from y + 170 to y + 260.
  for (const [top, words] of [
    [y + 45, 'Start'],
    [y + 215, 'Sure?'],
  ] as const) {
    // On a busy machine two presses may be too far apart to be a double one.
    do {
      await press([x + 45, top]);
      await press([x + 45, top]);
    } while (!(await stage.locator('textarea').isVisible()));
    await keyboard.type(words);
    // The field has to be closed, or the letter that chooses the next tool would be typed as text.
    await keyboard.press('Escape');
  }
}

test('a chart drawn by mouse and by finger can be undone to the blank board, redone, saved and loaded', async () => {
  const { page, openApp } = await openShell({ hasTouch: true });
  const window = await openApp('knowledge');
  let stage = await newBoard(window);
  await drawFlowChart(page, stage, await byMouse(stage), [60, 90]);
  await drawFlowChart(page, stage, await byFinger(stage), [400, 90]);
  // Each chart has two shapes and one connector, and there are two charts.
  expect(await stage.locator('.board-draw, .board-links g').count()).toBe(6);
  const drawn = await pictureOf(stage);

  // Five steps for each chart: two shapes, one connector and two texts.
  const steps = 10;
  for (let step = 0; step < steps; step++) await page.keyboard.press('Control+z');
  await expect.poll(() => stage.locator('.board-draw, .board-links g').count()).toBe(0);
  // Back at the blank board nothing differs from what was saved, so the mark must go although
  // there were edits.
  await expect.poll(() => window.getByText('Not saved').count()).toBe(0);
  for (let step = 0; step < steps; step++) await page.keyboard.press('Control+Shift+z');
  await expect.poll(() => pictureOf(stage)).toBe(drawn);

  await saveByKey(window);
  await loadShell(page);
  // The board must come up by itself after the reload; the stage is looked up again from the page,
  // as nothing here opens the app.
  stage = page.locator('.board-stage');
  await expect.poll(() => pictureOf(stage)).toBe(drawn);
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('cards are dragged, turned back by Escape, and deleted only while the board has the focus', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  const nodes = [
    { id: 'a', type: 'text', x: 60, y: 90, width: 200, height: 100, text: 'One' },
    { id: 'b', type: 'text', x: 360, y: 90, width: 200, height: 100, text: 'Two' },
  ];
  const content = packBody({ title: 'Plan', doc: { nodes, edges: [{ id: 'e', fromNode: 'a', toNode: 'b' }] } });
  const board = { action: 'create', target: 'entry', kb, title: 'Plan', modality: 'canvas', content };
  const { entry } = await invokeKnowledge(window, board);
  await openApp('knowledge', { kb, id: entry.id });
  const stage = window.locator('.board-stage');
  const card = stage.locator('[data-id=a]');
  await card.waitFor();
  const press = await byMouse(stage);
  // Reads the position the card is drawn at, which changes during a drag, before anything is
  // saved.
  const place = () => card.evaluate((element) => (element as HTMLElement).style.left);

  const { x: left = 0, y: top = 0 } = (await stage.boundingBox()) ?? {};
  await page.mouse.move(left + 100, top + 130);
  await page.mouse.down();
  // The press lands inside the card, and the pointer goes 50 pixels to the right, so left grows
  // from 60 to 110. The button stays down for the Escape below.
  await page.mouse.move(left + 150, top + 230, { steps: 3 });
  expect(await place()).toBe('110px');
  await page.keyboard.press('Escape');
  await page.mouse.up();
  // Letting go after Escape must not finish the drag after all, nor leave an unsaved change
  // behind.
  expect([await place(), await window.getByText('Not saved').count()]).toEqual(['60px', 0]);

  await press([100, 130], [130, 130]);
  expect(await place()).toBe('90px');
  // The card was just dragged, but the focus is now on a button outside the board, so Delete must
  // not reach the card.
  await window.locator('.doc-bar button').first().focus();
  await page.keyboard.press('Delete');
  expect(await card.count()).toBe(1);
  // The press on a blank spot gives the board the focus again; the next one picks the card, which
  // now covers x from 90 to 290.
  await press([300, 400]);
  await press([120, 130]);
  await page.keyboard.press('Delete');
  // The connector goes with the card, since one of its ends is gone.
  expect([await card.count(), await stage.locator('.board-links g').count()]).toEqual([0, 0]);
  await page.keyboard.press('Control+z');
  await card.waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
  expect(await stage.locator('[data-id]').count()).toBe(0);
});

test('a board that fills the screen keeps its menus and the way back', async () => {
  const { page, openApp } = await openShell();
  const window = await openApp('knowledge');
  await newBoard(window);
  await window.getByRole('button', { name: 'Full screen' }).click();
  await window.getByRole('button', { name: 'Add', exact: true }).click();
  // The menu is searched for in the whole page, but it must be usable while one element fills the
  // screen.
  await page.getByRole('menuitem', { name: 'Timeline' }).click();
  await window.getByText('Step 3').waitFor();
  await window.getByRole('button', { name: 'Leave full screen' }).click();
  await page.waitForFunction(() => !document.fullscreenElement);
});

test('a slow save ends in its own board, whichever is on screen by then', async () => {
  const { page, openApp } = await openShell({ config: { web: { restoreWindows: false } } });
  // Saves that are held back, as functions that send them on when called.
  const held: (() => void)[] = [];
  // A route applies to sockets opened after it is set, which is why the shell is loaded again
  // below. Answers from the server pass through untouched.
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((message) => {
      if (String(message).includes('"action":"update"')) held.push(() => server.send(message));
      else server.send(message);
    });
  });
  await loadShell(page);
  const window = await openApp('knowledge');
  const kb = await firstBase(window);
  const ids: string[] = [];
  for (const title of ['Left', 'Right']) {
    const nodes = [{ id: title, type: 'text', x: 60, y: 90, width: 200, height: 100, text: title }];
    const content = packBody({ title, doc: { nodes } });
    const call = { action: 'create', target: 'entry', kb, title, modality: 'canvas', content };
    ids.push((await invokeKnowledge(window, call)).entry.id);
  }
  const [left = '', right = ''] = ids;
  const stage = window.locator('.board-stage');
  await openApp('knowledge', { kb, id: left });
  await stage.locator('[data-id=Left]').waitFor();
  const press = await byMouse(stage);
  // Moves the left card from x 60 to 120. The same press serves the right board later, as both are
  // shown on the same stage.
  await press([100, 130], [160, 130]);
  await page.keyboard.press('Control+s');
  await expect.poll(() => held.length).toBe(1);

  await openApp('knowledge', { kb, id: right });
  await stage.locator('[data-id=Right]').waitFor();
  // Leaves the right board with an unsaved move from y 90 to 190 while the save of the left one is
  // still held.
  await press([100, 130], [100, 230]);
  held.pop()?.();
  const bodyOf = async (id: string) =>
    (await invokeKnowledge(window, { action: 'get', target: 'entry', kb, id })).entry.body;
  await expect.poll(() => bodyOf(left)).toContain('"x":120,"y":90');
  // The late save must not write to the right board, whose stored card is still at its first
  // place.
  expect(await bodyOf(right)).toContain('"x":60,"y":90');
  // Nor may the answer to that save mark the board on screen as saved.
  expect(await window.locator('.doc-state').innerText()).toBe('Not saved');
  await openApp('knowledge', { kb, id: left });
  await stage.locator('[data-id=Left]').waitFor();
  expect(await window.getByText('Not saved').count()).toBe(0);
});
