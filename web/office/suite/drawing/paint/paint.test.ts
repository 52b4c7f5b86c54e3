/*
 * Checks the painting in a real browser. Two tests load objects into the drawing page and compare
 * a screenshot, pixel by pixel, with a picture of the same objects: one that LibreOffice made, or
 * one that the app made itself. The last test needs no picture, as it measures where letters stand
 * after tabs. Sizes of objects are in points and those of screenshots in pixels, with 0.75 points
 * to a pixel.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DrawingApp } from '../../../../../test/support/browser/fixtures/drawing/app.ts';
import { openDrawing } from '../../../../../test/support/browser/office-page.ts';
import { drawnDeck } from '../../../../../test/support/browser/drawn-deck.ts';
import { convertOffice } from '../../../../../test/support/libreoffice.ts';
import { PRESET_NAMES } from '../geometry/presets.ts';
import type { PathCommand } from '../geometry/types.ts';
import type { DrawingObject } from '../model.ts';

/**
 * Exists in the browser page, not in the test's process, so it can be used just within functions
 * handed to page.evaluate.
 */
declare const L: { app: DrawingApp };

/** A slide of 10 by 5.625 inches. */
const [WIDTH, HEIGHT] = [960, 540];

/** What LibreOffice makes of a slide with these objects, as a picture of the slide's size. */
async function officePicture(objects: readonly DrawingObject[]): Promise<string> {
  const [picture = ''] = await convertOffice([await drawnDeck(objects)], 'png');
  return readFileSync(picture).toString('base64');
}

/** The share of pixels that differ visibly between the page and a picture of it. */
async function difference(page: Page, other: string, height = HEIGHT): Promise<number> {
  // The slide has to begin 40 pixels from the left and the top of the page, or the two pictures
  // would be shifted against each other.
  const own = await page.screenshot({ clip: { x: 40, y: 40, width: WIDTH, height } });
  // Runs in the page because the browser can decode PNG files. Everything it needs must come in
  // through the argument, since variables of the test aren't visible there.
  return page.evaluate(
    async ({ pictures, width, height }) => {
      const [a, b] = await Promise.all(
        pictures.map(async (base64) => {
          const image = new Image();
          image.src = `data:image/png;base64,${base64}`;
          await image.decode();
          const context = new OffscreenCanvas(width, height).getContext('2d')!;
          // Scales both pictures to the same size, so that the same index means the same place in
          // each.
          context.drawImage(image, 0, 0, width, height);
          return context.getImageData(0, 0, width, height).data;
        }),
      );
      let count = 0;
      // Each pixel takes four bytes: red, green, blue and alpha, of which alpha is left out.
      for (let at = 0; a && b && at < a.length; at += 4) {
        const distance = [0, 1, 2].map((i) => Math.abs((a[at + i] ?? 0) - (b[at + i] ?? 0)));
        // Edges are smoothed a little differently.
        if (Math.max(...distance) > 100) count++;
      }
      return count / (width * height);
    },
    { pictures: [own.toString('base64'), other], width: WIDTH, height },
  );
}

test('every preset shape looks as in LibreOffice', async () => {
  // The last of 17 columns begins at 672 points and ends at 702, within the 720 of the slide. In
  // height there is room for 11 rows, the last from 368 to 393 of 405.
  const columns = 17;
  const shapes = PRESET_NAMES.map((geom, i): DrawingObject => ({
    kind: 'shape',
    id: String(i + 2),
    name: geom,
    x: 8 + (i % columns) * 41.5,
    y: 8 + Math.floor(i / columns) * 36,
    w: 30,
    h: 25,
    geom,
    fill: { t: 'solid', c: '#204080', a: 1 },
    line: { t: 'none', w: 1 },
  }));
  // Neither needs the other, and both take time, so they run side by side.
  const [page, picture] = await Promise.all([openDrawing(), officePicture(shapes)]);
  await page.evaluate((objects) => L.app.load(objects), shapes);
  // Fewer than 5,184 of the 518,400 pixels may differ. This is a limit for the whole slide, so a
  // single small shape that is wrong may stay below it.
  expect(await difference(page, picture)).toBeLessThan(0.01);
});

/**
 * What the simple shapes have in common. It is spread first, so that a shape can replace any of
 * it, such as geom or line.
 */
const PLAIN = { kind: 'shape', name: '', geom: 'rect', line: { t: 'none', w: 1 } } as const;
const fill = (c: string) => ({ t: 'solid', c, a: 1 }) as const;
const [ARROW, OVAL] = [
  { type: 'triangle', w: 'lg', len: 'lg' },
  { type: 'oval', w: 'med', len: 'med' },
];

