/*
 * Tests the frame around an app's window: its geometry, title bar, menus, dialog layer, element
 * picker, focus and screenshots. Nearly every test opens the same fixture app, moves it with the
 * mouse or reaches the app's own interface through withOs, and then reads boxes from the page or
 * the words that the app logs in its output element. Many expected numbers follow from the
 * manifest's window size and from the viewport, so changing either means working them out again.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { loadShell, openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';

const code = readFileSync(new URL('fixtures/showcase-app.js', import.meta.url), 'utf8');
/**
 * The 900x500 given here is the size that the tests for maximising and for the screenshot
 * calculate with.
 */
const apps = { notes: { code, manifest: 'title: Notes\nwindow: 900x500' } };

/**
 * Besides what the shell helper returns, this gives the window and a reader for the app's log. A
 * setup that brings its own apps replaces the fixture.
 */
async function openNotes(setup?: ShellSetup) {
  const opened = await openShell({ apps, ...setup });
  const window = await opened.openApp('notes');
  return { ...opened, window, log: () => window.locator('output').textContent() };
}

async function boxOf(element: Locator) {
  // An element without a box, such as a hidden one, gives zeros, so a comparison fails with
  // numbers instead of throwing.
  const { x = 0, y = 0, width = 0, height = 0 } = (await element.boundingBox()) ?? {};
  return { x, y, width, height };
}

async function drag(page: Page, handle: Locator, dx: number, dy: number): Promise<void> {
  // Hovering puts the pointer on the middle of the handle, the same point from which the target is
  // reckoned, so the pointer travels exactly dx and dy.
  await handle.hover();
  const { x, y, width, height } = await boxOf(handle);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 4 });
  await page.mouse.up();
}

test('a window is dragged, resized, zoomed and minimised, and is back in its place after a reload', async () => {
  const { page, window } = await openNotes();
  const title = window.locator('.t-title');
  const start = await boxOf(window);

  await drag(page, title, -60, 40);
  // Pulling the corner 2000 to the left runs into the smallest width, 320. The left edge stays
  // where the first drag put it, and the height grows by the 30 pulled down.
  await drag(page, window.locator('[data-dir=se]'), -2000, 30);
  const placed = { x: start.x - 60, y: start.y + 40, width: 320, height: start.height + 30 };
  expect(await boxOf(window)).toEqual(placed);

  await drag(page, window.locator('[data-dir=n]'), 0, -2000);
  // The upper edge stops at 28 while the lower one stays. With y 100 and height 530, for example,
  // the lower edge is at 630 and the new height is 602.
  const tall = { ...placed, y: 28, height: placed.y + placed.height - 28 };
  expect(await boxOf(window)).toEqual(tall);

  await window.locator('.titlebar').dblclick({ position: { x: 160, y: 5 } });
  await expect.poll(() => boxOf(window)).toMatchObject({ x: 0, width: 1360 });
  // Restore has to bring back the box from before the zoom, not the one the app was opened with.
  await window.getByRole('button', { name: 'Restore' }).click();
  await expect.poll(() => boxOf(window)).toEqual(tall);

  const saved = (minimized: boolean) =>
    page.waitForResponse((response) => {
      const request = response.request();
      // A request without a body gives undefined here, which equals neither true nor false, so it
      // can't pass for a save.
      return request.url().includes('windowLayout') && request.postData()?.includes('"minimized":true') === minimized;
    });
  // Each save is awaited, or a late answer to an earlier one could pass for the last.
  await Promise.all([saved(true), window.getByRole('button', { name: 'Minimize' }).click()]);
  await window.waitFor({ state: 'hidden' });
  // A minimised window has no visible button to click, so it is brought back through the app's
  // interface.
  await Promise.all([saved(false), withOs(window, (os) => os.restore())]);

  await loadShell(page);
  // The box is polled, because the window has to be built anew from the saved layout after
  // loading.
  await expect.poll(() => boxOf(page.locator('.window'))).toEqual(tall);
});

test('dragging a maximised window gives it its old size under the pointer', async () => {
  const { page, window } = await openNotes();
  await window.getByRole('button', { name: 'Maximize' }).click();
  // The drag must not begin while the window is still on its way to full size, so both the layout
  // and the end of the tiling are awaited.
  await page.waitForFunction(() => shell.store.windows[0]?.layout === 'max' && !shell.store.tiling);

  await page.mouse.move(340, 50);
  await page.mouse.down();
  await page.mouse.move(340, 200);
  await page.mouse.up();
  // The pointer took hold at 340 of 1360, a quarter of the way across. It stays a quarter of the
  // way across the old width: 340 - 225 puts the left edge at 115. The top lies 20 above the
  // pointer's 200.
  expect(await boxOf(window)).toEqual({ x: 340 - 900 / 4, y: 180, width: 900, height: 500 });
});

