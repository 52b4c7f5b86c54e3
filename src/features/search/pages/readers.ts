/*
 * Turns an engine's result page into a short list of hits. `parseSerp` picks a reader by engine
 * and kind of search; the reader finds marks in the HTML, cuts a piece around each and yields raw
 * candidates, leaving out advertisements as it goes. `collectHits` pulls those candidates one at a
 * time, drops the ones without a usable title or address, and stops at the limit, so the
 * generators do no more work than needed.
 */
import { asRecord, asText, parseJson } from '../../../common/json.ts';
import { isWebUrl, percentDecode } from '../../../common/urls.ts';
import type { PageEngine } from '../engines/engine-choice.ts';
import { hostInFamily, hostOf } from '../engines/result-pages.ts';
import { hostMatches } from '../hits/domains.ts';
import { clipSnippet, clipTitle } from '../hits/fragments.ts';
import { normalizeResultUrl, type RawSerpHit, SO360_AD_HOST } from '../hits/sanitizing.ts';
import type { SearchKind } from '../search-kinds.ts';
import {
  anchorWith,
  chunkByClass,
  firstHref,
  hasAdLabel,
  lastBefore,
  marksOf,
  MAX_HITS,
  snippetNear,
  takeAttr,
  titleFromChunk,
  upTo,
} from './scanning.ts';

/** What looks like a result, in page order. It is read only as far as hits are wanted. */
type Candidates = Iterable<RawSerpHit>;

/** Recommendation lists, placeholder links and trending lists, which are dressed as results. */
const BAIDU_WIDGET_HOSTS = ['recommend_list.baidu.com', 'nourl.ubs.baidu.com', 'top.baidu.com'];

/** The target of a click-counting link. */
export function unwrapBingUrl(href: string): string {
  const url = URL.parse(href);
  const packed = url?.pathname === '/ck/a' && hostInFamily('bing', url.hostname) ? url.searchParams.get('u') : null;
  // The value is `a1` followed by the address in base64url, so two characters are cut off first.
  // `Buffer.from` does not throw on malformed base64, which is why the decoded text must pass
  // `isWebUrl` before it replaces the link.
  const target = packed?.startsWith('a1') ? Buffer.from(packed.slice(2), 'base64url').toString() : '';
  return isWebUrl(target) ? target : href;
}

function* parseBing(html: string, { academic }: { academic: boolean }): Candidates {
  for (const chunk of chunkByClass(html, 'b_algo')) {
    // A result may show a link to its site above the heading, so the link after `<h2` is
    // preferred.
    const link = firstHref(chunk, { prefer: '<h2' });
    if (!link || /\bs?b_ad\b/.test(chunk)) continue;
    const href = link.href.replaceAll('&amp;', '&');
    // Root-relative links are completed for academic searches only. Otherwise they stay relative
    // and are dropped in `collectHits`.
    const url = unwrapBingUrl(academic && href.startsWith('/') ? `https://www.bing.com${href}` : href);
    yield { title: link.text, url, snippet: snippetNear(chunk) };
  }
}

function* parseBingImages(html: string): Candidates {
  for (const mark of marksOf(html, 'class="iusc"', "class='iusc'")) {
    // The piece starts at the class attribute rather than at `<a`, so `m` is found when it follows
    // the class. Without a `>` in the window, 2500 characters are taken.
    const tag = upTo(html.slice(mark, mark + 5000), 0, '>', 2500);
    if (/广告|addata|b_ad/i.test(tag)) continue;
    // The attribute holds JSON with its quotes escaped as entities, so it has to be decoded before
    // parsing. Broken JSON leaves the title empty, and `collectHits` then drops the candidate.
    const { t, desc, purl, murl, turl, thumb } = asRecord(parseJson(takeAttr(tag, 'm')));
    yield {
      title: asText(t || desc),
      url: asText(purl || murl),
      snippet: asText(desc),
      imageUrl: asText(murl),
      thumbUrl: asText(turl || thumb),
    };
  }
}

function unwrapDuckDuckGoUrl(href: string): string {
  // The links begin with `//`, which `URL.parse` accepts only with a base address.
  const target = URL.parse(href, 'https://html.duckduckgo.com/')?.searchParams.get('uddg');
  if (!target) return href;
  // An address that is whole already keeps its own escapes; only one that was encoded twice is decoded again.
  return isWebUrl(target) ? target : (percentDecode(target) ?? href);
}

function* parseDuckDuckGo(html: string): Candidates {
  // Each piece runs from one mark to the next, and the last to the end of the page. The leading 0
  // makes the text before the first mark a piece as well.
  const cuts = [0, ...marksOf(html, 'class="result ')];
  const taken = new Set<string>();
  for (const [index, start] of cuts.entries()) {
    const piece = html.slice(start, cuts[index + 1]);
    const link = anchorWith(piece, 'result__a');
    if (!link || /\bresult--ad\b/.test(piece)) continue;
    const url = unwrapDuckDuckGoUrl(link.href);
    // Both checks need the unwrapped address: duplicates may differ in their redirect parameters,
    // and the advertisement's marks sit in the target.
    if (/\/y\.js|ad_domain=|ad_provider=/.test(url) || taken.has(url)) continue;
    taken.add(url);
    const snippetTag = piece.indexOf('result__snippet');
    // 0 means no snippet, whether the class is missing or its tag has no `>`, since -1 + 1 is 0
    // too.
    const snippetStart = snippetTag < 0 ? 0 : piece.indexOf('>', snippetTag) + 1;
    // The engine marks the query's words in bold, and those closing tags are not the snippet's end.
    const rest = snippetStart > 0 ? piece.slice(snippetStart).replace(/<\/?b>/g, '') : '';
    yield { title: link.text, url, snippet: upTo(rest, 0, '</', 300) };
  }
}

