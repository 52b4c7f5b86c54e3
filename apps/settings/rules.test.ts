import { expect, test } from 'vitest';
import { accountGlyph, formatAmount, formatExpiry } from './account/format.ts';
import { analyzeSolidOrGradient, analyzeWallpaperPixels } from './appearance/analysis.ts';
import { newWallpaper, readWallpaper, wallpaperValue } from './appearance/wallpaper.ts';
import { workspaceLabel } from './doctor/paths.ts';
import { mcpTarget } from './extensions/mcp-target.ts';
import { canBeTested, modalityTag } from './models/catalogue.ts';
import { shownTime } from './records/records.ts';

test.each([
  ['#e2695a', { theme: 'light', accent: '#e2695a' }],
  ['#ff0000', { theme: 'dark', accent: '#e2695a' }],
  ['#00ffff', { theme: 'light', accent: '' }],
  ['#0000ff', { theme: 'dark' }],
  ['#7d8798', { theme: 'light' }],
])('a wallpaper of %s gives theme and accent', (color, match) => {
  const found = analyzeSolidOrGradient({ ...newWallpaper(), kind: 'color', color });
  expect(found).toMatchObject(match);
  expect(found?.accent).toBe('accent' in match ? match.accent : undefined);
});

test('pixels that can’t be seen say nothing, and a few colourful ones choose no accent', () => {
  expect(analyzeWallpaperPixels([255, 0, 0, 20])).toBe(null);
  const grey = Array.from({ length: 20 }, () => [128, 128, 128, 255]).flat();
  expect(analyzeWallpaperPixels([...grey, 255, 0, 0, 255])).toEqual({ theme: 'light' });
});

test.each([
  ['gradient: #aabbcc , #112233 , 45deg', 'gradient:#aabbcc,#112233,45'],
  ['gradient:#aabbcc', 'gradient:#aabbcc,#2e1b47,160'],
  ['color:', 'color:#10131c'],
  ['image:', ''],
  ['aurora', 'aurora'],
])('the wallpaper "%s" is written back as "%s"', (value, written) => {
  expect(wallpaperValue({ ...newWallpaper(), ...readWallpaper(value) })).toBe(written);
});

test('servers are named without what one logs in with', () => {
  expect(mcpTarget({ url: 'https://me:pass@tools.example.com/mcp?key=123' })).toBe('https://tools.example.com/mcp');
  expect(mcpTarget({ command: 'npx', args: ['server', '--api-key', 's3cret', '--token=s3cret', '--port=1'] })).toBe(
    'npx server --api-key *** --token=*** --port=1',
  );
});

test('amounts, dates, names and folders are shown short', () => {
  expect([12.5, 3.456, 2.999, 12].map(formatAmount)).toEqual(['12.5', '3.46', '3', '12']);
  expect(['2025-01-31 08:05', '2025-01-31', 'soon', ''].map(formatExpiry)).toEqual([
    '2025-01-31 08:05:00',
    '2025-01-31',
    'soon',
    '',
  ]);
  expect([{ phone: '(021) 5' }, { email: 'ann@x.org' }, { nickname: '小明' }, {}].map(accountGlyph)).toEqual([
    '0',
    'A',
    '小',
    '',
  ]);
  const id = 'ab'.repeat(32);
  expect(workspaceLabel(`/data/workspaces/${id}/notes`)).toBe('/data/workspaces/abababab…/notes');
  expect(workspaceLabel(`/data/workspaces/${id}0/notes`)).toContain(id);
  const now = new Date(2026, 10, 29, 12);
  expect(shownTime(new Date(2026, 10, 29, 9, 5, 3).toISOString(), now)).toBe('09:05:03');
  expect(shownTime(new Date(2026, 10, 28, 21, 40).getTime() / 1000, now)).toBe('11-28 21:40:00');
  const entry = { id: 'm', input: ['text', 'image', 'video'], output: ['image'] };
  expect([modalityTag(entry), canBeTested(entry)]).toEqual(['in:image/video  out:image', false]);
});
