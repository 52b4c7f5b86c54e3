/*
 * Types, clicks and pastes into the Markdown editor in a real browser and compares the Markdown
 * that comes out with an expected text. A small app mounts the editor in a window and exposes its
 * props, handle and events as the global `writer`, which belongs to the editor mounted last. The
 * usual round is to open or replace a document, place the caret with `select`, use the keyboard,
 * call `flush` and read `value`. Tests that pass no `setup` share one desktop, and tests that run
 * many cases in one editor give each case a new `document` name.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { MarkdownEditorHandle } from '../../../web/office/markdown/editor/contract.ts';
import { openShell, type ShellSetup } from '../../support/browser/shell.ts';
import { whenDone } from '../../support/lifetime.ts';
import { serve } from '../../support/loopback.ts';

/**
 * The app plays the host: it writes each update back into `modelValue` and records events in
 * `told` as a name followed by its payload. Each mount makes a new `writer`, with an empty `told`.
 */
const WRITER = `export default {
  styles: '.app-root { height: 100%; }',
  mount({ el, Vue, os }) {
    const props = Vue.reactive({ modelValue: '', document: 'a', toolbarVisible: false, os });
    const editor = Vue.ref(null);
    globalThis.writer = { props, editor, told: [] };
    const tell = (name) => (...payload) => writer.told.push([name, ...payload]);
    const template = \`<ostrel-markdown-editor ref="editor" v-bind="props" @update:model-value="props.modelValue = $event"
      @change="change" @ready="ready" @error="error" @title-change="title" />\`;
    const listeners = { change: tell('change'), ready: tell('ready'), error: tell('error'), title: tell('title') };
    Vue.createApp({ setup: () => ({ props, editor, ...listeners }), template }).mount(el);
  },
};`;

declare global {
  /** The editor's props, its handle, and what it has told. */
  var writer: {
    props: Record<string, unknown>;
    editor: { value: MarkdownEditorHandle };
    told: [name: string, ...payload: unknown[]][];
  };
}

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

/**
 * The spread is shallow, so a setup with `files` or `apps` of its own replaces these instead of
 * adding to them.
 */
const openDesktop = (setup?: ShellSetup) => openShell({ files: { 'a.png': PNG }, apps: { writer: WRITER }, ...setup });

let desktop: Awaited<ReturnType<typeof openDesktop>>;
beforeAll(async () => {
  desktop = await openDesktop();
});

/** Opens an editor in a window of its own, and with a `setup` on a desktop of its own too. */
async function openWriter(props: Record<string, unknown>, setup?: ShellSetup) {
  // Permissions and expected errors are given when a shell starts, so a test that needs them
  // cannot use the shared desktop.
  const shell = setup ? await openDesktop(setup) : desktop;
  const window = await shell.openApp('writer', { size: { width: 1000, height: 760 } });
  // Closes the window when the test is over, so that it does not stay on the shared desktop. A
  // dispatched event reaches the button even if something covers it.
  whenDone(() => window.getByRole('button', { name: 'Close Window' }).dispatchEvent('click'));
  await setProps(shell.page, props);
  // `told` begins empty with each mount, so the `ready` of an earlier window cannot end this wait.
  await shell.page.waitForFunction(() => writer.told.some(([name]) => name === 'ready'));
  const frame = window.frameLocator('.omd-frame');
  const content = frame.locator('.vditor-wysiwyg > .vditor-reset');
  return { ...shell, window, frame, content };
}

/**
 * Changes only the props that are named; `document`, for one, keeps its value, so a new
 * `modelValue` alone is a change to the same document. `void` keeps the props from being sent
 * back.
 */
const setProps = (page: Page, props: Record<string, unknown>) =>
  page.evaluate((props) => void Object.assign(writer.props, props), props);
const flush = (page: Page) => page.evaluate(() => writer.editor.value.flush());
const value = (page: Page) => page.evaluate(() => writer.editor.value.getValue());

