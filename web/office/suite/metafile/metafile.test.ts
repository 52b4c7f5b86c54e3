/*
 * Checks that the EMF, WMF and TIFF readers show a drawing as its PNG does. LibreOffice converts
 * one drawing into all four formats, and the bytes travel as base64 into a browser page. There the
 * code under test turns three of them into PNG blobs, and each result is painted at a common size
 * and compared with the model pixel by pixel. The test passes when the share of clearly different
 * pixels stays under a limit.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openSmallApp } from '../../../../test/support/browser/office-page.ts';
import { tempDir } from '../../../../test/support/home.ts';
import { convertOffice } from '../../../../test/support/libreoffice.ts';
import type { documentModules } from '../page/document-modules.ts';

/**
 * Only a type on this side: the name is used inside the callback of page.evaluate, which runs in
 * the browser, so the opened page has to supply the value.
 */
declare const L: ReturnType<typeof documentModules>;

/** A red frame around nothing. */
const RING =
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAYAAAAf8/9hAAAABGdBTUEAALGPC/xhBQAAACBjSFJNAAB6JgAAgIQAAPoAAACA6AAAdTAAAOpgAAA6mAAAF3CculE8AAAABmJLR0QA/wD/AP+gvaeTAAAAB3RJTUUH6gwaFi0PKWFQAgAAADlJREFUOMtjYKAQMDIwMDD8Z2D4T6ZmRiZKXTAMDGDBJcEIDWAYwBXQA+8F2oUBsYlr4L0w8AZQDABpiQYec8y1TgAAACV0RVh0ZGF0ZTpjcmVhdGUAMjAyNi0xMi0yNlQyMjo0NToxNSswMDowMKFDHv8AAAAldEVYdGRhdGU6bW9kaWZ5ADIwMjYtMTItMjZUMjI6NDU6MTUrMDA6MDDQHqZDAAAAAElFTkSuQmCC';

/**
 * Mixes what the readers must handle: fills with and without an outline, a curve, a polygon, Latin
 * and Chinese text, text turned by 0.6 radians and an embedded PNG.
 */
const DRAWING = `<?xml version="1.0" encoding="UTF-8"?>
<office:document xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0" xmlns:style="urn:oasis:names:tc:opendocument:xmlns:style:1.0"
 xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0" xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0"
 xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0" xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
 office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.graphics">
<office:automatic-styles>
 <style:style style:name="g" style:family="graphic"><style:graphic-properties draw:fill="solid" draw:fill-color="#88aadd" draw:stroke="solid" svg:stroke-color="#204060" svg:stroke-width="0.1cm"/></style:style>
 <style:style style:name="b" style:family="graphic"><style:graphic-properties draw:fill="solid" draw:fill-color="#ddeeff" draw:stroke="none"/></style:style>
 <style:style style:name="t" style:family="graphic"><style:graphic-properties draw:fill="none" draw:stroke="none"/></style:style>
 <style:style style:name="f" style:family="text"><style:text-properties fo:font-size="20pt" fo:font-family="Liberation Sans"/></style:style>
</office:automatic-styles>
<office:body><office:drawing><draw:page>
 <draw:rect draw:style-name="b" svg:x="0cm" svg:y="0cm" svg:width="14cm" svg:height="9cm"/>
 <draw:ellipse draw:style-name="g" svg:x="2cm" svg:y="2cm" svg:width="5cm" svg:height="3cm"/>
 <draw:polygon draw:style-name="g" svg:x="8cm" svg:y="2cm" svg:width="4cm" svg:height="3cm" svg:viewBox="0 0 4000 3000" draw:points="0,0 4000,0 2000,3000"/>
 <draw:frame draw:style-name="t" svg:x="2cm" svg:y="6cm" svg:width="9cm" svg:height="1.2cm"><draw:text-box><text:p><text:span text:style-name="f">Words 中文</text:span></text:p></draw:text-box></draw:frame>
 <draw:frame draw:style-name="t" svg:width="5cm" svg:height="1.2cm" draw:transform="rotate (0.6) translate (7cm 8cm)"><draw:text-box><text:p><text:span text:style-name="f">Turned</text:span></text:p></draw:text-box></draw:frame>
 <draw:frame svg:x="11cm" svg:y="5.5cm" svg:width="2cm" svg:height="2cm"><draw:image><office:binary-data>${RING}</office:binary-data></draw:image></draw:frame>
</draw:page></office:drawing></office:body></office:document>`;

test('metafiles and TIFF pictures look like the same drawing as PNG', async () => {
  const file = join(tempDir(), 'drawing.fodg');
  writeFileSync(file, DRAWING);
  const pictures: Record<string, string> = {};
  for (const format of ['png', 'emf', 'wmf', 'tiff']) {
    // When nothing comes back, the empty path makes readFileSync throw, so a failed conversion
    // cannot pass unnoticed.
    const [picture = ''] = await convertOffice([file], format);
    pictures[format] = readFileSync(picture).toString('base64');
  }
  const { page } = await openSmallApp();
  const differences = await page.evaluate(async (encoded) => {
    const bytes = (name: string) => Uint8Array.from(atob(encoded[name] ?? ''), (char) => char.charCodeAt(0));
    // A page of 21 by 29.7 cm at 30 pixels per centimetre: 21 × 30 = 630 and 29.7 × 30 = 891.
    const [width, height] = [630, 891];
    /** Metafiles hold the page without its margins of a centimetre. */
    const pixels = async (blob: Blob | null, margins = 0) => {
      if (!blob) throw new Error('No picture');
      const image = await createImageBitmap(blob);
      const context = new OffscreenCanvas(width, height).getContext('2d')!;
      // Transparent pixels would otherwise read as black, because the comparison looks at the
      // colours and not at alpha.
      context.fillStyle = 'white';
      context.fillRect(0, 0, width, height);
      // Margins are in centimetres and are cut from the source: with a margin of 1, an image 2100
      // pixels wide starts at x = 100 and gives 1900 pixels.
      const [x, y] = [(image.width * margins) / 21, (image.height * margins) / 29.7];
      context.drawImage(image, x, y, image.width - 2 * x, image.height - 2 * y, 0, 0, width, height);
      return context.getImageData(0, 0, width, height).data;
    };
    const share = async (blob: Blob | null, margins = 0) => {
      // Only the PNG is cropped, so that it covers the same area as a metafile.
      const [own, model] = [await pixels(blob), await pixels(new Blob([bytes('png')]), margins)];
      let different = 0;
      for (let i = 0; i < own.length; i += 4) {
        // Sums the differences in red, green and blue, at most 765. #88aadd against white gives
        // 119 + 85 + 34 = 238 and counts; #ddeeff against white gives 51 and does not.
        if (
          Math.abs(own[i]! - model[i]!) +
            Math.abs(own[i + 1]! - model[i + 1]!) +
            Math.abs(own[i + 2]! - model[i + 2]!) >
          120
        )
          different++;
      }
      return different / (width * height);
    };
    return {
      emf: await share(await L.metafile.toPNG(bytes('emf')), 1),
      wmf: await share(await L.metafile.toPNG(bytes('wmf')), 1),
      tiff: await share(await L.tiff.toPNG(bytes('tiff'))),
    };
  }, pictures);
  // Of 561330 pixels, at most 561 may differ here, and at most 5613 for each metafile.
  expect(differences.tiff).toBeLessThan(0.001);
  expect(differences.emf).toBeLessThan(0.01);
  expect(differences.wmf).toBeLessThan(0.01);
});
