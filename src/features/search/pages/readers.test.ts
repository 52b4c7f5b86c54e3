/*
 * Runs small handmade pages through `parseSerp`, one test per engine, and checks which results
 * survive and in what form. Each fixture mixes good results with advertisements, duplicates or
 * malformed entries that must vanish. The last table checks how `diagnoseFetchFailure` explains
 * pages without hits.
 */
import { expect, test } from 'vitest';
import type { PageEngine } from '../engines/engine-choice.ts';
import type { SearchKind } from '../search-kinds.ts';
import { diagnoseFetchFailure } from './diagnosis.ts';
import { parseSerp } from './readers.ts';

/**
 * The values come in the order in which `collectHits` builds a hit: title, address, snippet,
 * picture, thumbnail. Empty ones are filtered out, so a hit without a snippet has just two values
 * here.
 */
const read = (engine: PageEngine, html: string, kind: Partial<SearchKind> = {}) =>
  parseSerp(engine, html, { type: 'web', topic: 'general', ...kind }).map((hit) => Object.values(hit).filter(Boolean));

test('bing', () => {
  const packed = Buffer.from('https://a.test/é?x=1').toString('base64url');
  const html = `
    <li class="b_algo"><a href="https://site.test">site</a>
      <h2><a href="https://www.bing.com/ck/a?p=1&amp;u=a1${packed}">A <b>title</b></a></h2><p>Text&nbsp;&#49;</p></li>
    <li class="b_algo b_ad"><h2><a href="https://ad.test">Ad</a></h2></li>
    <li class="b_algo"><h2><a href="http://10.0.0.1/">Private</a></h2></li>
    <li class='b_algo'><h2><a href="/academic/profile?id=1">Paper</a></h2></li>`;
  // The site link before the heading is passed over, `&nbsp;` and `&#49;` are decoded, and the
  // advertisement, the private address and the relative link yield nothing.
  expect(read('bing', html)).toEqual([['A title', 'https://a.test/é?x=1', 'Text 1']]);
  expect(read('bing', html, { topic: 'academic' })[1]).toEqual(['Paper', 'https://www.bing.com/academic/profile?id=1']);

  const m = JSON.stringify({ t: 'Cat', purl: 'https://a.test/', murl: 'https://a.test/c', turl: 'https://t.test/c' });
  // The second picture has broken JSON and the third an advertisement mark. The third also has a
  // valid `m`, so the mark alone must exclude it.
  const pictures = `<a class="iusc" m="${m.replaceAll('"', '&quot;')}"><a class="iusc" m="{"><a class="iusc" addata m='${m}'>`;
  expect(read('bing', pictures, { type: 'images' })).toEqual([
    ['Cat', 'https://a.test/', 'https://a.test/c', 'https://t.test/c'],
  ]);
});

test('duckduckgo', () => {
  const result = (target: string, kind = 'web') => `<div class="result result--${kind}">
    <a rel="nofollow" class="result__a" href="//duckduckgo.com/l/?uddg=${encodeURIComponent(target)}&amp;rut=1">Title</a>
    <a class="result__snippet" href="x">Some <b>bold</b> text</a></div>`;
  const html = [
    result('https://a.test/?q=a%26b'),
    result('https://a.test/?q=a%26b'),
    result('https%3A%2F%2Fb.test%2Fquery.js'),
    result('https://c.test/', 'ad'),
    result('https://d.test/?ad_provider=x'),
  ];
  // The repeated address counts once, and `%26` inside a whole address stays encoded. The third
  // target was encoded twice, and its `/query.js` must not be mistaken for the `/y.js` of an
  // advertisement.
  expect(read('duckduckgo', html.join(''))).toEqual([
    ['Title', 'https://a.test/?q=a%26b', 'Some bold text'],
    ['Title', 'https://b.test/query.js', 'Some bold text'],
  ]);
});