test('groups, lines and forms look as in LibreOffice, and on paper as on the screen', async () => {
  const stops = [
    { p: 0, c: '#FFEE00', a: 1 },
    { p: 1, c: '#800000', a: 1 },
  ];
  const line = { c: '#204080', a: 1, w: 3, dash: 'dash' };
  // These lie in a square of 100 by 100 that the group stretches to 200 by 100, so the items are
  // widened, mirrored and turned at once. The second one also has a rotation of its own.
  const inner: DrawingObject[] = [
    { ...PLAIN, id: '21', x: 0, y: 0, w: 40, h: 40, geom: 'rtTriangle', fill: fill('#CC3333') },
    { ...PLAIN, id: '22', x: 60, y: 50, w: 40, h: 50, geom: 'rightArrow', rot: 90, fill: fill('#33AA33') },
  ];
  // Drawn in a box of 100 by 80 and shown at 150 by 80, which stretches it sideways by half. The
  // control points at -40 and 120 lie outside the box, though the curve bends toward them.
  const wave = [['M', 0, 40], ['C', 30, -40, 60, 120, 100, 40], ['L', 100, 80], ['Z']] as PathCommand[];
  const scene: DrawingObject[] = [
    {
      kind: 'group',
      id: '20',
      name: '',
      x: 60,
      y: 40,
      w: 200,
      h: 100,
      rot: 20,
      flipH: true,
      inner: { x: 0, y: 0, w: 100, h: 100 },
      items: inner,
    },
    { ...PLAIN, id: '2', x: 330, y: 40, w: 120, h: 80, fill: { t: 'grad', stops, ang: 0, path: 'lin' } },
    {
      ...PLAIN,
      id: '3',
      x: 490,
      y: 40,
      w: 120,
      h: 80,
      rot: 330,
      fill: fill('#88AACC'),
      line: { c: '#CC0000', a: 1, w: 8, dash: 'solid', join: 'miter' },
    },
    {
      ...PLAIN,
      id: '4',
      x: 330,
      y: 160,
      w: 150,
      h: 80,
      geom: 'custom',
      path: { paths: [{ w: 100, h: 80, cmds: wave }] },
      fill: fill('#557722'),
    },
    {
      kind: 'connector',
      id: '5',
      name: '',
      x: 60,
      y: 200,
      w: 200,
      h: 60,
      geom: 'bentConnector3',
      flipV: true,
      line: { ...line, dash: 'solid', head: OVAL, tail: ARROW },
    },
    { kind: 'connector', id: '6', name: '', x: 60, y: 300, w: 250, h: 0, geom: 'line', line },
  ];
  const [page, picture] = await Promise.all([openDrawing(), officePicture(scene)]);
  await page.evaluate((objects) => L.app.load(objects), scene);
  expect(await difference(page, picture)).toBeLessThan(0.01);

  // The text joins after the comparison with LibreOffice and is checked just against the app's own
  // picture.
  const words = {
    paragraphs: [{ props: { bullet: { t: 'char', char: '•' } }, runs: [{ text: 'Text 文字', props: {} }] }],
  } as const;
  const text: DrawingObject = { ...PLAIN, id: '7', x: 330, y: 300, w: 200, h: 60, text: words as never };
  await page.evaluate((objects) => L.app.load(objects), [...scene, text]);
  // The picture is made while the shape is selected, and the selection is lifted before the
  // screenshot. Any marks of the selection that got into the picture would therefore count as a
  // difference.
  await page.evaluate(() => L.app.editor.select(['7']));
  const printed = await page.evaluate(() => L.app.picture());
  await page.evaluate(() => L.app.editor.select([]));
  // Compares an area of 960 by 720, taller than the slide. The limit is stricter here, as both
  // sides come from the same painting code: fewer than 1,383 of 691,200 pixels.
  expect(await difference(page, printed, 720)).toBeLessThan(0.002);
});

test('tabs lead to the stops behind them: text begins, ends or has its middle or its decimal sign there', async () => {
  const page = await openDrawing();
  const stops = [
    { at: 40, align: 'l' },
    { at: 120, align: 'r' },
    { at: 170, align: 'ctr' },
    { at: 240, align: 'dec' },
  ];
  const props = { tabs: stops, marginLeft: 10 };
  // The first paragraph is split into two runs, the second of which begins with a tab, so the
  // stops have to be counted across runs.
  const lines = [['A\tB', '\tCC\tD\t12.34'], ['AAAAAA\tB']];
  const paragraphs = lines.map((texts) => ({ props, runs: texts.map((text) => ({ text, props: {} })) }));
  const text = { insets: { l: 0 }, paragraphs };
  await page.evaluate(
    (objects) => L.app.load(objects),
    [{ ...PLAIN, id: '2', x: 0, y: 0, w: 300, h: 60, text } as DrawingObject],
  );
  /** Each letter and sign with its left and its right edge. */
  const places = await page.evaluate(() => {
    const words = document.querySelector('.drawn-words')!;
    const letters = document.createTreeWalker(words, NodeFilter.SHOW_TEXT);
    const range = document.createRange();
    const found: [letter: string, left: number, right: number][] = [];
    // Goes through the text nodes in the order of the document, so the letters come out in reading
    // order, however the painting has split them into elements.
    while (letters.nextNode()) {
      const { data } = letters.currentNode as Text;
      for (const { index, 0: letter } of data.matchAll(/[^\t]/g)) {
        range.setStart(letters.currentNode, index);
        range.setEnd(letters.currentNode, index + 1);
        const { left, right } = range.getBoundingClientRect();
        const start = words.getBoundingClientRect().left;
        // Relative to the left edge of the words and turned from pixels into points, to be
        // compared with the stops directly.
        found.push([letter, Math.round((left - start) * 0.75), Math.round((right - start) * 0.75)]);
      }
    }
    return found;
  });
  // The letters of the first line are A, B, C, C, D, 1, 2 and the decimal sign. The gaps skip the
  // first C and the two digits, so c is the second C, whose right edge has to meet the stop at
  // 120.
  const [a, b, , c, d, , , sign] = places;
  expect([a?.[1], b?.[1], c?.[2], sign?.[0], sign?.[1]]).toEqual([10, 40, 120, '.', 240]);
  // Both edges were rounded, so their middle can be off by half a point. A precision of -0.3
  // allows a little less than one point.
  expect(((d?.[1] ?? 0) + (d?.[2] ?? 0)) / 2).toBeCloseTo(170, -0.3);
  // The first stop lies within the longer word, so the second one counts.
  expect(places.at(-1)?.[2]).toBe(120);
});
