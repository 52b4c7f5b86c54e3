/*
 * Mounts the Markdown preview component in a small app of its own within a real browser shell and
 * checks what it draws, what it refuses and how it measures. The app puts its reactive props and
 * two event lists on the page's global object. The show helper writes the props from the test and
 * waits until the preview has answered with a rendered or an error event, after which a test reads
 * the DOM. The last test changes the props by hand, because show would wait between the two
 * changes.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openShell, type ShellSetup } from '../../support/browser/shell.ts';
import { serve } from '../../support/loopback.ts';

/**
 * Source text of the app, run in the page and not here. Setup returns the same object that is put
 * on globalThis, so the event handlers in the template push into the very arrays that the tests
 * read through page.evaluate.
 */
const VIEWER = `export default {
  styles: '.app-root { height: 100%; overflow: auto; }',
  mount({ el, Vue }) {
    const props = Vue.reactive({});
    globalThis.viewer = { props, rendered: [], errors: [] };
    const template = '<ostrel-markdown-preview v-bind="props" @rendered="rendered.push($event)" @error="errors.push($event)" />';
    Vue.createApp({ setup: () => viewer, template }).mount(el);
  },
};`;

declare global {
  /** The viewer's props, and what its preview has told. */
  var viewer: { props: Record<string, unknown>; rendered: { value: string }[]; errors: unknown[] };
}

async function openViewer(setup: ShellSetup = {}) {
  const shell = await openShell({ ...setup, apps: { viewer: VIEWER } });
  const window = await shell.openApp('viewer', { size: { width: 1100, height: 800 } });
  return { ...shell, window, preview: window.locator('.omd-preview') };
}

async function show(page: Page, props: Record<string, unknown>): Promise<void> {
  await page.evaluate((props) => {
    // Emptied in the same step that changes the props, so that an event from an earlier round
    // cannot end the wait below. The errors are kept: one from an earlier round fails a later call
    // too.
    viewer.rendered.length = 0;
    Object.assign(viewer.props, props);
  }, props);
  // An error also ends the wait, so a failed rendering shows up in the next line with its cause
  // and not as a timeout.
  await page.waitForFunction(() => viewer.rendered.length + viewer.errors.length > 0);
  expect(await page.evaluate(() => viewer.errors)).toEqual([]);
}

/**
 * The blank line at the end lets fences be joined directly to one another or to following text.
 */
const fence = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\`\n\n`;

/**
 * Each key serves twice: as the language of the fence and, in the test, as the end of the class
 * name under which the drawing is looked up.
 */
const DIAGRAMS = {
  mermaid: 'graph LR\n  A[Start] --> B[End]',
  echarts: "{ title: {text: 'Sales'}, xAxis: {data: ['a']}, yAxis: {}, series: {type: 'bar', data: [1]} }",
  mindmap: '- Root\n  - Branch',
  markmap: '# Map\n## $x^2$',
  wavedrom: "{ signal: [{ name: 'clock', wave: 'p..' }] }",
  flowchart: 'st=>start: Start\ne=>end: End\nst->e',
  graphviz: 'digraph { a -> b }',
  abc: 'X:1\nT:Scale\nK:C\nC D E F|',
  smiles: 'CC(=O)O',
};

