/*
 * Checks pagePicture in a real browser page. One test compares its drawing with the browser's own
 * screenshot of the same element, and the other makes sure that a replaced style sheet isn't
 * mistaken for the one before. Code inside evaluate runs in the page, so the function is fetched
 * from the app there and only its type is imported here.
 */
import { expect, test } from 'vitest';
import { openSmallApp } from '../../../../test/support/browser/office-page.ts';
import type { pagePicture } from './page-picture.ts';

/**
 * Mixes what a picture has to carry over: a rule with a variable, inline styles, several
 * typefaces, Chinese text, a table, an SVG, an image and a canvas.
 */
const PAGE = `<style>.sheet p{color:var(--ink);margin:8px 0}.sheet .t td{border:1px solid #888;padding:4px 9px}</style>
<div class="pages" style="zoom:1"><div class="sheet" style="position:absolute;left:0;top:0;width:500px;height:420px;padding:24px;background:#fff;font:15px Carlito;box-sizing:border-box">
<p style="font-weight:700">Quarterly report: <i>final</i></p><p style="font-family:'Noto Sans CJK SC'">年度报告，第三季度的增长为 12%。</p>
<p style="font-family:Gelasio">A serif line with “quotes” — and a dash.</p>
<table class="t" style="border-collapse:collapse"><tr><td>North</td><td>120</td></tr><tr><td>South</td><td>98</td></tr></table>
<svg width="200" height="80"><rect width="60" height="80" fill="#3a74d6"/><circle cx="120" cy="40" r="30" fill="#d9663d"/></svg>
<img width="80" height="60"><canvas width="60" height="40"></canvas></div></div>`;

test('the picture of a page looks like the page', async () => {
  const { page } = await openSmallApp();
  await page.evaluate(async (html) => {
    document.body.insertAdjacentHTML('beforeend', html);
    const canvas = document.querySelector<HTMLCanvasElement>('.sheet canvas');
    const context = canvas?.getContext('2d');
    // Gives the canvas content of its own. Cloning an element doesn't copy a canvas's pixels, so a
    // picture that lost them would differ here.
    context?.fillRect(5, 5, 30, 20);
    const blob = await new Promise<Blob | null>((resolve) => canvas?.toBlob(resolve));
    const image = document.querySelector<HTMLImageElement>('.sheet img');
    if (!blob || !image) throw new Error('no picture');
    // A blob address can't be loaded from within an SVG image, so this one shows whether pictures
    // are made data.
    image.src = URL.createObjectURL(blob);
    // The screenshot must not be taken before the image and the typefaces are ready.
    await Promise.all([image.decode(), document.fonts.ready]);
  }, PAGE);
  const shot = await page.locator('.sheet').screenshot();
  const different = await page.evaluate(async (base64) => {
    const { pagePicture: draw } = L.app as unknown as { pagePicture: typeof pagePicture };
    const element = document.querySelector<HTMLElement>('.sheet');
    if (!element) throw new Error('no page');
    // At scale 1 the canvas has 500 by 420 pixels, the sheet's size, so both pictures can be
    // compared pixel by pixel.
    const canvas = await draw(element, { width: 500, height: 420, scale: 1 });
    const image = new Image();
    image.src = `data:image/png;base64,${base64}`;
    await image.decode();
    const other = new OffscreenCanvas(500, 420).getContext('2d');
    other?.drawImage(image, 0, 0);
    const [a, b] = [canvas.getContext('2d'), other].map((context) => context?.getImageData(0, 0, 500, 420).data);
    let count = 0;
    for (let at = 0; a && b && at < a.length; at += 4) {
      // Four bytes make a pixel. The largest difference among red, green and blue counts, and
      // alpha is left out. A difference up to 40 passes, which leaves room for slightly different
      // edges of letters.
      const distance = Math.max(...[0, 1, 2].map((i) => Math.abs((a[at + i] ?? 0) - (b[at + i] ?? 0))));
      if (distance > 40) count++;
    }
    return count / (500 * 420);
  }, shot.toString('base64'));
  // Of the 210,000 pixels fewer than 2,100 may differ.
  expect(different).toBeLessThan(0.01);
});

test('a sheet that took the place of another one counts, though it is as long', async () => {
  const { page } = await openSmallApp();
  const pixels = await page.evaluate(async () => {
    const { pagePicture: draw } = L.app as unknown as { pagePicture: typeof pagePicture };
    document.body.insertAdjacentHTML('beforeend', '<p id="page" style="width:9px;height:9px"></p>');
    const element = document.getElementById('page');
    const found: number[][] = [];
    // Both colours have twelve characters, so the two sheets are equally long and only their text
    // tells them apart.
    for (const color of ['rgb(200,0,0)', 'rgb(0,0,200)']) {
      const sheet = document.head.appendChild(document.createElement('style'));
      sheet.textContent = `#page{background:${color}}`;
      const canvas = element && (await draw(element, { width: 9, height: 9, scale: 1 }));
      found.push(Array.from(canvas?.getContext('2d')?.getImageData(4, 4, 1, 1).data ?? []));
      // Removed before the next round, so that the number of sheets is the same both times as
      // well.
      sheet.remove();
    }
    return found;
  });
  // One pixel from the middle for each colour, in the order drawn. Red twice would mean that the
  // first sheet's styles were used again.
  expect(pixels).toEqual([
    [200, 0, 0, 255],
    [0, 0, 200, 255],
  ]);
});
