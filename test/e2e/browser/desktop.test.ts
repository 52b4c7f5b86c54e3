/*
 * Tests the desktop by mouse, touch and keyboard: icons, folders, dock, search, appearance,
 * shortcuts and menus. openDesktop starts a shell, by default with three copies of one small app,
 * and waits for the preferences before a test touches anything. Many gestures are checked both in
 * the page and through stored, which reads the saved file; saving comes later than the gesture, so
 * these checks poll. Where a test loads the shell again midway, what it finds afterwards comes
 * from what was saved and not from the old page.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibilityFaults } from '../../support/browser/accessibility.ts';
import { loadShell, openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';

/**
 * Both menu entries count in one global: Save adds 1 and Zoom adds 100, so the sum tells which of
 * them ran. Zoom has a bare letter as its shortcut, which must not fire while that letter is typed
 * into the field.
 */
const code = `export default { mount({ el, os }) {
  globalThis.saves = 0;
  el.innerHTML = '<input aria-label="Text">';
  os.setMenu([
    { label: 'File', items: [{ label: 'Save', accel: 'mod+s', onClick: () => saves++ }] },
    { label: 'View', items: [{ label: 'Zoom', accel: 'z', onClick: () => saves += 100 }] },
  ]);
} }`;
const apps = { alpha: code, beta: code, gamma: code };
const PHONE = { viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true };

/**
 * Compares only the beginning of the key, so folder: and file: find an icon whose full key the
 * test does not know.
 */
const icon = (page: Page, key: string) => page.locator(`.desktop-icons [data-icon-key^="${key}"]`);
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name }).click();

/**
 * Rounds to whole pixels, so that places can be compared for equality: a box at 10 that is 75 wide
 * has its centre at 47.5, which gives 48. An element that is not visible has no box and ends the
 * test with an error.
 */
async function centre(locator: Locator) {
  const box = await locator.boundingBox();
  if (!box) throw new Error('Not on screen');
  return { x: Math.round(box.x + box.width / 2), y: Math.round(box.y + box.height / 2) };
}

/** The shell, with `stored` to read a preference as the server holds it. */
async function openDesktop(setup: ShellSetup = {}) {
  // The caller's setup comes last, so a test can replace the apps or the motion setting.
  const shell = await openShell({ apps, reducedMotion: 'reduce', ...setup });
  const { page, home } = shell;
  const stored = (key: string): unknown => {
    const file = join(home.dataRoot, 'web/appdata/os', `${key}.json`);
    // A preference that was never saved has no file and reads as null, so polling may begin before
    // the first save.
    return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null;
  };
  await page.waitForFunction('shell.store.desktopPrefsLoaded');
  return { ...shell, stored };
}