test('a document shows all that Markdown can hold, and leaves the chat its own libraries', async () => {
  const chatText = `$c^2$\n\n${fence('ts', 'const a = 1;')}${fence('mermaid', DIAGRAMS.mermaid)}`;
  const { page, preview, openApp } = await openViewer({ steps: [chatText] });
  const drawings = Object.entries(DIAGRAMS).map(([language, code]) => fence(language, code));
  const value = `# Title $a^2$\n\n> [!TIP]\n> Callout\n\nNote[^1]\n\n[^1]: Foot\n\n|a|b|\n|-|-|\n|1|2|\n\n$$\n\\ce{H2O}\n$$\n\n${fence('ts', 'const a = 1;')}${drawings.join('')}`;

  for (const contentTheme of ['note', 'journal', 'official', 'halvorn']) {
    // The theme's name at the end makes the value differ from round to round.
    await show(page, { value: `${value}${contentTheme}`, contentTheme, page: 'a4', outline: true });
    for (const language of Object.keys(DIAGRAMS)) {
      // A soft expectation lets the loop go on, so one run names every language that has no
      // drawing.
      expect
        .soft(await preview.locator(`.language-${language}[data-processed] svg`).count(), language)
        .toBeGreaterThan(0);
    }
    // One element for each selector: the tip, the table, the block of footnotes and the keyword
    // const, which is the sole keyword in the ts fence.
    expect(await preview.locator('.callout, table, .footnotes-defs-div, code.hljs .hljs-keyword').count()).toBe(4);
    // The document has three formulas: in the title, in the block with the chemical formula and in
    // the second heading of the markmap.
    expect(await preview.locator('.katex').count()).toBeGreaterThan(2);
    expect(await preview.evaluate((root) => root.classList.contains('omd-page'))).toBe(contentTheme !== 'note');
  }

  // The chat is opened in the same page after the preview has drawn, so whatever the preview has
  // loaded or changed globally is already there.
  const chat = chatIn(await openApp('chat'));
  await chat.say('Show');
  await chat.replies.locator('.diagram-box svg').waitFor();
  await chat.replies.locator('.katex').waitFor();
  const keyword = chat.replies.locator('.hljs-keyword');
  // Without a highlighting style the keyword would inherit its parent's colour, and the two would
  // be equal.
  expect(
    await keyword.evaluate((word) => getComputedStyle(word).color === getComputedStyle(word.parentElement!).color),
  ).toBe(false);
  // The global katex must not be a 0.16: "0.17.0" would match, "0.16.9" would not. The zero stands
  // for elements with an href whose id starts with vditor.
  expect(await page.evaluate('[katex.version, document.querySelectorAll("[id^=vditor][href]").length]')).toEqual([
    expect.stringMatching(/^0\.(?!16)/),
    0,
  ]);
});

test('a hostile document runs nothing, tells nobody and leaves the desktop where it is', async () => {
  // Collects the path of each request that reaches the outside server. Links and resources in the
  // document have paths of their own, so an unexpected entry tells which one got through.
  const asked: string[] = [];
  const outside = await serve((req, res) => {
    asked.push(req.url ?? '');
    res.writeHead(200, { 'Content-Type': 'text/html' });
    // The embedded page itself tries to move the top window. The catch keeps a refusal from
    // becoming an uncaught error.
    res.end('<button onclick="try { top.location = \'about:blank#gone\' } catch {}">Leave</button>');
  });
  const { url } = outside;
  const hack = 'globalThis.hacked = true';
  const value = [
    `<script>${hack}</script> <img src="x" onerror="${hack}"> <a href="${url}/link" target="_top">link</a>`,
    `<svg width="50" height="20"><a xlink:href="${url}/svg" target="_top"><text y="15">drawn</text></a></svg>`,
    `<form action="${url}/form" target="_top"><button>send</button></form>`,
    `<link rel="stylesheet" href="${url}/style"> <base href="${url}/"> <iframe src="${url}/embedded"></iframe>`,
    `<div popover id="p">over</div>\n\n<button popovertarget="p">show</button>`,
    fence('echarts', `{ series: (() => { ${hack} })() }`),
    fence('echarts', `{ title: { text: 'Linked', link: '${url}/chart', target: 'self' }, series: [] }`),
    fence('wavedrom', `(${hack}, { signal: [] })`),
    fence('markmap', `# <img src=x onerror="${hack}"> [map](${url}/map)\n## <iframe src="${url}/map-frame"></iframe>`),
    fence('graphviz', `digraph { a [URL="${url}/graph" target="_top"] }`),
    fence('flowchart', `st=>start: Flow:>${url}/flow[_top]\ne=>end: End\nst->e`),
    fence('plantuml', 'A -> B: secret'),
  ].join('\n\n');
  const { page, preview } = await openViewer({ expectedErrors: [/Content Security Policy|sandboxed|404|navigat/i] });
  await show(page, { value, contentTheme: 'note' });

  const desktop = page.url();
  // The click is forced because covered or moving targets would otherwise hold it up, and each
  // link and button must really get its chance.
  for (const text of ['link', 'drawn', 'send', 'show', 'Linked', 'map', 'Flow']) {
    await preview.getByText(text, { exact: true }).first().click({ force: true });
  }
  await preview.locator('.language-graphviz a').click({ force: true });
  await preview.frameLocator('iframe').first().getByText('Leave').click();
  // That nothing happens cannot be awaited, so a late navigation or request gets some time to show
  // itself.
  await page.waitForTimeout(300);
  expect(page.url()).toBe(desktop);
  expect(await page.evaluate('[globalThis.hacked, __ostrelBooted]')).toEqual([undefined, true]);
  expect(page.context().pages()).toHaveLength(1);
  expect(await preview.getByText('over', { exact: true }).isVisible()).toBe(true);
  // The two frames may load their pages. Compared as sets, so repeated requests do not matter.
  expect(new Set(asked)).toEqual(new Set(['/embedded', '/map-frame']));
  await preview.getByText('A -> B: secret').waitFor();
});

