import { expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { offlineNpm } from '../../../test/support/pty.ts';
import { tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import { ensurePtyLibrary } from './pty-install.ts';
import { bundledPtyInfo, desktopPtyPrefix, nativePrefix, PTY_MODULE, PTY_PACKAGE, readPtyOk } from './pty-library.ts';

test("another runtime's copy is replaced by one installation, however many ask, and then kept", async () => {
  const root = writeTree(tempDir(), {
    'native/.pty-ok': JSON.stringify({ pkg: PTY_PACKAGE, abi: '1' }),
    'native/node_modules/stale': '',
  });
  offlineNpm();
  const phases: string[] = [];
  const ensure = () => ensurePtyLibrary(root, ({ phase }) => phases.push(phase), tEnglish, tempDir());
  await Promise.all([ensure(), ensurePtyLibrary(root)]);
  expect(await ensure()).toHaveProperty('spawn');
  expect(phases).toEqual(['install', 'install', 'ready']);
  expect(readPtyOk(nativePrefix(root))).toMatchObject({ abi: process.versions.modules });
});

test("the program's own copy needs no download", async () => {
  const root = tempDir();
  offlineNpm('exit 1');
  expect(await ensurePtyLibrary(root)).toHaveProperty('spawn');
  expect(readPtyOk(nativePrefix(root))).toMatchObject({ pkg: PTY_PACKAGE });
});

test.each([
  [/ended with 3\)\.\n0{299}7$/, () => offlineNpm('printf %0900d 7 >&2; exit 3')],
  [/cannot be loaded/, () => offlineNpm('true')],
  [/not available.*ENOENT/, () => void vi.stubEnv('PATH', tempDir())],
])('an installation fails with %s', async (message, arrange) => {
  arrange();
  await expect(ensurePtyLibrary(tempDir(), undefined, tEnglish, tempDir())).rejects.toThrow(message);
});

test('a prebuilt copy fits only the platform and the runtime that it was built for', () => {
  const marker = { pkg: PTY_PACKAGE, platform: 'linux', arch: 'x64', hostRuntime: '40' };
  const prefix = writeTree(desktopPtyPrefix(tempDir(), 'linux', 'x64'), {
    '.pty-ok': JSON.stringify(marker),
    [`node_modules/${PTY_MODULE}/package.json`]: JSON.stringify({ name: PTY_MODULE, version: '1.1.0' }),
  });
  expect(bundledPtyInfo(prefix, 'linux', 'x64', '40')).toEqual(marker);
  expect([bundledPtyInfo(prefix, 'linux', 'x64', '41'), bundledPtyInfo(prefix, 'darwin', 'x64')]).toEqual([null, null]);
  expect(desktopPtyPrefix('/app', 'linux', 'arm64')).toBe('');
});
