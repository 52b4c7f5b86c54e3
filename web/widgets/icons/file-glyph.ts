/*
 * Chooses an icon name and a tint from an entry's name and two flags, without looking at its
 * content. Links are decided first, then folders, then the ending table.
 */
import type { Glyph } from './app-glyphs.ts';
import type { IconName } from './icons.ts';

/**
 * The patterns are anchored at the end, so `archive.tar.gz` counts by `.gz` alone. None has the
 * `g` flag, which would make `test` remember a position between calls.
 */
const FILE_TYPES: readonly (readonly [ending: RegExp, icon: IconName, tint: string])[] = [
  [/\.(png|jpe?g|gif|webp|avif|bmp|svg|ico)$/i, 'image', '#5fc4d8'],
  [/\.(mp3|wav|ogg)$/i, 'music', '#d885c8'],
  [/\.(mp4|webm|mov)$/i, 'film', '#b08fe8'],
  [/\.(zip|gz|tar)$/i, 'package', '#98a2b3'],
  [/\.pdf$/i, 'filePdf', '#e87f8a'],
  [/\.(md|markdown)$/i, 'fileMd', '#6fa5e8'],
  [/\.html?$/i, 'fileHtml', '#e8875f'],
  [/\.pptx?$/i, 'filePpt', '#e8875f'],
  [/\.docx?$/i, 'fileDoc', '#6fa5e8'],
  [/\.(xlsx?|csv)$/i, 'fileXls', '#7ec95e'],
  [/\.(m?js|ts|py|go|rs|java|c|h|sh|css|json)$/i, 'code', '#7ec95e'],
];

/** The glyph of a directory entry; `link` marks a shortcut or symbolic link. */
export function fileGlyph(name: string, dir = false, { link = false } = {}): Glyph {
  // Must precede the folder test, or a linked folder would look like a plain one.
  if (link) return { icon: dir ? 'folderLink' : 'fileLink', tint: '#7eb8f0' };
  if (dir) return { icon: 'folder', tint: '#e8b45f' };
  const type = FILE_TYPES.find(([ending]) => ending.test(name));
  return type ? { icon: type[1], tint: type[2] } : { icon: 'doc', tint: '' };
}