test('an official page keeps to the ruler, also without the named faces', async () => {
  const { page, preview } = await openViewer();
  // With its indent the first paragraph fills 28 × 22 + 2 = 618 places, two more than 22 lines
  // hold, so it needs 23 lines. The second mixes bold, another face, code and a superscript and
  // runs over two lines.
  const value = `${'国'.repeat(28 * 22)}\n\n**粗**<span data-face="kai">楷</span>\`码\`x^2^${'字'.repeat(40)}`;
  const pageMeta = {
    issuer: '某某市人民政府文件',
    docNumber: '某政发〔2026〕1号',
    printer: '办公室',
    printedAt: '今日印发',
  };
  await show(page, { value, contentTheme: 'official', page: { size: 'a4', padding: '37mm 26mm 35mm 28mm' }, pageMeta });

  const measured = await preview.evaluate((root) => {
    // Converts CSS pixels, 96 to the inch, to millimetres with one decimal: 96 px give 25.4.
    const mm = (px: number) => Math.round((px / 96) * 254) / 10;
    const box = (selector: string) => root.querySelector(selector)!.getBoundingClientRect();
    const [first, mixed] = [...root.querySelectorAll('.omd-preview-body p')];
    const text = document.createRange();
    text.selectNodeContents(first!);
    const lines = [...text.getClientRects()];
    const head = box('.omd-page-head');
    return {
      width: mm(head.width),
      left: mm(first!.getBoundingClientRect().left - head.left),
      type: mm(first!.getBoundingClientRect().width),
      // The first line is indented by two characters.
      lines: lines.length,
      pitch: Math.round((first!.getBoundingClientRect().height / lines.length / (96 / 25.4)) * 100) / 100,
      mixed: Math.round((mixed!.getBoundingClientRect().height / 2 / (96 / 25.4)) * 100) / 100,
      issuer: mm(box('.odoc-issuer').top - head.top),
      rule: [mm(box('.odoc-redline').height), mm(box('.odoc-redline').top - box('.odoc-issuer').bottom)],
      red: getComputedStyle(root.querySelector('.odoc-redline')!).backgroundColor,
    };
  });
  // The type is 210 − 28 − 26 = 156 mm wide. On a sheet 297 mm high, 297 − 37 − 35 = 225 mm remain
  // for 22 lines, which makes 10.23 mm a line. The mixed paragraph must have the same pitch, so no
  // inline element may stretch its line.
  expect(measured).toEqual({
    width: 210,
    left: 28,
    type: 156,
    lines: 23,
    pitch: 10.23,
    mixed: 10.23,
    issuer: 37,
    rule: [1, 4],
    red: 'rgb(230, 0, 18)',
  });
});

test('of two quick changes only the second is painted, and pictures of the workspace get an address that works', async () => {
  const png = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  );
  const { page, preview } = await openViewer({ files: { 'a b.png': png } });
  await show(page, { value: 'zero', contentTheme: 'unknown' });
  await page.evaluate(async () => {
    viewer.rendered.length = 0;
    viewer.props.value = 'one\n```mermaid\ngraph LR\n  A --> B\n```';
    // Vue gathers changes made in one go. The timeout lets the first value reach the preview
    // before the second replaces it.
    await new Promise((resolve) => setTimeout(resolve));
    viewer.props.value = '![two](/api/files?path=a%20b.png)';
  });
  await page.waitForFunction(() => viewer.rendered.length > 0);
  // The natural width is 0 until the picture has loaded, so a wrong address would never get to 1.
  await expect.poll(() => preview.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1);
  expect(await page.evaluate(() => viewer.rendered.map(({ value }) => value.slice(0, 6)))).toEqual(['![two]']);
  expect(await preview.locator('p.omd-image-only').count()).toBe(1);
});