test("the title bar's controls reach the app, by pointer and by keyboard", async () => {
  const { page, window, log } = await openNotes();
  await window.getByRole('button', { name: 'Share' }).click();

  await window.getByRole('button', { name: 'More', exact: true }).click();
  expect(await accessibilityFaults(page)).toEqual([]);
  // Seven steps down reach the entry that the app logs as export.
  for (let row = 0; row < 7; row++) await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');

  await window.locator('.t-model-button').click();
  await page.keyboard.type('qwen');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');

  await window.getByRole('button', { name: 'Search notes' }).click();
  await page.keyboard.type('g');
  await window.getByRole('option', { name: 'Garden plan' }).click();

  // The log proves the order as well as the arrival: typing g is reported before the choice, and
  // the search field loses its focus last. The app gets the key b for Garden plan, not its label.
  await expect.poll(log).toBe('share export model:hub/qwen/qwen4 input:g pick:b blur');
  expect(await window.locator('.popup').count()).toBe(0);
});

test('tabs that do not fit go behind a button, and in a narrow window all of them do', async () => {
  const { page, window } = await openNotes();
  await withOs(window, (os) => {
    // The last of the twelve tabs is the active one, which would be the first to fall out if tabs
    // were simply cut off at the end.
    const items = Array.from({ length: 12 }, (_, n) => ({ key: `k${n}`, label: `Note ${n}`, on: n === 11 }));
    os.setTitleTabs({ items, onPick: (key) => os.setTitle(key) });
  });
  const more = window.locator('.t-tab-more');
  await more.waitFor();
  const shown = await window.locator('.doc-tab-label').allTextContents();
  // The button shows how many tabs are hidden. Those and the visible ones must make twelve, with
  // the active tab still in sight.
  expect([shown.at(-1), shown.length + Number(await more.textContent())]).toEqual(['Note 11', 12]);

  await drag(page, window.locator('[data-dir=e]'), -180, 0);
  await expect.poll(async () => Number(await more.textContent())).toBe(12);
  await more.click();
  await page.locator('.ctx-menu').getByText('Note 3').click();
  // The pick handler writes the key into the title, so the window's label tells which tab was
  // chosen.
  expect(await window.getAttribute('aria-label')).toBe('k3');
});

test('a tab that is held drags its window, and from down there the list of models stays on screen', async () => {
  const { page, window } = await openNotes();
  await withOs(window, (os) => os.setTitleTabs({ items: [{ key: 'a', label: 'Shopping', on: true }] }));
  const { x, y } = await boxOf(window.getByText('Shopping'));
  await page.mouse.move(x + 10, y + 10);
  await page.mouse.down();
  // The mouse rests until the title bar has captured the pointer, the sign that the hold has
  // become a drag. Chromium gives the mouse the pointer id 1.
  await page.waitForFunction(() => document.querySelector('.titlebar')?.hasPointerCapture(1));
  await page.mouse.move(x + 10, 600);
  await page.mouse.up();
  expect((await boxOf(window)).y).toBeGreaterThan(560);

  await window.locator('.t-model-button').click();
  const list = await boxOf(window.locator('.model-picker'));
  // Without a known viewport the limit is 0, so the check fails instead of passing unnoticed.
  expect(list.y + list.height).toBeLessThanOrEqual(page.viewportSize()?.height ?? 0);
});

// The two positions push the window over opposite edges: at -150 it sticks out on the left, and at
// 700 its 900 pixels reach 1600, beyond the right edge of a 1360 wide screen.
test.each([
  ['macos', -150, ['More', 'model']],
  ['windows', 700, ['Window menu']],
])('in the %s style, the menus of a window in a bottom corner stay on screen', async (windowStyle, x, buttons) => {
  const { page, window } = await openNotes({ config: { web: { appearance: { windowStyle } } } });
  const { width = 0, height = 0 } = page.viewportSize() ?? {};
  // The place is written straight into the store. It leaves 130 pixels between the window's top
  // and the bottom of the screen, too few for a long menu to open downwards.
  await page.evaluate((place) => Object.assign(shell.store.windows[0] ?? {}, place), { x, y: height - 130 });
  for (const name of buttons) {
    const button = window.getByRole('button', { name }).first();
    await button.click();
    // Hovering over File opens its submenu, so that it is measured along with the first menu.
    if (name === 'Window menu') await window.getByRole('menuitem', { name: 'File' }).hover();
    await window.locator('.popup').first().waitFor();
    for (const drop of await window.locator('.popup').all()) {
      const box = await boxOf(drop);
      // The smallest of the gaps on the left, top and right decides, so one comparison keeps a
      // distance of 8 on three sides.
      expect(Math.min(box.x, box.y, width - box.x - box.width)).toBeGreaterThanOrEqual(8);
      // The menu must end above its button, which means that it opened upwards.
      expect(box.y + box.height).toBeLessThanOrEqual((await boxOf(button)).y);
    }
    await page.keyboard.press('Escape');
  }

  await window.getByRole('button', { name: 'Search notes' }).click();
  const search = await boxOf(window.locator('.t-search-pop'));
  expect(search.y + search.height).toBeLessThan(height);
});

