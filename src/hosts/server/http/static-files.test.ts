/*
 * Exercises the static file handler over HTTP, against a small tree of files written to a
 * temporary folder. The helper `shell` builds that tree, starts a server on it and hands back a
 * `get` bound to its address, so tests that call it share no files. File sizes and places in the
 * tree are chosen to sit on the edges of the compression, caching and range rules. The last test
 * calls the notice lookup directly, with no server.
 */
import { hash } from 'node:crypto';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { serve } from '../../../../test/support/loopback.ts';
import { rawRequest } from '../../../../test/support/raw-request.ts';
import { createResourceGuard } from '../../../platform/security/tamper.ts';
import { sendFailure } from './answers.ts';
import { resolveNotices } from './notices.ts';
import { createStaticFiles } from './static-files.ts';

/**
 * Four tags that must come through without a digest, each for another reason: the link is no style
 * sheet although its file exists, the host is another one, the file is missing, and the path
 * leaves the root.
 */
const LEFT_ALONE = `<link rel="icon" href="a.css"><script src="//cdn.example/main.js"></script><script src="gone.js"></script><script src="../secret.js"></script>`;

async function shell({ tamperBlock = false, officeDir = '' } = {}) {
  // `secret.js` lies one level above the served root, so an escape would find a real file.
  const root = writeTree(join(writeTree(tempDir(), { 'secret.js': 'secret' }), 'web'), {
    'index.html': `<script type="module" src="./main.js?v=1"></script><link rel="stylesheet" href="a.css">${LEFT_ALONE}`,
    'main.js': 'x'.repeat(1024),
    'small.js': 'x'.repeat(1023),
    'a.css': 'a{}',
    'big.png': '0123456789'.repeat(200),
    'lib/chart.js': 'chart',
    'lib/ostrel-office/index.js': 'office',
    'docs/index.html': 'docs',
  });
  const { serveStatic } = createStaticFiles({
    root,
    officeDir,
    guard: createResourceGuard({}),
    tamperBlock: () => tamperBlock,
  });
  const { url } = await serve((req, res) => {
    // The handler throws its refusals synchronously; `sendFailure` turns them into the statuses
    // that the tests read.
    try {
      serveStatic({ req, res, url: new URL(req.url ?? '', 'http://localhost') });
    } catch (error) {
      sendFailure(res, error);
    }
  });
  return { root, get: (path: string, headers = {}, method = 'GET') => rawRequest(url, path, headers, method) };
}

test('the entry page pins its own scripts and sheets, and is never stored', async () => {
  const { get } = await shell();
  // The digest is taken over the file's content, so `?v=1` in the script's address must be dropped
  // before the file is read.
  const pin = (content: string) => `integrity="sha384-${hash('sha384', content, 'base64')}"`;
  expect(await get('/')).toMatchObject({
    headers: { 'cache-control': 'no-store' },
    text: `<script type="module" src="./main.js?v=1" ${pin('x'.repeat(1024))}></script><link rel="stylesheet" href="a.css" ${pin('a{}')}>${LEFT_ALONE}`,
  });
});

test.each([
  ['/a.css', 304, 'no-cache'],
  ['/lib/ostrel-office/index.js', 304, 'no-cache'],
  ['/lib/chart.js', 200, 'public, max-age=86400'],
])('asked again, %s answers %i', async (path, status, caching) => {
  const { get } = await shell();
  // The date is echoed exactly as it was received, since the handler compares the strings and does
  // not parse them. The library file skips that comparison and is sent again in full.
  const again = await get(path, { 'if-modified-since': (await get(path)).headers['last-modified'] });
  expect(again).toMatchObject({ status, headers: { 'cache-control': caching } });
});

test('folders redirect to their index, and nothing outside the root is served', async () => {
  const { get } = await shell();
  expect(await get('/docs?a=1')).toMatchObject({ status: 301, headers: { location: '/docs/?a=1' } });
  // URL parsing removes the dot segment and leaves `//docs`, which as a Location would name a host
  // called docs.
  expect((await get('/.//docs')).headers.location).toBe('/docs/');
  expect(await get('/docs/')).toMatchObject({
    text: 'docs',
    headers: { 'content-security-policy': "frame-ancestors 'self'" },
  });
  // The policy is set on the response before the date is compared, so the 304 carries it as well.
  const modified = (await get('/docs/')).headers['last-modified'];
  expect(await get('/docs/', { 'if-modified-since': modified })).toMatchObject({
    status: 304,
    headers: { 'content-security-policy': "frame-ancestors 'self'" },
  });
  expect(await get('/a.css', {}, 'HEAD')).toMatchObject({ text: '', headers: { 'content-length': '3' } });
  // The encoded slash survives URL parsing and becomes a separator only on decoding, hence the
  // 403. `/lib/` is a folder without an index.
  const refused = await Promise.all(
    ['/..%2fsecret.js', '/%zz', '/a%00.css', '/lib/', '/gone.js'].map((path) => get(path)),
  );
  expect(refused.map(({ status }) => status)).toEqual([403, 404, 404, 404, 404]);
});

