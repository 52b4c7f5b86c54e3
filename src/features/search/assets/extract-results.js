/** Runs in an engine's result page, and gives back its results and nothing else of it. */
export default function extractResults({ engine, maxHits, titleMax, snippetMax, googleAdHost, so360AdHost }) {
  // Interstitials are told by their title before any selector runs; otherwise they would be
  // reported as merely empty.
  if (/Before you continue/i.test(document.title)) return { results: [], error: 'consent' };
  if (/unusual traffic|安全验证|验证码|Just a moment/i.test(document.title)) return { results: [], error: 'captcha' };

  // The helpers sit inside the function, which takes nothing from its module's scope and so can
  // run in the page by itself.
  const all = (selector) => [...document.querySelectorAll(selector)];
  // Falls back to `textContent` where `innerText` is empty, and folds each run of whitespace into
  // one space.
  const textOf = (element) => (element?.innerText || element?.textContent || '').replace(/\s+/g, ' ').trim();
  const parse = (address) => (URL.canParse(address) ? new URL(address) : null);

  // A rule gives, for each item, its address and the elements that hold its title and its snippet; or nothing.
  const rules = {
    google: () =>
      all('h3').map((heading) => {
        const link = heading.closest('a');
        const url = link && !link.closest('#tads, #tadsb, [data-text-ad]') && parse(link.href);
        if (!url || url.hostname.endsWith(googleAdHost)) return null;
        // Google's links to its own search, maps and ad-click pages are not results.
        if (url.hostname.includes('google.') && /\/(?:search|maps|aclk)/.test(url.pathname)) return null;
        const target = (url.pathname === '/url' && url.searchParams.get('q')) || link.href;
        return [target, heading, (heading.closest('div') ?? link.parentElement).querySelector('div, span')];
      }),
    brave: () =>
      all('a[href]:not([class*="sponsored" i])')
        .filter((link) => !link.closest('[data-type="ad"], .ad, .brave-ad'))
        .filter(({ href }) => String(href).startsWith('http') && !href.includes('search.brave.com'))
        .map((link) => [link.href, link, link.parentElement]),
    bing: () =>
      all('li.b_algo').map((item) => {
        const link = item.querySelector('h2 a');
        return link && [link.href, link, item.querySelector('p')];
      }),
    // The address comes from the `mu` attribute, not the link. An item without it yields null
    // there, which the loop below skips.
    baidu: () =>
      all('[tpl="www_index"]')
        .filter((item) => !item.querySelector('.ec-tuiguang, [data-tuiguang]'))
        .map((item) => [item.getAttribute('mu'), item.querySelector('a'), item.querySelector('span, p')]),
    so360: () =>
      all('li.res-list').map((item) => {
        const link = item.querySelector('a[data-mdurl]');
        // "广告" means advertisement. Only the first 80 characters are searched, so a snippet that
        // mentions the word further on does not cost a result its place.
        if (!link || (item.querySelector('span') && textOf(item).slice(0, 80).includes('广告'))) return null;
        const address = link.getAttribute('data-mdurl') || link.href;
        return address.includes(`//${so360AdHost}`) ? null : [address, link, item.querySelector('p')];
      }),
  };
  // Serves any engine without a rule of its own, taking the snippet from the element two levels
  // above the link.
  const headingLinks = () => all('h2 a, h3 a').map((link) => [link.href, link, link.parentElement.parentElement]);

  const results = [];
  // Nulls must go before the destructuring, which would throw on them.
  for (const [url, title, snippet] of (rules[engine] ?? headingLinks)().filter(Boolean)) {
    if (typeof url !== 'string' || !url || /^(?:javascript|data|file|blob):/i.test(url)) continue;
    // The first result with an address wins, and a repeat does not count towards `maxHits`.
    if (results.some((result) => result.url === url)) continue;
    results.push({ title: textOf(title).slice(0, titleMax), url, snippet: textOf(snippet).slice(0, snippetMax) });
    if (results.length === maxHits) break;
  }
  return results.length > 0 ? { results } : { results, error: 'empty' };
}
