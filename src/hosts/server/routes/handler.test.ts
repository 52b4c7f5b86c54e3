/*
 * Runs the server and checks its routes from outside: credentials and headers, the start address,
 * the signed-out state, stored app values, signed previews and app packages. Each test starts a
 * server of its own and writes its files directly into that server's folders. Requests go through
 * the server's own `fetch` where its credential is wanted, and through `rawRequest` where the test
 * sets the credential, host or origin by hand.
 */
import { symlinkSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { rawRequest } from '../../../../test/support/raw-request.ts';
import { startServer } from '../../../../test/support/server.ts';
import type { SignedScope } from '../../../common/file-api.ts';
import { createDesktopProfile } from '../../../platform/llm/gateway/desktop-profile.ts';

test('each route asks for its own credential, and every answer carries the security headers', async () => {
  const { origin, token } = await startServer();
  // A row is the request, its extra headers and the expected status. The token is right in both
  // 403 rows, so the foreign host or origin alone causes the refusal.
  const cases: [string, Record<string, string>, number][] = [
    ['GET /healthz', {}, 200],
    ['GET /api/state', {}, 401],
    ['GET /api/state?token=wrong', {}, 401],
    [`GET /api/state?token=${token}`, {}, 200],
    [`GET /api/state?token=${token}`, { host: 'rebound.example' }, 403],
    [`GET /api/state?token=${token}`, { origin: 'http://127.0.0.1:1' }, 403],
    [`POST /api/state?token=${token}`, {}, 404],
    [`GET /api/security/events?token=${token}`, {}, 200],
    [`POST /api/security/events?token=${token}`, {}, 405],
    [`GET /api/apps/%zz/pkg/0-0/app.js`, {}, 500],
    ['GET /notices/chromium', {}, 404],
    ['POST /index.html', {}, 405],
    ['GET //', {}, 404],
  ];
  for (const [line, headers, status] of cases) {
    const [method, path = ''] = line.split(' ');
    const answer = await rawRequest(origin, path, headers, method);
    // The request line stands on both sides so that a failure shows which row it was.
    expect([line, answer.status]).toEqual([line, status]);
    // Errors such as 401, 404 and 500 must carry the policy too; only the 403 answers are expected
    // without it.
    expect(String(answer.headers['content-security-policy']).includes("default-src 'self'")).toBe(status !== 403);
  }
});

test('the address that the browser is started with opens the shell once, and has no token in it', async () => {
  const { server, token } = await startServer();
  const url = server.singleUseUrl();
  // The redirect is not followed, so that its `location` can be read.
  const open = () => fetch(url, { redirect: 'manual' });
  expect(url).not.toContain(token);
  expect((await open()).headers.get('location')).toBe(`/?token=${token}`);
  // The first opening has used the address up, so the second leads nowhere.
  expect((await open()).headers.get('location')).toBeNull();
});

test('signed out of the desktop host, only the state and the health probe answer', async () => {
  const { fetch } = await startServer({
    options: ({ paths, config }) => ({ desktopProfile: createDesktopProfile(paths, config) }),
  });
  const answers = await Promise.all(
    ['/healthz', '/api/state', '/api/apps', '/api/files', '/raw/a/b'].map((path) => fetch(path)),
  );
  // The statuses stand in the order of the paths: the probe and the state answer, the other three
  // are refused.
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 401, 401, 401]);
  // The window's credential comes with what a page of another port asks for, too.
  const fromOtherPort = { headers: { 'sec-fetch-site': 'same-site' } };
  // The same header goes to two servers: the one with a desktop profile refuses it, the one
  // without lets it in.
  expect([
    await fetch('/api/state', fromOtherPort),
    await (await startServer()).fetch('/api/state', fromOtherPort),
  ]).toMatchObject([{ status: 403 }, { status: 200 }]);
});

test('apps keep one JSON value under each key', async () => {
  const { fetch, paths } = await startServer();
  async function call(method: string, path: string, body?: string) {
    const answer = await fetch(`/api/appdata/${path}`, { method, body });
    return [answer.status, await answer.json()];
  }
  const MIB = 1024 * 1024;
  // A key that was never written reads as null with status 200, not as missing.
  expect(await call('GET', 'notes/prefs')).toEqual([200, null]);
  // The padding is spaces, which JSON ignores, and brings the body to exactly 1 MiB, the largest
  // that is accepted. The next call is one byte longer and fails.
  expect(await call('PUT', 'notes/prefs', '{"a":1}'.padEnd(MIB))).toEqual([200, { ok: true }]);
  expect(await call('PUT', 'notes/prefs', '2'.padEnd(MIB + 1))).toEqual([400, { error: 'body too large' }]);
  expect((await call('PUT', 'notes/prefs', '{'))[0]).toBe(400);
  // Neither refused write has touched the value stored before.
  expect(await call('GET', 'notes/prefs')).toEqual([200, { a: 1 }]);
  await call('DELETE', 'notes/prefs');
  expect(await call('GET', 'notes/prefs')).toEqual([200, null]);

  // In turn: a leading dot, an escaped slash, a broken escape, a key of 65 characters, and no key
  // at all.
  for (const path of ['.notes/prefs', 'notes/..%2Fx', '%zz/prefs', `notes/${'k'.repeat(65)}`, 'notes']) {
    expect(await call('PUT', path, '1')).toEqual([400, { error: 'invalid app/key' }]);
  }
  // Written past the API: a value cut off in the middle, and a plain file where an app's folder
  // would have to be.
  writeTree(paths.web, { 'appdata/notes/torn.json': '{', 'appdata/blocked': 'a file' });
  expect(await call('GET', 'notes/torn')).toEqual([500, { error: 'invalid json' }]);
  expect((await call('PUT', 'blocked/key', '1'))[0]).toBe(507);
});

