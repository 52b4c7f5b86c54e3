/*
 * Tests the Windows container launch on a machine with `/bin/sh`: a shell script plays the
 * container executable, so the probe and the smoke test really start a process. `request` builds a
 * container request directly, while `wrap` goes through the whole launch. The last table checks
 * the error code of the refusals.
 */
import { chmodSync, existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { tempDir, writeTree } from '../../../../../test/support/home.ts';
import { type SandboxRequest, wrapSandboxedCommand } from '../../command-sandbox.ts';
import { verifyMxcAsset } from './asset.ts';
import { mxcErrorKey } from './errors.ts';
import { buildMxcRequest, type MxcRequest, type MxcRequestOptions } from './request.ts';

// `spy` keeps the real functions of the module, so a test may replace the result of
// `verifyMxcAsset` or call the real one.
vi.mock('./asset.ts', { spy: true });
// This machine's file system stands in for drive C.
vi.mock('./paths.ts', async (original) => ({ ...(await original<object>()), realPath: (path: string) => `C:${path}` }));
// Drops the path that `wrap` sets as the result, since some refusal cases need the real check.
beforeEach(() => void vi.mocked(verifyMxcAsset).mockReset());

/**
 * The odd spelling of `systemroot` and the relative entry in `Path` are deliberate inputs: the
 * drive of `D:\tools` must turn up among the readable ones.
 */
const HOST_ENV = { systemroot: 'C:\\Windows', Path: 'D:\\tools;relative', API_KEY: 'hunter2' };
/**
 * A report that passes. The `mxcUnsupported` case changes a single field of it.
 */
const CAPABLE = {
  tier: 'base-container',
  needsDaclAugmentation: false,
  probes: {
    baseContainerSupportsDenyPaths: true,
    uiCapabilities: { canBlockClipboardRead: true, canBlockClipboardWrite: true, canBlockInputInjection: true },
  },
};

/** Wraps a command for a stand-in executable that prints `report` when probed and `output` when run. */
function wrap(
  request: Partial<SandboxRequest>,
  report = `\ufeff${JSON.stringify(CAPABLE)}`,
  output = 'OSTREL_MXC_READY',
) {
  // The smoke test looks for the marker in the output, so the default `output` passes it and
  // `denied` fails it.
  const script = `#!/bin/sh\nif [ "$1" = --probe ]; then echo '${report}'; else echo ${output}; fi`;
  const binary = join(writeTree(tempDir(), { container: script }), 'container');
  chmodSync(binary, 0o755);
  vi.mocked(verifyMxcAsset).mockReturnValue(binary);
  // A platform key that has passed the smoke test skips it from then on, so the `mxcDesktop` case
  // needs a key that no earlier call has used.
  const env = { ...HOST_ENV, SESSIONNAME: binary };
  return wrapSandboxedCommand({ platform: 'win32', command: 'dir', workspace: tempDir(), env, ...request });
}

/**
 * `options` is spread last, so a case can spoil one value and keep the rest valid.
 */
function request(options: Partial<MxcRequestOptions>) {
  const places = { workspace: 'C:\\work', tmp: 'C:\\run\\tmp', policyRoot: 'C:\\run' };
  return buildMxcRequest({ command: 'echo "a"', env: HOST_ENV, ...places, ...options });
}

test('a request opens whole drives for reading and passes on only harmless variables', () => {
  const { filesystem, process } = request({
    writeRoots: ['E:/out', 'E:\\OUT'],
    denyReads: ['C:\\me\\.ssh'],
    denyWrites: ['C:\\logs'],
    extraEnv: { PLAIN: 1, path: 'x', OSTREL_X: 'x', ftp_proxy: 'x', MY_TOKEN: 'x' },
    timeoutMs: 1e12,
  });
  // The two spellings of `E:\OUT` collapse into one entry. `C:\run` is read-only although
  // `C:\run\tmp` inside it is writable, which keeps the policy file closed to the command.
  expect(filesystem).toEqual({
    readwritePaths: ['C:\\work', 'C:\\run\\tmp', 'E:\\OUT'],
    readonlyPaths: ['C:\\', 'E:\\', 'D:\\', 'C:\\logs', 'C:\\run'],
    deniedPaths: ['C:\\me\\.ssh'],
  });
  // With `/s`, cmd strips just the first and last quote, so the inner ones go in unescaped. The
  // timeout of 1e12 is capped at 4294967295, the largest unsigned 32-bit number.
  expect(process).toMatchObject({
    commandLine: '"C:\\Windows\\System32\\cmd.exe" /d /s /c "echo "a""',
    timeout: 0xffffffff,
  });
  expect(process.env).toEqual(expect.arrayContaining(['HOME=C:\\work', 'TEMP=C:\\run\\tmp', 'PLAIN=1']));
  // The variables to be held back share the value `x` or carry that of `API_KEY`, so one pattern
  // finds any that got through.
  expect(process.env.filter((entry) => /=(?:x|hunter2)$/.test(entry))).toEqual([]);
});

test('a launch starts the runner on the real request, with the runner and git out of reach', () => {
  const workspace = writeTree(tempDir(), { '.git/HEAD': '' });
  const launch = wrap({ workspace });
  const [node = '', runner = '', binary = '', file = ''] = launch?.argv ?? [];
  expect(launch).toMatchObject({ kind: 'mxc', cwd: dirname(binary), env: { OSTREL_HOST_PID: String(process.pid) } });

  // The smoke test writes its own request to this same file first, so reading it back proves that
  // the real one replaced it.
  const written: MxcRequest = JSON.parse(readFileSync(file, 'utf8'));
  expect(written.process.commandLine).toMatch(/ "dir"$/);
  // Undoes the mocked `realPath` and the backslashes: `C:\a\b` becomes `/a/b`.
  const closed = written.filesystem.readonlyPaths.map((path) => path.slice(2).replaceAll('\\', '/'));
  expect(closed).toEqual(expect.arrayContaining([join(workspace, '.git'), node]));
  // A drive root turns into `/` and is compared as `//`, so it cannot satisfy this by itself.
  expect(closed.some((dir) => runner.startsWith(`${dir}/`))).toBe(true);
  launch?.dispose();
  expect(existsSync(file)).toBe(false);
});

test.each([
  ['mxcArchitecture', () => verifyMxcAsset({ arch: 'arm64' })],
  ['mxcMissing', () => verifyMxcAsset({ arch: 'x64', dir: tempDir() })],
  ['mxcIntegrity', () => verifyMxcAsset({ arch: 'x64', dir: writeTree(tempDir(), { 'wxc-exec.exe': 'MZ' }) })],
  ['mxcEnvironment', () => request({ env: { SystemRoot: 'Windows' } })],
  ['mxcCommand', () => request({ command: 'a\0b' })],
  ['mxcPath', () => request({ workspace: '\\\\server\\share' })],
  ['mxcPath', () => request({ writeRoots: ['C:\\file:stream'] })],
  ['mxcGlob', () => wrap({ denyReads: [/x/] })],
  ['mxcNetwork', () => wrap({ network: 'outbound' })],
  ['mxcProbe', () => wrap({}, 'not JSON')],
  ['mxcUnsupported', () => wrap({}, JSON.stringify({ ...CAPABLE, needsDaclAugmentation: true }))],
  ['mxcDesktop', () => wrap({}, undefined, 'denied')],
])('refuses with %s', (code, attempt) => {
  // The message must be the bare code, and `mxcErrorKey` must find the same code in the error.
  expect(attempt).toThrow(expect.toSatisfy((error: Error) => error.message === code && mxcErrorKey(error) === code));
});