test('baidu', () => {
  const result = (mu: string, more = '', kind = 'result c-container') =>
    `<div class="${kind} xpath" tpl="www_index" mu="${mu}"><h3><a href="/link">标题</a></h3><p>摘要</p>${more}</div>`;
  const html = [
    result('https://ad.test/', '<span class="x"> 广告 </span>'),
    result('https://top.baidu.com/board'),
    result('https://a.test/'),
  ];
  // `replace` with a string changes the first `<div` only, which puts a block with another `tpl`
  // before the results.
  expect(read('baidu', html.join('').replace('<div', '<div tpl="other"></div><div'))).toEqual([
    ['标题', 'https://a.test/', '摘要'],
  ]);
  // This class lacks `result c-container`, so the general reader skips the card, while the news
  // reader goes by `mu` alone.
  const card = result('https://news.test/', '', 'result-op');
  expect(read('baidu', card)).toEqual([]);
  expect(read('baidu', card, { topic: 'news' })).toEqual([['标题', 'https://news.test/', '摘要']]);
});

test('so360', () => {
  const html = `
    <li class="res-list"><h3><a href="https://www.so.com/link" data-mdurl="https://baike.so.com/a">甲</a></h3><p>一</p></li>
    <li class="res-list"><a href="https://e.so.com/click" data-mdurl="https://ad.test/">Ad</a></li>
    <li class="res-list"><a href="https://b.test/" data-mdurl="">乙</a></li>
    <li class="res-list"><a href="https://c.test/">丙</a></li>`;
  // `baike.so.com` ends in the same letters as `e.so.com` and must stay. An empty `data-mdurl`
  // falls back to `href`, while a link without the attribute is not a candidate.
  expect(read('so360', html)).toEqual([
    ['甲', 'https://baike.so.com/a', '一'],
    ['乙', 'https://b.test/'],
  ]);
});

test('sogou', () => {
  const html = `<h3><a href="https://ad.test/">Ad</a></h3><span>推广</span><h3><a href="/link?url=x">Relative</a></h3>
    <h3 class="vr-title"><a href="https://a.test/">甲</a></h3><p>一</p>`;
  for (const topic of ['general', 'news'] as const) {
    // Both topics give the same hit by different routes: one starts at each `<h3`, the other at
    // `vr-title`.
    expect(read('sogou', html, { topic })).toEqual([['甲', 'https://a.test/', '一']]);
  }
  const [picture, thumb] = ['https://a.test/p.png', 'https://a.test/t.png'];
  const images = (script: string) => read('sogou', script, { type: 'images' });
  expect(images(`{picUrl: '${picture}',\nw: 1, thumbUrl = "${thumb}"}`)).toEqual([['image', picture, picture, thumb]]);
  expect(images(`{"picUrl":"${picture}"}`)).toEqual([['image', picture, picture]]);
  // The addresses are identical, so this also shows that `parseSerp` does not remove Sogou's
  // duplicates.
  expect(read('sogou', '<h3><a href="https://a.test/">A</a>'.repeat(31))).toHaveLength(30);
});

// The first rows sit on either side of the limits: 7 links are too few, 14,999 characters too
// short, and 8 links with 15,000 characters count as a full page. A searched word such as
// `captcha` in the query string must not look like a verification page.
test.each([
  ['<a '.repeat(7).padEnd(15_000), 'https://www.so.com/s', 'js_shell'],
  ['<a '.repeat(8).padEnd(14_999), 'https://www.so.com/s', 'js_shell'],
  ['<a '.repeat(8).padEnd(15_000), 'https://www.so.com/s?q=captcha', 'empty'],
  ['', 'https://www.sogou.com/antispider/?from=x', 'captcha'],
  ['', 'https://wappass.baidu.com/static/', 'captcha'],
  ['<TITLE lang=zh>百度安全验证</TITLE>', 'https://www.baidu.com/s', 'captcha'],
])('page %# without hits is diagnosed', (html, url, reason) => {
  expect(diagnoseFetchFailure(html, [], url)).toBe(reason);
});
