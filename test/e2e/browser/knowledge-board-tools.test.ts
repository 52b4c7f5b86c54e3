/*
 * Drives the canvas board of the knowledge app in a real browser, from drawing with the mouse to
 * exported files and what survives a killed server. Both tests start from openBoard, which creates
 * an empty board by calls to the app and hands back helpers that take places on the stage. The
 * first test compares exports with a screenshot pixel by pixel, so it clears the screen of extras
 * before taking one. The second runs two server processes on one home folder, and must see the
 * draft and its pictures stored before it kills the first.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { paneOf } from '../../support/browser/chat-pane.ts';
import { openPage } from '../../support/browser/page.ts';
import { loadShell, openApp, openShell, type ShellSetup, withOs } from '../../support/browser/shell.ts';
import { tempDir } from '../../support/home.ts';
import { needs } from '../../support/needs.ts';
import { startWebProgram } from '../../support/program.ts';

type Place = readonly [x: number, y: number];

/** Opens a blank board. Places are pixels from the corner of its stage, which at first shows the board's origin there. */
async function openBoard(setup: ShellSetup = {}) {
  const shell = await openShell(setup);
  const window = await shell.openApp('knowledge');
  const board = await withOs(window, async (os) => {
    const { data: bases } = await os.invoke<{ kbs: { id: string }[] }>('knowledge', { action: 'list', target: 'kb' });
    const kb = bases?.kbs[0]?.id ?? '';
    const entry = { action: 'create', target: 'entry', kb, title: 'Flow', modality: 'canvas', content: '' };
    const { data } = await os.invoke<{ entry: { id: string } }>('knowledge', entry);
    return { kb, id: data?.entry.id ?? '' };
  });
  await shell.openApp('knowledge', board);
  // The board gets the room of the chat.
  await paneOf(window).toggle.click();
  const { mouse } = shell.page;
  const stage = window.locator('.board-stage');
  // Measured after the chat is toggled, since that changes the room of the stage. The box is read
  // once, so places are off if the stage moves later. With its corner at (300, 80), the place [60,
  // 145] is the page point (360, 225).
  const { x, y } = (await stage.boundingBox()) ?? { x: 0, y: 0 };
  const at = ([left, top]: Place) => [x + left, y + top] as const;
  return {
    ...shell,
    window,
    board,
    stage,
    tool: (name: string) => window.locator('.board-toolbar').getByRole('button', { name, exact: true }),
    click: (place: Place) => mouse.click(...at(place)),
    doubleClick: (place: Place) => mouse.dblclick(...at(place)),
    hover: (place: Place) => mouse.move(...at(place)),
    async drag(from: Place, to: Place) {
      await mouse.move(...at(from));
      await mouse.down();
      await mouse.move(...at(to), { steps: 4 });
      await mouse.up();
    },
  };
}

const menuRow = (page: Page, name: string) => page.locator('.ctx-menu').getByText(name, { exact: true });

async function exportAs(page: Page, more: Locator, name: string): Promise<string> {
  await more.click();
  await menuRow(page, 'Export').hover();
  // Waiting starts before the click that causes the download, or a quick one could be missed.
  const download = page.waitForEvent('download');
  await menuRow(page, name).click();
  const file = join(tempDir(), 'board');
  await (await download).saveAs(file);
  return file;
}

/** The share of pixels that are clearly of another colour in one PNG than in the other, seen at the size of the first. */
function difference(page: Page, ...pictures: readonly [Buffer, Buffer]): Promise<number> {
  // The browser decodes the PNGs, and the buffers travel as base64 because arguments of evaluate
  // are serialized.
  return page.evaluate(
    async (sources) => {
      const images = sources.map((source) => Object.assign(new Image(), { src: `data:image/png;base64,${source}` }));
      await Promise.all(images.map((image) => image.decode()));
      const { width = 0, height = 0 } = images[0] ?? {};
      const [a, b] = images.map((image) => {
        const canvas = new OffscreenCanvas(width, height).getContext('2d');
        canvas?.drawImage(image, 0, 0, width, height);
        return canvas?.getImageData(0, 0, width, height).data;
      });
      // Without a drawing context the pictures count as wholly different, so the comparison fails
      // instead of passing unseen.
      if (!a || !b) return 1;
      let other = 0;
      for (let at = 0; at < a.length; at += 4) {
        // Alpha is left out. A channel of 200 against 130 differs by 70 and is let through; 200
        // against 127 differs by 73 and marks the pixel.
        const isOther = [0, 1, 2].some((channel) => Math.abs((a[at + channel] ?? 0) - (b[at + channel] ?? 0)) > 72);
        if (isOther) other++;
      }
      // Four bytes make a pixel: 100 by 100 pixels are 40,000 bytes, and 60 marked ones give
      // 0.006.
      return other / (a.length / 4);
    },
    pictures.map((picture) => picture.toString('base64')),
  );
}