test.each(['macos', 'windows'])(
  'icons, folders and pins are arranged by mouse and survive a reload (%s)',
  async (windowStyle) => {
    const { page, stored } = await openDesktop({ config: { web: { appearance: { windowStyle } } } });

    // The drop point is counted from the corner of the desktop page. The icon has to settle in a
    // whole cell, column 5 and row 2, saved for the wide layout.
    await icon(page, 'gamma').dragTo(page.locator('.desktop-page'), { targetPosition: { x: 503, y: 274 } });
    await expect.poll(() => stored('iconPos')).toMatchObject({ wide: { gamma: { col: 5, row: 2 } } });
    // The folder made on gamma must stand here after the reload, and so must beta, its first
    // member, once the folder is dissolved.
    const place = await centre(icon(page, 'gamma'));

    await icon(page, 'beta').dragTo(icon(page, 'gamma'));
    const members = page.locator('.folder-pop .dicon');
    await expect
      .poll(() => members.allInnerTexts())
      .toEqual([expect.stringContaining('gamma'), expect.stringContaining('beta')]);
    // Dropped near the left edge of the first member, the last one goes in front of it: gamma,
    // beta becomes beta, gamma.
    await members.last().dragTo(members.first(), { targetPosition: { x: 8, y: 30 } });
    await expect.poll(() => stored('folders')).toMatchObject([{ items: ['beta', 'gamma'] }]);
    expect(await accessibilityFaults(page)).toEqual([]);
    await page.locator('.folder-pop').getByRole('button', { name: 'Close' }).click();

    await icon(page, 'alpha').dragTo(page.getByRole('toolbar', { name: 'Dock' }));
    await expect.poll(() => stored('dockPins')).toContain('alpha');

    await loadShell(page);
    await expect.poll(() => centre(icon(page, 'folder:'))).toEqual(place);
    await icon(page, 'folder:').click({ button: 'right' });
    await choose(page, 'Dissolve Folder');
    await expect.poll(() => centre(icon(page, 'beta'))).toEqual(place);
    await expect.poll(() => stored('folders')).toEqual([]);

    const pin = page.getByRole('toolbar', { name: 'Dock' }).getByRole('button', { name: 'alpha' });
    // The first click opens the app, the second minimizes its window and the third brings it back.
    // The list must hold one entry each time, so no click may open a second window.
    for (const minimized of [false, true, false]) {
      await pin.click();
      await expect
        .poll(() => page.evaluate(() => shell.store.windows.map((win) => win.minimized)))
        .toEqual([minimized]);
    }
    expect(await accessibilityFaults(page)).toEqual([]);
  },
);

test('the icon grid is the same when the shared style sheets come late', async () => {
  const { page } = await openDesktop();
  const place = await centre(icon(page, 'gamma'));

  // Holds the style sheet back until the icons have been drawn without it.
  const late = Promise.withResolvers<void>();
  await page.route('**/app-chrome.css', (route) => late.promise.then(() => route.continue()));
  await loadShell(page);
  await icon(page, 'gamma').waitFor();
  late.resolve();
  // Measured only after the late sheets have been adopted; an equal place before that would prove
  // nothing.
  await page.waitForFunction(() => document.adoptedStyleSheets.length >= 5);
  await expect.poll(() => centre(icon(page, 'gamma'))).toEqual(place);
});

test('on a phone a finger merges icons, pins by a long press and carries an icon to a new page', async () => {
  const { page, stored } = await openDesktop(PHONE);
  const cdp = await page.context().newCDPSession(page);
  type Point = { x: number; y: number };
  // Raw touch events are used because tap can neither hold a finger still nor move it. The list
  // names the fingers on the screen, so touchEnd is sent without points.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints });
  // Starts a drag with a slide of 24 px before going to the target, and waits for the ghost as the
  // sign that the icon was picked up. The finger stays down, so the caller can move on and has to
  // send touchEnd.
  async function carry(key: string, to: Point) {
    const from = await centre(icon(page, key));
    await touch('touchStart', from);
    await touch('touchMove', { x: from.x, y: from.y + 24 });
    await touch('touchMove', to);
    await page.locator('.desktop-drag-ghost').waitFor();
  }

  // The finger rests until the menu opens and is then lifted. The menu must outlast that, since
  // its entry is tapped afterwards.
  await touch('touchStart', await centre(icon(page, 'alpha')));
  await page.getByRole('menu').waitFor();
  await touch('touchEnd');
  await page.getByRole('menuitem', { name: 'Keep in Dock' }).tap();
  await expect.poll(() => stored('dockPins')).toContain('alpha');

  await carry('beta', await centre(icon(page, 'gamma')));
  await touch('touchEnd');
  await page.locator('.folder-pop').waitFor();
  await expect.poll(() => stored('folders')).toMatchObject([{ items: ['gamma', 'beta'] }]);

  await loadShell(page);
  await icon(page, 'folder:').waitFor();
  // The point is 20 px from the right edge of a screen 390 wide, and holding the icon there turns
  // the page. The second page is awaited before the next move, or the icon would be dropped on the
  // first.
  await carry('alpha', { x: 370, y: 400 });
  await page.getByRole('button', { name: 'Page 2' }).and(page.locator('[aria-current=true]')).waitFor();
  await touch('touchMove', { x: 55, y: 96 });
  await touch('touchEnd');
  // The icon was dropped at the top left of the second page, yet its column is 4: the count runs
  // on from the first page. The wide layout stays empty.
  await expect.poll(() => stored('iconPos')).toMatchObject({ wide: {}, narrow: { alpha: { col: 4, row: 0 } } });

  await loadShell(page);
  await icon(page, 'folder:').tap();
  await page.locator('.folder-pop').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  // For a moment after the tap that opened it, the pop-up takes no other.
  await page.clock.setFixedTime(Date.now() + 60_000);
  await page.getByRole('button', { name: 'Dissolve Folder' }).tap();
  await expect.poll(() => stored('folders')).toEqual([]);
  // None of the taps and drags may have opened an app along the way.
  expect(await page.evaluate(() => shell.store.windows.length)).toBe(0);
});

