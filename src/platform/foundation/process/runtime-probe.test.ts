import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { isDesktopRuntime, type NodeSearch, resolveNodeBinary } from './runtime-probe.ts';

function searched(search: NodeSearch): string[] {
  const tried: string[] = [];
  // `push` returns the new length, which is at least 1, so the comparison is always false and the
  // search runs to its end.
  expect(resolveNodeBinary({ embedded: true, ...search, exists: (file) => tried.push(file) < 0 })).toBeNull();
  return tried;
}

test('Node.js itself runs the scripts of the desktop host too', () => {
  const env = { OSTREL_DESKTOP: '1', OSTREL_NODE_BIN: '/bin/sh' };
  expect([resolveNodeBinary({ env }), isDesktopRuntime({ env })]).toEqual([process.execPath, true]);
});

test('built into another program, only an executable file will do', () => {
  // `a/node` is a directory and `b/node` an ordinary file, so both have the right name and neither
  // may be chosen.
  const dir = writeTree(tempDir(), { 'a/node/x': '', 'b/node': '' });
  const env = { PATH: `${dir}/a:${dir}/b` };
  // No system directories are listed for this platform and an empty home adds none, which keeps an
  // installed Node.js out of the result.
  const search = { embedded: true, platform: 'aix', home: '' } as const;
  expect(resolveNodeBinary({ ...search, env })).toBeNull();
  expect(resolveNodeBinary({ ...search, env: { ...env, OSTREL_NODE_BIN: ` ${process.execPath} ` } })).toBe(
    process.execPath,
  );
});

test('the search goes from the setting over PATH to the usual places, newest version first', () => {
  // Compared as text, v10.2.0 would come before v10.10.0 and v9.11.0 before both. "system" is no
  // version and is left out.
  const versions = ['v9.11.0', 'v10.2.0', 'v10.10.0', 'system'];
  const home = writeTree(tempDir(), Object.fromEntries(versions.map((name) => [`.nvm/versions/node/${name}/x`, ''])));
  const env = { OSTREL_NODE_BIN: '/chosen/node', PATH: ':/path' };
  expect(searched({ env, platform: 'linux', home })).toEqual(
    [
      '/chosen',
      '/path',
      '/usr/local/bin',
      '/usr/bin',
      '/snap/bin',
      `${home}/.volta/bin`,
      `${home}/.local/bin`,
      ...['v10.10.0', 'v10.2.0', 'v9.11.0'].map((version) => `${home}/.nvm/versions/node/${version}/bin`),
    ].map((dir) => `${dir}/node`),
  );
});

test('Windows has its own names and places', () => {
  const env = { Path: 'C:\\a', LOCALAPPDATA: 'C:\\local' };
  expect(searched({ env, platform: 'win32', home: '' }).slice(0, 4)).toEqual([
    'C:\\a\\node.exe',
    'C:\\a\\node.cmd',
    'C:\\a\\node',
    'C:\\local\\Programs\\nodejs\\node.exe',
  ]);
});
