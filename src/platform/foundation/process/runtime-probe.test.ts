import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { type NodeSearch, resolveNodeBinary } from './runtime-probe.ts';

function searched(search: NodeSearch): string[] {
  const tried: string[] = [];
  expect(resolveNodeBinary({ ...search, exists: (file) => tried.push(file) < 0 })).toBeNull();
  return tried;
}

test('outside the desktop host scripts run on this executable', () => {
  expect(resolveNodeBinary({ env: { OSTREL_NODE_BIN: '/bin/sh' } })).toBe(process.execPath);
});

test('inside it, only an executable file will do', () => {
  const dir = writeTree(tempDir(), { 'a/node/x': '', 'b/node': '' });
  const env = { OSTREL_DESKTOP: '1', PATH: `${dir}/a:${dir}/b` };
  expect(resolveNodeBinary({ env, platform: 'aix', home: '' })).toBeNull();
  expect(resolveNodeBinary({ env: { ...env, OSTREL_NODE_BIN: ` ${process.execPath} ` } })).toBe(process.execPath);
});

test('the search goes from the setting over PATH to the usual places, newest version first', () => {
  const versions = ['v9.11.0', 'v10.2.0', 'v10.10.0', 'system'];
  const home = writeTree(tempDir(), Object.fromEntries(versions.map((name) => [`.nvm/versions/node/${name}/x`, ''])));
  const env = { OSTREL_DESKTOP: '1', OSTREL_NODE_BIN: '/chosen/node', PATH: ':/path' };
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
  expect(searched({ env, desktop: true, platform: 'win32', home: '' }).slice(0, 4)).toEqual([
    'C:\\a\\node.exe',
    'C:\\a\\node.cmd',
    'C:\\a\\node',
    'C:\\local\\Programs\\nodejs\\node.exe',
  ]);
});