/** Puts the caret behind, or selects, the nth occurrence of a text. */
async function select(content: Locator, text: string, { nth = 0, caret = false } = {}): Promise<void> {
  await content.evaluate(
    (root, [text, nth, caret]) => {
      const doc = root.ownerDocument;
      // Taking a step for undo, the editor leaves the text in two pieces where the caret stood.
      root.normalize();
      const walker = doc.createTreeWalker(root, NodeFilter.SHOW_TEXT);
      // Counts text nodes that hold the text, not repeats within one node, and finds no text that
      // is split over several nodes. With `nth` 1 the first match lowers `left` from 1 to 0 and is
      // skipped; the second is taken.
      for (let node: Node | null, left = nth; (node = walker.nextNode());) {
        const at = node.textContent?.indexOf(text) ?? -1;
        if (at < 0 || left-- > 0) continue;
        // Keys go to the element that has the focus, so a selection alone would not be enough.
        (root as HTMLElement).focus();
        // For a caret both ends are the same point behind the text; otherwise the selection runs
        // forwards from its start.
        doc.getSelection()?.setBaseAndExtent(node, caret ? at + text.length : at, node, at + text.length);
        return;
      }
      // Fails here, since typing would otherwise go on at whatever place the caret had before.
      throw new Error(`There is no "${text}"`);
    },
    [text, nth, caret] as const,
  );
}

/**
 * Full of spellings that a rewrite would even out: double spaces, a paragraph over two lines, `*`
 * as bullet, reference links and front matter. The tests compare it character by character.
 */
const README = `---
title: Tool
tags: [a,  b]
---

# Tool [![build][badge]][ci]
A first
paragraph with  two spaces.

> [!NOTE]
> Mind the gap.

\`\`\`js title="x.js"
let a = 1
\`\`\`

* one
* two

[badge]: https://example.test/badge.svg "Build"
[ci]: https://example.test/ci

Last words.
`;

test('Chinese stays bold beside a punctuation mark while one goes on writing', async () => {
  const { page, content } = await openWriter({ modelValue: '**重点：**增\n' });
  const bold = () => content.locator('strong').allTextContents();
  // By the CommonMark rules a closing `**` between a punctuation mark and a letter does not close,
  // so plain parsing would show asterisks here. `《书名》` below, followed at once by `后`, is the same
  // case.
  expect(await bold()).toEqual(['重点：']);
  await select(content, '增', { caret: true });
  await page.keyboard.type('长，**《书名》**后文');
  expect(await bold()).toEqual(['重点：', '《书名》']);
  await flush(page);
  expect(await value(page)).toBe('**重点：**增长，**《书名》**后文\n');
});

test('a format that is written within a sentence ends where one ends it, and its asterisks never come into the text', async () => {
  const { page, content } = await openWriter({ modelValue: '' });
  // `after` is the text behind which the caret goes, `steps` are keys or typed text. In the first
  // case the space typed after `word` is still bold, yet it is saved behind the closing `**`,
  // which could not close after a space.
  const cases: [markdown: string, after: string, steps: string[], expected: string][] = [
    ['One two\n', 'One ', ['Control+b', 'bold word ', 'Control+b', 'plain '], 'One **bold word** plain two\n'],
    ['| a |\n| - |\n| 1 2 |\n', '1 ', ['Control+b', 'b ', 'Control+b', 'c '], '| a |\n| - |\n| 1 **b** c 2 |\n'],
    ['- One two\n', 'One ', ['Control+i', 'Note:', 'Control+i', ' so '], '- One *Note:* so two\n'],
    ['One **two three** four\n', 'three', ['Control+Backspace', 'new'], 'One **two new** four\n'],
    ['One two\n', 'One ', ['H~2~O, 3^rd^ and '], 'One H~2~O, 3^rd^ and two\n'],
    ['One m^2^\n', 'One ', ['Control+End', ' and'], 'One m^2^ and\n'],
    ['One m^23^\n', 'One ', ['Control+End', 'Backspace'], 'One m^2^\n'],
    ['One two\n', 'One ', ['$$x+1$$ and '], 'One $$x+1$$ and two\n'],
  ];
  for (const [index, [markdown, after, steps, expected]] of cases.entries()) {
    await setProps(page, { document: `case ${index}`, modelValue: markdown });
    // Waits for the new document, or `select` could find its text in the one before.
    await expect.poll(() => value(page)).toBe(markdown);
    await select(content, after, { caret: true });
    for (const step of steps) {
      // A step that begins with `Control+` or `Backspace` is pressed as a key; all others are
      // typed character by character.
      await (/^(Control\+|Backspace)/.test(step) ? page.keyboard.press(step) : page.keyboard.type(step));
      // Looked at after each step, because an asterisk that shows only for a moment would be
      // missed at the end.
      expect(await content.textContent()).not.toContain('*');
    }
    await flush(page);
    expect(await value(page)).toBe(expected);
  }
});

