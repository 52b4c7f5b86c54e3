/*
 * Drives the chat app in a real browser with prepared replies that hold mermaid diagrams and SVG
 * pictures, and checks what becomes of them on the page. Each test passes its reply to openShell
 * as a step, opens the chat, sends a message and then waits for a drawn box, an error box or an
 * image. The hostile inputs try to fetch, to run script or to exhaust the renderer, while the
 * desktop around them has to go on working.
 */
import { expect, test } from 'vitest';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openShell } from '../../support/browser/shell.ts';
import { serve } from '../../support/loopback.ts';

const diagram = (source: string) => `\`\`\`mermaid\n${source}\n\`\`\`\n\n`;

test('a diagram opens its links beside the desktop, and fetches nothing', async () => {
  const asked: string[] = [];
  const outside = await serve((req, res) => (asked.push(req.url ?? ''), res.end('<title>Outside</title>')));
  const linked = `flowchart LR\n  A[Start] --> B[End]\n  click A "${outside.url}/linked"\n  click B "javascript:alert(1)"`;
  // Four ways to make a drawing fetch something: theme CSS, an image node, a fill and a cursor.
  // Each has its own path, so an unwanted entry in the list of requests tells which one got
  // through.
  const styled = [
    `%%{init: {"themeCSS": ".node rect { mask: url(${outside.url}/theme) }"}}%%`,
    'flowchart LR',
    '  C[Styled] --> D',
    `  D@{ img: "${outside.url}/picture", h: 60 }`,
    `  style C fill:url(${outside.url}/fill),cursor:url(${outside.url}/cursor)`,
  ].join('\n');
  const { page, openApp } = await openShell({ steps: [diagram(linked) + diagram(styled)] });
  const chat = chatIn(await openApp('chat'));
  await chat.say('Draw');
  await chat.answered('Start');

  const link = chat.replies.locator('.diagram-box a', { hasText: 'Start' });
  await link.waitFor();
  // Listening starts before the click, as the new page could otherwise open before anyone waits
  // for it.
  const opened = page.context().waitForEvent('page');
  await link.click();
  await expect.poll(async () => (await opened).title()).toBe('Outside');
  expect(await page.evaluate('__ostrelBooted')).toBe(true);
  // The styled diagram may end as a drawing or as an error, but it must have ended before the
  // requests are counted.
  await chat.replies.locator('.diagram-box, .diagram-error').nth(1).waitFor();
  expect(asked.filter((path) => path !== '/favicon.ico')).toEqual(['/linked']);
  const policy = () => fetch('diagram.html').then(({ headers }) => headers.get('content-security-policy'));
  expect(await page.evaluate(policy)).toContain("default-src 'none'");
  // The second selector matches href in any namespace, which covers the xlink:href that SVG links
  // may carry.
  expect(await chat.replies.locator('a[href^="javascript"], a[*|href^="javascript"]').count()).toBe(0);
});

test('every kind of diagram is drawn, also those that the layered layout does not know', async () => {
  const kinds = ['flowchart TD\n  A --> B', 'mindmap\n  root\n    Branch', 'sequenceDiagram\n  A->>B: Hello'];
  const { openApp } = await openShell({ steps: [kinds.map(diagram).join('')] });
  const chat = chatIn(await openApp('chat'));
  await chat.say('Draw');
  await chat.replies
    .locator('.diagram-box svg')
    .nth(kinds.length - 1)
    .waitFor();
});

test('a diagram that asks for millions of shapes holds up neither the desktop nor the next diagram', async () => {
  const steps = [diagram('block-beta\n  columns 1\n  space:9999999') + diagram('flowchart LR\n  A[Start] --> B[End]')];
  // Only a whole browser gives the frame that draws a process of its own.
  const { page, openApp } = await openShell({ steps, isWhole: true });
  const chat = chatIn(await openApp('chat'));
  await page.evaluate(() => {
    const beats = Object.assign(globalThis, { longestGap: 0 });
    let last = performance.now();
    // The timer is due every 50 ms, so a main thread that is blocked for three seconds leaves a
    // gap of about 3000.
    setInterval(() => {
      beats.longestGap = Math.max(beats.longestGap, performance.now() - last);
      last = performance.now();
    }, 50);
  });
  await chat.say('Draw');
  await chat.answered('space:9999999');
  await chat.replies.locator('.diagram-box svg').waitFor();
  await chat.replies.locator('.diagram-error', { hasText: 'space:9999999' }).waitFor();
  expect(await page.evaluate('longestGap')).toBeLessThan(10_000);
});

test('a picture that repeats its parts billions of times is shown as its source', async () => {
  // Group p0 uses the rectangle p-1 ten times and each later group uses the one before it ten
  // times, so p9 stands for 10^10 rectangles although the file has only 100 use elements.
  const parts = Array.from({ length: 10 }, (_, n) => `<g id="p${n}">${`<use href="#p${n - 1}"/>`.repeat(10)}</g>`);
  const svg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${content}</svg>`;
  const viewer = `export default { mount({ el, Vue, os }) {
    Vue.createApp({ setup: () => ({ os }), template: '<ostrel-file-preview :os path="trap.svg" />' }).mount(el);
  } };`;
  const { openApp } = await openShell({
    steps: ['![trap](trap.svg) ![fine](fine.svg)'],
    files: { 'trap.svg': svg(`<rect id="p-1"/>${parts.join('')}`), 'fine.svg': svg('<rect id="a"/><use href="#a"/>') },
    apps: { viewer: { code: viewer, files: { 'logo.svg': svg(`<rect id="p-1"/>${parts.join('')}`) } } },
    expectedErrors: [/422|404/],
  });
  const chat = chatIn(await openApp('chat'));
  await chat.say('Show');
  await chat.answered('');
  const width = (alt: string) =>
    chat.replies.locator(`img[alt="${alt}"]`).evaluate((picture: HTMLImageElement) => picture.naturalWidth);
  await expect.poll(() => width('fine')).toBe(9);
  // An image that has no picture to show reports a natural width of 0, while the fine one reports
  // the 9 of its width attribute.
  expect(await width('trap')).toBe(0);
  await (await openApp('viewer')).getByText('<g id="p1">').waitFor();
});
