/*
 * Tests the version lookups against a local server in place of the npm registry, which is found
 * first through the environment and then through an `.npmrc` file.
 */
import { afterEach, expect, test, vi } from 'vitest';
import manifest from '../../../package.json' with { type: 'json' };
import { tempHome, writeTree } from '../../../test/support/home.ts';
import { sendJson, serve } from '../../../test/support/loopback.ts';
import { fetchLatestVersion, PACKAGE_NAME, pkgVersion } from './version.ts';

afterEach(() => vi.unstubAllEnvs());

function serveRegistry() {
  return serve((req, res) => {
    // The scoped name must arrive encoded, with its slash as %2F, to stay one path segment.
    if (req.url === '/%40hollum%2Fostrel/latest') sendJson(res, { version: '9.1.0' });
    else if (req.url !== '/silent/latest') sendJson(res, {}, req.url === '/empty/latest' ? 200 : 404);
  });
}

test('the program knows its own name and version', () => {
  expect([PACKAGE_NAME, pkgVersion()]).toEqual([manifest.name, manifest.version]);
});

test('the update check reports the latest version, or why there is none', async () => {
  // The closing slash checks that the address is joined without a double one.
  vi.stubEnv('npm_config_registry', `${(await serveRegistry()).url}/`);
  expect(await fetchLatestVersion(PACKAGE_NAME, 20_000)).toBe('9.1.0');
  await expect(fetchLatestVersion('unknown', 20_000)).rejects.toThrow('HTTP 404');
  await expect(fetchLatestVersion('empty', 20_000)).rejects.toThrow('no version field');
  await expect(fetchLatestVersion('silent', 20)).rejects.toMatchObject({ name: 'TimeoutError' });
});

test("outside npm, it asks the registry of the user's npm settings", async () => {
  // Tests started through npm inherit such variables, and the registry among them would win over
  // the file.
  for (const name of Object.keys(process.env)) if (/^npm_config_/i.test(name)) vi.stubEnv(name, undefined);
  writeTree(tempHome().dir, { '.npmrc': `registry=${(await serveRegistry()).url}/\nupdate-notifier=false` });
  expect(await fetchLatestVersion(PACKAGE_NAME, 20_000)).toBe('9.1.0');
});
