// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { shotId, shotPath } from './shot-names.ts';
import { cropOf, parseBorderRadii } from './tab-capture.ts';

test('no title can lead a capture out of its folder', () => {
  const noon = new Date(2026, 0, 2, 12, 3, 4);
  expect(shotPath(' My App: ../x ', `${shotId('r-17')}.png`, noon)).toBe(
    'generated/app-shots/2026-01-02/My_App_.._x-120304-r17.png',
  );
  expect(shotPath('//', 'stream.png', noon)).toBe('generated/app-shots/2026-01-02/app-120304-stream.png');
});

test.each([
  ['12px', [12, 12, 12, 12]],
  ['50%', [100, 100, 100, 100]],
  ['10px 20px', [10, 20, 10, 20]],
  ['1px 2px 500px', [1, 2, 100, 2]],
])('the border radius %s gives the corners %j', (borderRadius, radii) => {
  expect(parseBorderRadii({ borderRadius }, 300, 200)).toEqual(radii);
});

test('the crop is scaled, sits at the bottom of a taller frame and stays inside it', () => {
  const box = { left: 100, top: 50, width: 1300, height: 200 };
  const crop = cropOf(box, { width: 1280, height: 700 }, { width: 2560, height: 1500 });
  expect(crop).toEqual({ left: 200, top: 200, width: 2360, height: 400 });
});
