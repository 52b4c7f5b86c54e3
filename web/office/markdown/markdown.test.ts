// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { chartOptions, readRecord } from './chart-options.ts';
import { showLoneMarks } from './lone-marks.ts';
import { resolveMarkdownView } from './look.ts';
import { pageChrome } from './page-chrome.ts';
import { lengthPx, pageAt, resolvePageLayout } from './page-layout.ts';
import { markdownRenderOptions } from './render-options.ts';
import { countDocWords } from './word-count.ts';
import { imagePreviewTarget } from './zoom-preview.ts';

// The expected texts hold profile, layout, mode, ui and skin. The unknown layout "typo" still
// displaces the one from the preset and so ends as note, while the profile stays official.
// "constructor" is a property that plain objects inherit, which must not pass for a preset.
test.each([
  [{}, 'normal note wysiwyg classic light'],
  [{ preset: 'halvorn', systemDark: true }, 'official halvorn wysiwyg dark dark'],
  [{ preset: 'official', contentTheme: 'typo', mode: 'sv' }, 'official note sv classic light'],
  [
    { uiTheme: 'light', skin: 'dracula', systemDark: true, preset: 'constructor' },
    'normal note wysiwyg classic dracula',
  ],
])('%j is shown as %s', (request, view) => {
  // Joining the values makes this depend on the order in which resolveMarkdownView writes its
  // properties.
  expect(Object.values(resolveMarkdownView(request)).join(' ')).toBe(view);
});

// The size b9 is unknown and a width alone gives no height, so there is no page. Three paddings
// leave the left side equal to the right, 10mm. In the last case the space, the minus sign and the
// fifth padding make each value invalid, so the a4 measures and the default padding stand.
test.each([
  ['auto', null],
  [{ size: 'b9', width: '100mm' }, null],
  ['a4', '210mm 297mm 25.4mm 26mm 25.4mm 26mm'],
  [{ size: 'A5', orientation: 'landscape', padding: '20mm 10mm 30mm' }, '210mm 148mm 20mm 10mm 30mm 10mm'],
  [
    { size: 'a4', width: '12 mm', height: '-3mm', padding: '1mm 2mm 3mm 4mm 5mm' },
    '210mm 297mm 25.4mm 26mm 25.4mm 26mm',
  ],
])('the page %j', (request, box) => {
  // Without the shorthand, what remains is width, height, then top, right, bottom and left.
  const { '--omd-page-padding': _, ...sides } = resolvePageLayout(request)?.style ?? {};
  expect(box && Object.values(sides).join(' ')).toBe(box);
});

test('the reader of the end is on the last page', () => {
  // Even an empty document has one page.
  expect(pageAt({ offset: 0, contentHeight: 0, pageHeight: 900 })).toEqual({ page: 1, pages: 1 });
  // 2000 / 900 rounds up to 3 pages. The view ends at 950 + 500 = 1450, short of the end, so the
  // offset decides: floor(950 / 900) + 1 = 2.
  expect(pageAt({ offset: 950, contentHeight: 2000, pageHeight: 900, viewHeight: 500 })).toEqual({ page: 2, pages: 3 });
  // Here the view reaches 2000, so page 3 is reported although the offset alone would give 2.
  expect(pageAt({ offset: 1500, contentHeight: 2000, pageHeight: 900, viewHeight: 500 })).toEqual({
    page: 3,
    pages: 3,
  });
  // The first three are all one inch, 96 pixels; rounding absorbs the floating-point error of the
  // division.
  expect(['25.4mm', '1in', '72pt', 'x'].map((length) => Math.round(lengthPx(length)))).toEqual([96, 96, 96, 0]);
});

test('a letterhead shows its values as text, and only on official paper', () => {
  // The blank mark is trimmed away and leaves no box for marks, and a signer without a document
  // number still brings the number row.
  const meta = { issuer: '<b>&', signer: 'S', signerLabel: 'L', marks: [' '], abstract: 'A', attachPage: true };
  expect(pageChrome(meta, 'official')).toEqual({
    head:
      '<div class="odoc-issuer">&lt;b&gt;&amp;</div><div class="odoc-redline"></div>' +
      '<div class="odoc-num split"><span class="odoc-docno"></span><span class="odoc-signer">L<span class="name">S</span></span></div>',
    lead: '<div class="jdoc-abs"><span class="jdoc-lab"></span>A</div><div class="jdoc-rule"></div>',
    foot: '',
    extra: '<div class="odoc-type"><div class="odoc-attach-page"></div></div>',
  });
  expect(pageChrome(meta, 'journal')).toMatchObject({ head: '', extra: '' });
  expect(Object.values(pageChrome(meta, 'note')).join('')).toBe('');
});

test('the text of a chart is data, which leads nowhere', () => {
  expect(readRecord('{a: 1};')).toEqual({ a: 1 });
  for (const program of ['{a: alert(1)}', '(() => 1)()', '1', '{a: `x`}']) expect(() => readRecord(program)).toThrow();
  const options = chartOptions("{title: {text: 'T', link: 'x'}, tooltip: {formatter: 'a<br/>b', appendTo: 'body'}}");
  expect(options).toEqual({ title: { text: 'T' }, tooltip: { formatter: 'a\nb', renderMode: 'richText' } });
});

test('what stands between two ranges, powers or paths is no subscript or superscript', () => {
  // The first two openings are nested, so the first closing tag pairs with the second opening. H2O
  // and the lone square stay, since no other character follows the digit inside their tags.
  const html = '10%<sub>20%, 5%<sub>8%, 1</sub>2 h, 3</sub>4 m, H<sub>2</sub>O, x<sup>2 + y</sup>2, m<sup>2</sup>';
  expect(showLoneMarks(html)).toBe('10%~20%, 5%~8%, 1~2 h, 3~4 m, H<sub>2</sub>O, x^2 + y^2, m<sup>2</sup>');
  // The last power stays because a hyphen, not a space, follows its n.
  expect(showLoneMarks('<sub data-marker="~">/a:</sub>/b, a<sup>n + b</sup>n, b<sup>n-1</sup>c')).toBe(
    '~/a:~/b, a^n + b^n, b<sup>n-1</sup>c',
  );
  // Between Chinese words it takes a punctuation mark inside the stretch to make it a false
  // subscript; the last one has none.
  expect(showLoneMarks('周一<sub>周五，9点</sub>下午5点，水<sub>汽</sub>')).toBe(
    '周一~周五，9点~下午5点，水<sub>汽</sub>',
  );
});

test('a host cannot let scripts through, and paper sets no spaces of its own', () => {
  const view = { contentTheme: 'halvorn' } as const;
  const options = markdownRenderOptions({ view, markdown: { sanitize: false, autoSpace: true }, toc: false });
  expect(options).toMatchObject({ sanitize: true, autoSpace: false, toc: false, mathBlockPreview: true });
  expect(countDocWords('中文 words <u>don’t</u> stop')).toBe(5);
});

// The slash in the query of the second address must not affect the name, which comes decoded while
// the url stays encoded.
test.each([
  ['/api/files?path=notes%2Fa%20b.png&token=t', { path: 'notes/a b.png', name: 'a b.png' }],
  ['http://host/x/%E5%9B%BE.png?y=/z', { url: 'http://host/x/%E5%9B%BE.png?y=/z', name: '图.png' }],
  ['', null],
])('the picture %s is opened', (src, target) => {
  if (target) expect(imagePreviewTarget(src)).toMatchObject(target);
  else expect(imagePreviewTarget(src)).toBeNull();
});