test('a swipe that begins on an icon turns the page and moves no icon', async () => {
  // Thirty icons are more than one page of the narrow screen holds, so there is a page to turn to.
  const crowd = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`app${index}`, code]));
  const { page } = await openDesktop({ ...PHONE, apps: crowd });
  await page.waitForFunction('shell.store.narrowIconPos');
  const layout = () => page.evaluate(() => JSON.stringify([shell.store.narrowIconPos, shell.store.folders]));
  const before = await layout();

  // The page's timers stand still and the events are stamped, so that a slow machine cannot make a long press of it.
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  const cdp = await page.context().newCDPSession(page);
  const began = Date.now() / 1000;
  // The finger moves left by 18, 12, 105 and 120 px, and the empty list added in the loop lifts
  // it. With 16 ms between events the whole swipe takes 80 ms.
  const path = [335, 317, 305, 200, 80].map((x) => [{ x, y: 200 }]);
  for (const [index, touchPoints] of [...path, []].entries()) {
    const type = index === 0 ? 'touchStart' : touchPoints.length > 0 ? 'touchMove' : 'touchEnd';
    await cdp.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: began + index * 0.016 });
  }

  await page.getByRole('button', { name: 'Page 2' }).and(page.locator('[aria-current=true]')).waitFor();
  expect(await layout()).toBe(before);
});

test('the keyboard alone searches, runs commands and reaches the menus of a window', async () => {
  const { page, home } = await openDesktop();
  const { keyboard } = page;
  // Types only once the search field has the focus; otherwise the first letters would go to
  // whatever had it before.
  const search = async (text: string) => {
    await keyboard.press('Control+k');
    await page.getByRole('combobox').and(page.locator(':focus')).waitFor();
    await keyboard.type(text);
  };

  await search('light and dark');
  expect(await accessibilityFaults(page)).toEqual([]);
  await keyboard.press('Enter');
  await expect.poll(() => readFileSync(home.configFile, 'utf8')).toContain('"theme": "dark"');

  // One letter of gamma is missing, and the app must still be the first result. The arrow down
  // reaches the offer to ask, and the arrow up goes back to the app, which Enter opens.
  await search('gmma');
  await keyboard.press('ArrowDown');
  expect(await page.getByRole('option', { selected: true }).innerText()).toContain('Ask Ostrel “gmma”');
  await keyboard.press('ArrowUp');
  await keyboard.press('Enter');

  await page.getByRole('textbox', { name: 'Text' }).focus();
  // The letter goes into the field, and the first save runs. The second save is pressed while the
  // search is open and must not reach the window. After Escape the field has the focus again and
  // takes the second letter.
  await keyboard.press('z');
  await keyboard.press('ControlOrMeta+s');
  await search('');
  await keyboard.press('ControlOrMeta+s');
  await keyboard.press('Escape');
  await keyboard.press('z');
  expect(await page.getByRole('textbox', { name: 'Text' }).inputValue()).toBe('zz');

  await page.getByRole('button', { name: 'File', exact: true }).press('Enter');
  await keyboard.press('ArrowDown');
  await keyboard.press('Enter');
  // One save by shortcut and one from the menu make 2. A save let through by the open search would
  // make it 3, and Zoom would add 100.
  expect(await page.evaluate('saves')).toBe(2);
});

