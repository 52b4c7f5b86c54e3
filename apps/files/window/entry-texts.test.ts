/*
 * Checks how paths and names come out as text: quoted for a shell, escaped in the Markdown facts,
 * split into crumbs and read back from storage. The quoting is tried on a real `sh`, so the first
 * test needs one on the machine. The others compare plain values.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { collapse, crumbsOf } from '../browse/crumbs.ts';
import { normalizePlaces } from '../browse/places.ts';
import type { Text } from '../texts/texts.ts';
import { shellQuotePath } from './entry-commands.ts';
import { infoMarkdown } from './info.ts';

/**
 * Gives each key back as its own text, so the expected strings hold keys such as `infoPath`.
 */
const t: Text = String;

test('a folder of any name reaches the shell as one word', () => {
  // Holds spaces, a command substitution, both quotes, backticks and a backslash before an `n`,
  // which must not turn into a line break.
  const path = `/a b/$(touch x)/it's "so" \`y\`/\\n`;
  expect(execFileSync('sh', ['-c', `printf %s ${shellQuotePath(path)}`], { encoding: 'utf8' })).toBe(path);
  expect(shellQuotePath("C:/it's")).toBe("'C:/it''s'");
});

test('a name is shown as it stands among the facts', () => {
  const name = '[x](javascript:1) | `y`';
  const info = { name, path: name, abs: `/${name}`, dir: false, size: 0, mtime: 0, kind: 'file' };
  const row = { name, label: name, path: name, dir: false, size: 0, mtime: 0 };
  const markdown = infoMarkdown(info, row, t, 'en-US');
  expect(markdown).toContain(String.raw`### &#91;x&#93;&#40;javascript\:1&#41; \| \`y\``);
  // A raw template cannot hold a bare backtick, so the backslashes before them are taken out
  // afterwards. The one before the bar has to stay.
  expect(markdown).toContain(
    String.raw`| **infoPath** | \`\` [x](javascript:1) \| \`y\` \`\` |`.replaceAll('\\`', '`'),
  );
});

test.each([
  ['C:/Users/x', ['@computer', 'C:/', 'C:/Users', 'C:/Users/x']],
  ['/usr/bin', ['@computer', '/usr', '/usr/bin']],
  ['/', ['@computer', '/']],
  ['~/.ostrel/uploads', ['~/.ostrel', '~/.ostrel/uploads']],
  ['a/b', ['.', 'a', 'a/b']],
])('the way to %s leads over %j', (path, way) => expect(crumbsOf(path, t).map((crumb) => crumb.path)).toEqual(way));

test('a way of six steps hides those between its first and its last two', () => {
  const { shown, hidden } = collapse(crumbsOf('a/b/c/d/e', t));
  expect([shown, hidden].map((crumbs) => crumbs.map(({ path }) => path))).toEqual([
    ['.', 'a/b/c/d', 'a/b/c/d/e'],
    ['a', 'a/b', 'a/b/c'],
  ]);
  // Five steps, with `.` counted, are still shown in full.
  expect(collapse(crumbsOf('a/b/c/d', t)).hidden).toEqual([]);
});

test('stored places are read with doubt', () => {
  // The first two are one path once normalized, 7 becomes text and the empty string goes. That
  // leaves 2 + 120 favorites, of which 100 are kept.
  const favorites = ['a\\b', 'a/b/', 7, '', ...Array.from({ length: 120 }, (_, at) => `f${at}`)];
  const places = normalizePlaces({ favorites, recent: [{ path: 'x/' }, { at: 1 }, null] });
  expect(places.favorites.slice(0, 3)).toEqual(['a/b', '7', 'f0']);
  expect([places.favorites.length, places.recent]).toEqual([100, [{ path: 'x', at: 0 }]]);
  expect(normalizePlaces('nonsense')).toEqual({ favorites: [], recent: [] });
});