test('a flow chart is drawn with the mouse, and its PNG and PDF look like the board', async (context) => {
  needs(context, 'poppler');
  const { page, window, tool, click, doubleClick, drag } = await openBoard();
  const steps = [
    { shape: 'Rounded rectangle', place: [60, 145], text: 'Order' },
    { shape: 'Diamond', place: [300, 120], text: 'In stock?' },
    { shape: 'Cylinder', place: [540, 120], text: 'Ship it' },
  ] as const;
  for (const { shape, place, text } of steps) {
    await tool('Shape').click();
    await window.getByRole('button', { name: shape, exact: true }).click();
    await click(place);
    // The place [60, 145] gets its double click at (120, 205), inside the new shape, which opens
    // its text for typing.
    await doubleClick([place[0] + 60, place[1] + 60]);
    await page.keyboard.type(text);
  }
  // A press on blank board ends the typing, so the drags below do not start with an open text
  // field.
  await click([400, 420]);
  await drag([220, 195], [300, 195]);
  await drag([450, 195], [540, 195]);
  await click([375, 230]);
  await window.locator('.board-selection-bar').getByRole('button', { name: 'Fill' }).click();
  // The colours leave the shape in view that they are for.
  const [palette, shape] = await Promise.all(
    [window.locator('.board-palette'), window.locator('.board-draw').nth(1)].map((each) => each.boundingBox()),
  );
  // The second shape is the diamond. If no palette is shown, its x is undefined and the
  // expectation fails too.
  expect(palette?.x).toBeGreaterThan((shape?.x ?? 0) + (shape?.width ?? 0));
  await window.getByRole('button', { name: 'Green' }).click();
  await click([400, 420]);
  await expect.poll(() => window.locator('.board-links polyline').count()).toBe(2);

  const more = tool('More');
  await more.click();
  await menuRow(page, 'Grid').click();
  const png = readFileSync(await exportAs(page, more, 'Picture (PNG) · Small'));
  // In a PNG the width is the big-endian number at byte 16 and the height the one at byte 20,
  // right after the signature and the head of the first chunk.
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)];
  const boxes = await window
    .locator('.board-draw')
    .evaluateAll((all) => all.map((el) => el.getBoundingClientRect().toJSON()));
  // The clip starts 32 pixels left of and above the outermost shapes and takes its size from the
  // PNG, so the exported margin has to be 32 pixels as well for the two to line up.
  const [x, y] = [Math.min(...boxes.map(({ x }) => x)) - 32, Math.min(...boxes.map(({ y }) => y)) - 32];
  // The pointer leaves the board first, as a hover effect would be in the screenshot but not in
  // the export.
  await page.mouse.move(0, 0);
  const screen = await page.screenshot({ clip: { x, y, width, height } });
  expect(await difference(page, screen, png)).toBeLessThan(0.006);

  const pdf = await exportAs(page, more, 'PDF');
  // PDF has 72 points to the inch, so 144 gives two pixels a point; difference scales that down to
  // the screenshot. With -singlefile the output is the given name plus .png, without a page
  // number.
  execFileSync('pdftoppm', ['-r', '144', '-png', '-singlefile', pdf, pdf]);
  expect(await difference(page, screen, readFileSync(`${pdf}.png`))).toBeLessThan(0.012);
});

/** Puts a picture on the system's clipboard that no encoder can make small. */
function copyScreenshot(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const canvas = new OffscreenCanvas(2000, 1900);
    const context = canvas.getContext('2d');
    const noise = new ImageData(2000, 1900);
    // getRandomValues throws for more than 65,536 bytes at once, so the 15,200,000 bytes are
    // filled in 232 slices, the last of them shorter.
    for (let at = 0; at < noise.data.length; at += 65_536) crypto.getRandomValues(noise.data.subarray(at, at + 65_536));
    // Full opacity keeps the random colours as they are. Three random bytes for each of 3,800,000
    // pixels leave about 11.4 million that can't be compressed.
    for (let at = 3; at < noise.data.length; at += 4) noise.data[at] = 255;
    context?.putImageData(noise, 0, 0);
    const picture = await canvas.convertToBlob({ type: 'image/png' });
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
  });
}

