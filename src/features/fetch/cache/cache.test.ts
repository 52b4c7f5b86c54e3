/*
 * Runs the fetch tool against a small test site and judges the cache from outside: by the wording
 * of the answers, the number of requests the site received and the files left on disk. Most cases
 * build on an entry that an earlier call in the same test recorded, so the order of calls matters.
 * The last table calls the naming function directly.
 */
import { readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { whenDone } from '../../../../test/support/lifetime.ts';
import { fetchBench, page } from '../../../../test/support/web-site.ts';
import { fetchCacheBaseName } from './entry-names.ts';

test('a page is served again in any format until it expires, is refreshed or its host is refused', async () => {
  const { run, url, requests, config } = await fetchBench({
    '/': page('<p>hi</p>', { 'cache-control': 'max-age=600' }),
  });
  expect((await run('fetch', { url })).content).toContain('reused for 10m');
  // The key drops the fragment and the body is stored as received, so the first call's entry also
  // answers this one, tags included.
  expect((await run('fetch', { url: `${url}/#part`, format: 'html' })).content).toContain(
    '<p>hi</p>\n\n[From the cache',
  );
  expect(requests).toHaveLength(1);
  await run('fetch', { url, refresh: true });
  expect(requests).toHaveLength(2);

  // One second past max-age: an age of 601,000 ms exceeds the stored 600,000, so the entry is a
  // miss.
  vi.setSystemTime(Date.now() + 601_000);
  whenDone(() => void vi.useRealTimers());
  await run('fetch', { url });
  expect(requests).toHaveLength(3);
  // The call before has just stored a fresh entry, so a refusal here shows that a cached page does
  // not get round the host check.
  config.security.fetchAllowHosts = [];
  expect((await run('fetch', { url })).content).toContain('local or private');
});

// The last column tells the tiers apart: "Saved in" for save-only, "Cached in" for reuse,
// undefined where nothing is recorded. The max-age=0 answer does get the reuse tier, but a
// lifetime of 0 ms makes its lookup miss.
test.each([
  ['private', '/', { 'cache-control': 'Private' }, {}, 'Saved in'],
  ['with a cookie', '/', { 'set-cookie': 'a=b' }, {}, 'Saved in'],
  ['of an API', '/v1/api', {}, {}, 'Saved in'],
  ['with a token', '/?Token=1', {}, {}, 'Saved in'],
  ['already stale', '/', { 'cache-control': 'max-age=0' }, {}, 'Cached in'],
  ['for a login', '/', {}, { headers: { 'X-API-Key': 'k' } }, undefined],
  ['of a POST', '/', {}, { method: 'POST' }, undefined],
  ['with an error status', '/missing', {}, {}, undefined],
])('an answer that is %s is never served again', async (_, path, headers, args, stored) => {
  const { run, url, requests } = await fetchBench({ '/': page('hi', headers), '/v1/api': page('hi') });
  await run('fetch', { url: url + path, ...args });
  const { content } = await run('fetch', { url: url + path, ...args });
  expect([requests.length, /Saved in|Cached in/.exec(content)?.[0]]).toEqual([2, stored]);
});

test('other headers, or a wish to see the redirect, miss the cache', async () => {
  const { run, url } = await fetchBench({ '/': page('', { location: '/b' }, 301), '/b': page('b') });
  await run('fetch', { url });
  expect((await run('fetch', { url })).content).toMatch(/Final-URL.*From the cache/s);
  // This entry ends at /b and not at the address asked for, so a request that does not follow
  // redirects may not have it.
  expect((await run('fetch', { url, redirect: 'manual' })).content).toContain('Location: /b');
  expect((await run('fetch', { url, headers: { 'Accept-Language': 'de' } })).content).not.toContain('From the cache');
});

test('the 101st page pushes out the oldest, both files of it', async () => {
  const names = Array.from({ length: 100 }, (_, n) => [`p${n}.html`, `p${n}.meta.json`]).flat();
  const files = Object.fromEntries(names.map((name) => [`downloads/cache/${name}`, 'x']));
  const { run, url, workspace } = await fetchBench({ '/': page('hi') }, { files });
  const dir = join(workspace, 'downloads/cache');
  // An entry is as old as its newest file, so p8 stays young through its meta file. The fetch
  // brings 200 files to 202, and dropping the p7 pair returns them to the limit.
  for (const name of ['p7.html', 'p7.meta.json', 'p8.html']) utimesSync(join(dir, name), 1, 1);
  await run('fetch', { url });
  const left = readdirSync(dir);
  expect(names.filter((name) => !left.includes(name))).toEqual(['p7.html', 'p7.meta.json']);
});

// The eight characters of the hash are cut off first. The slug's limit of 24 characters ends the
// first name inside "lang"; the second holds only dots and slashes once decoded and falls back to
// index; the third is no valid escape, and cleaning leaves zz.
test.each([
  ['https://www.a.test/x/Getting%20Started%20Guide?lang=en&v=2', 'a.test__Getting_Started_Guide-la__'],
  ['https://a.test/%2e%2e%2f%2e%2e%2f/', 'a.test__index__'],
  ['http://[2001:db8::1]/%zz', '_2001_db8__1___zz__'],
])('%s is filed as %s', (url, name) => expect(fetchCacheBaseName(url).slice(0, -8)).toBe(name));
