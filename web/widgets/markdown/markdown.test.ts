/*
 * Pins down the fallback renderer and the plain-text linkifier by exact HTML, then tests the link
 * search they share in two further ways. Random strings compare it with a simple pattern, and very
 * long ones show that its running time stays bearable.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { linkifyPlainText } from './linkify.ts';
import { findLinks } from './links.ts';
import { renderMarkdown } from './render-markdown.ts';

/**
 * `renderMarkdown` sets `noopener` alone, whereas `linkifyPlainText` adds `noreferrer`, hence the
 * parameter.
 */
const link = (href: string, label = href, rel = 'noopener') =>
  `<a href="${href}" target="_blank" rel="${rel}">${label}</a>`;

// Several inputs sit on a border between two rules. `---` under text makes a heading but `***` a
// rule, and `-|-` is no table separator because each cell needs two dashes.
test.each([
  [' \n\n', ''],
  ['a\nb\n---', '<p>a</p>\n<h2>b</h2>'],
  ['a\n***', '<p>a</p>\n<hr>'],
  ['# Title ##\n# x#\n#no', '<h1>Title</h1>\n<h1>x#</h1>\n<p>#no</p>'],
  ['# a\u2028b', '<p># a\u2028b</p>'],
  ['> a\r\n> > b', '<blockquote>a<br>&gt; b</blockquote>'],
  ['1. a\n\t- b\n- c\n  more\n\n- d', '<ol><li>a<ul><li>b</li></ul></li><li>c more</li></ol>\n<ul><li>d</li></ul>'],
  ['a\n```js x\n<b>\n\n# c', '<p>a</p>\n<pre><code class="lang-js">&lt;b&gt;\n\n# c</code></pre>'],
  [
    'a|b\n:--:|--\n1|2|3',
    '<table><thead><tr><th style="text-align:center">a</th><th>b</th></tr></thead><tbody><tr><td style="text-align:center">1</td><td>2</td><td>3</td></tr></tbody></table>',
  ],
  ['a|b\n-|-', '<p>a|b<br>-|-</p>'],
  [
    '`a*b*c` 2*3*4 中*文*字 ~~**x**~~ <0>',
    '<p><code>a*b*c</code> 2*3*4 中<em>文</em>字 <del><strong>x</strong></del> &lt;0&gt;</p>',
  ],
  ['[x](javascript:alert) ![y](pic.png)', '<p>x y</p>'],
  [
    '[x](http://a/?b&c "title") (http://d/*e*)',
    `<p>${link('http://a/?b&amp;c', 'x')} (${link('http://d/*e*', 'http://d/<em>e</em>')})</p>`,
  ],
  ['![see http://a `"`](HTTPS://b)', '<p><img alt="see http://a &quot;" src="HTTPS://b" loading="lazy"></p>'],
])('%j is rendered', (source, html) => {
  expect(renderMarkdown(source)).toBe(html);
});

test('a resolver gets the address as written, and cannot vouch for a script', () => {
  // The first image proves that the resolver gets an unescaped `&`. For the second it returns a
  // script address, which is refused, so only the description `b` remains.
  const html = renderMarkdown('![a](x&y) ![b](evil)', {
    resolveImageUrl: (src) => (src === 'x&y' ? '/ok' : 'javascript:1'),
  });
  expect(html).toBe('<p><img alt="a" src="/ok" loading="lazy"> b</p>');
});

test('plain text gets links and nothing else', () => {
  const rel = 'noopener noreferrer';
  expect(linkifyPlainText(`<*a* 见http://b/?c&d). [e](ftp://f "t") [g's](mailto:h)`)).toBe(
    `&lt;*a* 见${link('http://b/?c&amp;d', undefined, rel)}). [e](ftp://f) ${link('mailto:h', 'g&#39;s', rel)}`,
  );
});

// Each pattern states in one expression what counts as a link or an image. `findLinks` must agree
// on start, label and address, though it searches differently.
test.each([
  ['[', /\[([^\]]+)\]\(([^)\s]+)(?:\s+"[^"]*")?\)/g],
  ['![', /!\[([^\]]*)\]\(([^)\s]+)(?:\s+"[^"]*")?\)/g],
] as const)('after %j, the search finds what the plain pattern finds', async (opener, pattern) => {
  // Built from delimiters rather than from random letters, so that many strings come close to
  // being a link.
  const piece = fc.constantFrom('[', '![', ']', '](', '[a](', '![](', ')', ' ', ' "', '")', 'b');
  const agrees = (text: string) => {
    expect([...findLinks(text, opener, 'plain')].map(({ start, label, address }) => [start, label, address])).toEqual(
      [...text.matchAll(pattern)].map(({ index, 1: label, 2: address }) => [index, label, address]),
    );
  };
  await fc.assert(fc.property(fc.string({ unit: piece, maxLength: 24, size: 'max' }), agrees), { numRuns: 3000 });
});

// A search that starts afresh at every bracket needs minutes for each of these.
test.each(['[', '![', '[a](', '![a](b', '[a](b "'])('200,000 times %j is only text', (piece) => {
  // No piece contains a closing parenthesis, so no link can ever be completed, however many
  // openers there are.
  const text = piece.repeat(200_000);
  expect(linkifyPlainText(text) + renderMarkdown(text)).not.toMatch(/<a |<img /);
});
