import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { DrawingApp } from '../../../../../test/support/browser/fixtures/drawing/app.ts';
import { openDrawing } from '../../../../../test/support/browser/office-page.ts';
import { tempDir } from '../../../../../test/support/home.ts';
import { convertOffice } from '../../../../../test/support/libreoffice.ts';
import { deckFile } from '../../../../../test/support/office-files.ts';
import { formats } from '../../package/formats.ts';
import { open } from '../../package/source-package.ts';
import { write } from '../../package/zip.ts';
import { savePackage } from '../../source/save-package.ts';
import { PRESET_NAMES } from '../geometry/presets.ts';
import type { DrawingObject } from '../model.ts';
import { writeObjects } from '../write/objects.ts';
import { writeContext } from '../write/part-context.ts';

declare const L: { app: DrawingApp };

const SLIDE = 'ppt/slides/slide1.xml';
/** A slide of 10 by 5.625 inches. */
const [WIDTH, HEIGHT] = [960, 540];

/** What LibreOffice makes of a slide with these objects, as a picture of the slide's size. */
async function officePicture(objects: readonly DrawingObject[]): Promise<string> {
  const pkg = await open(readFileSync(await deckFile()));
  const { files } = savePackage({
    pkg,
    doc: {},
    format: formats.pptx!,
    parts: [
      {
        name: SLIDE,
        source: SLIDE,
        changed: true,
        write: (rels, session) =>
          writeObjects(
            pkg.text(SLIDE) ?? '',
            objects,
            writeContext({ session, rels, vocabulary: 'p', media: new Map(), from: { pkg, part: SLIDE } }),
          ),
      },
    ],
  });
  const file = join(tempDir(), 'drawn.pptx');
  writeFileSync(file, new Uint8Array(await (await write(files)).arrayBuffer()));
  const [picture = ''] = await convertOffice([file], 'png');
  return readFileSync(picture).toString('base64');
}

/** The share of pixels that differ visibly between the page and a picture of it. */
async function difference(page: Page, other: string): Promise<number> {
  const own = await page.screenshot({ clip: { x: 40, y: 40, width: WIDTH, height: HEIGHT } });
  return page.evaluate(
    async ({ pictures, width, height }) => {
      const [a, b] = await Promise.all(
        pictures.map(async (base64) => {
          const image = new Image();
          image.src = `data:image/png;base64,${base64}`;
          await image.decode();
          const context = new OffscreenCanvas(width, height).getContext('2d')!;
          context.drawImage(image, 0, 0, width, height);
          return context.getImageData(0, 0, width, height).data;
        }),
      );
      let count = 0;
      for (let at = 0; a && b && at < a.length; at += 4) {
        const distance = [0, 1, 2].map((i) => Math.abs((a[at + i] ?? 0) - (b[at + i] ?? 0)));
        // Edges are smoothed a little differently.
        if (Math.max(...distance) > 100) count++;
      }
      return count / (width * height);
    },
    { pictures: [own.toString('base64'), other], width: WIDTH, height: HEIGHT },
  );
}

test('every preset shape looks as in LibreOffice', async () => {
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
  const [page, picture] = await Promise.all([openDrawing(), officePicture(shapes)]);
  await page.evaluate((objects) => L.app.load(objects), shapes);
  expect(await difference(page, picture)).toBeLessThan(0.01);
}, 60_000);
