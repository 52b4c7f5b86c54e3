/*
 * Loads libraries in a widget page and looks for a trace of real work from each, then checks that
 * a failed load can be repeated and that an app's metadata decides which styles reach it. The
 * calls go to the page as strings that use its global `widgets`, and what comes back is compared
 * as text or as a number.
 */
import { expect, test } from 'vitest';
import { openWidgetPage } from '../../support/browser/widget-page.ts';

const RESULTS = {
  katex: 'KaTeX_Main',
  hljs: '<span class="hljs-keyword">FROM</span>',
  mermaid: 'Start',
  mermaidElk: 'Layered',
  vditor: '<strong>bold</strong>',
  sortable: '>*',
  qrcode: '228,184,173',
  three: 'function,function,function',
  codemirror: '// Greets.',
  xterm: '$ ls relative',
  quill: 'Rich text pre-wrap',
  snapdom: 'IMG',
  mdDocx: 'word/document.xml',
  docxPreview: 'Hello Word',
  xlsx: 'a,1',
  pptxgen: 'ppt/slides/slide1.xml',
  pptxPreview: 'Hello slides',
};

test('every library loads under the policy and works inside an app that was mounted before it', async () => {
  const page = await openWidgetPage();
  for (const [name, result] of Object.entries(RESULTS)) {
    // `catch(String)` turns a failure into text, so the report shows the error, and `soft` lets
    // the remaining libraries run.
    expect.soft(await page.evaluate(`widgets.useLibrary('${name}').catch(String)`), name).toContain(result);
  }
  for (const type of ['wordCloud', 'liquidFill', 'segmentedDoughnut', 'barRange', 'lineRange', 'violin', 'stage']) {
    expect.soft(await page.evaluate(`widgets.drawSeries('${type}')`), type).toBeGreaterThan(3);
  }
});

test.each([
  ['docxPreview', 'jszip.min.js', 'lib jszip load failed'],
  ['echartsExtras', 'echarts.min.js', 'lib echarts load failed'],
  ['quill', 'quill.snow.css', 'lib css lib/quill.snow.css load failed'],
])('%s fails without %s, and is then loaded once for all who ask', async (name, file, message) => {
  const page = await openWidgetPage(undefined, { expectedErrors: [/ERR_FAILED/] });
  // Only the first request is aborted, so the next load can reach the file.
  await page.route(`**/${file}`, (route) => route.abort(), { times: 1 });
  await expect(page.evaluate(`widgets.loadLib('${name}')`)).rejects.toThrow(message);
  // Two calls at once must share one load. The empty `then` keeps the results from being sent back
  // to the test.
  await page.evaluate(`Promise.all([widgets.loadLib('${name}'), widgets.loadLib('${name}')]).then(() => {})`);
  // A count of one also means that the element of the failed attempt is gone.
  expect(await page.locator(`head [src$="${file}"], head [href$="${file}"]`).count()).toBe(1);
  // Plain objects inherit `constructor`, so a careless lookup by name would find something.
  await expect(page.evaluate(`widgets.loadLib('constructor')`)).rejects.toThrow('unknown builtin lib: constructor');
});

// Each result lists the bar's box sizing, the button's display and the bar's display.
// `content-box`, `inline` and `block` are the browser's own values for these elements, so they
// show which styles did not arrive.
test.each([
  [{ cssTier: 'typo' }, 'border-box inline-flex flex'],
  [{ cssUtils: 'none' }, 'border-box inline-flex block'],
  [{ cssTier: ' MINIMAL ', cssUtils: 'none' }, 'border-box inline flex'],
  [{ cssTier: 'NONE' }, 'content-box inline block'],
])('an app with %j gets its share of the skeleton, the controls and the utilities', async (meta, styles) => {
  const page = await openWidgetPage();
  const found = await page.evaluate(`widgets.appRoot(${JSON.stringify(meta)}).then((root) => {
    root.innerHTML = '<a class="btn"></a><div class="va-bar"></div>';
    const [button, bar] = [...root.children].map((child) => getComputedStyle(child));
    return [bar.boxSizing, button.display, bar.display].join(' ');
  })`);
  expect(found).toBe(styles);
});