test('theme, accent, wallpaper and window style follow the configuration', async () => {
  const { page } = await openDesktop();
  const set = (key: string, value: string) =>
    page.evaluate((frame) => shell.wsRequest({ op: 'config_set', ...frame }), { key: `web.appearance.${key}`, value });
  // Gathers the look in one object, so that a poll compares values of the same moment. Without the
  // default wallpaper's drawing there is no filter, and it reads as undefined.
  const look = () =>
    page.evaluate(() => ({
      ...Object.fromEntries(Object.entries(document.documentElement.dataset)),
      accent: getComputedStyle(document.body).getPropertyValue('--accent'),
      filter: document.querySelector<HTMLElement>('#wp-default:has(svg)')?.style.filter,
      label: getComputedStyle(document.querySelector('.dicon-label') ?? document.body).color,
    }));

  await set('accent', '#6e8bff');
  await expect
    .poll(look)
    .toMatchObject({ theme: 'light', accent: '#6e8bff', filter: 'hue-rotate(48deg)', menubarTone: 'light' });

  // A white picture under the dark theme sets the two against each other. The labels must go by
  // the wallpaper and turn dark; on black they turn light again.
  const white =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><path d="M0 0h9v9H0z" fill="white"/></svg>';
  await set('theme', 'dark');
  await set('wallpaper', `image:data:image/svg+xml;base64,${btoa(white)}`);
  await expect.poll(look).toMatchObject({ theme: 'dark', label: 'rgb(27, 34, 46)', menubarTone: 'dark' });

  await set('wallpaper', 'color:#000');
  await set('windowStyle', 'windows');
  await expect.poll(look).toMatchObject({ os: 'windows', label: 'rgb(233, 236, 241)' });
  // With this window style the attribute has to be gone, and not just keep its last value.
  expect(await look()).not.toHaveProperty('menubarTone');

  await page.locator('.mb-clock').click();
  await page.getByRole('switch', { name: 'Show the Clock' }).click();
  await page.getByRole('button', { name: 'VovazoRE menu' }).click();
  await choose(page, 'Show the Clock');
  await page.locator('.mb-clock').waitFor();
});

test('a shortcut renames its file, and offers to go when the file has', async () => {
  const { page, openApp, workspace, stored } = await openDesktop({
    files: { 'docs/a.md': 'x'.repeat(1536) },
    expectedErrors: [/404.*op=stat/],
  });
  const window = await openApp('alpha');
  await withOs(window, (os) => os.addToDesktop('docs/a.md'));
  // Empties the window list in place, so that no window lies over the icon.
  await page.evaluate(() => shell.store.windows.splice(0));

  await icon(page, 'file:').click({ button: 'right' });
  await choose(page, 'Rename');
  await page.getByRole('textbox').fill('b.md');
  await page.keyboard.press('Enter');
  // The rename must change the file's path, not only the label of the shortcut.
  await expect.poll(() => stored('fileShortcuts')).toEqual([{ id: expect.any(String), path: 'docs/b.md', dir: false }]);

  await icon(page, 'file:').click({ button: 'right' });
  await choose(page, 'Properties');
  // The file was written with 1536 characters of one byte each, and 1536 / 1024 is 1.5.
  expect(await page.getByRole('dialog').innerText()).toContain('1.5 KB');
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.keyboard.press('Escape');

  // Deletes the file without the shell's knowledge. The click on the shortcut then finds it
  // missing, which explains the expected 404, and confirming the dialog removes the shortcut.
  rmSync(join(workspace, 'docs/b.md'));
  await icon(page, 'file:').click();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => stored('fileShortcuts')).toEqual([]);
});