test('what the author does not touch stays as it is, also when the document is left at once', async () => {
  const { page, content } = await openWriter({ modelValue: README });
  // Opening a document must neither rewrite it nor mark it as changed.
  expect(await page.evaluate(() => [writer.editor.value.getValue(), writer.editor.value.isDirty()])).toEqual([
    README,
    false,
  ]);

  await select(content, 'Last', { caret: true });
  await page.keyboard.type(' few');
  // The next document comes before the typing has come to rest.
  await setProps(page, { document: 'b', modelValue: 'Other' });
  // The last words are reported under `a`, the document they were typed in, although the props
  // already name `b`. Under the new name they would overwrite the wrong text.
  await expect
    .poll(() => page.evaluate(() => writer.told.filter(([name]) => name === 'change')))
    .toEqual([['change', { value: README.replace('Last words', 'Last few words') }, 'a']]);
  await expect.poll(() => content.textContent()).toBe('Other');

  // The undo history must not reach back into the document that was left.
  await content.press('Control+z');
  expect(await content.textContent()).toBe('Other');
  expect(await value(page)).toBe('Other');

  await setProps(page, { document: 'c', modelValue: README });
  await select(content, 'Last words.', { caret: true });
  await page.keyboard.press('Enter');
  await page.keyboard.type('The end.');
  await flush(page);
  // `README` ends with a line break, so the added one makes the blank line between the two
  // paragraphs.
  expect(await value(page)).toBe(`${README}\nThe end.\n`);

  // Neither the footnote nor the superscript is touched by the change to `Area`, so both must come
  // back as written.
  const measured = 'Area[^1] in m^2^\n\n[^1]: Foot\n';
  await setProps(page, { document: 'd', modelValue: measured });
  await select(content, 'Area', { caret: true });
  await page.keyboard.type('s');
  await flush(page);
  expect(await value(page)).toBe(measured.replace('Area', 'Areas'));

  await setProps(page, { document: 'e', modelValue: 'Address\n\n* Tea\n* Milk\n' });
  // Shift+Enter breaks the line within its block. In the list the new line is therefore indented
  // by two spaces, which keeps `green` in the item `Tea`.
  for (const [line, next] of [
    ['Address', 'Street'],
    ['Tea', 'green'],
  ] as const) {
    await select(content, line, { caret: true });
    await page.keyboard.press('Shift+Enter');
    await page.keyboard.type(next);
  }
  await flush(page);
  expect(await value(page)).toBe('Address\nStreet\n\n* Tea\n  green\n* Milk\n');
});

test('of a passage that is changed, all that stands beside the change is kept', async () => {
  // `b.png` is not among the desktop's files, so a request for it may end in a 404.
  const { page, content } = await openWriter({ modelValue: '' }, { expectedErrors: [/404/] });
  // Each text puts `Here` beside something that is easily rewritten. The `~~~` block, for example,
  // contains a line of three backticks and would end too early if its fence became one of these,
  // and the list that starts at 9 must not start at 1.
  for (const [index, markdown] of [
    'Here [`call()`][], [**a** b][r] and\n[![p][r]](x.md)\n\n[`call()`]: a.md\n[r]: b.png\n',
    '```html\nHere &lt;b&gt; &amp;amp;\n```\n',
    '~~~\nHere\n```\nb\n```\n~~~\n',
    '9. [ ] Here\n\n   b\n10. [x] c\n    1. d\n',
    '| Here |\n| - |\n| `<br/>` $$x+1$$ |\n',
    '$$x+1$$ is Here, and **$$y$$** there\n\n* $$z$$ b\n',
    '  * Here\n  * b\n',
    '---\n\nHere\n\n<b>\n\nb\n\n[//]: <> (First)\n\nc\n\n[//]: <> (Second)\n',
    '---\nname: a\n\n---\n\n  * Here\n  * c\n\nd [b]\n\n[b]: c.md "d"\n',
  ].entries()) {
    await setProps(page, { document: `case ${index}`, modelValue: markdown });
    await expect.poll(() => value(page)).toBe(markdown);
    await content.getByText('Here').last().click();
    await select(content, 'Here', { caret: true });
    // `<` can open a tag in Markdown; it must be saved as typed, without an escape, in running
    // text as in code and tables.
    await page.keyboard.type('s <');
    await flush(page);
    expect(await value(page)).toBe(markdown.replace('Here', 'Heres <'));
  }
});