test('a signed preview address opens its own folder and nothing else', async () => {
  const { fetch, origin, workspace, paths } = await startServer();
  writeTree(workspace, {
    'site/index.html': 'home',
    'site/sub/index.html': 'sub',
    'site/a b.css': 'a{}',
    'site/trap/.keep': '',
    'private.txt': 'mine',
  });
  // The link lies inside the signed folder but leads out of it, under the name that is served for
  // a folder.
  symlinkSync(paths.config, join(workspace, 'site/trap/index.html'));
  const { scope, sign } = (await (await fetch('/api/files?op=sign&path=site')).json()) as SignedScope;
  // The address holds the signature and then the folder in base64url, so a test can pair a
  // signature with a folder it was not made for.
  const prefix = (signature: string, folder: string) =>
    `/raw/${signature}/${Buffer.from(folder).toString('base64url')}`;
  const get = (path: string, headers = {}) => rawRequest(origin, `${prefix(sign, scope)}/${path}`, headers);

  expect([(await get('')).text, (await get('sub/')).text]).toEqual(['home', 'sub']);
  // These are the headers of a page with an opaque origin, such as a sandboxed frame, loading its
  // style sheet. It must get the file without being granted access across origins.
  const sheet = await get('a%20b.css', { origin: 'null', 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'style' });
  expect(sheet).toMatchObject({ text: 'a{}', headers: { 'content-type': 'text/css; charset=utf-8' } });
  expect(sheet.headers['content-security-policy']).not.toContain('script-src');
  expect(sheet.headers['access-control-allow-origin']).toBeUndefined();
  expect((await get('a%20b.css', { 'if-none-match': sheet.headers.etag })).status).toBe(304);

  const refused = await Promise.all([
    get('..%2Fprivate.txt'),
    get('trap/'),
    get('%zz'),
    get('gone'),
    rawRequest(origin, `${prefix(sign, '.')}/private.txt`),
  ]);
  // The escaped climb and the link out of the folder give 403, the broken escape 400 and the
  // missing file 404. The last request uses the signature for `site` with the folder above it,
  // which gives 401.
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 400, 404, 401]);
});

test("an app's fingerprint serves its front end, made safe, and never its service", async () => {
  const { server, origin, fetch, paths } = await startServer();
  const dir = writeTree(join(paths.apps, 'notes'), {
    'SKILL.md': '---\nname: notes\n---',
    'app.js': 'export default {}',
    'service.js': 'secret',
    'app/view.js': 'view',
    'app/.hidden.js': 'hidden',
    'logo.svg':
      '<svg onload="x()"><scr<script></script>ipt>x()</script><use href="#a"/><image href="https://t.example"/></svg>',
  });
  symlinkSync(paths.config, join(dir, 'app/leak.json'));
  // Taken before the file's time is changed below, so the requests carry the earlier fingerprint.
  const fingerprint = server.getApps().find(({ name }) => name === 'notes')?.pkgFp;
  const get = (path: string, app = 'notes') => rawRequest(origin, `/api/apps/${app}/pkg/${fingerprint}/${path}`);

  // Moves the file's time a minute ahead; the address with the earlier fingerprint must still
  // answer.
  utimesSync(join(dir, 'app.js'), new Date(), new Date(Date.now() + 60_000));
  expect(await get('app/view.js')).toMatchObject({
    text: 'view',
    headers: { 'cache-control': 'public, max-age=31536000, immutable' },
  });
  // Taking out only the inner script tags would join the halves around them into a new one, so the
  // whole construct must go. The reference to `#a` stays, while the one to another host is
  // dropped.
  expect((await get('logo.svg')).text).toBe('<svg><use href="#a"/><image/></svg>');
  // The service, the description, a hidden file, an escaped climb, a link out of the app and a
  // bare folder all look as if they did not exist.
  for (const path of ['service.js', 'SKILL.md', 'app/.hidden.js', 'app/..%2Fservice.js', 'app/leak.json', 'app']) {
    expect([path, (await get(path)).status]).toEqual([path, 404]);
  }
  // The fingerprint stands in for a credential only with its own app; under another name the
  // request counts as unauthorised.
  expect((await get('app.js', 'other')).status).toBe(401);

  expect(await (await fetch('/api/apps/notes/code')).text()).toBe('export default {}');
  expect(await (await fetch('/api/apps/notes/logo')).text()).not.toContain('onload');
  expect(await (await fetch('/api/apps/other/logo')).json()).toEqual({ error: 'app not found' });
});
