/*
 * Checks the launcher command built for each platform, then the real spawning on Linux against a
 * shell script that stands in for `xdg-open`.
 */
import { chmodSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { localOpenCommand, openExternalUrl, openLocalPath } from './system-open.ts';

afterEach(() => vi.unstubAllEnvs());

// On Linux, revealing a path that does not exist opens its parent: `~/x/../missing` ends at the
// home directory.
test.each([
  ['darwin', '/a b', true, ['open', '-R', '/a b']],
  ['darwin', '-n', false, ['open', './-n']],
  ['win32', 'C:\\a&b', false, ['rundll32', 'url.dll,FileProtocolHandler', 'C:\\a&b']],
  ['win32', 'C:\\a', true, ['explorer', '/select,C:\\a']],
  ['linux', ' ~ ', true, ['xdg-open', homedir()]],
  ['linux', '~/x/../missing', true, ['xdg-open', homedir()]],
] as const)('on %s, %j with reveal %s', (platform, path, reveal, [file, ...args]) => {
  expect(localOpenCommand(path, { platform, reveal })).toEqual({ file, args });
});

test.runIf(process.platform === 'linux')('the launcher gets the URL whole, and its status is the result', async () => {
  // Notes its first argument beside itself and fails for `/bad` only, so the exit status can be
  // steered.
  const bin = writeTree(tempDir(), { 'xdg-open': '#!/bin/sh\nprintf %s "$1" > "$0.arg"\n[ "$1" != /bad ]' });
  chmodSync(join(bin, 'xdg-open'), 0o755);
  vi.stubEnv('PATH', bin);
  // The script would fail here, so true shows that nothing started: OSTREL_DRY_OPEN must already
  // be 1.
  expect(await openLocalPath('/bad')).toBe(true);
  vi.stubEnv('OSTREL_DRY_OPEN', '');

  expect(await openExternalUrl('http://127.0.0.1/?a=1&b=$(x)')).toBe(true);
  expect(readFileSync(join(bin, 'xdg-open.arg'), 'utf8')).toBe('http://127.0.0.1/?a=1&b=$(x)');
  expect(await openLocalPath('/bad')).toBe(false);
  expect(await openLocalPath(' ')).toBe(false);
  vi.stubEnv('PATH', tempDir());
  expect(await openLocalPath('/good')).toBe(false);
});
