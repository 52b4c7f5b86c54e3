/*
 * Runs the fetch tool against small local servers and checks the returned text, the log entries
 * and the files on disk. Each test builds its own bench with fetchBench: routes go in, keyed by
 * path, and run comes out to call the tool, along with the requests that arrived, the log and the
 * workspace as the test needs them. Expected messages are mostly built with the bench's own t, so
 * a change of wording does not break them. The groups go from arguments through ordinary answers
 * and large texts to saved files. Several tests make two calls on one bench, and there the order
 * matters, because the second call sees the cache, counters or files that the first one left.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, statSync, symlinkSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { describe, expect, test, vi } from 'vitest';
import { tempDir } from '../../../test/support/home.ts';
import { sendJson } from '../../../test/support/loopback.ts';
import { needs } from '../../../test/support/needs.ts';
import { serveTls } from '../../../test/support/tls.ts';
import { fetchBench, page } from '../../../test/support/web-site.ts';
import { BROWSER_UA } from '../../platform/net/browser-identity.ts';

const MIB = 1024 * 1024;
const PNG = { 'content-type': 'image/png' };
const PLAIN = { 'content-type': 'text/plain' };
const DOCX = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/**
 * The request's headers are spread last into the JSON, so a test can read them beside method and
 * body under their lower-case names. A header that was itself called method or body would hide
 * those fields.
 */
const echo: RequestListener = (req, res) =>
  void text(req).then((body) => sendJson(res, { method: req.method, body, ...req.headers }));
/**
 * Takes every line of the tool's output that begins with a brace and parses it. This works because
 * the echoed JSON sits on one line, and the dot in the pattern stops at a line break.
 */