test('formats, faces and underlines are written as tags that nest, and one undo takes back one of them', async () => {
  const { page, content, window, frame } = await openWriter({
    modelValue: 'Alpha beta gamma\n',
    contentTheme: 'official',
    page: 'a4',
    toolbarVisible: true,
  });
  await select(content, 'gamma', { caret: true });
  await page.keyboard.type(' delta');
  await select(content, 'beta gamma');
  await window.locator('.vdtb [data-id="fmt-underline"], .vdtb [aria-label^="Underline"]').first().click();
  await flush(page);
  expect(await value(page)).toBe('Alpha <u>beta gamma</u> delta\n');
  expect(await content.locator('.omd-u-mark').count()).toBe(2);
  // Takes back the underline alone; ` delta`, typed before it, stays.
  await content.press('Control+z');
  await flush(page);
  expect(await value(page)).toBe('Alpha beta gamma delta\n');
  // Brings the underline back, which the part about nesting needs.
  await content.press('Control+y');

  const faces = { name: 'face', kind: 'font', fonts: 'zh', label: 'Face' };
  await setProps(page, { toolbarVisible: false, blockActions: [faces] });
  await select(content, 'delta', { caret: true });
  // Two steps to the left from the end select `gamma delta`, which starts inside the underline and
  // ends outside it.
  for (let words = 0; words < 2; words++) await content.press('Control+Shift+ArrowLeft');
  await frame.locator('.omd-font-select').click();
  await frame.locator('.omd-font-option[data-face="kai"]').first().click();
  await flush(page);
  // One `span` over the whole selection would cross `</u>`, so the face is written twice, once on
  // each side of it.
  expect(await value(page)).toBe(
    'Alpha <u>beta <span data-face="kai">gamma</span></u><span data-face="kai"> delta</span>\n',
  );
});

test('a reader can select and ask, but changes nothing', async () => {
  const modelValue = '- [ ] open\n- [x] done\n';
  const { page, content, window } = await openWriter({ modelValue, readonly: true });
  const box = content.locator('input').first();
  // `force` skips the checks that Playwright makes before a click, so the click is sent even to a
  // box that takes none.
  await box.click({ force: true });
  expect([await box.isChecked(), await value(page)]).toEqual([false, modelValue]);
  await select(content, 'done');
  // `select` sets the range by script, without a key or mouse event. Shift supplies one and
  // changes no text.
  await content.press('Shift');
  await window.getByText('Copy', { exact: true }).waitFor();
});

test('of two equal phrases the selected one is rewritten, and only while the document is the same', async () => {
  const { page, content, frame, window } = await openWriter({
    modelValue: 'Same **words** here.\n\nSame **words** here.\n',
  });
  await page.evaluate(() => {
    // Stands in for the host's writing help: one action, whose answer is `Better` at once.
    const writing = { actions: () => [{ name: 'polish', label: 'Polish' }], run: async () => ({ text: 'Better' }) };
    writer.props.os = { lang: 'en', writing };
  });
  // Picks the phrase in the second paragraph; a replacement that searched for `words` would change
  // the first.
  await select(content, 'words', { nth: 1 });
  await page.keyboard.press('Shift');
  await frame.locator('[data-omd-action="ai-polish"]').click();
  await window.locator('.omd-ai-result .primary').click();
  // Only the word is replaced, and the `**` around it stay.
  await expect.poll(() => value(page)).toBe('Same **words** here.\n\nSame **Better** here.\n');
});

test('split view is code, and hiding the toolbar loses no word', async () => {
  const { page, window, frame, content } = await openWriter({ modelValue: 'Start\n', toolbarVisible: true });
  await select(content, 'Start', { caret: true });
  await page.keyboard.type(' of it');
  await setProps(page, { toolbarVisible: false });
  await page.keyboard.type(' all');
  // Read without a `flush`: what was typed before and after the toolbar went must already be
  // there.
  expect(await value(page)).toBe('Start of it all\n');

  await window.locator('.vsb-views button').nth(1).click();
  const source = frame.locator('.vditor-sv');
  await source.press('Control+End');
  await page.keyboard.type('\n- a\n  - b');
  await flush(page);
  // The source is kept as typed, without a line break at its end.
  expect(await value(page)).toBe('Start of it all\n\n- a\n  - b');
  await window.locator('.vsb-views button').first().click();
  // The nested `li` shows that the indented line was read as a list within the list.
  await content.locator('li li', { hasText: 'b' }).waitFor();
  expect(await value(page)).toBe('Start of it all\n\n- a\n  - b');
});

