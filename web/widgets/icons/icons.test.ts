/*
 * Checks the finished icon strings as a whole and the choice of glyphs by sample names.
 */
import { expect, test } from 'vitest';
import { emojiTileStyle } from './app-glyphs.ts';
import { fileGlyph } from './file-glyph.ts';
import { icon, ICONS } from './icons.ts';

test('every icon is one self-sized drawing that can stand in a page many times', () => {
  for (const [name, svg] of Object.entries(ICONS)) {
    expect(svg, name).toMatch(
      /^<svg viewBox="0 0 2[04] 2[04]" width="1em" height="1em"[^>]* aria-hidden="true"><.+<\/svg>$/,
    );
    // Ids would clash once a drawing is repeated in a page, and "undefined" betrays a missing
    // value in a template string.
    expect(svg, name).not.toMatch(/ id=|<title|undefined/);
  }
  // `constructor` is inherited by plain objects, so it shows that the lookup accepts own keys
  // only.
  expect(['nope', '', 'constructor'].map(icon)).toEqual(['', '', '']);
});

test('files and emoji apps get their glyphs', () => {
  const names = ['A.PNG', 'archive.tar.gz', 'Makefile', '.md'];
  expect(names.map((name) => fileGlyph(name).icon)).toEqual(['image', 'package', 'doc', 'fileMd']);
  expect(fileGlyph('a.png', true, { link: true }).icon).toBe('folderLink');
  expect(emojiTileStyle('abc')).toMatch(/hsla\(234,.*hsla\(274,/);
});