test('a dialog in the dialog layer takes clicks, and the app around it still does', async () => {
  const { window } = await openNotes();
  await withOs(window, (os) => {
    // The outer element covers the whole layer on purpose. The click on the app's button gets
    // through only if the layer lets the pointer pass everywhere but on the dialog.
    os.modalTarget.innerHTML = `<div style="position: absolute; inset: 0">
      <div role="dialog" style="position: absolute; right: 20px; bottom: 20px"><input type="checkbox"></div>
    </div>`;
  });
  await window.getByRole('dialog').getByRole('checkbox').check();
  await window.getByText('Clicked 0').click();
  await window.getByText('Clicked 1').waitFor();
});

test("in the Windows style, the icon holds the app's menus", async () => {
  const { page, window, log } = await openNotes({ config: { web: { appearance: { windowStyle: 'windows' } } } });
  await window.getByRole('button', { name: 'Window menu' }).click();
  await window.getByRole('menuitem', { name: 'File' }).hover();
  await window.getByRole('menuitem', { name: 'Save' }).click();
  await page.keyboard.press('Control+s');
  // The word stands twice because the menu entry and its shortcut lead to the same action.
  await expect.poll(log).toBe('save save');

  await window.getByRole('button', { name: 'Close window' }).click();
  await window.waitFor({ state: 'detached' });
});

test('an element is picked through the crosshair, and can be shown again', async () => {
  const { page, window } = await openNotes();
  // The promise is kept and not awaited here, as it resolves with the pick that the click further
  // down makes.
  const picked = withOs(window, (os) => new Promise((onPick) => os.pick.inspect({ onPick })));
  await window.locator('.pick-layer.inspecting').waitFor();
  const button = await boxOf(window.getByText('Clicked 0'));
  // A bare mouse click is needed: the picking layer lies over the button, and a click through the
  // locator would wait for the button to be uncovered.
  await page.mouse.click(button.x + 5, button.y + 5);
  expect(await picked).toMatchObject({ text: 'Clicked 0', path: 'div/button', appId: 'notes' });

  await withOs(window, (os) => os.pick.reveal({ path: 'div/button' }));
  await expect.poll(async () => (await boxOf(window.locator('.pick-box'))).x).toBe(Math.round(button.x));
  // The label still says 0, so the click that picked the button did not also press it.
  expect(await window.getByText('Clicked 0').count()).toBe(1);
});

test('the shortcuts follow the Tab key into another window', async () => {
  const { page, window, openApp } = await openNotes();
  const other = await openApp('notes');
  await other.and(page.locator('.focused')).waitFor();
  await other.getByRole('button', { name: 'Close' }).focus();
  // Going backwards from the second window's button takes the focus into the first window, and the
  // mark of the focused window has to follow without a click.
  await page.keyboard.press('Shift+Tab');
  await window.and(page.locator('.focused')).waitFor();
});

test('tiled windows lie side by side', async () => {
  const { page, window, openApp } = await openNotes();
  const second = await openApp('notes');
  await page.mouse.click(1300, 700, { button: 'right' });
  await page.locator('.ctx-menu').getByText(/^Tile/).click();
  await expect
    .poll(async () => {
      const [a, b] = await Promise.all([boxOf(window), boxOf(second)]);
      // Equal tops and left edges further apart than one width mean no overlap, whichever of the
      // two equally wide windows is on the left.
      return a.y === b.y && Math.abs(a.x - b.x) > a.width;
    })
    .toBe(true);
});

test('full screen takes the dialog layer along, and a screenshot by screen sharing is cut to the window', async () => {
  const { page, window, workspace } = await openNotes({
    args: ['--auto-accept-this-tab-capture'],
    isWhole: true,
    // The preview app need not be installed for the picture to be stored.
    expectedErrors: [/preview/],
  });
  const choose = async (name: string) => {
    await window.getByRole('button', { name: 'More', exact: true }).click();
    await window.getByRole('menuitem', { name }).click();
  };
  // The place is the front part of a selector. The one ending in > accepts the layer as a direct
  // child, the other at whatever depth.
  const dialogLayerIn = (place: string) => window.locator(`${place} .win-app-modal-host`).count();

  await choose('Enter full screen');
  await expect.poll(() => dialogLayerIn('.win-body')).toBe(1);
  await page.evaluate(() => document.exitFullscreen());
  // After leaving full screen the layer must be back in its usual parent, or dialogs would stay
  // tied to the app's body.
  await expect.poll(() => dialogLayerIn('.win-main >')).toBe(1);

  await choose('Screenshot by screen sharing');
  // The stored picture opens in a second window, whose options name the file relative to the
  // workspace.
  const path = await (await page.waitForFunction(() => shell.store.windows[1]?.options.path)).jsonValue();
  const png = readFileSync(join(workspace, String(path)));
  // In a PNG the width is at byte 16 and the height at byte 20, both big-endian. Comparing the
  // ratio, 1.8 within 0.05, leaves the screen's pixel density out of it.
  expect(png.readUInt32BE(16) / png.readUInt32BE(20)).toBeCloseTo(900 / 500, 1);
});
