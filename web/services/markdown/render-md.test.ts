// @vitest-environment happy-dom
import * as fc from 'fast-check';
import { Parser } from 'htmlparser2';
import { expect, test } from 'vitest';
import { renderMd } from './render-md.ts';

/**
 * Gives each formula as "1:tex" for display and "0:tex" for inline, in page order. Reading through
 * the DOM undoes the escaping, so the cases can state the plain source.
 */
function formulasOf(markdown: string): string[] {
  const page = Object.assign(document.createElement('div'), { innerHTML: renderMd(markdown) });
  return [...page.querySelectorAll<HTMLElement>('.math')].map(
    ({ dataset }) => `${dataset.display ?? 0}:${dataset.tex}`,
  );
}

// The rows cover money and escaped dollars, each kind of delimiter, an opener without a closer,
// and code. In the fourth, three backticks do not close a fence of four, but five do; in the last,
// the open fence hides `$e$` up to the end.
test.each([
  ['$5 and $6\na$b$, $ c$ and \\$d$', []],
  ['$*a*_b_$ \\(<\\) $$\nx\n$$ \\[y\\]', ['0:*a*_b_', '0:<', '1:\nx\n', '1:y']],
  ['$a\\$b$ \\( never closed $c$', ['0:a\\$b', '0:c']],
  ['````md\n```\n$a$\n```\n`````\n$b$', ['0:b']],
  ['`$a$` $b$\n~~~\n$c$\n~~~\r\n$d$\n```\n$e$', ['0:b', '0:d']],
])('the formulas of %j', (markdown, formulas) => {
  expect(formulasOf(markdown)).toEqual(formulas);
});

// Each row names a fragment that the output must contain. A refused picture or link leaves its
// label. The long rows of quotes force the fallback renderer, and the last one shows that an
// outside picture is still a button there. The row of stars is some 180,000 characters long, so
// about 28 reads use up the limit of 5,000,000.
test.each([
  ['<script>alert(1)</script>', '&lt;script&gt;alert(1)&lt;/script&gt;'],
  ['a <code><img src=x onerror=1//', '&lt;code&gt;&lt;img src=x onerror=1//'],
  ['[x](notes/a.txt) ![y](data:image/png,1)', '<p>x y</p>'],
  ['![a](pic.png)', '/api/files?path=pic.png" alt="a" loading="lazy">'],
  ['![a](/api/files?path=my%20notes%2Fb.png)', '/api/files?path=my%20notes%2Fb.png"'],
  ['[![a](http://a.test/?d=secret)](http://b.test)', 'data-src="http://a.test/?d=secret" data-alt="a"'],
  ['![a](-$b$.png)', '/api/files?path=-%24b%24.png"'],
  ['[x](http://a/$b$ "$c$")', '<a href="http://a/$b$" title="$c$" target="_blank" rel="noopener noreferrer">x</a>'],
  ['```js title\n1 < 2\n```', '<pre><code class="lang-js">1 &lt; 2\n</code></pre>'],
  [`${'>'.repeat(20_000)} deep`, 'deep</blockquote>'],
  // Read to the end for each star, this would take minutes.
  [`**a** ${'*a_'.repeat(60_000)}`, '<p><strong>a</strong> *a_*a_'],
  [`${'>'.repeat(20_000)} ![a](http://a.test/?d=secret)`, 'data-src="http://a.test/?d=secret" data-alt="a"'],
])('case %# is rendered safely', (markdown, html) => {
  expect(renderMd(markdown)).toContain(html);
});

// By the usual rules, stars between punctuation and a letter do not close bold text, which Chinese
// without spaces runs into constantly. The rows with `2**3`, masked digits and Latin neighbours
// check that stars there stay literal.
test.each([
  ['**重点：**增长', '<strong>重点：</strong>增长'],
  ['前文**《书名》**后文', '前文<strong>《书名》</strong>后文'],
  ['价格**100%**以上', '价格<strong>100%</strong>以上'],
  ['他说**“你好”**，**再见。**走了', '他说<strong>“你好”</strong>，<strong>再见。</strong>走了'],
  ['**重点 *斜体* 和 `a**b`：**后文', '<strong>重点 <em>斜体</em> 和 <code>a**b</code>：</strong>后文'],
  ['电话 138****5678，**邮箱** m***@a.test', '138****5678，<strong>邮箱</strong> m***@a.test'],
  ['**电话 138****5678**', '<strong>电话 138****5678</strong>'],
  ['**外**内**里**', '<strong>外</strong>内<strong>里</strong>'],
  ['二的三次方是 2**3，不是 ** 星号 **', '2**3，不是 ** 星号 **'],
  ['**重 '.repeat(20_000), '<p>**重 **重'],
  ['a**"b"**c **d**', 'a**&quot;b&quot;**c <strong>d</strong>'],
])('bold text beside Chinese: %.30s', (markdown, html) => {
  expect(renderMd(markdown)).toContain(html);
});

test.each([
  ['工期3~5天，2~4人', '工期3~5天，2~4人'],
  ['10%~20%, ~50 or 2~3', '10%~20%, ~50 or 2~3'],
  ['~/a、~/b 和 ~/c:~/d', '~/a、~/b 和 ~/c:~/d'],
  ['~~3~5天~~ (~old~) new', '<del>3~5天</del> (<del>old</del>) new'],
])('of ranges and paths nothing is struck out: %s', (markdown, html) => {
  // Compares the whole output, so a stray `<del>` anywhere fails. The last row shows that real
  // strikethrough survives, even around a range.
  expect(renderMd(markdown)).toBe(`<p>${html}</p>\n`);
});

test('no text can bring an element or an attribute of its own', async () => {
  // Fragments that open, close or split markup, joined at random. The bar separates them, so none
  // can contain one.
  const pieces = '<code>|<script>|<pre>|<x y=1|>|$|$$|\\(|\\)|[|![|](|)|http://a| "|"|`|```|\n|\n\n|- | |*|&'.split(
    '|',
  );
  // Holds tag and attribute names together, since both land in one list. A piece that lets the
  // renderer emit something new, such as a checkbox, needs its names added here.
  const allowed =
    /^(p|br|hr|h\d|a|img|span|em|strong|code|pre|ul|li|blockquote|button|type|href|title|target|rel|src|alt|loading|class|data-\w+)$/;
  await fc.assert(
    fc.property(fc.array(fc.constantFrom(...pieces), { maxLength: 30, size: 'max' }), (chosen) => {
      const names: string[] = [];
      // An independent HTML parser reads the result: if `<x y=1` and `>` came through unescaped,
      // it would report `x` and `y`.
      const parser = new Parser({ onopentag: (tag, attributes) => names.push(tag, ...Object.keys(attributes)) });
      parser.end(renderMd(chosen.join('')));
      expect(names.filter((name) => !allowed.test(name))).toEqual([]);
    }),
    { numRuns: 3000 },
  );
});