test('a pasted picture stays where it was put, and neither it nor one from a chat brings the access token along', async () => {
  const { page, content, server } = await openWriter({ modelValue: 'Before after\n' });
  await select(content, 'Before', { caret: true });
  await content.evaluate(async (root) => {
    // The picture is drawn in the page and handed over in a made-up paste event, so the test needs
    // no clipboard permission.
    const canvas = Object.assign(document.createElement('canvas'), { width: 4, height: 4 });
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
    const data = new DataTransfer();
    data.items.add(new File([blob ?? ''], 'shot.png', { type: 'image/png' }));
    root.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }));
  });
  const picture = content.locator('img');
  await picture.waitFor();
  // A width of 4 shows that the picture in the text is the drawn one and has loaded.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(4);
  await flush(page);
  expect(await value(page)).toMatch(/^Before\s*!\[shot\.png\]\(\/api\/files\?path=[^)]*shot[^)]*\)\s*after/);

  // As a chat would hand it over: a full address, with origin and token.
  const chat = `<p><img src="${server.origin}/api/files?path=a.png&token=${server.token}" alt="a"></p>`;
  await select(content, 'after', { caret: true });
  await content.evaluate((root, html) => {
    const data = new DataTransfer();
    data.setData('text/html', html);
    root.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }));
  }, chat);
  await expect.poll(() => picture.count()).toBe(2);
  await flush(page);
  const saved = await value(page);
  // Origin and token are both gone and only the path is left. The next check covers the pasted
  // picture as well.
  expect(saved).toContain('(/api/files?path=a.png)');
  expect(saved).not.toContain(server.token);
  await setProps(page, { document: 'opened again', modelValue: saved });
  const widths = () => picture.evaluateAll((images) => images.map((image) => (image as HTMLImageElement).naturalWidth));
  // Opened again from the saved text, both pictures load although it holds no token: 4 is the
  // drawn one, 1 is `a.png`.
  await expect.poll(widths).toEqual([4, 1]);
});

test('keys and clicks change what they are about and nothing beside it', async () => {
  const { page, content } = await openWriter({ modelValue: '' });
  const { keyboard } = page;
  const note = 'Text[^1]\n\n[^1]: Foot.\n';
  // In browsers the selection of a triple click can reach to the start of the next block, so
  // typing over it could pull that block in or change its kind.
  const clickThrice = (text: string) => content.getByText(text).click({ clickCount: 3 });
  // `act` places the caret or selection, then `keys` are pressed and `text` is typed. Two Enters
  // at the end of a nested item move one level out, so `c` lands beside `a`; in a footnote two
  // Enters leave the note, while one stays in it and gives an indented line.
  const cases: [markdown: string, act: () => Promise<unknown>, keys: string[], text: string, expected: string][] = [
    ['One two\n', () => select(content, 'One'), [], 'Three', 'Three two\n'],
    ['# One\n\nTwo\n', () => clickThrice('One'), [], 'New', '# New\n\nTwo\n'],
    ['One\n\n```js\na\n```\n', () => clickThrice('One'), [], 'New', 'New\n\n```js\na\n```\n'],
    ['One $x$ two\n', () => clickThrice('One'), [], 'New', 'New\n'],
    ['- [ ] One\n- [ ] Two\n', () => clickThrice('One'), [], 'New', '- [ ] New\n- [ ] Two\n'],
    ['- a\n  - b\n', () => select(content, 'b', { caret: true }), ['Enter', 'Enter'], 'c', '- a\n  - b\n- c\n'],
    ['\n', () => content.click(), ['>', 'Space'], 'q', '> q\n'],
    [note, () => select(content, 'Foot.', { caret: true }), ['Enter', 'Enter'], 'End', `${note}\nEnd\n`],
    [note, () => select(content, 'Foot.', { caret: true }), ['Enter'], 'More', `${note}    \n       More\n`],
    ['One\n\n```js\nab\n```\n', () => content.locator('pre').last().click(), ['End'], 'c', 'One\n\n```js\nabc\n```\n'],
    ['```js\nab\n```\n', () => content.locator('pre:last-child').click(), ['End', 'Tab'], 'c', '```js\nab\tc\n```\n'],
  ];
  for (const [index, [markdown, act, keys, text, expected]] of cases.entries()) {
    await setProps(page, { document: `case ${index}`, modelValue: markdown });
    await expect.poll(() => value(page)).toBe(markdown);
    await act();
    for (const key of keys) await keyboard.press(key);
    await keyboard.type(text);
    await flush(page);
    expect(await value(page)).toBe(expected);
  }

  // Goes on from the last case, whose code reads `ab`, a tab and `c`. One undo has to take back
  // the new line together with the `d` on it.
  await keyboard.press('Enter');
  await keyboard.type('d');
  await keyboard.press('Control+z');
  await flush(page);
  expect(await value(page)).toBe('```js\nab\tc\n```\n');
});

