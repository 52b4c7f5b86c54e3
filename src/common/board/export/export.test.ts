/*
 * Checks the export from board to finished file: scenes are built from small boards, given a plan,
 * and written as SVG or PDF, and line breaking is tried by itself. The PDF test goes furthest,
 * making its pictures with ffmpeg, rendering the page with pdftoppm and reading single pixels
 * back. Its numbers hang together, so a change to the layout there moves the sample points too.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { canvasOf, drawingOf, memo } from '../../../../test/support/board.ts';
import { tempDir } from '../../../../test/support/home.ts';
import { needs } from '../../../../test/support/needs.ts';
import { boardPdf } from './pdf.ts';
import { exportPlan } from './plan.ts';
import { exportScene } from './scene.ts';
import { boardSvg } from './svg.ts';
import { estimateWidth, shortened, textLines } from './text-lines.ts';

test('an export holds what was listed, and an empty one is still a page', () => {
  const doc = canvasOf([memo('a'), memo('b', 200)], ['a>b']);
  // Counts paths, which here are connector lines alone. Listing the two cards but not the
  // connector leaves it out, hence 0.
  const connectors = (ids?: string[]) =>
    exportScene(doc, drawingOf(), ids).items.filter(({ kind }) => kind === 'path').length;
  expect([connectors(), connectors(['a', 'b'])]).toEqual([1, 0]);
  expect(exportPlan(exportScene(canvasOf([]), drawingOf()).bounds, { size: 'large' })).toMatchObject({
    x: -32,
    width: 304,
    pixelHeight: 612,
  });
});

test('neither text nor colour can break out of the SVG, nor name a picture elsewhere', () => {
  const scene = exportScene(
    canvasOf([memo('a', 0, 0, { text: '<b>\n\n&' })]),
    drawingOf([{ type: 'star', strokeColor: '"/><script>', backgroundColor: 'url(//outside/x)' }]),
  );
  const svg = boardSvg(scene, exportPlan(scene.bounds));
  expect([...svg.matchAll(/<tspan [^>]*>([^<]*)/g)].map(([, text]) => text)).toEqual(['&lt;b&gt;', '&amp;']);
  expect(svg).not.toMatch(/<script|outside/);
});

test('the PDF renders, with its cards, text and each kind of picture in place', (context) => {
  needs(context, 'poppler', 'ffmpeg');
  const picture = (color: string, codec: string, format: string) => {
    const args = [
      '-v',
      'error',
      '-f',
      'lavfi',
      '-i',
      `color=${color}:s=16x16`,
      '-frames:v',
      '1',
      '-c:v',
      codec,
      '-pix_fmt',
      format,
      '-f',
      'image2pipe',
      '-',
    ];
    // No media type is given, so the format has to be told from the bytes.
    return { dataURL: `data:;base64,${execFileSync('ffmpeg', args).toString('base64')}` };
  };
  // The palette PNG cannot be embedded, so the fourth picture is expected as an empty frame, white
  // at its centre.
  const files = [
    picture('red', 'png', 'rgba'),
    picture('lime', 'png', 'rgb24'),
    picture('blue', 'mjpeg', 'yuvj420p'),
    picture('red', 'png', 'pal8'),
  ];
  const images = files.map((_file, index) => ({
    type: 'image',
    fileId: index,
    x: 100 + index * 50,
    width: 50,
    height: 50,
  }));
  const scene = exportScene(
    canvasOf([memo('中 a😀', 0, 0, { color: '5' })]),
    drawingOf([...images, { type: 'ellipse', width: 9, height: 9 }], { ...files }),
  );
  const file = join(tempDir(), 'board.pdf');
  // One character becomes one byte; UTF-8 would shift the offsets in the file's table.
  writeFileSync(file, boardPdf(scene, exportPlan(scene.bounds, { pad: 0 })), 'latin1');

  const { stdout, stderr } = spawnSync('pdftoppm', ['-r', '72', file]);
  // Taking 50 rows of 300 pixels from the end skips the image header, whatever its length.
  const pixels = stdout.subarray(-300 * 50 * 3);
  // Dividing by 51 maps 0 to 255 onto one digit from 0 to 5, so pure red is 500 and white 555.
  const colorAt = (x: number) =>
    [...pixels.subarray((44 * 300 + x) * 3).subarray(0, 3)].map((value) => Math.round(value / 51)).join('');
  expect([50, 125, 175, 225, 275].map(colorAt)).toEqual(['455', '500', '050', '005', '555']);
  expect(stderr.toString()).not.toMatch(/xref|damaged|trailer|length/i);
  expect(boardPdf(scene, exportPlan(scene.bounds))).toContain('<4E2D00200061>');
});

test('a long text is broken within its card', () => {
  const lines = (text: string) => textLines(text, 60, (part) => estimateWidth(part, 10, 400));
  expect(lines('ten by ten makes a hundred')).toEqual(['ten by ten', 'makes a', 'hundred']);
  // Six characters would fit, but the comma may not begin a line and takes `字` down with it.
  expect(lines('白板上的文字，要换行。')).toEqual(['白板上的文', '字，要换行。']);
  // Six characters of 6 units fill 36, the ellipsis included.
  expect(shortened('ten by ten', 36, (part) => 6 * part.length)).toBe('ten b…');
  expect(lines('incomprehensible\n\nend')).toEqual(['incomprehe', 'nsible', '', 'end']);
});