test('an app is turned off from its menu, and a hidden dock comes out at the edge of the screen', async () => {
  const { page } = await openDesktop({ config: { web: { appearance: { windowStyle: 'windows' } } } });
  await icon(page, 'beta').click({ button: 'right' });
  await choose(page, 'Turn Off');
  await icon(page, 'beta').and(page.locator('.off')).waitFor();

  const dock = page.getByRole('toolbar', { name: 'Dock' });
  const inSight = async () => (await centre(dock)).y < 860;
  await dock.click({ button: 'right', position: { x: 300, y: 20 } });
  await choose(page, 'Hide Automatically');
  // The order matters. Far away at 500 the dock is hidden, at 859 the edge brings it out, at 805
  // it stays because it is already out, and at 790 the pointer has left it.
  for (const [y, shown] of [
    [500, false],
    [859, true],
    [805, true],
    [790, false],
  ] as const) {
    await page.mouse.move(600, y);
    await expect.poll(inSight).toBe(shown);
  }
});

test('an uninstalled app leaves the disk, the desktop and its folder', async () => {
  const { page, home, stored } = await openDesktop();
  // Alpha is pinned and then put in a folder with beta, so uninstalling it has to clear both
  // places. The folder itself stays, with beta alone.
  await icon(page, 'alpha').dragTo(page.getByRole('toolbar', { name: 'Dock' }));
  await icon(page, 'alpha').dragTo(icon(page, 'beta'));
  await page.locator('.folder-pop').getByRole('button', { name: 'Close' }).click();

  const pin = page.getByRole('toolbar', { name: 'Dock' }).getByRole('button', { name: 'alpha' });
  await pin.click({ button: 'right' });
  await choose(page, 'Uninstall');
  await page.getByRole('button', { name: 'OK' }).click();
  await pin.waitFor({ state: 'detached' });
  await expect.poll(() => stored('folders')).toMatchObject([{ items: ['beta'] }]);
  expect(existsSync(join(home.dataRoot, 'apps/alpha'))).toBe(false);
});

test('a menu entry whose app is not installed says so', async () => {
  const { page } = await openDesktop();
  // Takes the app out of the page's list only. The menu still offers it, and choosing it opens a
  // window that says it is missing.
  await page.evaluate(() => (shell.store.apps = shell.store.apps.filter(({ name }) => name !== 'settings')));
  await page.mouse.click(700, 500, { button: 'right' });
  await choose(page, 'Settings');
  await page.locator('.window').getByText('This app isn’t installed').waitFor();
});

test('a refused token is asked for again', async () => {
  const { page, server } = await openDesktop({ expectedErrors: [/401|WebSocket/] });
  await page.evaluate(() => localStorage.setItem('ostrel.token', 'stale'));
  await page.reload();
  // The spaces around the token must not matter, as they easily come along when it is pasted.
  await page.getByRole('textbox', { name: 'Access token' }).fill(` ${server.token} `);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Connected' }).waitFor();
});

test('a submenu stays on a small screen, and the arrow keys reach it', async () => {
  const { page, openApp } = await openDesktop({ viewport: { width: 390, height: 780 } });
  await withOs(await openApp('alpha'), (os) => {
    const children = [{ label: 'Archive', fn: () => os.notify('Archived') }];
    // Opens 240 px from the right edge and 10 px above the lower one, so there is little room for
    // the menu and its submenu on either side.
    os.contextMenu({ clientX: innerWidth - 240, clientY: 770 }, [{ label: 'Move to', children }]);
  });
  await page.getByRole('menu').waitFor();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowRight');
  // Besides the edges this checks that the focus is inside the submenu, since Enter can choose its
  // entry only from there.
  const onScreen = (menu: Element) => {
    const { left, right, bottom } = menu.getBoundingClientRect();
    return left >= 0 && right <= innerWidth && bottom <= innerHeight && menu.contains(document.activeElement);
  };
  await expect.poll(() => page.locator('.cm-sub').evaluate(onScreen)).toBe(true);
  await page.keyboard.press('Enter');
  await page.getByText('Archived').waitFor();
});
