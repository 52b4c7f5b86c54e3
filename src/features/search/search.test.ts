/*
 * Runs the search tool end to end against loopback servers that stand in for the engines and the
 * gateway. searchBench routes each outside address to a local path and switches the browser off,
 * so the tests cover fetching, merging, failure reasons and waiting times. The last two tests go
 * through the whole harness and the server instead, where they also check the life of the shared
 * search browser.
 */
import type { RequestListener } from 'node:http';
import { json } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { testHarness } from '../../../test/support/harness.ts';
import { sendJson } from '../../../test/support/loopback.ts';
import { call } from '../../../test/support/model.ts';
import { startServer } from '../../../test/support/server.ts';
import { toolBench } from '../../../test/support/tool-context.ts';
import { page, webSite } from '../../../test/support/web-site.ts';
import type { WebSearchConfig } from '../../common/config.ts';
import { DEFAULT_CONFIG } from '../../platform/foundation/config/defaults.ts';
import { KESSAM_PRESET } from '../../platform/foundation/gateway-preset.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { getSearchBrowserSessions, peekSearchBrowserSessions } from './search-browser.ts';
import { createWebSearchTool } from './search-tool.ts';

/**
 * Routes are the real addresses without their scheme, which is how searchBench maps hosts to
 * paths.
 */
const BING = '/www.bing.com/search';
const SO360 = '/www.so.com/s';
const GATEWAY = '/gateway.test/v1/tools/search';

/** A page that two engines' readers can read. */
function results(...hosts: string[]): RequestListener {
  const link = (host: string) => `<h2><a href="https://${host}/" data-mdurl="">${host}</a></h2></li>`;
  // Each host appears twice, once in the markup for bing and once in that for so360, so one page
  // serves both engines.
  return page(hosts.map((host) => `<li class="b_algo">${link(host)}<li class="res-list">${link(host)}`).join(''));
}

/**
 * Never answers, so the request stays open until the client gives up.
 */
const silent = () => {};

/** The tool, with every host served from loopback under a path that begins with its name. */
async function searchBench(routes: Record<string, RequestListener>, webSearch: Partial<WebSearchConfig> = {}) {
  const site = await webSite(routes);
  const searchFetch: typeof fetch = async (address, init) => {
    const response = await fetch(new Request(address).url.replace('https:/', site.url), init);
    // A response's url is a getter without a setter, so an own property has to cover it. With the
    // outside address restored, code that looks at where a response came from sees the engine's
    // host.
    return Object.defineProperty(response, 'url', { value: response.url.replace(site.url, 'https:/') });
  };
  const tool = createWebSearchTool({ getI18n: () => createI18n('en'), getConfig: () => DEFAULT_CONFIG });
  // The doubled slash at the end checks that the gateway's address is still joined correctly.
  const llm = { providers: { [KESSAM_PRESET.key]: { apiKey: 'sk-key', baseURL: 'https://gateway.test/v1//' } } };
  // The long timeout keeps it from being what ends a wait in the tests below.
  const config = { llm, webSearch: { useBrowser: false, timeoutMs: 60_000, ...webSearch } };
  const { run } = toolBench([tool], { config, searchFetch, structuredOutput: true });
  return { ...site, search: (args: object) => run('web_search', { query: 'cats', ...args }) };
}

test('hits are merged by address, interleaved, ranked by topic and filtered', async () => {
  let asked: unknown;
  // The second address matches bing's a.test once its tracking parameter is gone, and its summary
  // fills the snippet that bing left empty. The entry without an address is not even counted for
  // deepseek.
  const found = [
    { url: 'https://c.test/' },
    { url: 'https://a.test/?utm_x=1', summary: 'Late' },
    { title: 'No address' },
  ];
  const { search, requests } = await searchBench({
    [BING]: results('a.test', 'b.test', 'x.test', 'github.com'),
    [GATEWAY]: (req, res) =>
      void json(req).then((body) => {
        asked = body;
        sendJson(res, { results: found });
      }),
  });
  const { content, data } = await search({
    engines: ['bing', 'deepseek'],
    topic: 'programming',
    blocked_domains: ['x.test'],
  });
  // github.com leads by its weight for the topic although bing had it last. The rest take turns:
  // a.test is bing's first, c.test is the first found by deepseek alone, and b.test is bing's
  // second. x.test is blocked, yet still counts among bing's 4.
  expect(content.replace(/\d+ms/, '0ms')).toBe(`web_search · topic=programming · bing,deepseek · 4 results · 0ms
ok: bing 4, deepseek 2 · fail: —
filter: blocked=x.test

[1] github.com
    url: https://github.com/
    source: github.com · bing

[2] a.test
    url: https://a.test/
    source: a.test · bing, deepseek
    Late

[3] c.test
    url: https://c.test/
    source: c.test · deepseek

[4] b.test
    url: https://b.test/
    source: b.test · bing`);
  expect(data).toMatchObject({ results: { length: 4, 1: { snippet: 'Late', engines: ['bing', 'deepseek'] } } });
  expect(asked).toEqual({ query: 'cats -site:x.test', count: 10, need_content: false });
  // Just one request carries the key, so it does not reach bing.
  expect(requests.map(({ headers }) => headers.authorization).filter(Boolean)).toEqual(['Bearer sk-key']);
});