test('tables with merged cells, styles as formats and code among text come well off the clipboard', async () => {
  const { page, content } = await openWriter({ modelValue: '\n' });
  await content.click();
  await content.evaluate((root) => {
    const data = new DataTransfer();
    // The outer `<b>` has a normal weight and must not make everything bold, while the `span` with
    // weight 700 must become `**`. `x` spans two columns and `y` two rows, so the expected table
    // has an empty cell beside `x` and another below `y`.
    data.setData(
      'text/html',
      `<b style="font-weight:normal"><div><p><span style="font-weight:700">Bold</span> text</p><pre><code>a
b</code></pre><table><tr><td colspan="2">x</td><td rowspan="2">y</td></tr><tr><td>1</td><td>2</td></tr></table></div></b>`,
    );
    // The plain text differs from the HTML, so the result shows which of the two was used.
    data.setData('text/plain', 'Plain');
    root.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }));
  });
  await content.locator('table').waitFor();
  await flush(page);
  expect((await value(page)).trim()).toBe(
    '**Bold** text\n\n```\na\nb\n```\n\n| x |   | y |\n| - | - | - |\n| 1 | 2 |   |',
  );
});

test('a hostile document runs nothing while it is edited, and asks nobody', async () => {
  const asked: string[] = [];
  const { url } = await serve((req, res) => (asked.push(req.url ?? ''), res.end()));
  // Sets its mark on the topmost window, where the test can see it even if the code ran inside the
  // editor's frame.
  const hack = 'top.hacked = true';
  // Several ways to run code or to leave: a script, a link and a form aimed at the top window, a
  // function in chart options and a click handler in a mind map.
  const modelValue = [
    `<script>${hack}</script>`,
    `<div><a href="${url}/link" target="_top">leave</a><form action="${url}/form" target="_top"><button>send</button></form></div>`,
    `\`\`\`echarts\n{ a: (() => { ${hack} })() }\n\`\`\``,
    `\`\`\`markmap\n# <b onclick="${hack}">map</b> $x$\n\`\`\``,
    '```plantuml\nA -> B\n```',
  ].join('\n\n');
  const { page, frame } = await openWriter({ modelValue }, { expectedErrors: [/Content Security Policy/] });
  // The address before the clicks; a link or form that got through would change it.
  const desktop = page.url();
  // The map has to be drawn before its label can be clicked and its handler could run.
  await frame.locator('.language-markmap svg').waitFor();
  for (const text of ['leave', 'send', 'map'])
    await frame.getByText(text, { exact: true }).first().click({ force: true });
  // There is no event to wait for when nothing should happen, so a fixed pause gives a late
  // request time to arrive.
  await page.waitForTimeout(200);
  expect([page.url(), await page.evaluate('[globalThis.hacked, __ostrelBooted]'), asked]).toEqual([
    desktop,
    [undefined, true],
    [],
  ]);
});

