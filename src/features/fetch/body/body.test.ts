/*
 * Pins down how fetched bodies are classified, named and turned into readable text. Tables of
 * examples cover the edge cases, and a property test compares the fast text extraction with a
 * slow, obvious one.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { isTextContentType } from './content-type.ts';
import { fetchDownloadName } from './file-names.ts';
import { decodeHtmlEntities, htmlToText, textBetweenTags } from './page-text.ts';

test.each([
  ['', true],
  ['Application/JSON; charset=GBK', true],
  ['application/vnd.api+json', true],
  ['application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', false],
  ['application/x-www-form-urlencoded', false],
  ['image/svg+xml', false],
])('%j is text: %s', (type, isText) => expect(isTextContentType(type)).toBe(isText));

test.each([
  ['a<b>c</b>d', 'a c d'],
  ['<SCRIPT src=x>if (a<b) "<style>"</Script>a<style>p{}</style>b<!-- <p>c</p> -->', 'ab'],
  ['&amp;lt; &#20013;&#x4E2D; &copy;&NBSP;\u3000\n&#0;&#99999999;.', '< 中中 &copy; .'],
  ['1 < 2<script>hidden</script>!', '1 < 2!'],
  ['<script>open <p>1 < 2', 'open 1 < 2'],
])('%j reads as %j', (html, text) => expect(htmlToText(html)).toBe(text));

// The 90-letter name loses its extension when cut to 80 characters, so a stamped name takes over,
// with `png` still read from the full segment. The type `constructor` would find an inherited
// member if the extensions were looked up in a plain object.
test.each([
  ['/Report.PDF', 'application/pdf', /^Report\.PDF$/],
  ['/..%2F..%2F.profile.jpg', 'image/jpeg', /^_\.\._\.profile\.jpg$/],
  ['/download', 'image/png', /^fetch-a\.test-\d+\.png$/],
  [`/${'a'.repeat(90)}.png`, 'font/woff', /^fetch-.*\.png$/],
  ['/', 'audio/aac', /\.audio$/],
  ['/%zz', 'constructor', /\.bin$/],
])('the download of %s as %s is named %s', (path, type, name) => {
  expect(fetchDownloadName(`https://a.test${path}`, type)).toMatch(name);
});

test('the single pass gives what its steps give one after another', async () => {
  const pieces = fc.constantFrom(...'<|>|&|amp;|lt;|nbsp;|#10;|#x1F600;|a|中| |\n|\u2003|\u200b|\ufeff'.split('|'));
  // Tags go before entities are decoded; the other way round, `&lt;a>` would become a tag and
  // vanish.
  const stepwise = (html: string) =>
    decodeHtmlEntities(html.replace(/<[^>]+>/g, ' '))
      .replace(/\s+/g, ' ')
      .trim();
  const pages = fc.string({ unit: pieces, maxLength: 30 });
  const agrees = fc.property(pages, (html) => textBetweenTags(html) === stepwise(html));
  await fc.assert(agrees, { numRuns: 3000 });
});

// The emoji takes two UTF-16 units, so a careless cut could split it. The two pages repeat with
// different lengths, which puts it at different offsets.
test('a long page loses nothing between the pieces in which its text is gathered', () => {
  expect(htmlToText('<b>a😀 </b> '.repeat(20_000)) === 'a😀 '.repeat(20_000).trimEnd()).toBe(true);
  expect(htmlToText('ab😀<br>'.repeat(20_000)) === 'ab😀 '.repeat(20_000).trimEnd()).toBe(true);
});