test('text of a kilobyte or more is compressed for whoever accepts it', async () => {
  const { get } = await shell();
  // An explicit `gzip;q=0` outranks the wildcard beside it. A Range header rules out compression
  // even when its unit is unknown. `small.js` is one byte short of the 1024 minimum, and `big.png`
  // is long enough but has an extension that is not compressed.
  const cases: [string, object, boolean][] = [
    ['/main.js', { 'accept-encoding': 'br, GZIP' }, true],
    ['/main.js', { 'accept-encoding': '*;q=0.5' }, true],
    ['/main.js', { 'accept-encoding': 'gzip;q=0, *' }, false],
    ['/main.js', { 'accept-encoding': 'br' }, false],
    ['/main.js', { 'accept-encoding': 'gzip', range: 'pages=1' }, false],
    ['/small.js', { 'accept-encoding': 'gzip' }, false],
    ['/big.png', { 'accept-encoding': 'gzip' }, false],
  ];
  for (const [path, headers, compressed] of cases) {
    // Path and headers stand on both sides so that a failure shows which case it was.
    expect([path, headers, (await get(path, headers)).headers['content-encoding'] === 'gzip']).toEqual([
      path,
      headers,
      compressed,
    ]);
  }
  expect(gunzipSync((await get('/main.js', { 'accept-encoding': 'gzip' })).body)).toHaveLength(1024);
});

// The file has 2000 bytes, so its last offset is 1999. `-200` starts at 2000 - 200 = 1800, and an
// end of 5000 is clipped to 1999. `2000-` and `-0` both start at 2000, past the end, and give 416.
// Several ranges, or an If-Range that no longer matches, yield the whole file.
test.each([
  [{ range: 'bytes=0-99' }, 206, 'bytes 0-99/2000', 100],
  [{ range: 'bytes=1500-' }, 206, 'bytes 1500-1999/2000', 500],
  [{ range: 'bytes=-200' }, 206, 'bytes 1800-1999/2000', 200],
  [{ range: 'bytes=1900-5000' }, 206, 'bytes 1900-1999/2000', 100],
  [{ range: 'bytes=2000-' }, 416, 'bytes */2000', 0],
  [{ range: 'bytes=-0' }, 416, 'bytes */2000', 0],
  [{ range: 'bytes=0-1,5-6' }, 200, undefined, 2000],
  [{ range: 'bytes=0-99', 'if-range': '"stale"' }, 200, undefined, 2000],
])('%j answers %i', async (headers, status, range, length) => {
  const answer = await (await shell()).get('/big.png', headers);
  expect([answer.status, answer.headers['content-range'], answer.body.length]).toEqual([status, range, length]);
});

test('a file that changed under the server is withheld when so configured', async () => {
  const { get, root } = await shell({ tamperBlock: true });
  // This first request has to come before the rewrite, as a change is judged against what was
  // served earlier. The new content also differs in length, 12 bytes against 3, so the stamp
  // changes even if the modification time does not.
  await get('/a.css');
  writeTree(root, { 'a.css': 'a{color:red}' });
  expect(await get('/a.css')).toMatchObject({ status: 409, text: '{"error":"resource changed"}' });
});

test('the office pack can come from a folder of its own', async () => {
  // The prefix `lib/ostrel-office/` is cut off before the lookup, so `index.js` sits at the top of
  // the other folder. It wins over the copy in the root.
  const { get } = await shell({ officeDir: writeTree(tempDir(), { 'index.js': 'in work' }) });
  expect((await get('/lib/ostrel-office/index.js')).text).toBe('in work');
});

test('only the notices that are installed are offered', () => {
  const resources = writeTree(tempDir(), {
    'app/THIRD-PARTY-NOTICES.md': '',
    'third-party/LICENSES.chromium.html': '',
  });
  // The Chromium file is found beside `app`, through a candidate that starts with `../`.
  // Electron's has no file here and drops out of the map.
  expect([...resolveNotices({ root: join(resources, 'app') }).keys()]).toEqual(['third-party', 'chromium']);
});
