/*
 * Searches through a Chromium whose every host name leads to a local TLS server, so each engine's
 * page is written by the test. `searchBrowser` sets up the server, the browser and their cleanup,
 * and offers two ways in: `run` goes through the search tool, whose plain requests are turned away
 * first, and `read` asks the browser for one engine directly. The tests cover the fallback, the
 * reading of result pages, and searches that end early.
 */
import type { RequestListener } from 'node:http';
import { beforeEach, expect, test, vi } from 'vitest';
import { ostrelBrowserDir } from '../../src/features/browser/data-root.ts';
import type { BrowserSessions } from '../../src/features/browser/sessions.ts';
import type { PageEngine } from '../../src/features/search/engines/engine-choice.ts';
import { buildSearchUrl } from '../../src/features/search/engines/result-pages.ts';
import { searchViaBrowser } from '../../src/features/search/run/browser-search.ts';
import {
  BROWSER_NAV_MS,
  closeSearchBrowser,
  getSearchBrowserSessions,
} from '../../src/features/search/search-browser.ts';
import { createWebSearchTool } from '../../src/features/search/search-tool.ts';
import { searchBrowserProcess } from '../../src/hosts/server/system/browsers.ts';
import { DEFAULT_CONFIG, withDefaults } from '../../src/platform/foundation/config/defaults.ts';
import { createI18n } from '../../src/platform/foundation/i18n/i18n.ts';
import { isProcessAlive } from '../../src/platform/foundation/process/liveness.ts';
import { confinedChromium, processesNaming } from '../support/chromium.ts';
import { whenDone } from '../support/lifetime.ts';
import { needs } from '../support/needs.ts';
import { serveTls } from '../support/tls.ts';
import { toolBench } from '../support/tool-context.ts';
import { page } from '../support/web-site.ts';

beforeEach((context) => needs(context, 'chromium', 'openssl'));

const PATIENCE_MS = 60_000;

/**
 * The charset is declared because some pages hold Chinese text that the reader has to recognise.
 */
const html = (body: string) => page(`<meta charset="utf-8">${body}`);

/** The search browser, in which every name leads to a loopback server that answers by host. */
async function searchBrowser(hosts: Record<string, RequestListener>) {
  // The `Host` header picks the page. A host that is not listed gets an empty one, on which the
  // `brave` search in the last test relies.
  const port = await serveTls('engine.test', (req, res) => (hosts[req.headers.host ?? ''] ?? html(''))(req, res));
  const browser = { executablePath: confinedChromium({ webPort: port }) };
  const sessions = getSearchBrowserSessions(() => withDefaults({ browser }));
  // A busy machine may need longer for a page than a search allows it.
  const patient: BrowserSessions = {
    ...sessions,
    // The limit stands after the spread, so it replaces the one that the search passes.
    navigate: (url, options) => sessions.navigate(url, { ...options, timeoutMs: PATIENCE_MS }),
    evaluate: (script, options) => sessions.evaluate(script, { ...options, timeoutMs: PATIENCE_MS }),
  };

  const tool = createWebSearchTool({ getI18n: () => createI18n('en'), getConfig: () => DEFAULT_CONFIG });
  // Every plain request gets a page titled as a security check, so a hit can have come only from
  // the browser. A new `Response` is made for each call because a body can be read just once.
  const searchFetch = async () => new Response('<title>安全验证</title>');
  const { run } = toolBench([tool], { searchFetch, searchSessions: patient });
  // Its profile lies in the home that has just been made, which must not be removed from under it.
  const profiles = ostrelBrowserDir();
  // The wait comes last: the processes that still name the profile folder go away only after the
  // browser has been told to close.
  whenDone(async () => {
    sessions.stopAllSync();
    await closeSearchBrowser();
    await vi.waitUntil(() => processesNaming(profiles).length === 0, PATIENCE_MS);
  });
  // `read` takes the bare `sessions`, as `patient` would turn the 100 ms of the late search into
  // 60 000. The options are spread last, so that a test can replace the time limit or even the
  // sessions.
  const read = (engine: PageEngine, options: Partial<Parameters<typeof searchViaBrowser>[0]> = {}) => {
    const url = buildSearchUrl(engine, 'cats', { type: 'web', topic: 'general' });
    return searchViaBrowser({ engine, url, sessions, timeoutMs: PATIENCE_MS, ...options });
  };
  return { run, read, sessions };
}

