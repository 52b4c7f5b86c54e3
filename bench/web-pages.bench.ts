/*
 * Checks that reading web pages stays quick on broken markup and on large pages, and that a long
 * download doesn't pile up in memory. Each reader gets hostile pages against an ordinary one of
 * about the same length, and then a larger page against a bare tokenizer. The download runs last:
 * a local server streams zeros to the fetch tool while a timer samples the buffers of this
 * process.
 */
import { Readable } from 'node:stream';
import { Tokenizer, type TokenizerCallbacks } from 'htmlparser2';
import { htmlToText } from '../src/features/fetch/body/page-text.ts';
import { FETCH_MAX_BYTES } from '../src/features/fetch/body/reading.ts';
import { createFetchTool } from '../src/features/fetch/fetch-tools.ts';
import { extractLinks, linkFiltersFromArgs } from '../src/features/fetch/links/extraction.ts';
import { parseSerp } from '../src/features/search/pages/readers.ts';
import { tEnglish } from '../src/platform/foundation/i18n/i18n.ts';
import { serve } from '../test/support/loopback.ts';
import { toolBench } from '../test/support/tool-context.ts';
import { compare, report, size } from './measure.ts';

const MIB = 1024 * 1024;

/** Decoded from bytes, so that it is one flat string as a fetched page is. */
const flat = (text: string) => Buffer.from(text).toString();

function ordinaryPage(length: number): string {
  const prose = 'The quick brown fox jumps over the lazy dog, and <em>then</em> it rests &amp; sleeps.\n      ';
  let html = '<html><head><style>p { margin: 0 }</style><script>let a = 1 < 2;</script></head><body>';
  // Whole sections are added until the length is reached, so a page can end up somewhat longer
  // than asked, but never breaks off within a tag.
  for (let n = 0; html.length < length; n++) {
    html += `<section class="entry" id="e${n}">\n  <h2><a class="title" href="/docs/${n}?ref=list">Entry ${n}</a></h2>
      <!-- body --><p>${prose.repeat(4)}</p>\n</section>\n`;
  }
  return flat(html);
}

function tokenise(html: string): void {
  const names = `attribdata attribentity attribend attribname cdata closetag comment declaration end opentagend
    opentagname processinginstruction selfclosingtag text textentity`.split(/\s+/);
  // Every callback is there but does nothing, which leaves the cost of tokenising alone: a floor
  // for anything that reads the whole page.
  const callbacks = Object.fromEntries(names.map((name) => [`on${name}`, () => {}]));
  const tokenizer = new Tokenizer({ decodeEntities: true }, callbacks as unknown as TokenizerCallbacks);
  tokenizer.write(html);
  tokenizer.end();
}

const KINDS = [
  { type: 'web', topic: 'general' },
  { type: 'web', topic: 'news' },
  { type: 'images', topic: 'general' },
] as const;
const ENGINES = ['bing', 'duckduckgo', 'baidu', 'so360', 'sogou'] as const;

const readers = {
  'Page to text': htmlToText,
  'Link extraction': (html: string) => extractLinks(html, linkFiltersFromArgs({}, 'https://a.test/'), 30),
  'All result readers': (html: string) => ENGINES.map((engine) => KINDS.map((kind) => parseSerp(engine, html, kind))),
};

const ordinary = ordinaryPage(size(2 * MIB, 2000));
const large = ordinaryPage(size(10 * MIB, 2000));
for (const [name, read] of Object.entries(readers)) {
  for (const piece of ['<', '<a <h3<script<!--']) {
    // repeat() drops the fraction of its count, so the hostile page is shorter than the ordinary
    // one by less than one piece, at most 16 characters for the longer of the two.
    const hostile = flat(piece.repeat(ordinary.length / piece.length));
    await compare(`${name}, 2 MB of "${piece}"`, {
      target: 5,
      ours: () => read(hostile),
      reference: () => read(ordinary),
    });
  }
  await compare(`${name}, 10 MB`, { target: 2, ours: () => read(large), reference: () => tokenise(large) });
}

const chunk = Buffer.alloc(MIB);
const { url } = await serve((req, res) => {
  res.writeHead(200, { 'content-type': 'application/zip' });
  // The path gives the number of chunks: /100 sends 100 MiB. All of them are the same buffer, so
  // the server, which shares this process, doesn't add a body of its own to the figure.
  Readable.from(Array(Number(req.url?.slice(1))).fill(chunk)).pipe(res);
});
const { run } = toolBench([createFetchTool(tEnglish)], { config: { security: { fetchAllowHosts: ['127.0.0.1'] } } });

/** The buffers in use, in MiB. The second collection waits for the sweeping of the first. */
function liveBuffers(): number {
  // gc() exists only if Node was started with --expose-gc. Without it, the figure also counts
  // buffers that are garbage but not yet collected.
  globalThis.gc?.();
  globalThis.gc?.();
  return process.memoryUsage().arrayBuffers / MIB;
}

let peak = liveBuffers();
/**
 * Looks every 100 ms, so a shorter peak between two samples can be missed.
 */
const sampler = setInterval(() => (peak = Math.max(peak, liveBuffers())), 100);
const { isError, content } = await run('fetch', { url: `${url}/${size(100, 2)}`, timeout: 300_000 });
clearInterval(sampler);
// A failed download would have held little in memory, and its low figure would look like a
// success.
if (isError) throw new Error(content);
report('Buffers in use during a download of 100 MiB, against the largest body held in memory', {
  ours: peak,
  reference: FETCH_MAX_BYTES / MIB,
  target: 1,
  unit: 'MiB',
});