test('an official document takes an input method, keeps its blank lines, and needs one Backspace for each', async () => {
  const { page, content } = await openWriter({ modelValue: '', contentTheme: 'official', page: 'a4', title: '通知' });
  // Composition goes through the browser's debugging protocol, since plain key presses do not
  // start an input method.
  const input = await page.context().newCDPSession(page);
  await content.click();
  // `guo` is only a draft here, and the inserted `国家` takes its place; no letter of it may remain
  // in the text.
  await input.send('Input.imeSetComposition', { text: 'guo', selectionStart: 3, selectionEnd: 3 });
  await input.send('Input.insertText', { text: '国家' });
  const press = async (key: string, times: number) => {
    for (let i = 0; i < times; i++) await page.keyboard.press(key);
  };
  // Four Enters less two Backspaces leave one blank line before `人`. It is saved as a paragraph
  // with a no-break space, because Markdown does not keep empty paragraphs.
  await press('Enter', 4);
  await press('Backspace', 2);
  await input.send('Input.insertText', { text: '人' });
  await press('Enter', 3);
  await flush(page);
  const saved = await value(page);
  expect(saved).toBe('国家\n\n\u00a0\n\n人\n\n\u00a0\n\n\u00a0\n');
  // Each copy must show five paragraphs and read back the same, so that blank lines neither grow
  // nor vanish from one opening to the next.
  for (let save = 0; save < 3; save++) {
    await setProps(page, { document: `copy ${save}`, modelValue: saved });
    await expect.poll(() => content.locator('p').count()).toBe(5);
    expect(await value(page)).toBe(saved);
  }
  // The caret goes behind the first no-break space. One Backspace must remove the whole blank
  // line, not just the character that holds it open.
  await select(content, '\u00a0', { caret: true });
  await press('Backspace', 1);
  await flush(page);
  expect(await value(page)).toBe('国家\n\n人\n\n\u00a0\n\n\u00a0\n');
});

test('a selection made backwards still grows at its start after the step for undo is taken', async () => {
  const { page, content } = await openWriter({ modelValue: 'Alpha beta\n' });
  await select(content, 'beta', { caret: true });
  await page.keyboard.type(' gamma');
  // Selects `gamma` from its end, so the start is the side that moves.
  await page.keyboard.press('Control+Shift+ArrowLeft');
  // Leaves time for the editor to take its step for undo while the selection stands.
  await page.waitForTimeout(1200);
  // If the selection had come back as a forward one, this key would move its end and shrink it
  // instead of adding `beta`.
  await page.keyboard.press('Control+Shift+ArrowLeft');
  expect(await content.evaluate((root) => root.ownerDocument.getSelection()?.toString())).toBe('beta gamma');
});

test('a copied phrase keeps its spaces, and an undo takes back what was pasted or pressed just before it', async () => {
  const modelValue = 'One two.\n\nFour five.\n';
  const { page, content, window } = await openWriter(
    { modelValue, toolbarVisible: true },
    { permissions: ['clipboard-read', 'clipboard-write'] },
  );
  const { keyboard } = page;
  const saved = async () => {
    await flush(page);
    return value(page);
  };
  // The trailing space belongs to the phrase; without it the paste would read `Onefive`.
  await select(content, 'One ');
  await keyboard.press('Control+c');
  await select(content, 'Four ', { caret: true });
  await keyboard.press('Control+v');
  expect(await saved()).toBe('One two.\n\nFour One five.\n');
  await keyboard.press('Control+z');
  expect(await saved()).toBe(modelValue);
  await keyboard.press('Control+y');
  // Pressed right after the paste has been restored, so the two could run together into one step.
  // The undo below may take back only the list.
  await window.locator('.vdtb [data-id="fmt-list"]').click();
  expect(await saved()).toBe('One two.\n\n* Four One five.\n');
  await keyboard.press('Control+z');
  expect(await saved()).toBe('One two.\n\nFour One five.\n');
});

test('a block of code begins with ``` and its language, and what was undone comes back with Ctrl+Shift+Z', async () => {
  const { page, content } = await openWriter({ modelValue: 'Start.\n' });
  // Enter comes before each line, so the caret has to stand at the end of a line when this is
  // called.
  const write = async (...lines: string[]) => {
    for (const line of lines) {
      await page.keyboard.press('Enter');
      await page.keyboard.type(line);
    }
  };
  await select(content, 'Start.', { caret: true });
  await write('```js', 'make()', 'go');
  // Runs of line breaks count as one, so blank lines between blocks make no difference here.
  const lines = async () => (await value(page)).replace(/\n+/g, '\n');
  const labelled = 'Start.\n```js\nmake()\ngo\n```\n';
  expect(await lines()).toBe(labelled);

  // Leaves the block of code, so that `Next` becomes a paragraph below it.
  await page.keyboard.press('ArrowDown');
  // Only the line that opens the block names a language.
  await page.keyboard.type('Next');
  await write('```', 'make', 'ls');
  const both = `${labelled}Next\n\`\`\`\nmake\nls\n\`\`\`\n`;
  await expect.poll(lines).toBe(both);
  await flush(page);
  await page.keyboard.press('Control+z');
  // The undo must first change something, or the redo after it would prove nothing.
  await expect.poll(lines).not.toBe(both);
  await page.keyboard.press('Control+Shift+z');
  await expect.poll(lines).toBe(both);
});