test('engines that turn away a plain request are searched again in the browser', async () => {
  // The item is put into the page by a script, so it exists only where scripts run.
  const item = '<li class="b_algo"><h2><a href="https://a.test/">Built by a script</a></h2><p>Text</p></li>';
  const { run, sessions } = await searchBrowser({
    'www.bing.com': html(`<body><script>document.body.innerHTML = '${item}'</script>`),
    'www.baidu.com': html('<title>Just a moment</title>'),
  });
  const { content } = await run('web_search', { query: 'cats', engines: ['bing', 'baidu', 'so360'] });
  expect(content).toContain('ok: bing 1 · fail: so360 captcha, baidu captcha\n\n[1] Built by a script');

  const { tabs, pid } = sessions.status();
  // Three engines were searched, yet one tab remains, and the process list reports the same
  // browser by its pid.
  expect(tabs).toHaveLength(1);
  const [listed] = searchBrowserProcess(createI18n('en').t);
  expect(listed).toMatchObject({ id: 'browser:search', pid, meta: { tabs: 1 } });
  await listed?.stop?.();
  await vi.waitUntil(() => !isProcessAlive(Number(pid)));
});

test("each engine's results are read, and its advertisements are not", async () => {
  const link = (address: string, more = '') => `<a href="${address}" ${more}>Title</a>`;
  const heading = (address: string) => `<div><a href="${address}"><h3>Title</h3></a><span>Text</span></div>`;
  const [good, ad] = ['https://a.test/', 'https://ad.test/'];
  const { read } = await searchBrowser({
    'www.google.com': html(
      `<div id="tads">${heading(ad)}</div>${heading('/search?q=more')}${heading(`/url?q=${good}`)}`,
    ),
    'search.brave.com': html(
      `${link('/settings')}<p class="ad">${link(ad)}</p>${link(ad, 'class="Sponsored"')}<p>${link(good)}`,
    ),
    'www.baidu.com': html(
      `<div tpl="www_index" mu="${ad}"><i data-tuiguang></i></div><div tpl="www_index">${link(ad)}</div>
       <div tpl="www_index" mu="${good}">${link('/link')}</div>`,
    ),
    'www.so.com': html(
      `<li class="res-list"><span>广告</span>${link(ad, 'data-mdurl')}</li><li class="res-list">${link('/l', `data-mdurl="${good}"`)}`,
    ),
    'www.sogou.com': html(
      `<h3>${[good, good, 'javascript:x()', 'http://10.0.0.1/'].map((to) => link(to)).join('')}</h3>`,
    ),
  });
  for (const engine of ['google', 'brave', 'baidu', 'so360', 'sogou'] as const) {
    // The engine's name is in both objects so that a failure shows which one it was. The list of
    // hits must match in length, so a single surplus link fails the test.
    expect({ engine, ...(await read(engine)) }).toMatchObject({
      engine,
      ok: true,
      hits: [{ title: 'Title', url: good }],
    });
  }
});

test('a page that leaves the engine, asks for consent, is late or aborted gives nothing and keeps no tab', async () => {
  const stop = new AbortController();
  // The `baidu` handler does not answer, which leaves the time limit to end the search. The
  // `so360` handler aborts when its request arrives, so the abort falls in the middle of loading.
  const { read, sessions } = await searchBrowser({
    'www.bing.com': page('', { location: 'https://evil.test/' }, 302),
    'www.google.com': html('<title>Before you continue</title>'),
    'www.baidu.com': () => {},
    'www.so.com': () => stop.abort(),
  });
  expect((await read('bing')).error).toBe('redirect_offsite');
  expect((await read('google')).error).toBe('consent');
  expect((await read('brave')).error).toBe('empty');
  const late = await read('baidu', { timeoutMs: 100 });
  expect(late.error).toContain('timeout');
  expect(late.ms).toBeLessThan(BROWSER_NAV_MS);
  expect((await read('so360', { signal: stop.signal })).error).toBe('aborted');
  // Five searches have ended without a result and the count is still one, so none has left a tab
  // of its own.
  expect(sessions.status().tabs).toHaveLength(1);
  // An explicit `undefined` overrides the sessions in `read`. The time of 0 shows that no page was
  // tried.
  expect(await read('bing', { sessions: undefined })).toMatchObject({ error: 'no_sessions', ms: 0 });
});
