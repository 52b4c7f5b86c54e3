/*
 * Checks the fetch_links tool from its arguments to its text, with pages that are handed over,
 * read from a file or served locally. Most tests compare the numbered lines, since these show
 * which links passed, in what order and under which label. The log and the servers' request lists
 * show whether anything was fetched and which headers went along. Pages on a.test are supplied as
 * text or file, so that host is never contacted.
 */
import { expect, test } from 'vitest';
import { fetchBench, page, webSite } from '../../../../test/support/web-site.ts';

/**
 * The anchors have no text, so their labels are the bare address.
 */
const anchors = (...hrefs: string[]) => hrefs.map((href) => `<a href="${href}"></a>`).join('');
/**
 * Gives null, not an empty list, when no line is numbered.
 */
const numbered = (content: string) => content.match(/^\d+\. .*/gm);

test('links are grouped under their deepest shared prefixes', async () => {
  const { run, logged } = await fetchBench({});
  // Mixes upper case, single quotes, bare values, an entity and a ">" inside quotes. /c# and /c
  // count as one link, the mail, script and fragment addresses are dropped, and the unclosed last
  // anchor is ignored, which leaves 5.
  const html = `<A class=x HREF = '/a/1?q=1&amp;r=2#f'><b>One</b>&amp;</A> <a href=/c#>C</a> <a name=n>no</a>
    <a title="t" href="/b/1?gt=>"><img src=i></a><a href="/c">again</a>
    ${anchors('/a/', '#top', 'mailto:a@b', 'javascript:x()', 'http://a.test/')} <a href="/open">never closed`;
  const { content } = await run('fetch_links', { url: 'https://a.test/x', html, same_origin: false });
  // The two links under /a/ share the deepest path and are grouped first; /c and /b/1 then share
  // only the root. The link to /a/ itself shows as a dot, and the http address is another origin,
  // so it stands alone at the end.
  expect(content.split('\n')).toEqual([
    'Page: https://a.test/x',
    'Matching links: 5, shown: 5',
    '',
    'Prefix: https://a.test/',
    '1. c | C',
    '2. b/1?gt=%3E',
    '',
    'Prefix: https://a.test/a/',
    '3. 1?q=1&r=2#f | One &',
    '4. .',
    '',
    '5. http://a.test/',
  ]);
  // A page that was handed over needs no request, so nothing is logged.
  expect(logged()).toEqual([]);
});

test('filters and limits narrow the list of a file', async () => {
  // By default 31 links pass: the other origin and the fragment are filtered out, and the file's
  // extra /n/0 repeats the first address.
  const many = anchors(...Array.from({ length: 31 }, (_, n) => `/n/${n}`), 'https://b.test/', '#top');
  const { run, t } = await fetchBench({}, { files: { 'p.html': `${many}<a href="/n/0">Zero</a>` } });
  const list = async (args: object) =>
    (await run('fetch_links', { url: 'https://a.test/', html_path: 'p.html', ...args })).content;
  expect(await list({ limit: 50 })).toContain(t('builtin.fetchLinksListTruncated', { hidden: 1, limit: 30 }));
  expect(numbered(await list({ limit: -1 }))).toEqual(['1. https://a.test/n/0']);
  // The first /n/0 has no text and fails the filter, so the later one with the same address must
  // still be found.
  expect(numbered(await list({ text_match: '^Z' }))).toEqual(['1. https://a.test/n/0 | Zero']);
  // The first pattern lets /n/3 and /n/30 through, and the second drops /n/3.
  expect(numbered(await list({ href_match: '/3', exclude: '/3$' }))).toEqual(['1. https://a.test/n/30']);
  expect(numbered(await list({ include_fragments: true, exclude: '/n/' }))).toEqual(['1. https://a.test/#top']);
  expect(await list({ path_prefix: '/m' })).toBe(t('builtin.fetchLinksNoMatch'));
  expect(await list({ text_match: '(' })).toContain('not a usable regular expression');
  expect(await list({ html_path: 'none.html' })).toContain('Could not read');
  expect(await list({ url: '' })).toBe(t('builtin.fetchLinksNeedUrl'));
});

test('only a text is taken for the page, also when a host has replaced the arguments', async () => {
  const { run, t, logged } = await fetchBench(
    {},
    { audit: { beforeToolCall: ({ args }) => ({ args: { ...args, html: { body: 'x' } } }) } },
  );
  const { content, isError } = await run('fetch_links', { url: 'https://a.test/' });
  expect([content, isError, logged()]).toEqual([t('builtin.fetchLinksBadHtml'), true, []]);
});

test('a pattern that backtracks without end is given up', async () => {
  const { run } = await fetchBench({});
  // The final "!" makes every match fail at the end, and the nested repeats then try a vast number
  // of ways to split the 60 letters.
  const args = { url: 'https://a.test/', html: anchors(`/${'a'.repeat(60)}!`), href_match: '(a+)+$' };
  expect(await run('fetch_links', args)).toMatchObject({
    isError: true,
    content: expect.stringContaining('timed out'),
  });
});

test('links belong to the address that answered, also from the cache', async () => {
  const moved = await webSite({ '/docs/': page(anchors('intro')) });
  const { run, url, logged } = await fetchBench({ '/': page('', { location: `${moved.url}/docs/` }, 302) });
  // The second round must give the same address from the cache, so the redirect's target has to be
  // stored with the page.
  for (const _ of ['fetched', 'cached']) {
    expect(numbered((await run('fetch_links', { url })).content)).toEqual([`1. ${moved.url}/docs/intro`]);
  }
  expect(logged().at(-1)).toMatchObject(['fetch.response', { kind: 'fetch_links', fromCache: true, ms: 0 }]);
});

test('an error page has links, and a PDF has none', async () => {
  const pdf = page('%PDF', { 'content-type': 'application/pdf' });
  const { run, t, url } = await fetchBench({ '/': page(anchors('/a'), {}, 404), '/pdf': pdf });
  expect(await run('fetch_links', { url })).toMatchObject({ isError: false, content: expect.stringContaining('1. ') });
  const { content } = await run('fetch_links', { url: `${url}/pdf` });
  expect(content).toBe(t('builtin.fetchLinksNotHtml', { mime: 'application/pdf' }));
});

test('following shows every section, and keeps credentials on the origin that was named', async () => {
  const other = await webSite({ '/': page('theirs') });
  const { run, url, requests } = await fetchBench({ '/': page(anchors(other.url, '/a', '/gone')), '/a': page('ours') });
  const headers = { Cookie: 'secret', 'X-Other': 'plain' };
  const { content, isError } = await run('fetch_links', { url, follow: true, same_origin: false, headers });
  expect(isError).toBe(true);
  // The two links of the named origin form a group and come first; the single link to the other
  // server is last.
  expect(content).toMatch(/Link 1 of 3: a ===.*ours.*Link 2 of 3: gone ===.*404.*Link 3 of 3: http.*theirs/s);
  // The page, /a and /gone each arrive with the cookie. The other server gets the ordinary header
  // but no cookie.
  expect(requests.map((request) => request.headers.cookie)).toEqual(['secret', 'secret', 'secret']);
  expect(other.requests.map(({ headers: sent }) => [sent.cookie, sent['x-other']])).toEqual([[undefined, 'plain']]);
});