test('paragraphs and lists become one block of code, line by line as one sees them', async () => {
  const { page, content, window } = await openWriter({
    modelValue: 'A <u>first</u> one\n\n* a\n  * b\n\nEnd\n',
    toolbarVisible: true,
  });
  await content.press('Control+a');
  await window.locator('.vdtb [data-id="fmt-code-block"]').click();
  await flush(page);
  // Code holds plain text, so the underline and the bullets are gone, and the nested `b` gets a
  // line of its own without indentation.
  expect((await value(page)).trim()).toBe('```\nA first one\na\nb\nEnd\n```');
});

test('an older version put back by the host is shown', async () => {
  const { page, content } = await openWriter({ modelValue: 'Draft\n' });
  await select(content, 'Draft', { caret: true });
  for (const word of [' one', ' two']) {
    await page.keyboard.type(word);
    await flush(page);
  }
  // The editor passed through this very text on its way to `Draft one two`, so it could take it
  // for an echo of its own change. The `document` is the same, and only the value tells it to go
  // back.
  await setProps(page, { modelValue: 'Draft one\n' });
  await expect.poll(() => content.textContent()).toBe('Draft one');
});

test('one goes on writing in the same line when others change the text above and below it', async () => {
  const { page, window, frame, content } = await openWriter({ modelValue: '# Port\n\n- quay\n- crane\n\nEnd\n' });
  await select(content, 'quay', { caret: true });
  // The new paragraph above also contains `quay`, so a caret that was found again by its word
  // alone would land there and not in the list.
  await setProps(page, { modelValue: '# The port\n\nNew quay.\n\n- quay\n- crane\n\nThe end\n' });
  await expect.poll(() => content.textContent()).toContain('The end');
  await page.keyboard.type('s');
  await flush(page);
  expect(await value(page)).toBe('# The port\n\nNew quay.\n\n- quays\n- crane\n\nThe end\n');

  await window.locator('.vsb-views button').nth(1).click();
  const source = frame.locator('.vditor-sv');
  // Puts the caret at the end of the first line, the heading, which the next change moves down by
  // two lines.
  await source.press('Control+Home');
  await source.press('End');
  await setProps(page, { modelValue: 'By the sea.\n\n# The port\n\n- quays\n' });
  await expect.poll(() => source.inputValue()).toContain('By the sea.');
  await page.keyboard.type('s');
  await flush(page);
  expect(await value(page)).toBe('By the sea.\n\n# The ports\n\n- quays\n');
});

test('a table can be typed as Markdown, and a pipe or a line break in a cell pushes nothing out', async () => {
  const { page, content } = await openWriter({ modelValue: 'Before\n' });
  await select(content, 'Before', { caret: true });
  // The first empty entry only presses Enter to leave `Before`; the last presses it once more, to
  // get out of the table.
  for (const line of ['', '| a | b |', '|---|--:|', '| 1 | 2 |', '| 3 | 4 |', '']) {
    await page.keyboard.type(line);
    await page.keyboard.press('Enter');
  }
  await page.keyboard.type('After');
  await flush(page);
  // Runs of spaces are reduced to one, since cells are padded to the width of their column.
  expect((await value(page)).replaceAll(/ +/g, ' ')).toBe(
    'Before\n\n| a | b |\n| --- | --: |\n| 1 | 2 |\n| 3 | 4 |\n\nAfter\n',
  );

  await select(content, '1', { caret: true });
  await page.keyboard.type('|x');
  await page.keyboard.press('Enter');
  await page.keyboard.type('y');
  await flush(page);
  // A bare pipe would start a new cell and a bare line break would end the row, so they are saved
  // as `\|` and `<br />`, and `2` stays in its column.
  expect(await value(page)).toMatch(/^\| 1\\\|x<br \/>y +\| +2 +\|$/m);
});