const picturesOf = (window: Locator) => window.locator('.board-draw image');

/** How many bytes each picture on the board has. */
const pictureSizes = (window: Locator) =>
  picturesOf(window).evaluateAll((images) =>
    Promise.all(
      images.map(async (image) => {
        const response = await fetch(image.getAttribute('href') ?? '');
        // A failed request counts as 0 bytes, which shows up in the sizes instead of ending the
        // test with an error.
        return response.ok ? (await response.blob()).size : 0;
      }),
    ),
  );

test('large screenshots outlive the page and the server, and what was copied last is pasted', async () => {
  const clipboard = { permissions: ['clipboard-read', 'clipboard-write'] };
  const { page, window, board, home, server, tool, click, hover } = await openBoard(clipboard);
  await tool('Memo').click();
  await click([60, 300]);
  await page.keyboard.type('From the board');
  // Escape leaves the text field, so that the copy below takes the memo and not a selection within
  // its text.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+c');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('From the board');
  await hover([400, 420]);
  await page.keyboard.press('Control+v');
  // The board's own copy is now out of date: pasting has to follow the system's clipboard, not
  // what the board copied earlier.
  await page.evaluate(() => navigator.clipboard.writeText('From elsewhere'));
  await page.keyboard.press('Control+v');
  await expect.poll(() => window.locator('.board-editor textarea').inputValue()).toBe('From elsewhere');
  await page.keyboard.press('Escape');
  // Undo takes back the memo from elsewhere, which leaves the first one and its pasted copy.
  await page.keyboard.press('Control+z');
  expect(await window.locator('.board-memo').allInnerTexts()).toEqual(['From the board', 'From the board']);

  for (const count of [1, 2]) {
    await copyScreenshot(page);
    await page.keyboard.press('Control+v');
    await expect.poll(() => picturesOf(window).count()).toBe(count);
  }
  const draft = () =>
    withOs(window, (os) => os.storage.get(`${Reflect.get(globalThis, 'draftKey')}`)).then(JSON.stringify);
  // The callback in draft runs in the page and can't see variables of the test, so the key is
  // handed over as a global. This has to happen before draft is first called.
  await page.evaluate((key) => Reflect.set(globalThis, 'draftKey', key), `${board.kb}.draft.${board.id}`);
  await expect.poll(draft).toMatch(/drawing-.*drawing-/);
  const kept = await draft();
  // The pictures have over ten million bytes each, so a draft this short can only name them, not
  // contain them.
  expect(kept.length).toBeLessThan(20_000);
  // The pictures take longer than the text that names them.
  const folder = `~/.ostrel/knowledge/${board.kb}/assets/${board.id}`;
  for (const name of new Set(kept.match(/drawing-\w+\.\w+/g))) {
    const address = `${server.origin}/api/files?path=${folder}/${name}&token=${server.token}`;
    await expect.poll(async () => (await fetch(address, { method: 'HEAD' })).status).toBe(200);
  }

  await page.close({ runBeforeUnload: false });
  // SIGKILL leaves the server no time to write anything, so the new process has just what was on
  // disk.
  await server.stop('SIGKILL');
  const restarted = await startWebProgram(home);
  const later = await openPage(clipboard);
  await loadShell(later, restarted.url);
  const reopened = await openApp(later, 'knowledge', board);
  await expect.poll(() => picturesOf(reopened).count()).toBe(2);
  const sizes = await pictureSizes(reopened);
  // Both pictures must still come in full: a missing or shrunken one would pull the minimum below
  // ten million.
  expect(Math.min(...sizes)).toBeGreaterThan(10_000_000);

  await picturesOf(reopened).last().click();
  await later.keyboard.press('Control+x');
  await expect.poll(() => picturesOf(reopened).count()).toBe(1);
  await later.keyboard.press('Control+v');
  // The cut picture was the last and comes back as the last, so the list must match in order as
  // well as in size. It is polled because a picture that can't be fetched yet counts as 0.
  await expect.poll(() => pictureSizes(reopened)).toEqual(sizes);
});