const echoed = (content: string) => [...content.matchAll(/^\{.*/gm)].map(([json]) => JSON.parse(json));

describe('arguments', () => {
  test('a call with one bad request sends none', async () => {
    const { run, t, url, requests } = await fetchBench({});
    // Each pair holds the arguments and the exact message they must give. An empty urls list still
    // counts as a second mode, a missing address in the second request refuses the valid first one
    // too, and 21 addresses are one more than the 20 allowed.
    const refusals: [object, string][] = [
      [{ url, urls: [] }, t('builtin.fetchMixModes')],
      [{ urls: [url], requests: [{ url }] }, t('builtin.fetchMixModes')],
      [{ urls: [] }, t('builtin.fetchNeedUrl')],
      [{ requests: [{ url }, {}] }, t('builtin.fetchNeedUrl')],
      [{ url, method: 'trace' }, t('builtin.fetchBadMethod', { method: 'TRACE' })],
      [{ requests: [{ url, format: 'pdf' }] }, t('builtin.fetchBadFormat', { format: 'pdf' })],
      [{ urls: Array(21).fill(url) }, t('builtin.fetchTooMany', { max: 20 })],
      [{ urls: [url, 'file:///etc/passwd'] }, t('builtin.fetchBadScheme', { url: 'file:///etc/passwd' })],
    ];
    for (const [args, content] of refusals) expect(await run('fetch', args)).toMatchObject({ content, isError: true });
    // Checked once after all the refusals, so a request sent by any of them fails the test.
    expect(requests).toEqual([]);
  });

  test("each request lays its settings over the call's and a browser's", async () => {
    const { run, url } = await fetchBench({ '/': echo });
    // The first request inherits everything from the call, yet as a GET it must arrive with an
    // empty body. The second turns the body into a POST, and its x-a must replace the call's X-A
    // although the two differ in case.
    const { content } = await run('fetch', {
      headers: { accept: 'x', 'X-A': 'call' },
      body: 'hello',
      requests: [{ url }, { url, method: 'post', headers: { 'x-a': 'own', 'user-agent': 'mine', REFERER: 'r' } }],
    });
    // The s flag lets the dot run across line breaks, so one pattern checks the order and the
    // method of both sections.
    expect(content).toMatch(/^=== Request 1 of 2 ===\nGET .*\n\n=== Request 2 of 2 ===\nPOST /s);
    expect(echoed(content)).toMatchObject([
      { body: '', accept: 'x', 'x-a': 'call', 'user-agent': BROWSER_UA, referer: `${url}/`, 'sec-fetch-user': '?1' },
      { method: 'POST', body: 'hello', 'x-a': 'own', 'user-agent': 'mine', referer: 'r', 'sec-fetch-mode': 'cors' },
    ]);
  });
});

describe('answers', () => {
  test('a GBK page behind a redirect is shown as text and logged without its headers', async () => {
    // The four hex bytes are the two Chinese characters expected below, written in GBK. With 4
    // bytes for the opening tag and 5 for the closing one the body has 13 bytes, which is the size
    // that both the output and the log must give; it counts bytes received, not characters shown.
    const body = Buffer.concat([Buffer.from('<h1>'), Buffer.from('d6d0cec4', 'hex'), Buffer.from('</h1>')]);
    const { run, url, logged } = await fetchBench({
      '/': page('', { location: '/gbk' }, 302),
      '/gbk': page(body, { 'content-type': 'text/html; charset="GBK"' }),
    });
    expect((await run('fetch', { url })).content.split('\n')).toEqual([
      expect.stringContaining(`GET ${url}/ → 200 OK`),
      'Content-Type: text/html; charset="GBK"',
      `Final-URL: ${url}/gbk`,
      'Format: text',
      'Size: 13B',
      '',
      '中文',
      '',
      expect.stringMatching(/Cached in downloads\/cache\/127\.0\.0\.1__index__[\da-f]{8}\.html .* 1h/),
    ]);
    // Both log entries carry the address that was asked for, not the one behind the redirect.
    const about = { toolCallId: 'call_1', sessionId: 'sess_test', channel: 'cli', url: `${url}/`, method: 'GET' };
    const answered = { status: 200, ms: expect.any(Number), contentLen: 13, isError: false, mime: 'text/html' };
    // toEqual fails on any extra field that has a value, and this is what proves that no headers
    // were logged.
    expect(logged()).toEqual([
      ['fetch.request', { ...about, kind: 'fetch' }],
      ['fetch.response', { ...about, ...answered }],
    ]);
  });

  test.each([
    ['a page that names its character set only in its markup', '<meta charset=gbk>\xd6\xd0\xce\xc4', {}, '\n中文\n'],
    ['an empty body that is labelled gzip', '', { 'content-encoding': 'gzip', 'content-length': '0' }, 'Size: 0B'],
  ])('%s is read', async (_, body, headers, shown) => {
    // Encoding as latin1 turns each \x escape into exactly one byte. UTF-8 would write two bytes
    // for each of them, and the page would no longer be GBK.
    const routes = { '/': page(Buffer.from(body, 'latin1'), { 'content-type': 'text/html', ...headers }) };
    const { run, url } = await fetchBench(routes);
    expect(await run('fetch', { url })).toMatchObject({ isError: false, content: expect.stringContaining(shown) });
  });

  test('the trace logs headers with credentials masked', async () => {
    const { run, url, logged } = await fetchBench({}, { config: { logging: { fetchTrace: true } } });
    await run('fetch', { url, headers: { Authorization: 'Bearer 0123456789abcdef' } });
    // The detail entry is the second one, after the plain request entry. The mask keeps the
    // scheme, the first character and the last four of the credential.
    expect(logged()[1]).toMatchObject(['fetch.request_detail', { headers: { Authorization: 'Bearer 0…cdef' } }]);
  });

  test('an error status is an error, shown in full; HEAD reads nothing', async () => {
    const { run, t, url } = await fetchBench({ '/': page('<b>no</b>', {}, 403) });
    const { content, isError } = await run('fetch', { url, include_headers: false });
    // The slice drops the status line, whose address changes with the port. What remains must be
    // the hint, a blank line and the page's text, with no header lines between them because
    // include_headers is off.
    expect([isError, ...content.split('\n').slice(1)]).toEqual([true, t('builtin.fetchForbiddenHint'), '', 'no']);
    expect((await run('fetch', { url, method: 'HEAD' })).content).toContain(`\n\n${t('builtin.fetchHeadDone')}`);
  });

  test('a private address is refused, also behind a redirect, and not tried again', async () => {
    // The first address is reachable and redirects to a private one, while the second is private
    // from the start. Both must be refused, but only the first hop of the first address reaches
    // the server, so the count is 1; another try would raise it to 2.
    const { run, url, port, requests } = await fetchBench({ '/': page('', { location: 'http://[::1]:1/' }, 302) });
    const { content } = await run('fetch', { urls: [url, `http://localhost:${port}/`] });
    expect(content.match(/local or private address/g)).toHaveLength(2);
    expect(requests).toHaveLength(1);
  });

  test('a request without an answer is sent once more', async () => {
    // Counts across both calls of the tool. Request 1 is dropped and request 2 answered, which
    // completes the first call; requests 3 and 4 are both dropped, so the second call fails.
    let calls = 0;
    const { run, url, logged } = await fetchBench({
      '/': (req, res) => (++calls === 2 ? res.end('second') : req.socket.destroy()),
    });
    expect((await run('fetch', { url })).content).toContain('second');
    // Without refresh, an answer stored by the first call could be served here and nothing would
    // be sent.
    expect((await run('fetch', { url, refresh: true })).content).toContain('The request failed: ');
    expect(logged().slice(-2)).toMatchObject([1, 2].map((attempt) => ['fetch.response', { attempt, isError: true }]));
  });

  test('a POST is sent once more only when it cannot have arrived', async () => {
    // The server drops the connection after it has received the request, so the POST may have
    // taken effect and must not be repeated.
    const { run, url, requests, logged } = await fetchBench({ '/': (req) => req.socket.destroy() });
    expect(await run('fetch', { url, method: 'POST', body: 'pay' })).toMatchObject({ isError: true });
    expect(requests).toHaveLength(1);
    // Nothing is expected to listen on port 1, so the connection is refused before any data is
    // sent. Such a POST cannot have arrived, and the log must show a second attempt.
    await run('fetch', { url: 'http://127.0.0.1:1/', method: 'POST' });
    expect(logged().at(-1)).toMatchObject(['fetch.response', { attempt: 2 }]);
  });

  test('a certificate for another name brings its hint', async (context) => {
    needs(context, 'openssl');
    const { run, t } = await fetchBench({});
    const url = `https://127.0.0.1:${await serveTls('a.test', page(''))}/`;
    expect((await run('fetch', { url })).content).toContain(t('builtin.fetchTlsHint'));
  });

  test('the deadline covers the body, and is told from a stopped turn', async () => {
    const stop = new AbortController();
    // The slow route sends the start of a body and never ends it, so a deadline that stopped at
    // the headers would let the call hang. The stop route aborts the turn once its request has
    // arrived and gives no answer.
    const { run, t, url } = await fetchBench(
      { '/slow': (_req, res) => res.write('begun'), '/stop': () => stop.abort() },
      { signal: stop.signal },
    );
    // The slow call has to come first: an aborted signal stays aborted, and every later call on
    // this bench would be stopped by it.
    const slow = await run('fetch', { url: `${url}/slow`, timeout: 100 });
    expect(slow.content).toBe(t('builtin.fetchTimeout', { timeout: 100 }));
    expect((await run('fetch', { url: `${url}/stop` })).content).toBe(t('builtin.commandAborted'));
  });
});

describe('large texts', () => {
  test('a long text that may not be cached is saved as it would have been shown', async () => {
    const { run, url, workspace } = await fetchBench({ '/': page(`<p>${'a'.repeat(100_001)}</p>`) });
    const { content } = await run('fetch', { url, method: 'POST' });
    expect(content).toContain(`\n\n${'a'.repeat(4000)}\n\n[These are the first 4000 of 100001 characters.`);
    // The file has exactly the 100,001 letters of the text. Saving the raw page would add the 7
    // characters of the two p tags.
    expect(statSync(join(workspace, /downloads\/fetch-\S+/.exec(content)?.[0] ?? '')).size).toBe(100_001);
  });

  test('without a place to save, a long text is cut and a huge one refused', async () => {
    // The long text is 5 characters over 100,000, hence the 5 in the notice expected below. The
    // huge body is a single byte over 10 MiB.
    const routes = { '/long': page('a'.repeat(100_005)), '/huge': page(Buffer.alloc(10 * MIB + 1)) };
    const { run, t, url, workspace } = await fetchBench(routes);
    // Turns the downloads folder into a link that leads out of the workspace, so the tool has
    // nowhere to save.
    symlinkSync('/usr', join(workspace, 'downloads'));
    const long = await run('fetch', { url: `${url}/long` });
    // The notice stands at the very end, so the last 99 characters are enough to find it right
    // after the cut text.
    expect([long.isError, long.content.slice(-99)]).toEqual([false, expect.stringContaining('a\n[5 more characters')]);
    expect((await run('fetch', { url: `${url}/huge` })).content).toBe(t('builtin.fetchTooLarge', { max: '10.0MB' }));
  });

  test('a body beyond memory streams into the cache, and is served from there', async () => {
    const { run, url, workspace, requests } = await fetchBench({ '/': page(Buffer.alloc(11 * MIB, 'x'), PLAIN) });
    const { content } = await run('fetch', { url });
    expect(content).toContain('The body is 11.0MB');
    expect(statSync(join(workspace, /downloads\/cache\/\S+txt/.exec(content)?.[0] ?? '')).size).toBe(11 * MIB);
    // The repeated call shows the text from the cached file, and its count is the full 11,534,336
    // characters. The single request below proves that the server was not asked again.
    expect((await run('fetch', { url })).content).toContain(`of ${11 * MIB} characters`);
    expect(requests).toHaveLength(1);
  });

  test.each([PLAIN, PNG])(
    'a compression bomb of %j stops at the limit and leaves nothing',
    async (type) => {
      // Gzip members placed one after another unpack as one stream, so this small body grows to
      // 2000 MiB, far over the 100 MB limit. The limit therefore has to count unpacked bytes.
      const bomb = Buffer.concat(Array(2000).fill(gzipSync(Buffer.alloc(MIB))));
      const { run, t, url, workspace } = await fetchBench({ '/': page(bomb, { ...type, 'content-encoding': 'gzip' }) });
      // The long timeout keeps the deadline from ending the call before the size limit does.
      const { content } = await run('fetch', { url, method: 'POST', timeout: 100_000 });
      expect(content).toBe(t('builtin.fetchSaveTooLarge', { max: '100.0MB' }));
      // The folder must exist and be empty, since readdirSync throws for a missing one. So the
      // download had begun and its partial file was removed.
      expect(readdirSync(join(workspace, 'downloads'))).toEqual([]);
    },
    100_000,
  );
});

describe('downloads', () => {
  test('are named by the address or by save_to, and never replace one another', async () => {
    const office = { 'content-type': DOCX };
    const routes = { '/a/r.docx': page('one', office), '/b/r.docx': page('two', office), '/p': page('png', PNG) };
    const { run, url, workspace } = await fetchBench(routes);
    // With several addresses save_to has no effect, and both files take the name r.docx from their
    // paths. The second to be saved becomes r-2.docx.
    const both = await run('fetch', { urls: [`${url}/a/r.docx`, `${url}/b/r.docx`], save_to: 'ignored.bin' });
    // Reads through the reported path, because the test does not fix which of the two downloads
    // gets the suffix.
    expect(readFileSync(join(workspace, both.file?.path ?? ''), 'utf8')).toBe('one');
    expect(readdirSync(join(workspace, 'downloads')).sort()).toEqual(['r-2.docx', 'r.docx']);

    const saved = (save_to: string) => run('fetch', { url: `${url}/p`, save_to });
    // A bare name lands in downloads, while a name with a folder is taken from the workspace
    // itself. A place that cannot be written is mentioned in the text but does not make the call
    // an error.
    expect((await saved('a.png')).file).toEqual({ path: 'downloads/a.png', name: 'a.png', size: 3 });
    expect((await saved('img/a.png')).file?.path).toBe('img/a.png');
    expect(await saved('/usr/a.png')).toMatchObject({ isError: false, content: expect.stringMatching(/not writable/) });
  });

  test('one that breaks off leaves the file that was there', async () => {
    // The connection is destroyed in the write callback, once the headers and the first bytes have
    // been handed on, so the tool sees a download that started and then broke.
    const broken: RequestListener = (_req, res) => res.writeHead(200, PNG).write('half', () => res.destroy());
    const { run, url, workspace } = await fetchBench({ '/': broken }, { files: { 'img/a.png': 'precious' } });
    expect(await run('fetch', { url, save_to: 'img/a.png' })).toMatchObject({ isError: true });
    // One entry means that the partial download left no file of its own behind.
    expect(readdirSync(join(workspace, 'img'))).toEqual(['a.png']);
    expect(readFileSync(join(workspace, 'img/a.png'), 'utf8')).toBe('precious');
  });

  test('an error page goes beside the file that was there', async () => {
    const routes = { '/': page('sorry', PNG, 404) };
    const { run, url, workspace } = await fetchBench(routes, { files: { 'img/a.png': 'precious' } });
    const result = await run('fetch', { url, save_to: 'img/a.png' });
    // The body is still saved, but under a free name, so an error page cannot take the place of a
    // good file.
    expect(result).toMatchObject({ isError: true, file: { path: 'img/a-2.png' } });
    expect(readFileSync(join(workspace, 'img/a.png'), 'utf8')).toBe('precious');
  });

  test('nothing is written beside a folder that is named as the file', async () => {
    // The body never ends, so the refusal has to come without waiting for the whole download.
    const { run, url } = await fetchBench({ '/': (_req, res) => res.writeHead(200, PNG).write('endless') });
    expect((await run('fetch', { url, save_to: '..' })).content).toMatch(/could not be saved: .* is a directory$/);
  });

  test('a folder that becomes a link meanwhile redirects nothing', async () => {
    // Holds the server's answer open until the test has swapped the folder.
    const finish = Promise.withResolvers<void>();
    const { run, url, workspace } = await fetchBench({
      '/': (_req, res) => res.writeHead(200, PNG).write('a', () => void finish.promise.then(() => res.end())),
    });
    const [folder, elsewhere] = [join(workspace, 'img'), tempDir()];
    mkdirSync(folder);
    const call = run('fetch', { url, save_to: 'img/a.png' });
    // Waits for the first entry in the folder, which shows that the tool is already writing there.
    // Swapping earlier would test only the check made before the download.
    await vi.waitUntil(() => readdirSync(folder).length > 0);
    // The open download stays in the renamed folder, while its old path now leads elsewhere.
    // Finishing must not follow that path, so the call fails and the other folder stays empty.
    renameSync(folder, `${folder}-old`);
    symlinkSync(elsewhere, folder);
    finish.resolve();
    expect(await call).toMatchObject({ isError: true, content: expect.stringContaining('could not be saved') });
    expect(readdirSync(elsewhere)).toEqual([]);
  });
});