/**
 * Returns one hit or none, so that callers can pass it to `yield*`. `mu` is looked for in the
 * first `headLength` characters and, failing that, in the whole chunk.
 */
function baiduHit(chunk: string, headLength: number): RawSerpHit[] {
  if (/(?:ec|data|ecfc)-tuiguang/.test(chunk) || hasAdLabel(chunk)) return [];
  const url = takeAttr(chunk.slice(0, headLength), 'mu') || (/\bmu="([^"]*)"/.exec(chunk)?.[1] ?? '');
  if (!url || BAIDU_WIDGET_HOSTS.some((host) => hostMatches(hostOf(url), host))) return [];
  return [{ title: titleFromChunk(chunk), url, snippet: snippetNear(chunk) }];
}

function* parseBaidu(html: string): Candidates {
  for (const mark of marksOf(html, 'tpl="www_index"')) {
    // The mark itself is 15 characters long and starts with `tpl="`. Searching from its own
    // position would find it again and end the chunk before its content.
    const next = html.indexOf('tpl="', mark + 16);
    const chunk = html.slice(lastBefore(html, '<div', mark) ?? mark, next < 0 ? mark + 5000 : next);
    const classes = chunk.matchAll(/\bclass=(?:"([^"]*)"|'([^']*)')/g);
    if (classes.some(([attribute]) => attribute.includes('result c-container'))) yield* baiduHit(chunk, 800);
  }
}

function* parseBaiduNews(html: string): Candidates {
  for (const mark of marksOf(html, 'mu="')) {
    const start = lastBefore(html, '<div', mark) ?? 0;
    yield* baiduHit(html.slice(start, start + 4000), 600);
  }
}

function* parseSo360(html: string): Candidates {
  for (const chunk of chunkByClass(html, 'res-list')) {
    const link = anchorWith(chunk, 'data-mdurl=');
    // With the slashes, because the engine's other hosts may end in the same letters.
    if (!link || hasAdLabel(chunk) || chunk.includes(`//${SO360_AD_HOST}`)) continue;
    // An empty `data-mdurl` falls back to the link's `href`.
    yield { title: link.text, url: takeAttr(link.tag, 'data-mdurl') || link.href, snippet: snippetNear(chunk) };
  }
}

function sogouHit(chunk: string): RawSerpHit[] {
  const link = firstHref(chunk);
  if (!link || hasAdLabel(chunk, ['广告', '推广'])) return [];
  return [{ title: link.text, url: link.href, snippet: snippetNear(chunk) }];
}

function* parseSogouWeb(html: string): Candidates {
  for (const mark of marksOf(html, '<h3')) yield* sogouHit(html.slice(mark, mark + 2500));
}

function* parseSogouNews(html: string): Candidates {
  for (const mark of marksOf(html, 'vr-title')) {
    // The mark lies inside a class attribute, so the piece is extended back to the `<` that opens
    // the tag.
    yield* sogouHit(html.slice(lastBefore(html, '<', mark) ?? mark, mark + 2500));
  }
}

function* picturesOf(html: string, pattern: RegExp): Candidates {
  for (const [, url = '', thumbUrl] of html.matchAll(pattern)) {
    // The pages give no title here, and `collectHits` drops untitled candidates, hence the fixed
    // word. `thumbUrl` is undefined when the pattern has one group.
    yield { title: 'image', url, snippet: '', imageUrl: url, thumbUrl };
  }
}

function parseSogouImages(html: string): RawSerpHit[] {
  // The thumbnail must follow within 200 characters of the picture's closing quote, and the `s`
  // flag lets that gap cross line breaks.
  const pair = /picUrl\s*[:=]\s*["'](https?:[^"']+)["'].{0,200}?thumbUrl\s*[:=]\s*["'](https?:[^"']+)["']/gis;
  // Collected here already, because the fallback depends on whether usable hits came out, not on
  // whether the pattern matched. One usable pair is enough to leave pictures without a thumbnail
  // out.
  const paired = collectHits(picturesOf(html, pair));
  return paired.length > 0 ? paired : collectHits(picturesOf(html, /"picUrl"\s*:\s*"(https?:[^"]+)"/g));
}

function collectHits(candidates: Candidates): RawSerpHit[] {
  const hits: RawSerpHit[] = [];
  for (const { url, imageUrl = '', thumbUrl = '', ...texts } of candidates) {
    const title = clipTitle(texts.title);
    // The normalized address serves as a test only; the hit keeps the page's own address, trimmed.
    if (!title || !normalizeResultUrl(url)) continue;
    const snippet = clipSnippet(texts.snippet);
    // `push` returns the new length, so the loop ends with the 30th hit, and breaking out also
    // closes the generator.
    if (hits.push({ title, url: url.trim(), snippet, imageUrl, thumbUrl }) === MAX_HITS) break;
  }
  return hits;
}

const READERS: Partial<Record<PageEngine, (html: string, kind: SearchKind) => Candidates>> = {
  bing: (html, { type, topic }) =>
    type === 'images' ? parseBingImages(html) : parseBing(html, { academic: topic === 'academic' }),
  duckduckgo: parseDuckDuckGo,
  baidu: (html, { topic }) => (topic === 'news' ? parseBaiduNews : parseBaidu)(html),
  so360: parseSo360,
  sogou: (html, { type, topic }) =>
    (type === 'images' ? parseSogouImages : topic === 'news' ? parseSogouNews : parseSogouWeb)(html),
};

/** The results of a page, without its advertisements. What is not as expected is skipped. */
export function parseSerp(engine: PageEngine, html: string, kind: SearchKind): RawSerpHit[] {
  // An engine without a reader gives an empty list.
  return collectHits(READERS[engine]?.(html, kind) ?? []);
}