test('extra queries widen the list and are named; a filter may leave nothing', async () => {
  const { search } = await searchBench({ [BING]: results('a.test', 'b.test', 'c.test', 'd.test') }, { maxResults: 1 });
  const { content } = await search({ engines: 'bing', query_keyword_groups: ['dogs'] });
  // One result plus two for the extra query makes three of the four hits. The pattern allows both
  // orders, since either query's page may come in first.
  expect(content.match(/queries: (cats \| dogs|dogs \| cats)/g)).toHaveLength(3);
  // bing did answer, so an empty list after filtering is no error.
  expect(await search({ engines: 'bing', allowed_domains: ['z.test'] })).toMatchObject({
    isError: false,
    content: expect.stringMatching(/0 results.*\nno results after filter$/s),
  });
});

test('each engine fails for its own reason, and only all together fail the call', async () => {
  // baidu has no route and gets a 404, and google fails because the browser is off. The duckduckgo
  // page sends blanks and never ends, so its reader must give a verdict without waiting for the
  // end.
  const { search } = await searchBench({
    [BING]: page('', { location: '/evil.test/' }, 302),
    [SO360]: page('<title>Just a moment</title>'),
    '/html.duckduckgo.com/html/': (_req, res) => res.write(' '.repeat(100_000)),
    [GATEWAY]: page('<html>'),
  });
  const { content, isError } = await search({ engines: ['bing', 'so', 'ddg', 'baidu', 'google', 'deepseek'] });
  const [, engines = '', note] = content.split('\n');
  // The browser's note takes precedence over 'no results'.
  expect([isError, note]).toEqual([true, 'browser skipped']);
  // Sorted, so that the order in which the engines failed does not matter.
  expect(engines.replace('ok: — · fail: ', '').split(', ').sort()).toEqual([
    'baidu http_404',
    'bing redirect_offsite',
    'deepseek bad_json',
    'duckduckgo js_shell',
    'google browser skipped',
    'so360 captcha',
  ]);
});

test('once two engines have brought enough, the others get only until the soft point', async () => {
  // bing and so360 bring one hit each, which meets the wanted two. The silent engines would
  // otherwise hold the call for the full 60 seconds.
  const routes = {
    [BING]: results('a.test'),
    [SO360]: results('b.test'),
    '/www.baidu.com/s': silent,
    [GATEWAY]: silent,
  };
  const { search } = await searchBench(routes, { maxResults: 2 });
  const started = performance.now();
  expect((await search({ query: '猫咪' })).content).toContain('fail: baidu timeout, deepseek timeout');
  // The lower bound shows that the slower engines do get some time after enough has been found.
  expect(performance.now() - started).toBeGreaterThan(1750);
});

test('one engine is never enough to stop waiting', async () => {
  // The delay lies beyond the 1750 ms checked above. bing alone already has the two wanted hits,
  // so giving up on so360 would show as a failure.
  const late: RequestListener = (req, res) => void setTimeout(() => results('c.test')(req, res), 2100);
  const { search } = await searchBench({ [BING]: results('a.test', 'b.test'), [SO360]: late }, { maxResults: 2 });
  expect((await search({ engines: ['bing', 'so360'] })).content).toContain('fail: —');
});

test('the agent has the web tools, and switching the search off closes its browser', async () => {
  const site = await webSite({ '/': page('<p>from the web</p>') });
  const { harness, model } = await testHarness(
    [call('fetch', { url: site.url }), call('web_search', { query: 'cats', engines: 'deepseek' }), 'Done'],
    { config: { security: { fetchAllowHosts: ['127.0.0.1'] } } },
  );
  await harness.runTurn('Look it up');
  // The model's last request holds the results of both tools. No key is configured, so deepseek
  // fails without a search.
  expect(JSON.stringify(model.requests.at(-1))).toMatch(/from the web.*deepseek no_credential/);

  // The peek is evaluated first, so this passes only if the harness had already created the
  // sessions. The differing configuration reader does not lead to new ones.
  expect(peekSearchBrowserSessions()).toBe(getSearchBrowserSessions(() => DEFAULT_CONFIG));
  // Setting up a harness with the search disabled is enough to clear the shared sessions.
  const { harness: without } = await testHarness([], { config: { webSearch: { enabled: false } } });
  expect([without.registry.has('web_search'), peekSearchBrowserSessions()]).toEqual([false, null]);
});

test('apps can search', async () => {
  const socket = await (await startServer()).connect();
  const request = { name: 'web_search', args: { query: 'cats', engines: 'deepseek' } };
  expect(JSON.stringify(await socket.ask('invoke', request, 'invoke_result'))).toContain('deepseek no_credential');
});
