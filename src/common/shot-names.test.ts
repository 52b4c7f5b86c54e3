/*
 * Pins that separators in a title become underscores, so its dots stay within one file name.
 */
import { expect, test } from 'vitest';
import { shotId, shotPath } from './shot-names.ts';

test('no title can lead a capture out of its folder', () => {
  const noon = new Date(2026, 0, 2, 12, 3, 4);
  expect(shotPath(' My App: ../x ', `${shotId('r-17')}.png`, noon)).toBe(
    'generated/app-shots/2026-01-02/My_App_.._x-120304-r17.png',
  );
  // A title of separators alone falls back to `app`.
  expect(shotPath('//', 'stream.png', noon)).toBe('generated/app-shots/2026-01-02/app-120304-stream.png');
});
