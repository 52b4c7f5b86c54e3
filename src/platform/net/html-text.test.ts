/*
 * Checks htmlToText on awkward markup and decodePage on bytes whose declared character set is
 * right, overruled or unknown.
 */
import { expect, test } from 'vitest';
import { htmlToText } from './html-text.ts';
import { decodePage } from './page-charset.ts';

// In the last case 200,000 open elements would exhaust the stack of a recursive walk; the scan
// builds no tree.
test.each([
  ['<h2>Q&amp;A</h2><p>one\n  <b>two</b>&#33;<br>three</p>', '## Q&A\n\none two!\nthree'],
  ['<ol><li>a<ul><li><p>b</p></ul><li>c</ol>', '1. a\n\n  - b\n\n2. c'],
  ['<table><tr><th>k<th>v<tr><td>1<td>2</table>', 'k | v\n1 | 2'],
  ['<script>if (a < b) "<p>"</script><style>p{}</style><!-- no --><svg><svg/><text>no</text></svg>yes', 'yes'],
  ['x<pre>a\n   b &lt; c</pre>', 'x\n\na\n   b < c'],
  [`${'<div>'.repeat(200_000)}deep`, 'deep'],
])('page %# reads as its text', (html, text) => expect(htmlToText(html).text).toBe(text));

test('the title is the first one, and no part of the text', () => {
  expect(htmlToText('<title> A &amp;\nB </title><p>x<title>other</title>')).toEqual({ title: 'A & B', text: 'x' });
});

const GBK = Buffer.from('d6d0cec4', 'hex');

// The byte order mark outranks the header's gbk, and the unknown name makes TextDecoder throw, so
// decodeUnlabelled takes over.
test.each([
  [GBK, 'text/plain; charset="GBK"'],
  [
    Buffer.concat([Buffer.from('<meta http-equiv=content-type content="text/html; charset=gb2312">'), GBK]),
    'text/html',
  ],
  [Buffer.from('\ufeff中文', 'utf16le'), 'text/html; charset=gbk'],
  [Buffer.from('中文'), 'text/html; charset=nonsense'],
])('bytes %# are decoded as they are declared', (bytes, type) => expect(decodePage(bytes, type)).toContain('中文'));
